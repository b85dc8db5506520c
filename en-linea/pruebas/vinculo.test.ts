/*
 * Puts the order-taking page through lost answers, ended links, a silent PC and a full phone. Each
 * test starts from `preventistaAdentro`, which leaves a linked phone past its PIN with the
 * catalogue in view. Where an order is needed it is the one in `YERBA`, and `traer` tells what
 * really reached the shop, whatever the phone says. The service is real but the PC is imitated, so
 * a new catalogue arrives only when a test uploads it.
 */
import { expect, test } from 'vitest';
import { servicioEnLineaReal } from '#pruebas/servicioEnLinea.ts';
import { type Celular, celularEn } from './celular.ts';
import { catalogo } from './datos.ts';
import { type Pc, PIN, pcDePrueba, reemplazar, type Vinculo, vincular } from './pc.ts';

/** What becomes of a phone's work when the signal, the link or the shop lets it down. */

async function preventistaAdentro() {
  const servicio = await servicioEnLineaReal();
  const pc = pcDePrueba(servicio.url);
  const vinculo = await vincular(pc);
  // Uploaded before the phone opens the link, so that the first entry already finds the client.
  await vinculo.subir(catalogo());
  const celular = await celularEn(vinculo.enlace);
  await celular.entrar();
  await celular.dice('KIOSCO EL PASO');
  return { ...celular, celular, servicio, pc, vinculo };
}

async function pedirYerba({ tocar, dice }: Celular) {
  // Each button appears on the screen that the one before opens. `Ya pidió hoy` means that the
  // phone has kept the order, not that it was sent, so this works without signal too.
  for (const boton of ['KIOSCO EL PASO', 'Tomar un pedido', 'Uno más: Yerba', 'Revisar', /^Mandar/])
    await tocar(boton);
  await dice('Ya pidió hoy');
}

/**
 * Compared with `toMatchObject`, so a message may carry more fields than these.
 */
const YERBA = { clienteId: 7, items: [{ varianteId: 1, cantidad: 1 }] };

test('an order whose answer got lost goes again and counts once; one that the shop refused says so', async () => {
  const { celular, pagina, tocar, dice, vinculo } = await preventistaAdentro();
  // The request does reach the service and only the answer is lost: the shop has the order while
  // the phone still counts it as unsent.
  await pagina.context().route('**/mensajes', async (ruta) => {
    await ruta.fetch();
    await ruta.abort();
  });
  await pedirYerba(celular);
  await dice('1 sin mandar · Sin señal');
  expect(await vinculo.traer()).toMatchObject([{ mensaje: YERBA }]);
  // Waits for handlers still running. The phone then sends the order again, and the empty `traer`
  // shows that the service knew it for a repeat even though the PC had already taken it.
  await pagina.context().unrouteAll({ behavior: 'wait' });
  await dice('Todo mandado');
  expect(await vinculo.traer()).toEqual([]);

  // This catalogue is newer than the order and its `pedidos` is empty, from which the phone
  // concludes that the shop doesn't have it.
  await vinculo.subir(catalogo());
  await tocar('Pedidos');
  await pagina.reload();
  await dice(/Pedido de KIOSCO EL PASO.*No figura: consultá en la oficina/s);
});

/** Each ends the link, and gives the PC that makes the next one. */
const FINALES: [por: string, dice: string, terminar: (de: { pc: Pc; vinculo: Vinculo }) => Promise<Pc>][] = [
  ['it was unlinked', 'ya no está vinculado', ({ pc, vinculo }) => vinculo.desvincular().then(() => pc)],
  [
    'another PC took the shop over',
    'El comercio cambió de PC',
    async ({ pc }) => {
      // A new random secret, so the service sees a different PC until the envelope joins them.
      const nueva = pcDePrueba(pc.url);
      await reemplazar(pc, nueva);
      return nueva;
    },
  ],
];

test.each(FINALES)(
  'a link that ends since %s loses nothing: the next one sends it, when the person says so',
  async (_, porQue, terminar) => {
    const { celular, pagina, tocar, dice, entrar, pc, vinculo } = await preventistaAdentro();
    await celular.perderLaSenal();
    await pedirYerba(celular);
    // Leaving and reloading without signal shows that the page, the PIN check and the waiting
    // order all live on the phone. Even a wrong PIN tells how much is unsent.
    await tocar('Salir');
    await pagina.reload();
    await entrar('1357');
    await dice(/Ese no es tu PIN\..*1 cosa sin mandar/s);
    await entrar();
    await dice('1 sin mandar · Sin señal');

    // The link ends while the phone is offline, so the phone learns of it only once the signal is
    // back.
    const suPc = await terminar({ pc, vinculo });
    await celular.recuperarLaSenal();
    await dice(new RegExp(`${porQue}.*Pedido de KIOSCO EL PASO`, 's'));
    await celular.seVeBien();
    const nuevo = await vincular(suPc);
    await nuevo.subir(catalogo());
    await pagina.evaluate(`location.href = '${nuevo.enlace}'`);
    await entrar();
    await tocar('1 sin mandar');
    await dice('Quedó del vínculo anterior');
    // Work from the old link must not go out by itself under the new one; it waits for `Mandarlo`.
    expect(await nuevo.traer()).toEqual([]);
    await tocar('Mandarlo');
    await dice('Todo mandado');
    expect(await nuevo.traer()).toMatchObject([{ mensaje: YERBA }]);
  },
);

test("a phone whose shop's PC went silent says so, since a PC that was replaced never hears of its orders", async () => {
  const { celular, pagina, tocar, dice } = await preventistaAdentro();
  await pedirYerba(celular);
  await dice(/Todo mandado\s+Datos/);
  // Only the phone's clock moves. The order did reach the service, so the page has to say both
  // that all is sent and that the PC is silent.
  await pagina.clock.setFixedTime(Date.now() + 41 * 60_000);
  await pagina.reload();
  await tocar('Todo mandado · La PC no contesta');
  await dice('pedí que vinculen este celular de nuevo');
  await celular.seVeBien();
});

test('a phone without room shows its catalogue and sends what waits, and says why it takes no more', async () => {
  const { celular, pagina, tocar, dice, vinculo } = await preventistaAdentro();
  // `sessionStorage` survives a reload of the tab, so the script below still finds the flag. It
  // holds only strings, and the empty one counts as false.
  const llenar = (lleno: boolean) => pagina.evaluate(`sessionStorage.lleno = ${lleno ? "'sí'" : "''"}`);
  // As a browser does when the disk has no more room: what was written doesn't last.
  await pagina.addInitScript(`{
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = function (...datos) {
      const pedido = put.apply(this, datos);
      if (sessionStorage.lleno) this.transaction.abort();
      return pedido;
    };
  }`);
  // The script runs from the next load on, so this order is still stored normally before the phone
  // fills up.
  await celular.perderLaSenal();
  await pedirYerba(celular);
  await llenar(true);
  await pagina.reload();
  await dice(/1 sin mandar · Celular lleno · Sin señal.*KIOSCO EL PASO/s);
  await celular.recuperarLaSenal();
  await dice('Todo mandado · Celular lleno');
  expect(await vinculo.traer()).toMatchObject([{ mensaje: YERBA }]);
  // With storage full the new catalogue can't be saved, but it must be shown all the same.
  await vinculo.subir(catalogo({ persona: 'BETO DE NUEVO' }));
  await pagina.reload();
  await dice('BETO DE NUEVO');

  // The steps of `pedirYerba` without its last wait, since this order can't be kept and `Ya pidió
  // hoy` won't come.
  for (const boton of ['KIOSCO EL PASO', 'Tomar un pedido', 'Uno más: Yerba', 'Revisar', /^Mandar/])
    await tocar(boton);
  await dice('Liberá espacio y probá de nuevo');
  await tocar('Todo mandado · Celular lleno');
  await dice('hasta que borres fotos o videos');
  await celular.seVeBien();
  await llenar(false);
  // Going back returns to the order as it was, so with room again it goes through without being
  // entered anew.
  await pagina.goBack();
  await tocar(/^Mandar/);
  await dice(/Ya pidió hoy/);
});

test('a tab that was left open under the old link takes up the new one instead of undoing it', async () => {
  const { pagina, tocar, dice, entrar, pc, vinculo } = await preventistaAdentro();
  await tocar('Salir');
  await vinculo.desvincular();
  const nuevo = await vincular(pc);
  await nuevo.subir(catalogo({ persona: 'BETO DE NUEVO' }));
  // The wait for the new page starts before `open`, or its event could be missed. Both tabs share
  // the phone's storage, where the second one replaces the link.
  const [otra] = await Promise.all([
    pagina.context().waitForEvent('page'),
    pagina.evaluate(`void open('${nuevo.enlace}', '_blank', 'noopener')`),
  ]);
  await otra.getByLabel('PIN').fill(PIN);
  await tocar('Entrar', otra);
  await otra.getByText('BETO DE NUEVO').waitFor();
  await otra.close();

  // The first tab was opened under the old link and must now use the stored one, not write its own
  // back.
  await entrar();
  await dice('BETO DE NUEVO');
});

test("a link that is no good says what to do, and doesn't replace the one that works", async () => {
  const { pagina, tocar, dice, entrar, servicio, pc, vinculo } = await preventistaAdentro();
  const abrir = async (enlace: string) => {
    // Addresses that differ only in the fragment don't load the page again; passing through a
    // blank one forces it.
    await pagina.goto('about:blank');
    await pagina.goto(enlace);
  };
  const [vencido, usado, trabado] = [await vincular(pc), await vincular(pc), await vincular(pc)];
  // The three states are set directly in the database: expired as soon as created, already used,
  // and one wrong PIN short of the limit, so that the 1357 below is the fifth and blocks it.
  servicio.db.ejecutar`UPDATE vinculos SET vence = creado WHERE id = ${vencido.id}`;
  servicio.db.ejecutar`UPDATE vinculos SET pase_huella = codigo_huella WHERE id = ${usado.id}`;
  servicio.db.ejecutar`UPDATE vinculos SET pines_errados = 4 WHERE id = ${trabado.id}`;
  const casos = [
    [vencido.enlace, 'Este enlace venció'],
    [usado.enlace, 'Este enlace ya se usó'],
    [trabado.enlace, 'Este celular quedó bloqueado'],
  ] as const;
  for (const [enlace, aviso] of casos) {
    await abrir(enlace);
    await entrar('1357');
    await dice(new RegExp(`${aviso}.*desde la PC del comercio`, 's'));
    await tocar('Seguir con el vínculo que ya tenía');
    await dice('KIOSCO EL PASO');
  }
  // Five characters fewer leave 38 of the key's 43, which the page can tell without asking the
  // service.
  await abrir(vinculo.enlace.slice(0, -5));
  await dice('El enlace llegó cortado');
  // The phone's own link, already used by it, opens again without a PIN.
  await abrir(vinculo.enlace);
  await dice('KIOSCO EL PASO');
  // A link counts for its own page: this one is for taking orders, so the delivery page finds
  // none.
  await abrir(`${pc.url}/reparto`);
  await dice('Este celular no está vinculado');
});
