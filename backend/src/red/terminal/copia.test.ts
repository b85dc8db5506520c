/*
 * Runs a main PC and a connected register against each other, and checks that the register's copy
 * of the database stays faithful through changes, cuts, damage and swaps. Tests get both ends and
 * the line between them from localConCaja, change data through the API or straight in the
 * database, and call caja.revisar() to make the register check and renew its copy.
 * diferenciasConLaCopia then compares the two databases, where an empty list means equal. The line
 * records its requests and can be cut or made to fail; reads through the register after
 * linea.cortar() can only come from the copy.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { localConCaja, type PcEnLaRed } from '#pruebas/cajaConectada.ts';
import { diferenciasConLaCopia } from '#pruebas/copiaFiel.ts';
import { compuerta, contenidosEn, copiaManual, leerDe } from '#pruebas/copias.ts';
import { romperTabla } from '#pruebas/danos.ts';
import { calla, type Linea, pierde } from '#pruebas/linea.ts';
import type { Persona } from '#pruebas/servidor.ts';
import { abrirBase, type Base } from '../../db/conexion.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../../lib/nucleo/ajustes.ts';
import { campos } from '../../lib/nucleo/entrada.ts';
import { RUTAS } from '../protocolo.ts';

/**
 * Without archivo this is the folder itself, since join ignores an empty segment.
 */
const enLaCopia = ({ carpeta }: PcEnLaRed, archivo = '') => join(carpeta, 'copia-de-la-principal', archivo);
/**
 * Counts the requests for copy stretches since pedidos was last emptied, so tests compare it
 * before and after.
 */
const tramos = ({ pedidos }: Linea) => pedidos.filter(({ r }) => r === RUTAS.copia).length;
const cuantasVe = async (quien: Persona) => (await quien.get('/ventas')).cuerpo.length;

/** Some two megabytes: a copy of them takes several requests. */
function llenarDeClientes(db: Base): void {
  // hex doubles the 500 random bytes to 1000 characters, and 2000 rows of them make the two
  // megabytes.
  ejecutar(
    db,
    sql`INSERT INTO clientes (nombre, notas, creado, actualizado)
        WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2000)
        SELECT 'CLIENTE ' || i, hex(randomblob(500)), '', '' FROM n`,
  );
}

/** The main PC forgets what its registers had. */
async function otraSerie(dueno: Persona): Promise<void> {
  // Off first and on last: the register needs the network on again to reach the main PC, and its
  // next check has to make a whole new copy.
  for (const activa of [false, true]) await dueno.put('/red', { activa });
}

test('a copy follows whatever changes, and only that travels', async () => {
  const { comercio, caja, linea, alfajor, vender } = await localConCaja('supermercado');
  const { db, dueno } = comercio;
  // Drops the requests of the pairing and the first copy, which rightly started from the
  // beginning.
  linea.pedidos.length = 0;
  llenarDeClientes(db);
  await caja.revisar();
  // A copy request without posicion asks for a copy from its beginning. None may appear: even two
  // megabytes of new rows must arrive as changes to the copy that is there.
  const desdeElComienzo = linea.pedidos.filter(({ r, c }) => r === RUTAS.copia && !c?.includes('posicion'));
  expect([desdeElComienzo, diferenciasConLaCopia(db, caja.carpeta)]).toEqual([[], []]);

  await vender('a');
  await dueno.patch('/productos/1', { nombre: 'Alfajor triple' });
  await dueno.delete('/clientes/7');
  const { id } = (await dueno.post('/recuentos', { nombre: 'De todo' })).cuerpo;
  // The second takes the place of the first, which is gone without being deleted.
  for (const contado of [5, 7]) await dueno.post(`/recuentos/${id}/contar`, { varianteId: alfajor, contado });
  await dueno.post(`/recuentos/${id}/quitar`, { varianteId: alfajor });
  const antes = tramos(linea);
  await caja.revisar();
  await caja.revisar();
  // Two checks, one request: the first brings all the changes together, and the second finds
  // nothing new to ask for.
  expect([tramos(linea) - antes, diferenciasConLaCopia(db, caja.carpeta)]).toEqual([1, []]);
  await linea.cortar();
  expect((await caja.dueno.get('/productos?q=triple')).cuerpo.total).toBe(1);
});

test('a register sells without the line with the settings of a moment ago', async () => {
  const { comercio, caja, linea, alfajor, vender } = await localConCaja();
  const { dueno } = comercio;
  // Each entry changes one setting through the API, and its key names the case when an expectation
  // fails. 'su ticket' is the odd one out, sent by way of the register instead of the main PC.
  const cambiar: Record<string, () => ReturnType<Persona['put']>> = {
    funciones: () => dueno.put('/comercio/funciones', { funcion: 'fiado', usar: false }),
    medios: () => dueno.put('/ventas/medios', [{ id: 'credito', recargo: 20 }]),
    ticket: () => dueno.put('/ventas/ticket', { pie: 'Volvé pronto' }),
    'su ticket': () => caja.dueno.put('/ventas/ticket', { ancho: 58 }),
    facturación: () => dueno.put('/ventas/facturacion', { modo: 'nunca' }),
    recargas: () => dueno.put('/cobros/recargas/config', { empresas: ['SUBE'], comision: 2 }),
    cuotas: () => dueno.put('/comercio/cuotas', [{ cuotas: 3, recargo: 15 }]),
    redondeo: () => dueno.put('/comercio/redondeo', { redondeo: 'cien' }),
    'ganancia mínima': () => dueno.put('/comercio/margen-minimo', { porcentaje: 12 }),
    comercio: () => dueno.patch('/comercio', { telefono: '11 5555-0000' }),
    teclas: () => dueno.put('/ventas/teclas', { variantes: [alfajor] }),
    listas: () => dueno.post('/catalogos/listas', { nombre: 'Gremio' }),
    'nombre de una lista': () => dueno.patch('/catalogos/listas/2', { nombre: 'Mayorista' }),
    promociones: () =>
      dueno.post('/promociones', {
        ...{ nombre: '2x1', tipo: 'nxm', lleva: 2, paga: 1 },
        productos: [{ productoId: 1 }],
      }),
  };
  for (const [que, hacer] of Object.entries(cambiar)) {
    expect((await hacer()).estado, que).toBeLessThan(300);
    // A check after every change, so that a setting that doesn't travel is caught by itself and
    // not hidden by the next one.
    await caja.revisar();
    expect(diferenciasConLaCopia(comercio.db, caja.carpeta), que).toEqual([]);
  }
  await linea.cortar();
  // The 20 % surcharge set under medios must apply without the line: 1000 cents on credit give 200
  // of surcharge.
  const venta = await vender('a', { pagos: [{ medio: 'credito', importeCentavos: 1000 }] });
  expect(venta.cuerpo).toMatchObject({ sinConexion: true, recargoCentavos: 200 });
});

test('what a register did by itself is as at the main PC once its sales are there', async () => {
  const { comercio, caja, linea, vender } = await localConCaja();
  const { db, dueno } = comercio;
  await linea.cortar();
  for (const id of ['a', 'b', 'c']) await vender(id);
  // Meanwhile the main PC gives the same ids out to others.
  await dueno.post('/ventas', { items: [{ varianteId: 1, cantidad: 9 }] });
  // The restart happens with the line still cut, so the three sales have to survive on disk. Until
  // the line is back the main PC sees only its own sale.
  await (await caja.reiniciar()).revisar();
  expect(await cuantasVe(dueno)).toBe(1);
  await linea.reponer();
  const pendientes = async () => (await caja.revisar()).pendientes;
  // Sending what waits may take more than one check, so it is repeated until nothing is pending.
  // Then the main PC has its own sale and the register's three, four in all.
  await expect.poll(pendientes).toBe(0);
  expect([await cuantasVe(dueno), diferenciasConLaCopia(db, caja.carpeta)]).toEqual([4, []]);
});

test('a new copy goes on where a cut left it, and the old one serves until it is whole', async () => {
  const { comercio, caja, linea, vender } = await localConCaja();
  await vender('a');
  await caja.revisar();
  llenarDeClientes(comercio.db);
  await otraSerie(comercio.dueno);
  linea.pedidos.length = 0;
  let pasan = 3;
  // The counter lets three stretches through (3, 2, 1) and rejects from the fourth on, which
  // leaves the new copy half made.
  linea.fallar(({ pasar }) => (pasan-- > 0 ? pasar() : Promise.reject(new Error('Se cortó'))), {
    ruta: RUTAS.copia,
  });
  await caja.revisar();
  await linea.cortar();
  // The sale is still read from the old copy while nueva.db waits beside it.
  expect([await cuantasVe(caja.dueno), existsSync(enLaCopia(caja, 'nueva.db'))]).toEqual([1, true]);

  // What changes behind the place that it has reached isn't lost.
  await comercio.dueno.patch('/clientes/1', { nombre: 'Eva Paz' });
  await linea.reponer();
  await (await caja.reiniciar()).revisar();
  const lugares = linea.pedidos.filter(({ r }) => r === RUTAS.copia).map(({ c }) => c);
  // Just one query may repeat, that of the stretch lost in the cut. Starting over after the
  // restart would ask for the earlier ones again as well.
  expect([lugares.length > 6, lugares.length - new Set(lugares).size]).toEqual([true, 1]);
  expect([diferenciasConLaCopia(comercio.db, caja.carpeta), existsSync(enLaCopia(caja, 'nueva.db'))]).toEqual(
    [[], false],
  );
});

test('a copy that can’t follow any more is made anew', async () => {
  const { comercio, caja, vender } = await localConCaja();
  const { db, dueno } = comercio;
  const respaldo = await copiaManual(dueno);
  await vender('a');
  // The copy must already hold the sale that the backup lacks, so that restoring takes the main PC
  // back behind it.
  await caja.revisar();
  // The cases run in this order on the same pair, each on the copy that the one before left
  // renewed.
  const casos: Record<string, () => unknown> = {
    'the main PC went back to a backup': () => dueno.post('/copias/restaurar', respaldo),
    'its tables changed': () => db.exec('ALTER TABLE clientes ADD COLUMN apodo TEXT'),
    'it has forgotten the changes': () =>
      db.exec('DELETE FROM cambios WHERE id < (SELECT MAX(id) FROM cambios)'),
    'the copy is damaged': () => {
      // Damages the file through a connection of its own, closed before the register checks again.
      const copia = abrirBase(enLaCopia(caja, 'tvl.db'));
      romperTabla(copia, 'clientes');
      copia.close();
    },
  };
  for (const [caso, hacer] of Object.entries(casos)) {
    await hacer();
    // Gives the main PC something new in every case, so that the check has a reason to ask for
    // changes.
    await dueno.post('/clientes', { nombre: caso });
    await caja.revisar();
    expect(diferenciasConLaCopia(db, caja.carpeta), caso).toEqual([]);
  }
});

test('copies are not renewed one right after another', async () => {
  // With 600,000 ms, ten minutes, between copies, the check after the sale must not ask for any
  // stretch.
  const tranquila = await localConCaja('kiosco', { terminal: { plazos: { entreCopias: 600_000 } } });
  const antes = tramos(tranquila.linea);
  await tranquila.vender('a');
  await tranquila.caja.revisar();
  expect(tramos(tranquila.linea)).toBe(antes);
});

test('an answer that is damaged, refused or cut leaves the copy as it was', async () => {
  const { caja, linea, vender } = await localConCaja();
  await vender('a');
  // The whole text is compared because it holds the version and the date: even a renewal with
  // equal data would change it.
  const meta = () => readFileSync(enLaCopia(caja, 'copia.json'), 'utf8');
  const antes = meta();
  for (const [estado, cuerpo] of [
    [200, Buffer.alloc(5000, 0xa5)],
    [200, Buffer.alloc(0)],
    [500, {}],
  ] as const) {
    linea.fallar(({ sellar }) => sellar(estado, cuerpo), { ruta: RUTAS.copia });
    // A bad answer about the copy isn't a lost line: the register still counts as connected.
    expect((await caja.revisar()).conectado).toBe(true);
  }
  // The real answer with its body cut to 500 bytes, so the start is genuine and only the end is
  // lacking.
  linea.fallar(
    async ({ pasar }) => {
      const entera = await pasar();
      const encabezados = { ...entera.encabezados, connection: 'close' };
      return { ...entera, encabezados, cuerpo: entera.cuerpo.subarray(0, 500) };
    },
    { ruta: RUTAS.copia },
  );
  await caja.revisar();
  await linea.cortar();
  // No sale is listed because the one made before never got into the copy; a part of an answer
  // must not show either.
  expect([meta(), await cuantasVe(caja.dueno)]).toEqual([antes, 0]);
});

test('who sells in the copy goes first: what was arriving is undone, and comes later', async () => {
  const { comercio, caja, linea, vender, esperan } = await localConCaja();
  llenarDeClientes(comercio.db);
  const { abierta, abrir } = compuerta();
  let pasan = 2;
  // Two stretches pass. The third opens the gate and then goes silent, so that the test can sell
  // while the copy is half way through taking the changes in.
  linea.fallar((paso) => (pasan-- > 0 ? paso.pasar() : Promise.resolve(abrir()).then(() => calla(paso))), {
    ruta: RUTAS.copia,
  });
  const revision = caja.revisar();
  await abierta;
  // With its sales requests failing, the register has to sell in the copy. That write makes Copia
  // close the connection that was bringing the changes, which undoes them.
  linea.fallar(pierde, { ruta: '/api/ventas' });
  await vender('a');
  await revision;
  // The sale is in the copy and still waits to be sent, so the undone changes didn't take it with
  // them.
  expect([await cuantasVe(caja.dueno), await esperan()]).toEqual([1, ['a']]);
  await linea.reponer();
  await expect.poll(async () => (await caja.revisar()).pendientes).toBe(0);
  expect(diferenciasConLaCopia(comercio.db, caja.carpeta)).toEqual([]);
});

test('the screens go on reading and selling while one copy takes the place of another', async () => {
  const { comercio, caja, linea, vender, recibidas } = await localConCaja('kiosco', {
    terminal: { plazos: { trasUnCorte: 0 } },
  });
  const estados = new Set<number>();
  let sigue = true;
  // Reads without a pause during the swaps. Nothing is pending under x, so 404 is the right
  // answer, and any other status would mean that a read met a copy that wasn't ready.
  const mirando = (async () => {
    while (sigue) estados.add((await caja.dueno.get('/caja-conectada/pendientes/x/renglones')).estado);
  })();
  const copias = new Set<string | null>();
  for (let i = 0; i < 5; i++) {
    await otraSerie(comercio.dueno);
    await comercio.dueno.post('/clientes', { nombre: `Eva Paz ${i}` });
    copias.add((await caja.revisar()).ultimaCopia);
  }
  // Has to come before the wait, since the reading loop ends only when this is false.
  sigue = false;
  await mirando;
  // Five different dates prove that every round renewed the copy, so the reads really ran
  // alongside swaps.
  expect([copias.size, [...estados]]).toEqual([5, [404]]);

  await linea.cortar();
  expect((await vender('a')).estado).toBe(201);
  await linea.reponer();
  await caja.revisar();
  expect(recibidas()).toHaveLength(1);
});

test('no key gets to a register, whether its copy is new or follows', async () => {
  const { comercio, caja } = await localConCaja();
  const { db, dueno } = comercio;
  // Puts a value that starts with llave- in each place that holds a key, with vez in it so that
  // every round writes new ones.
  const guardarLlaves = (vez: string) => {
    for (const ajuste of ['copias_nube', 'celular', 'calcos_vehiculos', 'preventa', 'arca_acceso']) {
      guardarAjuste(db, ajuste, { clave: `llave-${vez}` });
    }
    guardarAjuste(db, 'arca', { puntoVenta: 4, clavePem: `llave-${vez}` });
    // Keeps the other fields of rescate and replaces just its huella.
    const huella = { ...campos(leerAjuste(db, 'rescate')), huella: `llave-${vez}` };
    guardarAjuste(db, 'rescate', huella);
    // Only inactive registers get a new key: changing that of the connected one would break its
    // own line to the main PC.
    ejecutar(db, sql`UPDATE puestos SET clave = ${`llave-${vez}`} WHERE activo = 0`);
  };
  // Gives the UPDATE above an inactive register to work on.
  ejecutar(db, sql`INSERT INTO puestos (nombre, clave, creado, activo) VALUES ('Vieja', 'llave-', '', 0)`);
  // The first round reaches the copy as changes; otraSerie at its end makes the second arrive as a
  // new copy.
  for (const vez of ['que-sigue', 'de-una-copia-nueva']) {
    guardarLlaves(vez);
    await dueno.post('/clientes', { nombre: vez });
    await caja.revisar();
    const archivos = contenidosEn(enLaCopia(caja));
    // The client's name, stored in capitals, must be found in the files. Otherwise finding no key
    // below could just mean that the round never arrived.
    expect(archivos.some((a) => a.includes(vez.toUpperCase()))).toBe(true);
    expect(archivos.filter((a) => a.includes('llave-'))).toEqual([]);
    await otraSerie(dueno);
  }
  expect(leerDe(enLaCopia(caja, 'tvl.db'), 'PRAGMA integrity_check')).toEqual(['ok']);
  // Only the key is taken out of the setting: puntoVenta stays, and clavePem is gone, not left
  // empty.
  expect(leerDe(enLaCopia(caja, 'tvl.db'), "SELECT valor FROM ajustes WHERE clave = 'arca'")).toEqual([
    '{"puntoVenta":4}',
  ]);
});
