/*
 * Exercises a register that goes on selling while the line to the main PC is cut, and the queue
 * that keeps those sales until the main PC has them. Apart from the first test, which opens the
 * queue by itself, the tests start from a main PC with a connected register and steer the line
 * between them with `cortar`, `reponer` and `fallar`. `revisar` on the register runs a pass, which
 * sends what waits and brings the copy up to date, so it comes before a cut wherever the copy must
 * know something new. `recibidas` then tells what the main PC holds and `esperan` what still
 * waits. A sale keeps the id it was first sent with, and that id is what stops it from being
 * booked twice.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { cajaDePrueba, localConCaja, type PcEnLaRed } from '#pruebas/cajaConectada.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { producto, unica } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import { compuerta, copiaManual, leerDe, negativa } from '#pruebas/copias.ts';
import { romperPagina } from '#pruebas/danos.ts';
import { type Falla, pierde } from '#pruebas/linea.ts';
import { desordenes } from '#pruebas/simulacion/orden.ts';
import { bien, tallerDePrueba } from '#pruebas/talleres.ts';
import { abrirBase } from '../../db/conexion.ts';
import { columna, dato, fila, filas, insertar, sql } from '../../db/sql.ts';
import { leerStock } from '../../lib/catalogo/stock.ts';
import { RUTAS } from '../protocolo.ts';
import { abrirCola, avisoDeDano, contarPendientes } from './cola.ts';

/**
 * Builds a path in the register's own folder. Two files matter here: `pendientes.db` is the queue,
 * and `tvl.db` is the copy of the main PC's data that the register sells from without connection.
 */
const archivo = ({ carpeta }: PcEnLaRed, nombre: string) => join(carpeta, 'copia-de-la-principal', nombre);
/**
 * A refusal in the main PC's name: the fault answers by itself through `sellar` and doesn't let
 * the request pass on. Without `mensaje` the error carries no text, so the register has to find
 * words of its own.
 */
const rechaza =
  (estado: number, mensaje?: string): Falla =>
  ({ sellar }) =>
    sellar(estado, { error: { mensaje } });

/** Runs statements on one of the register's files, behind its back. */
function alterar(ruta: string, sentencias: string): void {
  // A trigger is stored in the file's schema, so one created through this short connection also
  // acts on the statements of the register's own connection.
  const db = abrirBase(ruta);
  db.exec(sentencias);
  db.close();
}

test('a damaged queue is set aside, and what can be read of it goes on waiting', () => {
  const carpeta = join(carpetaDePrueba(), 'copia-de-la-principal');
  mkdirSync(carpeta);
  const cola = abrirCola(carpeta);
  for (let i = 1; i <= 200; i++) {
    // Each row carries more than 500 bytes, so 200 of them spread over many leaf pages and one
    // broken page costs only a few. `creado` is padded with zeros because it sorts as text, where
    // '10' would come before '9'.
    insertar(cola, 'pendientes', {
      ...{ id_local: `venta-${i}`, creado: String(i).padStart(3, '0'), usuario_id: 1, fecha: '2026-01-01' },
      ...{ entrada: 'x'.repeat(500), total_centavos: 100 },
    });
  }
  // Ordering by `path` gives the leaves in the order of the tree, so index 10 is a page that holds
  // rows from within the table, not its root or its first rows.
  const hojas = columna<number>(
    cola,
    sql`SELECT pageno FROM dbstat WHERE name = 'pendientes' AND pagetype = 'leaf' ORDER BY path`,
  );
  // The connection is closed before the page is broken, so that nothing it still holds can be
  // written over the damage and the next opening has to read the page from disk.
  cola.close();
  romperPagina(cola.name, hojas[10] ?? 0);

  const nueva = abrirCola(carpeta);
  onTestFinished(() => void nueva.close());
  // Both bounds count: below 200 shows that the broken page did cost rows, and above 185 that at
  // most 14 went with it, so the rows on the other pages were carried over to the new queue.
  expect(contarPendientes(nueva)).toBeGreaterThan(185);
  expect(contarPendientes(nueva)).toBeLessThan(200);
  expect(avisoDeDano(nueva)).toContain('Compará los tickets');
  // The damaged data is kept next to the copy's folder, not inside it, and stays there for a
  // person to look at.
  expect(readdirSync(join(carpeta, '..')).filter((n) => n.startsWith('datos-danados-'))).not.toEqual([]);
});

test('a sale without connection outlives a restart, and arrives as it was charged, whatever changed meanwhile', async () => {
  const { comercio, caja, linea, alfajor, vender, recibidas } = await localConCaja();
  const { db, dueno } = comercio;
  const clienteId = cliente(db, 'CARLA NÚÑEZ');
  await dueno.put('/comercio/funciones', { funcion: 'recargo_medio_pago', usar: true });
  await dueno.put('/ventas/medios', [{ id: 'credito', recargo: 10 }]);
  await dueno.post('/promociones', {
    nombre: '2x1',
    tipo: 'nxm',
    lleva: 2,
    paga: 1,
    productos: [{ productoId: 1 }],
  });
  // This employee may only see sales, so the discount of 500 needs the owner's authorization that
  // goes with the sale. The audit entry at the end shows that the main PC booked that
  // authorization to the owner.
  const cajero = await caja.entrar((await comercio.empleado({ ventas: 'ver' })).id, '5678');
  // The customer, the promotion, the surcharge and the employee were all made after the register
  // was connected. This pass has to bring them into the copy before the cut, or the sale would be
  // priced without them.
  await caja.revisar();
  await linea.cortar();

  // The total comes from the copy: 4 × 1000 is 4000, the 2x1 takes off 2000 and the discount 500,
  // and 10 % on the 1000 paid by credit adds 100, which makes 1600. Neither the 9 under `trueque`
  // nor the surcharge of 1 that the request claims changes it.
  const venta = await vender(
    'a',
    {
      items: [{ varianteId: alfajor, cantidad: 4 }],
      descuentoCentavos: 500,
      pagos: [
        { medio: 'trueque', importeCentavos: 9 },
        { medio: 'credito', importeCentavos: 1000, recargoCentavos: 1 },
        { medio: 'efectivo', importeCentavos: 500, recibidoCentavos: 2000 },
      ],
      clienteId,
      vendedorId: dueno.id,
      notas: 'Para regalo',
      autorizacion: { usuarioId: dueno.id, pin: '1234' },
    },
    cajero,
  );
  expect([venta.estado, venta.cambio]).toEqual([201, null]);
  expect(venta.cuerpo).toMatchObject({ sinConexion: true, totalCentavos: 1600 });
  expect((await cajero.get('/caja-conectada/pendientes')).cuerpo).toEqual([
    {
      id: 'a',
      fecha: venta.cuerpo.fecha,
      totalCentavos: 1600,
      error: null,
      intentos: 0,
      articulos: ['4 × Alfajor'],
    },
  ]);

  const reiniciada = await caja.reiniciar();
  // Read as latin1, each byte of the file becomes one character, so the pattern searches the raw
  // file and not just the rows that can be queried. The PIN of the authorization must not have
  // been written to disk with the sale.
  expect(readFileSync(archivo(caja, 'pendientes.db'), 'latin1')).not.toMatch(/"pin"|"1234"/);
  // From here on the main PC would price the same sale otherwise: credit is switched off and costs
  // 50 %, and the article costs 7000. The sale must still arrive with its 1600, because the money
  // has changed hands.
  await dueno.put('/ventas/medios', [{ id: 'credito', recargo: 50, activo: false }]);
  await bien(dueno.patch('/productos/1', { nombre: 'Alfajor', precioCentavos: 7000 }));
  await linea.reponer();
  expect(await reiniciada.revisar()).toMatchObject({ conectado: true, pendientes: 0 });

  const { fecha, pagos, usuario } = venta.cuerpo;
  // The 2500 is the promotion's 2000 and the 500 given by hand, joined into one discount, and the
  // promotion's name is added to the notes.
  expect((await dueno.get('/ventas/1')).cuerpo).toMatchObject({
    fecha,
    pagos,
    usuario,
    clienteId,
    vendedor: 'ANA GÓMEZ',
    descuentoCentavos: 2500,
    notas: 'Para regalo · Promociones: 2x1',
  });
  expect([recibidas(), leerStock(db, alfajor)]).toEqual([[{ id: 'a', total: 1600, sinConexion: 1 }], 96]);
  expect(columna(db, sql`SELECT puesto_id FROM cajas`)).toEqual([caja.puestoId]);
  expect(dato(db, sql`SELECT descripcion FROM auditoria WHERE entidad = 'venta_autorizada'`)).toMatch(
    /ANA GÓMEZ$/,
  );
});

test('a sale that is sent again is the same sale, on either side of a cut', async () => {
  const { caja, linea, vender, recibidas, esperan } = await localConCaja();
  // Sends the same id with a shown total of 1, which doesn't fit the price of 1000. The answer
  // must still be the first one in full, so it comes from what was stored and isn't worked out
  // again.
  const repetir = async (id: string, primera: object) => {
    const { estado, cuerpo } = await vender(id, { totalMostradoCentavos: 1 });
    expect([estado, cuerpo]).toEqual([201, primera]);
  };
  const { cuerpo: a } = await vender('a');
  await repetir('a', a);
  await linea.cortar();
  await repetir('a', a);
  // Both requests are under way at once, before either has an answer. They have to end as one
  // sale, so a single 'b' waits.
  const [{ cuerpo: b }] = await Promise.all([vender('b'), vender('b')]);
  await repetir('b', b);
  expect(await esperan()).toEqual(['b']);

  await linea.reponer();
  await caja.revisar();
  await linea.cortar();
  const dueno = await (await caja.reiniciar()).entrar(caja.dueno.id, '1234');
  // 'a' was made with connection, and the register has restarted and is cut off. It still answers
  // with the first sale, so it can't charge 'a' a second time while the main PC is out of reach.
  expect((await vender('a', {}, dueno)).cuerpo).toEqual(a);
  expect([recibidas().map(({ id }) => id), await esperan()]).toEqual([['a', 'b'], []]);
});

test('without connection the copy reads and sells, and refuses the rest without a trace', async () => {
  const { caja, linea, alfajor, vender, esperan } = await localConCaja('ropa');
  await linea.cortar();
  const con = (marca: object) => ({ items: [{ varianteId: alfajor, cantidad: 1, ...marca }] });
  const cambios =
    '409 Sin conexión con la PC principal no se pueden hacer cambios ni cobrar prendas a prueba.';
  const papeles =
    '409 Sin conexión con la PC principal no se pueden cobrar presupuestos ni usar beneficios de clientes.';
  const casos: [object, string][] = [
    [{ pagos: [{ medio: 'cuenta' }] }, '409 Sin conexión con la PC principal no se puede fiar.'],
    [con({ devuelveItemId: 1 }), cambios],
    [con({ pruebaItemId: 1 }), cambios],
    [con({ sinTicket: true }), cambios],
    [{ presupuestoId: 1 }, papeles],
    [{ beneficio: { tipo: 'puntos' } }, papeles],
    [{ items: 'tres' }, '400 La venta está vacía.'],
    [{ items: [null] }, '404 No encontramos ese artículo.'],
    [con({ cantidad: {} }), '400 Revisá la cantidad de Alfajor.'],
    [{ pagos: [{ medio: 'efectivo', importeCentavos: 'x' }] }, '400 Revisá los importes del cobro.'],
    [{ clienteId: 99 }, '404 No encontramos ese cliente.'],
    // The copy may be older than that layaway.
    [
      { pagos: [{ medio: 'sena', refId: 99, importeCentavos: 1000 }] },
      '503 Sin conexión con la PC principal: esto se puede hacer cuando vuelva.',
    ],
  ];
  // The cases share the id 'a' and run one after the other. A refused sale must leave nothing
  // under its id, or the next case would get the answer of an earlier one and not its own refusal.
  for (const [datos, dice] of casos) expect(negativa(await vender('a', datos))).toBe(dice);
  expect(negativa(await vender('a', {}, caja.nadie))).toBe('401 Tu sesión terminó.');
  expect((await caja.dueno.post('/ventas/1/anular')).estado).toBe(503);
  // Asking for prices is a POST that changes nothing, and `leerCamino` reads it as 'leer', so the
  // copy answers it. Annulling, just above, is a change and gets a 503.
  expect((await caja.dueno.post('/ventas/precios', { variantes: [alfajor] })).cuerpo).toEqual({
    [alfajor]: 1000,
  });
  expect([await esperan(), (await caja.dueno.get('/ventas')).cuerpo]).toEqual([[], []]);
});

test('the copy answers what the till asks before a sale, and tells its own sales apart', async () => {
  const { comercio, caja, linea, alfajor, vender } = await localConCaja('bicicleteria');
  producto(comercio.db, 'Cámara', { precioCentavos: 500, codigos: [{ codigo: '7790000000017' }] });
  await linea.cortar();
  // 'a' is made without connection and then reaches the main PC, and the later pass brings it back
  // into the copy. So it is no longer provisional when 'b' is, though both keep the mark
  // `sinConexion`.
  await vender('a');
  await linea.reponer();
  await caja.revisar();
  await linea.cortar();

  // One address, three outcomes. A known code finds its article in the copy; an unknown code
  // without a price still counts as reading and is answered with a request for the price; with a
  // price it would create an article, which is a change and needs the main PC.
  const pasar = (datos: object) => caja.dueno.post('/productos/desde-caja', datos);
  expect((await pasar({ codigo: '7790000000017' })).cuerpo.nombre).toBe('Cámara');
  expect(negativa(await pasar({ codigo: '123', nombre: 'Otro' }))).toBe('400 Escribí el precio.');
  expect((await pasar({ codigo: '123', nombre: 'Otro', precioCentavos: 1 })).estado).toBe(503);
  expect((await caja.dueno.post('/bicis/en-venta', { varianteIds: [alfajor] })).estado).toBe(200);

  expect((await vender('b')).cuerpo.provisoria).toBe(true);
  expect((await caja.dueno.get('/ventas')).cuerpo).toMatchObject([
    { sinConexion: true, provisoria: true },
    { sinConexion: true, provisoria: false },
  ]);
});

/**
 * FAIL makes the statement end in an error but leaves the transaction open, so it is up to the
 * code that ran the statement to roll back what it had already written.
 */
const NO_ENTRA = `BEGIN SELECT RAISE(FAIL, 'x'); END`;
/**
 * Makes the commit fail while each statement before it succeeds. Inserting a sale also inserts a
 * reference to sale -1, which doesn't exist, and because the foreign key is deferred SQLite checks
 * it only at COMMIT.
 */
const COMMIT_ROTO = `
  CREATE TABLE rota (id REFERENCES ventas DEFERRABLE INITIALLY DEFERRED);
  CREATE TRIGGER t AFTER INSERT ON ventas BEGIN INSERT INTO rota VALUES (-1); END`;

// A sale without connection is written to two files that share no transaction. Whichever of the
// two fails, the other has to be undone, or a sale would be sent that the copy doesn't show, or
// shown and never sent.
test.each([
  ['the queue', 'pendientes.db', `CREATE TRIGGER t BEFORE INSERT ON pendientes ${NO_ENTRA}`],
  ["the copy's commit", 'tvl.db', COMMIT_ROTO],
])('when %s fails, the sale is in neither', async (_, cual, averia) => {
  const { caja, linea, vender, esperan } = await localConCaja();
  await linea.cortar();
  alterar(archivo(caja, cual), averia);
  expect((await vender('a')).estado).toBe(500);
  expect([await esperan(), (await caja.dueno.get('/ventas')).cuerpo]).toEqual([[], []]);
  // Both faults name their trigger `t`, so one statement repairs either file. The same id must
  // then sell as if for the first time, which shows that the failed attempt left no mark on it.
  alterar(archivo(caja, cual), 'DROP TRIGGER t');
  expect([(await vender('a')).estado, await esperan()]).toEqual([201, ['a']]);
});

test('a sale that no full disk lets out of the queue again counts as made, and arrives', async () => {
  const { caja, linea, vender, recibidas, esperan } = await localConCaja();
  await linea.cortar();
  // The copy's commit fails, so the sale should be taken out of the queue again, and the second
  // trigger forbids just that. What can't be withdrawn will be sent, so the register has to answer
  // 201: a failure would make the seller charge again.
  alterar(archivo(caja, 'tvl.db'), COMMIT_ROTO);
  alterar(archivo(caja, 'pendientes.db'), `CREATE TRIGGER t BEFORE DELETE ON pendientes ${NO_ENTRA}`);
  expect(await vender('a')).toMatchObject({ estado: 201, cuerpo: { totalCentavos: 1000, provisoria: true } });
  expect(await esperan()).toEqual(['a']);

  alterar(archivo(caja, 'pendientes.db'), 'DROP TRIGGER t');
  await linea.reponer();
  await caja.revisar();
  expect([recibidas().map(({ id }) => id), await esperan()]).toEqual([['a'], []]);
});

test('a sale whose answer was lost is in doubt, also when a full disk lets the register note nothing', async () => {
  const { caja, linea, vender, recibidas } = await localConCaja();
  const cola = archivo(caja, 'pendientes.db');
  const tablas = ['en_duda', 'pendientes'];
  // With both tables closed to inserts, the register can neither note that the sale is in doubt
  // nor queue it. It must not claim a sale or a failure then, so it answers 504.
  for (const t of tablas) alterar(cola, `CREATE TRIGGER ${t}_llena BEFORE INSERT ON ${t} ${NO_ENTRA}`);
  linea.fallar(pierde, { ruta: '/api/ventas' });
  expect((await vender('a')).estado).toBe(504);
  await linea.reponer();
  await caja.revisar();
  // The main PC did get 'a' the first time. Sending it again with the same id gives the seller an
  // answer, and the list still holds one sale.
  expect([(await vender('a')).estado, recibidas().map(({ id }) => id)]).toEqual([201, ['a']]);
});

test('a refusal holds back no other sale, a fault ends the pass, and the till closes only on an empty queue', async () => {
  const { caja, linea, vender, recibidas, esperan } = await localConCaja();
  await linea.cortar();
  for (const id of ['a', 'b', 'c']) await vender(id);
  await linea.reponer();
  // `veces: 1` spends the fault on the first sale sent, which tells the two kinds of failure
  // apart: had the pass gone on after the 500, 'b' and 'c' would have gone through and one sale
  // would wait, not three.
  const primera = { ruta: RUTAS.ventaSinConexion, veces: 1 };
  linea.fallar(rechaza(500), primera);
  expect(await caja.revisar()).toMatchObject({
    pendientes: 3,
    ultimoError: 'Una venta hecha sin conexión no se pudo pasar: la PC principal no la aceptó',
  });

  const cerrar = () => caja.dueno.post('/caja/cerrar', { contadoCentavos: 3000 });
  // Closing the till runs a pass first. 'a' is refused, 'b' and 'c' get through, and the closing
  // stops because 'a' still waits. Its two attempts are the 500 before and this 400.
  linea.fallar(rechaza(400, 'No va.'), primera);
  expect(negativa(await cerrar())).toBe(
    '409 Todavía hay ventas sin conexión que no llegaron a la PC principal.',
  );
  expect((await caja.nadie.get('/caja-conectada/pendientes')).cuerpo).toMatchObject([
    { id: 'a', error: 'No va.', intentos: 2 },
  ]);
  // The refusal is used up, so this closing passes 'a' as well. The expected cash is 3 × 1000, and
  // 'a' comes last in the list because the others went ahead of it.
  expect((await cerrar()).cuerpo).toMatchObject({ efectivoEsperadoCentavos: 3000 });
  expect([recibidas().map(({ id }) => id), await esperan()]).toEqual([['b', 'c', 'a'], []]);
});

test('while the main PC has no room no waiting sale can be discarded, and the register says whose disk it is', async () => {
  const { caja, linea, vender, esperan } = await localConCaja();
  await linea.cortar();
  await vender('a');
  await linea.reponer();
  // A full disk says nothing about the sale itself, so it doesn't count as an attempt. That is why
  // the discard below is told that the sale hasn't been tried yet: it would pass as soon as there
  // is room.
  linea.fallar(rechaza(507, 'El disco de la PC principal está lleno.'), { ruta: RUTAS.ventaSinConexion });
  expect((await caja.revisar()).ultimoError).toContain('El disco de la PC principal está lleno');
  const descarte = await caja.dueno.post('/caja-conectada/pendientes/a/descartar', { motivo: 'No pasa' });
  expect(negativa(descarte)).toBe('400 Esa venta todavía no se intentó pasar.');
  await linea.reponer();
  expect((await caja.revisar()).ultimoError).toBeNull();
  expect(await esperan()).toEqual([]);
});

test('the owner enters a refused sale again, and the first can no longer go through', async () => {
  const { comercio, caja, linea, alfajor, vender, recibidas, esperan } = await localConCaja();
  const chicle = producto(comercio.db, 'Chicle', { precioCentavos: 200 });
  await caja.revisar();
  await linea.cortar();
  // 2 × 1000 less 100, plus 200 for the Chicle, comes to 2100. The payment offered below for
  // entering the sale again stays at that sum, even though one of its lines can't be offered.
  const items = [
    { varianteId: alfajor, cantidad: 2, descuentoCentavos: 100 },
    { varianteId: unica(chicle), cantidad: 1 },
  ];
  const { fecha } = (await vender('a', { items, cliente: 'Eva' })).cuerpo;
  const renglones = (quien = caja.dueno, id = 'a') => quien.get(`/caja-conectada/pendientes/${id}/renglones`);
  expect(negativa(await renglones())).toBe('400 Esa venta todavía no se intentó pasar.');
  expect(negativa(await renglones(caja.dueno, 'z'))).toBe('404 Esa venta ya no está esperando.');
  expect(negativa(await renglones(caja.nadie))).toBe('403 Sólo el dueño puede cargar de nuevo una venta.');

  await linea.reponer();
  linea.fallar(rechaza(400, 'No va.'), { ruta: RUTAS.ventaSinConexion });
  const reiniciada = await caja.reiniciar();
  // The article is switched off in the register's copy alone. Its line can't be entered again, so
  // it is counted in `faltan` and named in `faltantes`, and isn't dropped in silence.
  alterar(archivo(caja, 'tvl.db'), `UPDATE productos SET activo = 0 WHERE id = ${chicle.id}`);
  await reiniciada.revisar();
  const dueno = await reiniciada.entrar(caja.dueno.id, '1234');
  expect((await renglones(dueno)).cuerpo).toEqual({
    renglones: [
      {
        varianteId: alfajor,
        productoId: 1,
        nombre: 'Alfajor',
        unidad: 'u',
        precioCentavos: 1000,
        cantidad: 2,
        descuento: 100,
        precioFijo: true,
        controlaStock: true,
      },
    ],
    cliente: 'EVA',
    pagos: [{ medio: 'efectivo', importeCentavos: 2100 }],
    fecha,
    faltan: 1,
    faltantes: ['1 × Chicle'],
  });

  // The refused 'a' may be replaced only with connection. Made from the copy, the new sale would
  // share its id with the one still in the queue, and the main PC would have to choose between
  // them.
  await linea.cortar();
  expect((await vender('a', {}, dueno)).estado).toBe(503);
  await linea.reponer();
  linea.fallar(rechaza(400, 'No va.'), { ruta: RUTAS.ventaSinConexion, veces: 1 });
  await reiniciada.revisar();
  // The new sale takes the id of the old one and drives it out of the queue. The main PC ends up
  // with a single 'a' of 1000, made with connection, and the first one of 2100 never arrives.
  expect([(await vender('a', {}, dueno)).estado, await esperan()]).toEqual([201, []]);
  expect((await reiniciada.revisar()).ultimoError).toBeNull();
  expect(recibidas()).toEqual([{ id: 'a', total: 1000, sinConexion: 0 }]);
});

test('a sale is discarded with a reason, never under a pass that gets it through, and leaves the copy', async () => {
  const { caja, linea, vender, recibidas } = await localConCaja();
  const descartar = (id: string, motivo: unknown, quien = caja.dueno) =>
    quien.post(`/caja-conectada/pendientes/${id}/descartar`, { motivo });
  await caja.revisar();
  await linea.cortar();
  await vender('a');
  expect(negativa(await descartar('a', 'porque sí'))).toBe('400 Esa venta todavía no se intentó pasar.');
  await linea.reponer();
  linea.fallar(rechaza(400, 'No va.'), { ruta: RUTAS.ventaSinConexion });
  await caja.revisar();
  // ' ok ' is down to two characters once its spaces are gone, which is too short for a reason,
  // and the other three aren't text at all. Each must be refused without touching the sale.
  for (const motivo of [' ok ', null, 1234, {}]) {
    expect(negativa(await descartar('a', motivo))).toBe('400 Escribí por qué la descartás.');
  }
  expect(negativa(await descartar('a', 'porque sí', caja.nadie))).toBe(
    '403 Sólo el dueño puede descartar una venta.',
  );
  // The reason is trimmed before it is cut to 200 characters, so the leading space takes no place
  // and 200 of the 300 letters remain. It is stored next to the last refusal of the main PC.
  expect((await descartar('a', ` ${'x'.repeat(300)}`)).cuerpo).toEqual([]);
  expect(leerDe(archivo(caja, 'pendientes.db'), 'SELECT error || motivo FROM descartadas')).toEqual([
    `No va.${'x'.repeat(200)}`,
  ]);
  expect((await caja.revisar()).ultimoError).toBeNull();
  await linea.cortar();
  // The copy had made the sale too, so discarding has to remove it there as well as from the
  // queue.
  expect((await caja.dueno.get('/ventas')).cuerpo).toEqual([]);

  await vender('b');
  await linea.reponer();
  linea.fallar(rechaza(400, 'No va.'), { ruta: RUTAS.ventaSinConexion, veces: 1 });
  await caja.revisar();
  // Two gates fix the order of events: `enViaje` opens when the sale has reached the line, and
  // `pedido` holds it there until the discard has been asked for. Without them the discard might
  // come before or after the pass.
  const [enViaje, pedido] = [compuerta(), compuerta()];
  linea.fallar(({ pasar }) => Promise.resolve(enViaje.abrir()).then(() => pedido.abierta.then(pasar)), {
    ruta: RUTAS.ventaSinConexion,
  });
  const pasada = caja.revisar();
  await enViaje.abierta;
  const descarte = descartar('b', 'la cargué a mano');
  // The discard can't be awaited here, since it waits for the pass, which waits for `pedido`.
  // These two round trips give it time to reach the register before the sale is let through.
  await caja.nadie.get('/caja-conectada').then(() => caja.nadie.get('/caja-conectada'));
  pedido.abrir();
  expect(negativa(await descarte)).toBe('404 Esa venta ya no está esperando.');
  await pasada;
  expect(recibidas()).toMatchObject([{ id: 'b' }]);
});

test.each([
  ['sent again', RUTAS.ventaSinConexion],
  ['entered again', '/api/ventas'],
])('a refused sale that was %s without an answer is not discarded, even after a restart', async (_, ruta) => {
  const { caja, linea, vender, recibidas, esperan } = await localConCaja();
  await linea.cortar();
  await vender('a');
  await linea.reponer();
  linea.fallar(rechaza(400, 'No va.'), { ruta: RUTAS.ventaSinConexion, veces: 1 });
  await caja.revisar();
  linea.fallar(pierde, { ruta });
  // Either way the main PC gets the sale and its answer is lost: the register sends it by itself
  // in a pass, or the seller enters it again under the same id. The earlier refusal then no longer
  // proves that the main PC doesn't have it.
  await (ruta === RUTAS.ventaSinConexion ? caja.revisar() : vender('a'));

  // The line is cut before the restart so that the register can't settle the doubt by asking. It
  // has to have the doubt on disk, and answers 504 to the discard.
  await linea.cortar();
  const reiniciada = await caja.reiniciar();
  const dueno = await reiniciada.entrar(caja.dueno.id, '1234');
  const descarte = await dueno.post('/caja-conectada/pendientes/a/descartar', { motivo: 'La cargo a mano' });
  expect(descarte.estado).toBe(504);
  await linea.reponer();
  await reiniciada.revisar();
  expect([recibidas().length, await esperan()]).toEqual([1, []]);
});

test('after a restore, a waiting sale is never booked to whatever took the ids of its articles or its customer', async () => {
  const { comercio, caja, linea, alfajor, vender, recibidas } = await localConCaja('ferreteria');
  const { db, dueno } = comercio;
  // Makes an article, a customer and an order with a deposit, and gives back their ids. Called
  // once before the restore and once after it, it hands the same ids to different things.
  const cargar = async (articulo: string, nombre: string) => ({
    varianteId: unica(producto(db, articulo, { precioCentavos: 200, stockInicial: 10 })),
    clienteId: (await bien(dueno.post('/clientes', { nombre }))).id,
    refId: (
      await bien(
        dueno.post('/encargos', { cliente: nombre, descripcion: 'x', sena_centavos: 1000, medio: 'debito' }),
      )
    ).id,
  });
  const respaldo = await copiaManual(dueno);
  const { varianteId, clienteId, refId } = await cargar('Clavo', 'EVA PAZ');
  await caja.revisar();
  await linea.cortar();
  const items = [varianteId, alfajor].map((id) => ({ varianteId: id, cantidad: 1 }));
  await bien(vender('a', { items, clienteId }));
  await bien(vender('b', { clienteId, pagos: [{ medio: 'sena_encargo', refId, importeCentavos: 1000 }] }));

  await bien(dueno.post('/copias/restaurar', respaldo));
  // Checks that the ids really were taken again. Without that the rest would pass without proving
  // anything.
  expect(await cargar('Taladro', 'LUIS SOSA')).toEqual({ varianteId, clienteId, refId });
  await linea.reponer();
  await caja.revisar();
  // 'a' holds an article whose id now means Taladro, so it is refused whole and that stock stays
  // at 10. 'b' sells an article that the backup had too, so it goes through.
  expect([recibidas().map(({ id }) => id), leerStock(db, varianteId)]).toEqual([['b'], 10]);
  expect((await dueno.get('/ventas/1')).cuerpo).toMatchObject({ cliente: 'EVA PAZ', clienteId: null });
  expect(dato(db, sql`SELECT estado FROM encargos`)).not.toBe('entregado');
  // The order under that id belongs to someone else now, so the deposit of 1000 isn't taken from
  // it. The sale is booked all the same, and the sum is left as a difference for the owner.
  expect(columna(db, sql`SELECT importe_centavos FROM diferencias_sin_conexion`)).toEqual([1000]);
  const deNuevo = await bien(caja.dueno.get('/caja-conectada/pendientes/a/renglones'));
  expect([deNuevo.renglones.length, deNuevo.faltan, deNuevo.clienteId]).toEqual([1, 1, undefined]);
});

test('every restore gets the sales back that the register made without connection, once each', async () => {
  const { comercio, caja, linea, vender, recibidas } = await localConCaja();
  const { dueno } = comercio;
  // Runs two passes after each restore and returns the ids at the main PC. A sale that was sent by
  // both would appear twice in the list.
  const volverA = async (copia: object) => {
    await bien(dueno.post('/copias/restaurar', copia));
    await caja.revisar();
    await caja.revisar();
    return recibidas().map(({ id }) => id);
  };
  const vacia = await copiaManual(dueno);
  await linea.cortar();
  await bien(vender('a'));
  await linea.reponer();
  await caja.revisar();
  const conUna = await copiaManual(dueno);

  // 'a' had already left the queue when this backup was put back. The register therefore has to
  // keep what it delivered, and queue it again when the main PC turns out to be without it.
  expect(await volverA(vacia)).toEqual(['a']);
  await linea.cortar();
  await bien(vender('b'));
  await linea.reponer();
  await caja.revisar();
  expect(await volverA(conUna)).toEqual(['a', 'b']);
  expect((await volverA(vacia)).sort()).toEqual(['a', 'b']);
  expect((await caja.revisar()).pendientes).toBe(0);
});

test('a sale that had been annulled is told of when a restore brings it back', async () => {
  const { comercio, caja, linea, vender, recibidas } = await localConCaja();
  const { dueno } = comercio;
  const vacia = await copiaManual(dueno);
  await linea.cortar();
  for (const id of ['anulada', 'buena']) await bien(vender(id));
  await linea.reponer();
  await caja.revisar();
  const conLasDos = await copiaManual(dueno);
  await bien(dueno.post('/ventas/1/anular', { motivo: 'No lo llevó' }));
  await caja.revisar();
  // The first backup has neither sale, so the register sends both again; the second has both, but
  // from before the annulment. In either case sale 1 stands as valid again and the owner has to
  // hear of it.
  for (const copia of [vacia, conLasDos]) {
    await bien(dueno.post('/copias/restaurar', copia));
    await caja.revisar();
    expect(recibidas().map(({ id }) => id)).toEqual(['anulada', 'buena']);
    expect((await bien(dueno.get('/inicio/revisar'))).diferencias).toMatchObject([
      { ventaNumero: 1, detalle: expect.stringContaining('Se había anulado'), importeCentavos: 1000 },
    ]);
    // Annuls the sale anew and lets the register learn of it, so that the second backup starts
    // from the same state as the first.
    await bien(dueno.post('/ventas/1/anular', { motivo: 'No lo llevó' }));
    await caja.revisar();
  }
});

test('after a restore, the invoice of a sale that may have reached the main PC before waits for a person', async () => {
  const { comercio, caja, linea, vender, recibidas } = await localConCaja();
  const { db, dueno } = comercio;
  await dueno.put('/comercio/funciones', { funcion: 'factura_electronica', usar: true });
  await caja.revisar();
  const respaldo = await copiaManual(dueno);
  // The main PC books this sale and its invoice, but the register never hears so. It makes the
  // sale from its copy, and can't tell later whether the invoice was issued before the restore.
  linea.fallar(pierde, { ruta: '/api/ventas' });
  await bien(vender('llegó', { facturar: true }));
  await linea.cortar();
  await bien(vender('nunca salió', { facturar: true }));
  expect(columna(db, sql`SELECT estado FROM comprobantes`)).toEqual(['pendiente']);

  await bien(dueno.post('/copias/restaurar', respaldo));
  await linea.reponer();
  await caja.revisar();
  expect(recibidas().map(({ id }) => id)).toEqual(['llegó', 'nunca salió']);
  // A next attempt in the year 9999 keeps the first invoice from going out by itself, since it
  // might be a second one for the same sale. The other sale never left the register before the
  // restore, so its invoice is free to go at once.
  expect(filas(db, sql`SELECT estado, proximo_intento FROM comprobantes ORDER BY id`)).toEqual([
    expect.objectContaining({ estado: 'pendiente', proximo_intento: expect.stringMatching(/^9999/) }),
    { estado: 'pendiente', proximo_intento: null },
  ]);
});

test("after a restore, a waiting sale neither takes another customer's layaway nor passes for another person's", async () => {
  const { comercio, caja, linea, alfajor, vender } = await localConCaja('ropa');
  const { db, dueno } = comercio;
  const reservar = async (cliente: string) => {
    const items = [{ varianteId: alfajor, cantidad: 3 }];
    return bien(dueno.post('/senas', { cliente, items, medio: 'debito', senaCentavos: 3000 }));
  };
  const respaldo = await copiaManual(dueno);
  const sena = await reservar('Eva Paz');
  const [beto, carla] = [
    await comercio.empleado({ ventas: 'ver' }, 'Beto Ruiz'),
    await comercio.empleado({ ventas: 'ver' }, 'Carla Gil'),
  ];
  await caja.revisar();
  await linea.cortar();
  // The layaway covers the whole price, 3 × 1000. After the restore its id belongs to Luis Sosa,
  // so neither his articles nor his deposit may be used up by Eva Paz's sale.
  const items = [{ varianteId: alfajor, cantidad: 3, senaItemId: sena.items[0].id }];
  const pagos = [{ medio: 'sena', refId: sena.id, importeCentavos: 3000 }];
  await bien(vender('a', { items, pagos, vendedorId: beto.id }));
  for (const [id, quien] of Object.entries({ b: beto, c: carla })) {
    await bien(vender(id, {}, await caja.entrar(quien.id, '5678')));
  }

  await bien(dueno.post('/copias/restaurar', respaldo));
  expect((await reservar('Luis Sosa')).id).toBe(sena.id);
  // Carla gets the id that Beto had. His sale must not be booked to her, so it is refused; hers is
  // recognised by the person and not by the number, and arrives under her name although her id has
  // changed.
  expect((await comercio.empleado({ ventas: 'ver' }, 'Carla Gil')).id).toBe(beto.id);
  await linea.reponer();
  expect((await caja.revisar()).ultimoError).toMatch('No encontramos a la persona que hizo la venta.');
  expect((await dueno.get('/ventas')).cuerpo).toMatchObject([
    { totalCentavos: 1000, usuario: 'CARLA GIL' },
    { totalCentavos: 3000, vendedor: null },
  ]);
  // Of 100 pieces, 3 are set aside for Luis Sosa, 3 went with 'a' and 1 with Carla's sale, which
  // leaves 93. Luis's layaway is still open.
  expect([dato(db, sql`SELECT estado FROM senas`), leerStock(db, alfajor)]).toEqual(['apartada', 93]);
  expect(desordenes(db)).toEqual([]);
});

test('a removed register sells no more, and its owner can still see to its waiting sale and unlink it', async () => {
  const { comercio, caja, linea, vender } = await localConCaja();
  await linea.cortar();
  await comercio.dueno.delete(`/red/puestos/${caja.puestoId}`);
  // The register was removed while it was cut off and can't know it yet, so it still sells from
  // its copy. It finds out in the pass after the restart.
  await vender('a');
  await linea.reponer();
  const quitada = await caja.reiniciar();
  await quitada.revisar();
  expect((await quitada.nadie.get('/estado')).cuerpo.puesto).toMatchObject({
    conectado: false,
    quitada: true,
    ultimoError: 'La PC principal desconectó esta caja. Conectala de nuevo desde Configuración.',
  });

  const dueno = await quitada.entrar(caja.dueno.id, '1234');
  for (const respuesta of [await vender('b', {}, dueno), await dueno.get('/productos')]) {
    expect(negativa(respuesta)).toBe('401 Esta caja no está conectada a la PC principal.');
  }
  expect((await dueno.get('/contexto')).estado).toBe(200);
  // Unlinking would abandon the sale that waits, so it is refused until the queue is empty. That
  // is why the lines of a waiting sale and the discard must keep working on a removed register.
  expect(negativa(await dueno.post('/caja-conectada/desconectar'))).toBe(
    '400 Hay ventas hechas sin conexión que todavía no llegaron a la principal.',
  );
  expect((await dueno.get('/caja-conectada/pendientes/a/renglones')).cuerpo.renglones).toHaveLength(1);
  await bien(dueno.post('/caja-conectada/pendientes/a/descartar', { motivo: 'La cargué a mano' }));
  expect((await dueno.post('/caja-conectada/desconectar')).cuerpo).toEqual({ conectada: false });
});

test('the owner of a removed register is told which of its waiting sales the main PC may have', async () => {
  const { comercio, caja, linea, vender } = await localConCaja();
  linea.fallar(pierde, { veces: 1 });
  const primera = await vender('a');
  await linea.cortar();
  // The copy made the sale when the answer was lost. Sent again during the cut, it gets that same
  // answer.
  expect((await vender('a')).cuerpo).toEqual(primera.cuerpo);
  await vender('b');
  await comercio.dueno.delete(`/red/puestos/${caja.puestoId}`);
  await linea.reponer();
  await caja.revisar();
  // Both sales wait, but only 'a' was ever sent, so only for 'a' is the owner warned that the main
  // PC may already have it.
  expect((await caja.dueno.get('/caja-conectada/pendientes')).cuerpo).toMatchObject([
    { id: 'a', error: expect.stringContaining('Esta venta pudo haber llegado') },
    { id: 'b', error: 'Esta caja no está conectada a la PC principal.' },
  ]);
  // On a register that is still connected a sale in doubt can't be discarded. This one can never
  // ask the main PC again, so the decision is left to the owner, who has been warned.
  await bien(caja.dueno.post('/caja-conectada/pendientes/a/descartar', { motivo: 'Ya estaba' }));
});

test('a voucher and a layaway that were charged without connection are used up at the main PC', async () => {
  const { comercio, caja, linea, alfajor, vender } = await localConCaja('ropa');
  const { db, dueno } = comercio;
  const regalar = () =>
    bien(dueno.post('/vales', { tipo: 'regalo', importeCentavos: 1500, medio: 'debito' }));
  const [vale, gastado] = [await regalar(), await regalar()];
  const reserva = {
    cliente: 'Eva Paz',
    items: [{ varianteId: alfajor }],
    medio: 'efectivo',
    senaCentavos: 400,
  };
  const sena = await bien(dueno.post('/senas', reserva));
  await caja.revisar();
  await linea.cortar();

  const conVale = ({ codigo }: { codigo: string }) => ({
    pagos: [{ medio: 'vale', codigo, importeCentavos: 1000 }],
  });
  await bien(vender('a', conVale(vale)));
  // The second voucher of 1500 is spent twice: 1000 here without connection, and 1000 at the main
  // PC just after. When this sale arrives 500 are left, so the voucher ends at 0 and the other 500
  // become a difference. The first voucher, used once, keeps 500.
  await bien(vender('b', conVale(gastado)));
  await bien(vender('', conVale(gastado), dueno));
  await bien(
    vender('c', {
      items: [{ varianteId: alfajor, cantidad: 1, senaItemId: sena.items[0].id }],
      pagos: [
        { medio: 'sena', refId: sena.id, importeCentavos: 400 },
        { medio: 'efectivo', importeCentavos: 600 },
      ],
    }),
  );
  await linea.reponer();
  expect((await caja.revisar()).pendientes).toBe(0);
  expect(columna(db, sql`SELECT saldo_centavos FROM vales ORDER BY id`)).toEqual([500, 0]);
  expect(columna(db, sql`SELECT importe_centavos FROM diferencias_sin_conexion`)).toEqual([500]);
  expect([dato(db, sql`SELECT estado FROM senas`), leerStock(db, alfajor)]).toEqual(['retirada', 96]);
  expect(desordenes(db)).toEqual([]);
});

test('the owner is told what a customer paid twice: at the main PC, and at a register that could not know', async () => {
  const { comercio, caja, linea, alfajor, vender } = await localConCaja('ropa');
  const { dueno } = comercio;
  const items = [{ varianteId: alfajor }];
  const apartar = () =>
    bien(dueno.post('/senas', { cliente: 'Eva Paz', items, medio: 'efectivo', senaCentavos: 400 }));
  const reservas = [await apartar(), await apartar()];
  await caja.revisar();
  await linea.cortar();
  const [sena] = reservas;
  // The register is cut off by now and still believes that only the first 400 were paid. It goes
  // on to charge 600 more, so 400 + 500 + 600 makes 1500 for an article of 1000, and 500 have to
  // go back to the customer.
  await bien(dueno.post(`/senas/${sena.id}/pago`, { medio: 'efectivo', importeCentavos: 500 }));
  for (const { id, items } of reservas) {
    await bien(
      vender(`reserva-${id}`, {
        items: [{ varianteId: alfajor, cantidad: 1, senaItemId: items[0].id }],
        pagos: [
          { medio: 'sena', refId: id, importeCentavos: 400, saldoMostradoCentavos: 400 },
          { medio: 'efectivo', importeCentavos: 600 },
        ],
      }),
    );
  }
  await linea.reponer();
  await caja.revisar();
  // The array must match in length, so the second layaway, which had no payment at the main PC,
  // may not raise a difference.
  expect((await dueno.get('/inicio/revisar')).cuerpo.diferencias).toMatchObject([
    { ventaNumero: 1, detalle: expect.stringContaining('Devolvele lo que sobró'), importeCentavos: 500 },
  ]);
  expect((await dueno.get(`/senas/${sena.id}`)).cuerpo.sobraCentavos).toBe(500);
});

test("a customer order's deposit and an invoice go with the sale, and only the main PC invoices", async () => {
  const { comercio, caja, linea, vender } = await localConCaja('ferreteria');
  const { db, dueno } = comercio;
  const pedido = { cliente: 'Eva Paz', descripcion: 'Canilla', sena_centavos: 1000, medio: 'efectivo' };
  const encargo = await bien(dueno.post('/encargos', pedido));
  await dueno.put('/comercio/funciones', { funcion: 'factura_electronica', usar: true });
  await caja.revisar();
  await linea.cortar();
  const receptor = {
    condicionIva: 'consumidor_final',
    docTipo: 'DNI',
    docNumero: '30111222',
    nombre: 'Eva Paz',
  };
  const pagos = [{ medio: 'sena_encargo', refId: encargo.id, importeCentavos: 1000 }];
  const [enLaCopia] = (await bien(vender('a', { pagos, facturar: true, receptor }))).comprobantes;
  await linea.reponer();
  // Entered again, it would still owe that invoice.
  linea.fallar(rechaza(400), { ruta: RUTAS.ventaSinConexion, veces: 1 });
  await caja.revisar();
  const deNuevo = await bien(caja.dueno.get('/caja-conectada/pendientes/a/renglones'));
  // What the owner needs to enter the sale again includes who the invoice was for and that an
  // order's deposit was used, since neither can be seen from the lines.
  expect([deNuevo.receptor, deNuevo.papel]).toEqual([enLaCopia.receptor, 'un encargo']);
  await caja.revisar();
  expect(dato(db, sql`SELECT estado FROM encargos`)).toBe('entregado');
  expect((await dueno.get('/ventas/1')).cuerpo.comprobantes).toMatchObject([
    { receptor: enLaCopia.receptor },
  ]);
  // The invoice in the copy is merely pending: the register keeps the customer's data and the main
  // PC does the invoicing.
  expect(enLaCopia).toMatchObject({
    estado: 'pendiente',
    receptor: { nombre: expect.stringMatching(/eva paz/i) },
  });
});

test('a work order that was charged without connection is delivered at the main PC', async () => {
  const taller = await tallerDePrueba('taller');
  const filtro = taller.articulo('Filtro', 1500, { stockInicial: 10 });
  const renglones = [
    { varianteId: filtro.varianteId, cantidad: 2 },
    { descripcion: 'Frenos', precioCentavos: 8000 },
  ];
  const { id } = await bien(taller.abrir({ renglones }));
  await bien(taller.pasar(id, 'en_taller'));
  await bien(taller.pasar(id, 'terminada'));
  const caja = await cajaDePrueba(taller);
  await caja.linea.cortar();
  // 2 × 1500 for the filters and 8000 for the labour make 11,000.
  expect(await bien(taller.cobrar(id, {}, caja.dueno))).toMatchObject({
    sinConexion: true,
    totalCentavos: 11_000,
  });
  // The copy has made the article of labour, under an id that the main PC gives to another.
  const bujia = taller.articulo('Bujía', 900, { stockInicial: 4 });
  // Under that id the copy would sell the labour and not the Bujía. The register refuses with a
  // 503 and doesn't guess which of the two is meant.
  const suelta = { items: [{ varianteId: bujia.varianteId, cantidad: 1 }] };
  expect((await caja.dueno.post('/ventas', suelta)).estado).toBe(503);
  await caja.linea.reponer();
  expect((await caja.revisar()).ultimoError).toBeNull();
  expect(columna(taller.db, sql`SELECT detalle FROM diferencias_sin_conexion`)).toEqual([]);
  expect(fila(taller.db, sql`SELECT estado, venta_id FROM ordenes_trabajo`)).toEqual({
    estado: 'entregada',
    venta_id: 1,
  });
  // The order used 2 of the 10 filters. The 4 of Bujía are untouched, so the labour line wasn't
  // booked to the article that took its id.
  expect([filtro, bujia].map(({ varianteId }) => leerStock(taller.db, varianteId))).toEqual([8, 4]);
  expect(desordenes(taller.db)).toEqual([]);
});

test('a work order that was priced anew meanwhile arrives as it was charged, and the owner is told', async () => {
  const taller = await tallerDePrueba('taller');
  const { varianteId } = taller.articulo('Filtro', 1500, { stockInicial: 10 });
  const renglones = (cantidad: number, precioCentavos: number) => [
    { varianteId, cantidad },
    { descripcion: 'Frenos', precioCentavos },
  ];
  const { id } = await bien(taller.abrir({ renglones: renglones(2, 8000) }));
  await bien(taller.pasar(id, 'terminada'));
  const caja = await cajaDePrueba(taller);
  await caja.linea.cortar();
  await bien(taller.cobrar(id, {}, caja.dueno));
  // The order now asks for 3 filters and 9000 of labour, 13,500 in all, but the customer has
  // already paid 11,000 for the old one.
  await bien(taller.dueno.put(`/ordenes/${id}`, { renglones: renglones(3, 9000) }));
  await caja.linea.reponer();
  await caja.revisar();
  expect(columna(taller.db, sql`SELECT total_centavos FROM ventas`)).toEqual([11_000]);
  expect(columna(taller.db, sql`SELECT detalle FROM diferencias_sin_conexion`)).toEqual([
    'Orden de trabajo: La venta no tiene todos los renglones de la orden.',
  ]);
  // The stock falls by the 2 filters that were sold, not by the 3 that the order now lists.
  expect([leerStock(taller.db, varianteId), desordenes(taller.db)]).toEqual([8, []]);
});
