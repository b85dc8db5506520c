import { expect, test, vi } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { retener } from '#pruebas/suplente.ts';
import {
  anotarErrorInterno,
  armarReporte,
  enviarReportes,
  limpiarPila,
  taparCarpetas,
} from './reportesDeError.ts';

test('whatever is sent makes a report', async () => {
  // As in a process that has just started: no fault is noted yet.
  vi.resetModules();
  const reciente = await import('./reportesDeError.ts');
  const db = baseDePrueba();
  const armar = (datos: Record<string, unknown>) => reciente.armarReporte(db, '1.2.3', datos);
  // Blank text, a number, an array and an object with a `length` all count as no title.
  for (const titulo of [undefined, ' \n ', 7, ['a'], { length: 1 }])
    expect(armar({ titulo }).titulo).toBe('Error');
  // `No abre /home/…/` takes 16 characters, so 184 of the 300 x's fit in the 200.
  expect(armar({ titulo: `No  abre\n/home/ana/${'x'.repeat(300)}` }).titulo).toBe(
    'No abre /home/…/'.padEnd(200, 'x'),
  );
  // The pattern is anchored at both ends, so it also shows that a screen that isn't text leaves no
  // line at all.
  expect(armar({ detalle: {}, pantalla: 4 }).detalle).toMatch(
    /^Versión: 1.2.3\nRubro: —\nWindows: .+\n\nLo que se vio:\n\(sin detalle\)\n\nErrores internos recientes:\n\(ninguno\)$/,
  );
  expect(armar({ detalle: 'd'.repeat(9000), pantalla: 'p'.repeat(100) }).detalle).toMatch(
    /\nPantalla: p{80}\n\nLo que se vio:\nd{8000}\n\n/,
  );
});

test("an unexpected error goes with the next report, without its query or anybody's folder", async () => {
  const { db, dueno, nadie } = await comercioDePrueba();
  // Eleven are one more than the list holds, so the first is pushed out here.
  for (let i = 1; i <= 11; i++) anotarErrorInterno(`falla ${i} en C:\\Users\\Ana Gómez\\datos`);
  // Without its table, reading a till fails inside SQLite, which is the unexpected error wanted
  // here.
  db.exec('DROP TABLE caja_movimientos');
  await dueno.get('/caja/999?cliente=Pérez');
  await dueno.post('/caja/abrir', { inicialCentavos: 0 });
  await dueno.get('/caja/1?cliente=Pérez');

  // An array for a body still makes a report, and with no service set up it stays stored, to be
  // read back below.
  expect((await nadie.post('/nube/reporte', [])).cuerpo).toEqual({ enviado: false, sinServicio: true });
  const { detalle } = (await nadie.get('/nube/reporte/ultimo')).cuerpo;
  expect(detalle.match(/^- \d{4}-/gm)).toHaveLength(5);
  expect(detalle).toContain('\n  falla 11 en C:\\Users\\…\\datos\n');
  // The six blanks before `at` are the four of the stack plus the two that indent each fault.
  expect(detalle).toMatch(
    /Z GET \/api\/caja\/:n\n {2}no such table: caja_movimientos\n {2}Sqlite.*\n {6}at /,
  );
  // A report takes the last five faults. With at least one from a route among them, the oldest
  // that fits is number 8.
  expect(detalle).not.toMatch(/Gómez|cliente=|backend|node_modules|falla 7 /);
});

// Only the file's name may remain of a path, even when folders hold blanks or parentheses. In a
// message only what stands in parentheses is cut, so `1/2` survives, and a stack of 20 lines stops
// at 14.
test.each([
  ['    at vender (C:\\Users\\Ana\\app\\ventas.js:1:2)', '    at vender (ventas.js:1:2)'],
  ['    at new Caja (C:\\Program Files (x86)\\Tvl\\caja.js:1:2)', '    at new Caja (caja.js:1:2)'],
  ['    at file:///opt/mis cosas/a.js:1:2', '    at a.js:1:2'],
  ['    at async file:///D:/Ana/a.js:1:2', '    at async a.js:1:2'],
  ['    at async \\\\servidor\\ana\\a.js:1:2', '    at async a.js:1:2'],
  ['    at async Promise.all (index 0)', '    at async Promise.all (index 0)'],
  ['Error: no se pudo (/srv/ana/a.js:1:2) sumar 1/2', 'Error: no se pudo (a.js:1:2) sumar 1/2'],
  ['a\n'.repeat(20), Array(14).fill('a').join('\n')],
])('the stack %j', (pila, limpia) => expect(limpiarPila(pila)).toBe(limpia));

// A name ends at a separator, a quote, a parenthesis or a line break. The lower-case `/users/` is
// no home folder and stays.
test.each([
  [
    '"d:/USUARIOS//José Paz" y (C:\\documents and settings\\ana)',
    '"d:/USUARIOS//…" y (C:\\documents and settings\\…)',
  ],
  ['/home/ana\n/Users/beto/x /users/caro', '/home/…\n/Users/…/x /users/caro'],
])('the folders of %j', (texto, tapado) => expect(taparCarpetas(texto)).toBe(tapado));

// Cleaned in more than linear time, any of these would take hours.
test.each(['/', '(', '(a/', ' ', ' at ', 'c:/', '/home/', '\\'])('millions of %j are cleaned', (trozo) => {
  const texto = `c:${trozo.repeat(1_000_000)}`;
  expect(armarReporte(baseDePrueba(), '1', { titulo: texto }).titulo).toMatch(/^c:/);
  // The first line goes through the branch for messages and the second through the one for stack
  // frames, so both meet the long text.
  expect(limpiarPila(`${texto}\n at ${texto}`)).toContain('\n at ');
});

test('the newest twenty wait while the service fails, and one that it refuses is dropped', async () => {
  const torvelo = await servicioEnLineaIntervenido();
  const { url, llamadas } = torvelo;
  torvelo.intervenir = () => ({ estado: 503 });
  const { db, nadie } = await servidorDePrueba({ urlServicio: url });
  const reportar = async (titulo: string) => (await nadie.post('/nube/reporte', { titulo })).cuerpo;
  // Each of these tries to send at once, gets a 503 and stays in the queue.
  for (let i = 1; i <= 20; i++) await reportar(`N.º ${i}`);
  torvelo.intervenir = () => 'corte';
  // There is a service, though it can't be reached, hence `sinServicio` is false.
  expect(await reportar('N.º 21')).toEqual({ enviado: false, sinServicio: false });

  llamadas.length = 0;
  torvelo.intervenir = () => ({ estado: 400 });
  expect(await enviarReportes(db)).toBe(0);
  // The 21st pushed out the first, so numbers 2 to 21 go, each tried once because a 400 ends its
  // wait.
  expect(llamadas.map((l) => l.cuerpo.titulo)).toEqual(Array.from({ length: 20 }, (_, i) => `N.º ${i + 2}`));
  expect(llamadas[0]).toMatchObject({
    camino: '/api/v1/reportes',
    cuerpo: {
      prueba: expect.any(String),
      version: '0.1.0',
      detalle: expect.stringMatching(/\n\nOcurrió: .+Z$/),
    },
  });

  torvelo.intervenir = () => undefined;
  expect(await reportar('Otro')).toEqual({ enviado: true, sinServicio: false });
  // Only this one was let through to the service; the others met the replaced answers.
  expect(torvelo.db.filas`SELECT titulo FROM reportes`).toEqual([{ titulo: 'Otro' }]);
  expect((await nadie.get('/nube/reporte/ultimo')).cuerpo).toBeNull();
});

test('a report made during a pass waits for the next', async () => {
  const torvelo = await servicioEnLineaIntervenido();
  const { db, nadie } = await servidorDePrueba({ urlServicio: torvelo.url });
  // Holding back the answer keeps the first pass open while the second report comes in.
  const lento = retener(torvelo);
  const primero = nadie.post('/nube/reporte', { titulo: 'Primero' });
  await lento.llego;
  const segundo = nadie.post('/nube/reporte', { titulo: 'Segundo' });
  // The second must be stored before the answer is let go, or it might miss the pass it is meant
  // to overlap.
  await expect.poll(async () => (await nadie.get('/nube/reporte/ultimo')).cuerpo.titulo).toBe('Segundo');
  lento.soltar();
  expect([(await primero).cuerpo.enviado, (await segundo).cuerpo.enviado]).toEqual([true, false]);
  await enviarReportes(db);
  expect(torvelo.llamadas.map((l) => l.cuerpo.titulo)).toEqual(['Primero', 'Segundo']);
});
