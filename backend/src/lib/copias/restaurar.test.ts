/*
 * Exercises going back to a backup copy through the HTTP routes of a test shop, then inspects the
 * live database and the folders around it. Many cases start from conCopia, where the copy holds
 * Pan and the live shop holds Pan and Leche, so the product list tells which data are in use. The
 * guard copy made during a restore is the way forward again. Later cases use compuerta gates and
 * replaced disk calls to stop a step halfway, so that a job, a request or a shutdown meets the
 * restore at a known point.
 */
import { copyFileSync, mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, onTestFinished, test, vi } from 'vitest';
import { SIN_LLEGAR } from '#pruebas/arca/agencia.ts';
import { agenciaDePrueba } from '#pruebas/arca/comercio.ts';
import { INSCRIPTO } from '#pruebas/arca/datos.ts';
import { cajaDePrueba } from '#pruebas/cajaConectada.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import {
  archivosEn,
  compuerta,
  copiaManual,
  engordar,
  FACTURA_RETENIDA,
  leerDe,
  negativa,
} from '#pruebas/copias.ts';
import { romperTabla } from '#pruebas/danos.ts';
import { espiarDisco } from '#pruebas/disco.ts';
import { type Comercio, comercioDePrueba, type Persona } from '#pruebas/servidor.ts';
import { foto } from '#pruebas/ventas.ts';
import { abrirBase, type Base } from '../../db/conexion.ts';
import { MIGRACIONES } from '../../db/migraciones/indice.ts';
import { correrMigraciones } from '../../db/migraciones.ts';
import { cargarCertificado, pedirCertificado } from '../arca/certificado.ts';
import { procesarPendientes } from '../arca/cola.ts';
import { guardarConfigArca } from '../arca/configuracion.ts';
import { buscarIds } from '../catalogo/busqueda.ts';
import { borrarAjuste, guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { guardarComercio } from '../nucleo/comercio.ts';
import { programarPeriodico } from '../nucleo/periodico.ts';
import { ErrorRestaurando, estaRestaurando } from '../nucleo/restaurando.ts';
import { type Copia, carpetaCopias, listarCopias } from './enEstaPc.ts';
import { filaDeCopias } from './fila.ts';

/**
 * Partial, because the route can be given a file name alone; without `carpeta` set to 'programa'
 * it looks in the shop's current copies folder.
 */
const restaurar = (dueno: Persona, copia: Partial<Copia>) => dueno.post('/copias/restaurar', copia);
const productos = (db: Base) => db.prepare('SELECT nombre FROM productos ORDER BY id').pluck().all();

/** A copy that has the bread, in a shop that has the milk too. */
async function conCopia() {
  // The order matters: the copy is taken between the two products, so ['Pan'] means the copy is
  // live and ['Pan', 'Leche'] means nothing was replaced.
  const comercio = await comercioDePrueba();
  const { db, dueno } = comercio;
  await dueno.post('/productos', { nombre: 'Pan', precioCentavos: 100_00 });
  const copia = await copiaManual(dueno);
  await dueno.post('/productos', { nombre: 'Leche' });
  return { ...comercio, copia, ruta: join(carpetaCopias(db), copia.archivo) };
}

/**
 * Throws when there is none, so a restore that left no guard copy fails here and not later on an
 * undefined file name.
 */
async function resguardo({ db, config }: Comercio): Promise<Copia> {
  const copia = (await listarCopias(db, config)).find(({ motivo }) => motivo === 'antes-de-restaurar');
  if (!copia) throw new Error('No quedó la copia de resguardo');
  return copia;
}

test('the shop goes back to a copy, and forward again from the guard copy', async () => {
  const comercio = await conCopia();
  const { db, dueno, config, copia, empleado } = comercio;
  const beto = await empleado({});
  // The misspelled word finds Leche, which has id 2. After the restore it must find nothing, which
  // shows that the search was rebuilt from the restored data and not left with the old products.
  expect(buscarIds(db, 'lehce')).toEqual([2]);
  const marca = async () => (await dueno.get('/estado')).encabezados.get('tvl-restaurada');
  expect(await marca()).toBeNull();

  // Only the part after the last slash or backslash counts, so this path still ends in the shop's
  // own copies folder and the restore succeeds.
  expect((await restaurar(dueno, { ...copia, archivo: `..\\otra/${copia.archivo}` })).cuerpo).toEqual({
    ok: true,
  });
  expect(productos(db)).toEqual(['Pan']);
  expect(buscarIds(db, 'lehce')).toEqual([]);
  // Beto was added after the copy was taken, so the restored shop doesn't know his session.
  expect((await beto.get('/contexto')).estado).toBe(401);
  const primera = await marca();

  await restaurar(dueno, await resguardo(comercio));
  expect(productos(db)).toEqual(['Pan', 'Leche']);
  // Three different values: none before the first restore, one after it, another after the second.
  // A client can thus tell two restores apart, and not merely that there was one.
  expect(new Set([null, primera, await marca()]).size).toBe(3);
  expect((await dueno.post('/productos', { nombre: 'Yerba' })).estado).toBe(201);
  // The working file is switched to journal mode DELETE before it replaces the data; the live
  // database has to be in WAL all the same.
  expect(db.pragma('journal_mode', { simple: true })).toBe('wal');
  expect(archivosEn(config.carpetaCopias)).toEqual([]);
});

test('what says how this PC stands stays as it was; a key without a value comes from the copy', async () => {
  const { db, dueno } = await comercioDePrueba();
  // REPLACE lets the same statement add a register and, further down, change the one that has that
  // id.
  const poner = db.prepare(
    "REPLACE INTO puestos (id, nombre, clave, creado, activo) VALUES (?, '', ?, '', ?)",
  );
  poner.run(1, 'robada', 1);
  poner.run(2, 'sólo en la copia', 1);
  // Gives register 1 a till in the copy, so the restore has to write today's state over a register
  // that already has rows under its id.
  db.exec("INSERT INTO cajas (puesto_id, abierta, inicial_centavos) VALUES (1, '2026-01-01', 0)");
  guardarAjuste(db, 'copias_nube', { activa: false });
  const copia = await copiaManual(dueno);
  const pendrive = carpetaDePrueba();
  // The shop's folder is about to change to the pendrive, and a restore looks for the name in the
  // folder that is set at that moment.
  copyFileSync(join(carpetaCopias(db), copia.archivo), join(pendrive, copia.archivo));

  // From here on today differs from the copy: register 1 is switched off, 2 is gone, 3 is new, and
  // copias_nube has no value at all.
  poner.run(1, 'robada', 0);
  poner.run(3, 'nueva', 1);
  db.exec('DELETE FROM puestos WHERE id = 2');
  guardarAjuste(db, 'red_local', { activa: true });
  borrarAjuste(db, 'copias_nube');
  await dueno.put('/copias/carpeta', { carpeta: pendrive });
  await dueno.post('/rubro', { rubro: 'ropa' });
  await dueno.post('/rescate/generar');
  const rescate = leerAjuste(db, 'rescate');

  await restaurar(dueno, copia);
  // Register 1 stays switched off although the copy has it active, 2 comes back because only the
  // copy knows it, and 3 is carried over from today.
  expect(db.prepare('SELECT clave, activo FROM puestos').raw().all()).toEqual([
    ['robada', 0],
    ['sólo en la copia', 1],
    ['nueva', 1],
  ]);
  // The first three have a value today, which wins. The last was deleted, so there is nothing to
  // carry over and the copy's { activa: false } stands.
  const conservados = ['rubro', 'rescate', 'red_local', 'copias_nube'];
  expect(conservados.map((clave) => leerAjuste(db, clave))).toEqual([
    'ropa',
    rescate,
    { activa: true },
    { activa: false },
  ]);
  expect(carpetaCopias(db)).toBe(pendrive);

  // The same key with a value today: now it wins over the copy's false.
  guardarAjuste(db, 'copias_nube', { activa: true });
  await restaurar(dueno, copia);
  expect(leerAjuste(db, 'copias_nube')).toEqual({ activa: true });
});

test.each([
  ['', () => {}],
  [', also where its registers can no longer be read', (db: Base) => romperTabla(db, 'puestos')],
])('going back in time leaves "Varias cajas" off, if it is off today%s', async (_, estropear) => {
  const { db, dueno, red } = await comercioDePrueba();
  db.exec("INSERT INTO puestos (nombre, clave, creado) VALUES ('Caja 2', 'suya', '')");
  await red.activar(true);
  // The copy is made while the network is on, so keeping it off depends on today's setting being
  // carried over. The copy could only switch it on by bringing an active register whose key this
  // PC doesn't know, and 'suya' is known here.
  const copia = await copiaManual(dueno);
  await red.desactivar(true);
  // In the second case today's registers can't be read, so there is nothing to compare the copy's
  // keys with; that must not count as bringing unknown registers.
  estropear(db);
  expect((await restaurar(dueno, copia)).estado).toBe(200);
  expect(red.guardada()).toBe(false);
});

test.each([
  ['finds its registers', false],
  ['had a register already, which leaves them their tills', true],
])("another PC that takes the main one's place, from a copy in a folder, %s", async (_, conOtraCaja) => {
  const vieja = await comercioDePrueba();
  await vieja.dueno.post('/productos', { nombre: 'Pan', precioCentavos: 100_00, stockInicial: 9 });
  // A shallow copy, so that its `red` can later be pointed at the other PC without touching
  // `vieja`, while the register goes on using the same object.
  const principal = { ...vieja };
  const caja = await cajaDePrueba(principal, {}, 'Del fondo');
  const vender = ({ dueno }: typeof caja, id: string) =>
    dueno.post('/ventas', { items: [{ varianteId: 1, cantidad: 1 }] }, { 'tvl-id-venta': id });
  await vender(caja, 'una');
  const copia = await copiaManual(vieja.dueno);
  const carpeta = carpetaCopias(vieja.db);
  // With the line cut the second sale stays waiting in the register, and the copy, made earlier,
  // has only the first.
  await caja.linea.cortar();
  await vender(caja, 'otra');

  const nueva = await comercioDePrueba();
  await nueva.dueno.put('/copias/carpeta', { carpeta });
  // This register takes a number on the new PC. Where the copy has that number under another key,
  // the copy's register keeps it, because its tills hang from it.
  const otra = conOtraCaja ? await cajaDePrueba(nueva) : undefined;
  expect((await restaurar(nueva.dueno, copia)).estado).toBe(200);
  // The new PC never switched the network on: the copy had it on and brings an active register
  // with a key unknown here, so the restore opens it.
  await expect.poll(() => nueva.red.puerto()).toBeGreaterThan(0);
  expect(nueva.red.estado().puestos).toMatchObject([{ nombre: 'Del fondo', conectado: false }]);
  // From here the register finds the new PC where it used to find the old one.
  principal.red = nueva.red;
  await caja.linea.reponer();
  expect(await caja.revisar()).toMatchObject({ conectado: true, pendientes: 0 });
  // The new PC's own register lost its number to the copy's and learns that it was removed.
  // Without such a register both sides are undefined.
  expect((await otra?.revisar())?.quitada).toBe(conOtraCaja || undefined);
  const dueno = await nueva.entrar(1, '1234');
  // Two sales: 'una' came inside the copy and 'otra' was delivered by the register once its line
  // was back.
  expect((await dueno.get('/caja')).cuerpo.otras).toEqual([
    expect.objectContaining({ puesto: 'Del fondo', ventas: 2 }),
  ]);
});

test("a copy from before an update is brought up to date, and itself isn't changed", async () => {
  const { db, dueno, config } = await comercioDePrueba();
  const archivo = 'antes-de-actualizar-20250101-090000.db';
  const vieja = abrirBase(join(config.carpetaCopias, archivo));
  // Only the first six migrations run, which leaves the schema of an older program; the setting is
  // there to recognize the data afterwards.
  correrMigraciones(vieja, null, MIGRACIONES.slice(0, 6));
  guardarAjuste(vieja, 'de_antes', true);
  // Closing the last connection folds a write-ahead log into the main file, so the bytes read next
  // are the whole database.
  vieja.close();
  const antes = readFileSync(vieja.name);

  expect((await restaurar(dueno, { archivo, carpeta: 'programa' })).estado).toBe(200);
  expect(leerAjuste(db, 'de_antes')).toBe(true);
  expect(db.prepare('SELECT COUNT(*) FROM _migraciones').pluck().get()).toBe(MIGRACIONES.length);
  // The migrations ran in the working file, so the chosen copy is the same byte for byte and can
  // be used again.
  expect(readFileSync(vieja.name).equals(antes)).toBe(true);
  expect(archivosEn(config.carpetaCopias)).toEqual([archivo]);
});

test("the agency doesn't go back: what was pending in the copy isn't invoiced twice, and new sales are invoiced", async () => {
  const agencia = await agenciaDePrueba();
  const { db, dueno } = await comercioDePrueba('kiosco', { urlsArca: agencia.urls });
  guardarComercio(db, { nombre: 'Kiosco La Esquina', ...INSCRIPTO }, 1);
  cargarCertificado(db, await agencia.produccion.certificar((await pedirCertificado(db, true, 1)).csr), 1);
  guardarConfigArca(db, { ambiente: 'produccion', puntoVenta: 3 });
  await dueno.post('/productos', { nombre: 'Pan', precioCentavos: 100_00 });
  async function facturar(): Promise<void> {
    await dueno.post('/ventas', { items: [{ varianteId: 1, cantidad: 1 }], facturar: true });
    await procesarPendientes(db, true);
  }
  // The first invoice stays pending, and that is the state the copy records.
  agencia.siempre = SIN_LLEGAR;
  await facturar();
  const copia = await copiaManual(dueno);
  agencia.siempre = undefined;
  // Now invoice 1 is authorized, but only the agency and the live database know it; the copy still
  // has it pending.
  await dueno.post('/facturas/1/reintentar');

  await restaurar(dueno, copia);
  await facturar();
  // The old invoice is held back and not sent again, while the new sale gets number 2, the one
  // that follows in the agency's book.
  expect(db.prepare('SELECT * FROM comprobantes').all()).toMatchObject([
    FACTURA_RETENIDA,
    { estado: 'autorizado', numero: 2 },
  ]);
  // One entry for the retry and one for the new sale. A third would mean that the held invoice had
  // gone out again.
  expect(agencia.produccion.libro.asientos).toHaveLength(2);
  expect((await dueno.get('/facturas/resumen')).cuerpo).toMatchObject({ pendientes: 1, retenidas: 1 });
});

test('a report that waits goes on waiting, and a file that was being looked over is forgotten', async () => {
  const { dueno, copia } = await conCopia();
  await dueno.post('/nube/reporte', { titulo: 'Se borró todo' });
  const archivo = btoa('Nombre;Precio\nYerba;100');
  // The id belongs to an analysis made on the data from before the restore, so applying it
  // afterwards answers 410.
  const { id } = (await dueno.post('/importaciones/analizar', { nombre: 'lista.csv', archivo })).cuerpo;
  expect(id).toBeDefined();
  await restaurar(dueno, copia);
  expect.soft((await dueno.get('/nube/reporte/ultimo')).cuerpo).toMatchObject({ titulo: 'Se borró todo' });
  expect((await dueno.post('/importaciones/aplicar', { id })).estado).toBe(410);
});

test('what is no copy, or a damaged one, is refused before anything changes', async () => {
  const { db, dueno, config, copia, ruta } = await conCopia();
  const carpeta = carpetaCopias(db);
  const antes = foto(db);
  // Sound content under a name that isn't a copy's; the next line is the reverse, a fitting name
  // that belongs to a folder.
  copyFileSync(ruta, join(carpeta, 'a mano.db'));
  mkdirSync(join(carpeta, 'tvl-manual carpeta.db'));
  const nombres = [
    undefined,
    [copia.archivo],
    'a mano.db',
    'tvl-manual carpeta.db',
    'tvl-manual \0.db',
    '../../../tvl.db',
  ];
  // A name far longer than file systems accept must give the same answer as one that doesn't
  // exist, not a server error.
  for (const archivo of [...nombres, `tvl-manual ${'x'.repeat(5000)}.db`])
    expect(negativa(await dueno.post('/copias/restaurar', { archivo }))).toBe(
      '400 No encontramos esa copia.',
    );
  // The file does exist, but in the shop's folder and not in the program's, and the search doesn't
  // go from one to the other.
  expect(negativa(await restaurar(dueno, { ...copia, carpeta: 'programa' }))).toBe(
    '400 No encontramos esa copia.',
  );

  const entera = readFileSync(ruta);
  // A healthy SQLite database that has nothing of a shop: being readable isn't enough.
  const ajena = new Database(':memory:').exec('CREATE TABLE recetas (nombre)').serialize();
  // Empty, not a database, somebody else's, cut short, and one of the right length with the 4,096
  // bytes from 8,192 on overwritten.
  for (const bytes of [
    '',
    'un texto',
    ajena,
    entera.subarray(0, 300_000),
    Buffer.from(entera).fill(7, 8192, 12_288),
  ]) {
    writeFileSync(ruta, bytes);
    expect(negativa(await restaurar(dueno, copia))).toBe('400 Esa copia está dañada y no se puede usar.');
  }
  // The refusal comes before the guard copy is made, so neither the data nor the list of files
  // differs.
  expect(foto(db)).toBe(antes);
  expect(archivosEn(carpeta)).toEqual(['a mano.db', copia.archivo]);
  expect(archivosEn(config.carpetaCopias)).toEqual([]);
});

// These fail at different steps: making the guard copy, migrating the working file, copying the
// chosen file, and replacing the live data. In the second, the trigger refuses to record a
// migration above '053', so the update stops partway, in the working file alone.
test.each<[string, number, (comercio: Awaited<ReturnType<typeof conCopia>>) => void]>([
  [
    'the guard copy fails',
    400,
    ({ db }) => mkdirSync(join(carpetaCopias(db), 'tvl-antes-de-restaurar.parcial')),
  ],
  [
    "the copy can't be brought up to date",
    500,
    ({ ruta }) =>
      new Database(ruta)
        .exec(`DELETE FROM _migraciones WHERE id > '050';
               CREATE TRIGGER falla BEFORE INSERT ON _migraciones WHEN NEW.id > '053' BEGIN SELECT RAISE(ABORT, 'no'); END`)
        .close(),
  ],
  ['the disk is full', 507, () => espiarDisco('copyFile').mockRejectedValueOnce({ code: 'ENOSPC' })],
  ['somebody else holds the live database', 500, ({ db }) => tomarParaEscribir(db)],
])('nothing changes when %s', async (_, estado, estropear) => {
  const comercio = await conCopia();
  const { db, dueno, config, copia, ruta } = comercio;
  estropear(comercio);
  // Read after the damage, since one case alters the copy itself; what is checked is that the
  // restore doesn't write in it.
  const antes = readFileSync(ruta);
  expect((await restaurar(dueno, copia)).estado).toBe(estado);
  expect(productos(db)).toEqual(['Pan', 'Leche']);
  expect(readFileSync(ruta).equals(antes)).toBe(true);
  expect(archivosEn(config.carpetaCopias)).toEqual([]);
  // Answering 200 shows that restore mode was left after the failure, and the missing mark that no
  // restore was recorded.
  const despues = await dueno.get('/copias');
  expect([despues.estado, despues.encabezados.get('tvl-restaurada')]).toEqual([200, null]);
});

function tomarParaEscribir(db: Base): void {
  // Without this the restore would wait for the lock before failing. BEGIN IMMEDIATE takes the
  // write lock at once, while WAL still lets the shop read.
  db.pragma('busy_timeout = 0');
  const otra = new Database(db.name).exec('BEGIN IMMEDIATE');
  onTestFinished(() => void otra.close());
}

test('a damaged database can still be restored, and is kept as it was', async () => {
  const comercio = await conCopia();
  const { db, dueno, copia } = comercio;
  romperTabla(db, 'ventas');
  romperTabla(db, 'puestos');
  expect((await restaurar(dueno, copia)).estado).toBe(200);
  expect(db.pragma('integrity_check', { simple: true })).toBe('ok');
  const { archivo } = await resguardo(comercio);
  expect(archivosEn(carpetaCopias(db))).toEqual([archivo, copia.archivo]);
  // Leche was added after the copy, so finding it shows that the guard copy holds the data that
  // were replaced, damaged tables aside.
  expect(leerDe(join(carpetaCopias(db), archivo), 'SELECT nombre FROM productos')).toContain('Leche');
});

test("the guard copy doesn't push out the one that is being restored", async () => {
  const { db, dueno, ruta } = await conCopia();
  const nombres = [1, 2, 3, 4, 5, 6].map((i) => `tvl-antes-de-restaurar ${i}.db`);
  for (const [i, nombre] of nombres.entries()) {
    copyFileSync(ruta, join(carpetaCopias(db), nombre));
    // File times of 0 to 5 seconds make the first name the oldest, and so the first in line to be
    // dropped.
    utimesSync(join(carpetaCopias(db), nombre), i, i);
  }
  await restaurar(dueno, { archivo: nombres[0] });
  // The new guard copy pushes one out. The oldest is being restored and is spared, so the second
  // oldest goes in its place.
  expect(nombres.filter((nombre) => !readdirSync(carpetaCopias(db)).includes(nombre))).toEqual([nombres[1]]);
});

test('with a till selling throughout, every confirmed sale is in the shop or in the guard copy', async () => {
  const comercio = await conCopia();
  const { db, dueno, copia } = comercio;
  engordar(db, 10);
  const confirmadas: number[] = [];
  const estados = new Set<number>();
  let ultima = 0;
  let sigue = true;
  const cajero = async () => {
    while (sigue) {
      // A quantity is used once only, so it identifies its sale when the two databases are read
      // afterwards.
      const cantidad = ++ultima;
      const { estado } = await dueno.post('/ventas', { items: [{ varianteId: 1, cantidad }] });
      estados.add(estado);
      if (estado === 201) confirmadas.push(cantidad);
    }
  };
  const cajeros = Promise.all([cajero(), cajero()]);
  // The default is taken at the moment of the call, so this waits for at least six more confirmed
  // sales from then on, for up to 20 seconds.
  const otrasCinco = (desde = confirmadas.length) =>
    vi.waitUntil(() => confirmadas.length > desde + 5, 20_000);
  await otrasCinco();
  expect((await restaurar(dueno, copia)).estado).toBe(200);
  await otrasCinco();
  sigue = false;
  await cajeros;

  // The copy was made before these sales, so the ones from before the restore can only be in the
  // guard copy and the later ones in the live file.
  const archivos = [join(carpetaCopias(db), (await resguardo(comercio)).archivo), db.name];
  const guardadas = archivos.flatMap((archivo) => leerDe(archivo, 'SELECT cantidad FROM venta_items'));
  // Equal lists mean that no confirmed sale was lost or kept twice, and that a refused one wasn't
  // written.
  expect(guardadas.toSorted()).toEqual(confirmadas.toSorted());
  expect([...estados]).toEqual([201, 503]);
});

test('one restore runs at a time, and a stop waits for it', async () => {
  const { db, dueno, copia, cerrar } = await conCopia();
  const disco = compuerta();
  // Holds the copies' queue, so the restore that got in first can't finish until the gate opens.
  void filaDeCopias.pedir(db, () => disco.abierta);
  const ambas = [restaurar(dueno, copia), restaurar(dueno, copia)];
  // The accepted restore is stuck behind the gate, so the first answer is the refusal of the
  // other.
  const { estado, encabezados } = await Promise.race(ambas);
  expect([estado, encabezados.get('tvl-restaurando'), estaRestaurando(db)]).toEqual([503, '1', true]);
  // The shutdown begins with the restore halfway; finding only Pan in the file shows that it was
  // let finish.
  const cierre = cerrar();
  disco.abrir();
  await Promise.allSettled([cierre, ...ambas]);
  expect(leerDe(db.name, 'SELECT nombre FROM productos')).toEqual(['Pan']);
});

test('a job that was waiting meanwhile writes nothing into the restored database', async () => {
  const { db, dueno, copia } = await conCopia();
  const [empezo, respuesta] = [compuerta(), compuerta()];
  const escribir = vi.fn(() => guardarAjuste(db, 'leido_antes', true));
  // It runs at once, and the next run is too far off to matter. The job reports that it started
  // and then waits, as one does for a slow answer.
  const detener = programarPeriodico(db, { nombre: 'la prueba', primeraMs: 0, cadaMs: 1e9 }, () => {
    empezo.abrir();
    return respuesta.abierta.then(escribir);
  });
  await empezo.abierta;
  // Stops later runs only; the one under way still has its write ahead.
  detener();
  await restaurar(dueno, copia);
  respuesta.abrir();
  await respuesta.abierta;
  // The write is refused although the restore is over, because the job began before it and what it
  // read belongs to the replaced data.
  expect(escribir.mock.results).toEqual([{ type: 'throw', value: expect.any(ErrorRestaurando) }]);
});

test.each([
  ['nor does a request', false, 503, 0],
  ['but after a restore that failed it goes on', true, 201, 1],
])('%s', async (_, danada, estado, adjuntos) => {
  const { db, dueno, copia, ruta } = await conCopia();
  if (danada) writeFileSync(ruta, 'rota');
  const [empezo, disco] = [compuerta(), compuerta()];
  // Stops the upload while it saves its file, before its row is in the database, and then writes
  // the file for real.
  espiarDisco('writeFile').mockImplementationOnce(async (ruta: unknown) => {
    empezo.abrir();
    await disco.abierta;
    writeFileSync(String(ruta), 'PDF');
  });
  // Of the milk, which the restored shop doesn't have.
  const subida = dueno.post('/adjuntos', {
    entidad: 'producto',
    entidadId: 2,
    tipo: 'application/pdf',
    datos: btoa('PDF'),
  });
  await empezo.abierta;
  // With the sound copy the data change under the upload, which must end in 503 without a row.
  // With the damaged one the restore is refused, and the upload has to finish normally.
  await restaurar(dueno, copia);
  disco.abrir();
  expect((await subida).estado).toBe(estado);
  expect(db.prepare('SELECT * FROM adjuntos').all()).toHaveLength(adjuntos);
});
