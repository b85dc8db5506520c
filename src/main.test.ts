import { existsSync, readdirSync } from 'node:fs';
import { describe, expect, test } from 'vitest';
import { servicioEnLineaDePrueba } from '#pruebas/servicioEnLinea.ts';
import { equipoDePrueba, PACIENCIA, paginasDe } from './pruebas/equipo.ts';

const hasta = <T>(valor: () => T) => expect.poll(valor, PACIENCIA);

// The stand-ins for the printer and the desktop are those of Linux.
describe.runIf(process.platform === 'linux')('the program, in a real browser', () => {
  test('opens once, on its own service, and closing its window ends everything in order', async () => {
    const equipo = equipoDePrueba();
    const { principal, puente, mando, terminado, titulos } = await equipo.abrirDelTodo();
    const direccion = principal.url();
    expect(await principal.evaluate("fetch('/api/estado').then((r) => r.json())")).toMatchObject({
      configurado: false,
    });
    expect(await puente('info')).toEqual({ desarrollo: false });
    expect(await puente('instalarActualizacion')).toEqual({ estado: 'apagada', revisada: null });
    expect(await puente('pantallaCliente', true)).toEqual({
      ok: false,
      error: 'No hay un segundo monitor conectado.',
    });

    const sesion = await principal.context().newCDPSession(principal);
    const { windowId } = await sesion.send('Browser.getWindowForTarget');
    const estado = async () =>
      (await sesion.send('Browser.getWindowBounds', { windowId })).bounds.windowState;
    await hasta(estado).toBe('maximized');
    await sesion.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
    expect(await (await equipo.iniciar()).terminado).toEqual({
      codigo: 0,
      salida: 'Torvelo ya está abierto.\n',
    });
    await hasta(estado).not.toBe('minimized');
    expect(await titulos()).toEqual(['Mostrador']);

    await principal.close();
    expect((await terminado).codigo).toBe(0);
    expect(readdirSync(equipo.ruta('datos')).filter((f) => f.startsWith('tvl.db'))).toEqual(['tvl.db']);
    await expect(fetch(direccion)).rejects.toThrow();
    await hasta(() => mando.isConnected()).toBe(false);
  });

  test('opened again and again while it is still closing, it waits and comes up once', async () => {
    const equipo = equipoDePrueba();
    const { principal, proceso, terminado } = await equipo.abrirDelTodo();
    await principal.close();
    await hasta(() => existsSync(equipo.ruta('datos/cerrando'))).toBe(true);
    proceso.kill('SIGSTOP');
    const nueva = equipo.abrirDelTodo();
    const otra = await equipo.iniciar();
    setTimeout(() => proceso.kill('SIGCONT'), 3000);
    expect((await terminado).codigo).toBe(0);
    expect(await (await nueva).puente('info')).toEqual({ desarrollo: false });
    const sobra = await Promise.race([(await nueva).terminado, otra.terminado]);
    expect(sobra).toMatchObject({ codigo: 0, salida: expect.stringContaining('Torvelo ya está abierto.') });
  });

  test('killed, it leaves no window behind and opens again', async () => {
    const equipo = equipoDePrueba();
    const { proceso, mando } = await equipo.abrirDelTodo();
    proceso.kill('SIGKILL');
    await hasta(() => mando.isConnected()).toBe(false);
    await hasta(() => readdirSync(equipo.ruta('.config/torvelo/navegador'))).not.toContain('SingletonLock');
    expect(await (await equipo.abrirDelTodo()).puente('info')).toEqual({ desarrollo: false });
  });

  test('says so when the data will not open, and leaves it as it was', async () => {
    const equipo = equipoDePrueba();
    // Damaged data open, and lead to the backups. What isn't even a file doesn't.
    equipo.escribir('datos/tvl.db/otra.txt', 'cosa');
    const { ventana, titulos, terminado } = await equipo.abrir();
    const aviso = await ventana('No se pudo abrir Torvelo');
    await aviso.getByText('Hubo un problema al abrir tus datos. No se borró nada.').waitFor();
    await hasta(titulos).toEqual(['No se pudo abrir Torvelo']);
    await aviso.close();
    expect((await terminado).codigo).toBe(1);
    expect(equipo.leer('datos/tvl.db/otra.txt')).toBe('cosa');
  });

  test('keeps its window on its own pages, and hands only https addresses to the system', async () => {
    const equipo = equipoDePrueba();
    const { principal, puente, titulos } = await equipo.abrirDelTodo();
    const ajeno = await servicioEnLineaDePrueba();
    const propia = new URL(principal.url());
    const disfrazada = `http://${propia.host}@${new URL(ajeno.url).host}/`;

    await principal.evaluate('window.sigue = true');
    for (const destino of [ajeno.url, disfrazada, 'about:blank']) {
      await principal.evaluate(`location.href = '${destino}'; fetch('/api/estado').then(() => {})`);
      await puente('info');
    }
    for (const destino of [ajeno.url, propia.href, 'file:///etc/passwd', 'https://wa.me/549?text=Hola']) {
      expect(await principal.evaluate(`window.open('${destino}')`)).toBeNull();
    }
    await hasta(() => equipo.leer('abiertos')).toBe('https://wa.me/549?text=Hola\n');
    expect(await principal.evaluate('window.sigue')).toBe(true);
    expect(ajeno.llamadas).toEqual([]);
    expect(await titulos()).toEqual(['Mostrador']);

    const medio = (peticion: string) =>
      principal.evaluate(
        `navigator.mediaDevices.getUserMedia({ ${peticion} }).then(() => 'sí', (e) => e.name)`,
      );
    expect([await medio('video: true'), await medio('video: true, audio: true')]).toEqual([
      'sí',
      'NotAllowedError',
    ]);

    await principal.evaluate("location.href = '/otra'");
    await principal.waitForURL(`${propia.origin}/otra`);
    expect(await puente('abrirWhatsapp')).toBe('web');
  });

  test('prints tickets, sheets and labels, and saves PDF files, each of its size', async () => {
    const equipo = equipoDePrueba();
    const { principal, puente, ventana } = await equipo.abrirDelTodo();
    const bloques = (cuantos: number, alto: string) =>
      `<!doctype html><body style="margin:0">${`<div style="height:${alto};break-inside:avoid">ñ</div>`.repeat(cuantos)}`;
    // As high as the paper is wide: measured in a wider window, it would leave a long blank tail.
    const cuadrado = '<!doctype html><body style="margin:0"><div style="aspect-ratio:1"></div>';
    const A4 = [210, 297];

    expect(await puente('impresoras')).toEqual([
      { nombre: 'Oficina', predeterminada: false },
      { nombre: 'Tickets', predeterminada: true },
    ]);
    for (const [html, opciones, paginas] of [
      [bloques(1, '100px'), {}, [[80, 50]]],
      [bloques(10, '100px'), {}, [[80, 273]]],
      [cuadrado, { anchoMm: 58 }, [[58, 66]]],
      [bloques(2, '200mm'), { anchoMm: 210 }, [A4, A4]],
      [bloques(2, '24mm'), { anchoMm: 50, altoMm: 25 }, Array(2).fill([50, 25])],
    ] as const) {
      expect(await puente('imprimir', html, { ...opciones, impresora: 'Tickets' })).toEqual({ ok: true });
      expect(paginasDe(equipo.leer('impreso.pdf'))).toEqual(paginas);
    }
    expect(equipo.leer('trabajo')).toContain('media=Custom.50x25mm');
    expect(await puente('imprimir', cuadrado, { impresora: 'Otra' })).toMatchObject({ ok: false });

    await puente('imprimir', `<img src="${principal.url()}logo.png">`, { impresora: 'Tickets' });
    expect(equipo.leer('impreso.pdf')).toContain('/Width 256');

    const ruta = equipo.ruta('Torvelo para mandar', 'Ticket 1 2.pdf');
    const ticket = { nombre: 'Ticket 1/2', anchoMm: 80, paraMandar: true };
    expect(await puente('pdf', bloques(10, '96px'), ticket)).toEqual({ ok: true, ruta });
    expect(paginasDe(equipo.leer('Torvelo para mandar/Ticket 1 2.pdf'))).toEqual([[80, 262]]);

    const guardada = equipo.ruta('hojas', 'nuevas', 'Comprobante.pdf');
    const enorme = `'${bloques(2, '200mm')}<!--'.padEnd(15e6, '.')`;
    const peticion = `tvlEscritorio.pdf(${enorme}, { carpeta: '${equipo.ruta('hojas/nuevas')}' })`;
    expect(await principal.evaluate(peticion)).toEqual({ ok: true, ruta: guardada });
    expect(paginasDe(equipo.leer('hojas/nuevas/Comprobante.pdf'))).toEqual([A4, A4]);
    expect([await puente('mostrarArchivo', ruta), await puente('mostrarArchivo', guardada)]).toEqual([
      true,
      false,
    ]);

    // A folder that can't be made leads to the dialog.
    const preguntando = () =>
      puente('pdf', cuadrado, { nombre: 'Lista', carpeta: `${guardada}/no`, abrir: true });
    const cancelada = preguntando();
    await (await ventana('Guardar como')).close();
    expect(await cancelada).toEqual({ ok: false, cancelado: true });
    expect(existsSync(equipo.ruta('Pruebas de Tvl/Lista.pdf'))).toBe(false);
    const aceptada = preguntando();
    await (await ventana('Guardar como')).getByRole('button', { name: 'Guardar' }).dispatchEvent('click');
    expect(await aceptada).toEqual({ ok: true, ruta: equipo.ruta('Pruebas de Tvl/Lista.pdf') });
    await hasta(() => equipo.leer('abiertos')).toContain('Lista.pdf');
  });

  test('edits with the right button, grows its letters, and keeps the keys of the browser from acting', async () => {
    const { principal, puente } = await equipoDePrueba().abrirDelTodo();
    const campo = principal.getByLabel('Código');
    const opciones = principal.getByRole('menuitem', { disabled: false });

    expect(await puente('copiarTexto', '7790001')).toBe(true);
    await campo.click({ button: 'right' });
    await hasta(() => opciones.allTextContents()).toEqual(['Pegar']);
    await opciones.click();
    await hasta(() => campo.inputValue()).toBe('7790001');
    await principal.getByText('Total a pagar').selectText();
    await principal.getByText('Total a pagar').click({ button: 'right', position: { x: 5, y: 5 } });
    await hasta(() => opciones.allTextContents()).toEqual(['Copiar']);

    await principal.evaluate(
      "teclas = []; onkeydown = (e) => e.key !== 'Control' && teclas.push([e, e.defaultPrevented])",
    );
    for (const tecla of ['F5', 'Control+l', 'Control+a']) await campo.press(tecla);
    expect(
      await principal.evaluate('teclas.map(([e, antes]) => [e.key, antes, e.defaultPrevented])'),
    ).toEqual([
      ['F5', false, true],
      ['l', false, true],
      ['a', false, false],
    ]);

    for (const [peticion, factor] of [
      [2, 1.3],
      ['grande', 1],
      [1.15, 1.15],
      [0, 1],
    ] as const) {
      await puente('letra', peticion);
      await hasta(() => principal.evaluate('devicePixelRatio')).toBeCloseTo(factor);
    }
  });

  test('shows the customer one window on the second monitor, while there is one', async () => {
    const { principal, puente, ventana, titulos, terminado } = await equipoDePrueba({
      monitores: 2,
    }).abrirDelTodo();
    const TITULO = 'Torvelo - Pantalla para el cliente';
    const abrir = async () => {
      expect(await Promise.all([1, 2].map(() => puente('pantallaCliente', true)))).toEqual([
        { ok: true },
        { ok: true },
      ]);
      await hasta(titulos).toEqual(['Mostrador', TITULO]);
      return ventana(TITULO);
    };

    const cliente = await abrir();
    expect(cliente.url()).toBe(`${principal.url()}#pantalla-cliente`);
    expect(await cliente.evaluate('[typeof tvlEscritorio, screenX]')).toEqual(['undefined', 1400]);
    await cliente.evaluate(
      "(canal = new BroadcastChannel('venta')).onmessage = (e) => (window.total = e.data); 0",
    );
    await principal.evaluate("new BroadcastChannel('venta').postMessage(1500)");
    await hasta(() => cliente.evaluate('window.total')).toBe(1500);
    await puente('pantallaCliente', 'true');
    await hasta(titulos).toEqual(['Mostrador']);

    await abrir();
    const sesion = await principal.context().newCDPSession(principal);
    const { screenInfos } = await sesion.send('Emulation.getScreenInfos');
    await sesion.send('Emulation.removeScreen', { screenId: screenInfos[1]?.id ?? '' });
    await hasta(titulos).toEqual(['Mostrador']);

    await sesion.send('Emulation.addScreen', { left: 1400, top: 0, width: 800, height: 600 });
    await abrir();
    await principal.close();
    expect((await terminado).codigo).toBe(0);
  });
});
