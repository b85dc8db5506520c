/*
 * Tests the copies kept in a folder of this PC or on a pendrive, from the choice of the folder to
 * the orderly stop. Some tests go through the shop's routes, others call `hacerCopia`,
 * `copiaDiariaSiFalta` or `programarCopias` directly; both ways end in the same queue for each
 * database. Results are read from the files in the folder and from the state that `estadoCopias`
 * puts together out of the saved notes and those files. File times matter throughout, since
 * rotation and listing go by them and not by the names.
 */
import {
  copyFileSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  type StatsFs,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { compuerta, copiaManual, engordar, leerDe, negativa } from '#pruebas/copias.ts';
import { romperTabla } from '#pruebas/danos.ts';
import { espiarDisco } from '#pruebas/disco.ts';
import { comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import { carpetaCopias, copiaDiariaSiFalta, estadoCopias, hacerCopia, programarCopias } from './enEstaPc.ts';
import { filaDeCopias, terminarCopias } from './fila.ts';

// Here and not at the end of each test, so that one that fails halfway doesn't leave its fake
// clock to the next.
afterEach(() => void vi.useRealTimers());

const SIN_CARPETA =
  'No se pudo guardar en la carpeta de copias. Revisá que exista (si es un pendrive, que esté conectado) o elegí otra.';

/**
 * Leaves a file that bears a copy's name but is no database. `haceDias` sets its modification
 * time, and a negative number puts it in the future.
 */
function dejar(carpeta: string, nombre: string, haceDias = 1): void {
  mkdirSync(carpeta, { recursive: true });
  writeFileSync(join(carpeta, nombre), 'otra copia');
  const fecha = new Date(Date.now() - haceDias * 86_400_000);
  utimesSync(join(carpeta, nombre), fecha, fecha);
}

test('a copy is one whole file, and the next of the same second takes the one after', async () => {
  // Just `Date` is faked, because the copy needs real timers and disk work to end. With the clock
  // stopped at second 59, the second copy finds its name taken, and `nombreLibre` adds 1000 ms,
  // which carries over into 09.16.00.
  vi.useFakeTimers({ now: new Date(2026, 2, 31, 9, 15, 59), toFake: ['Date'] });
  const { db, dueno } = await comercioDePrueba();
  const carpeta = carpetaCopias(db);
  // Leftovers of a copy that was cut short. Each copy begins by deleting the partial files of
  // every reason, so the manual one clears the daily one's too.
  for (const resto of ['tvl-diaria.parcial', 'tvl-manual.parcial', 'tvl-manual.parcial-journal'])
    dejar(carpeta, resto);
  await dueno.post('/productos', { nombre: 'Pan' });
  await copiaManual(dueno);
  await dueno.post('/productos', { nombre: 'Leche' });
  const { cuerpo } = await dueno.post('/copias/ahora');

  const archivos = ['tvl-manual 2026-03-31 09.15.59.db', 'tvl-manual 2026-03-31 09.16.00.db'];
  const productos = archivos.map((a) => leerDe(join(carpeta, a), 'SELECT COUNT(*) FROM productos'));
  expect(productos).toEqual([[1], [2]]);
  expect(readdirSync(carpeta)).toEqual(archivos);
  // Nobody else who uses this PC can read them. Windows has no such permissions.
  const deOtros = [db.name, `${db.name}-wal`, ...archivos.map((a) => join(carpeta, a))].map(
    (ruta) => statSync(ruta).mode & 0o077,
  );
  // The mask 0o077 keeps the permission bits of the group and of others; 0 means that neither has
  // any.
  if (process.platform !== 'win32') expect(deOtros).toEqual([0, 0, 0, 0]);
  expect(cuerpo).toMatchObject({ carpeta, porDefecto: true, ultimoError: null, atrasada: false });
});

test("the usual folder bears the shop's name, and the older one goes on being used", async () => {
  const vacio = await servidorDePrueba();
  const nuevas = (carpeta: string) => join(carpeta, 'documentos', 'Torvelo - Copias de seguridad');
  expect(carpetaCopias(vacio.db)).toBe(join(nuevas(vacio.carpeta), 'Mi comercio'));

  const { db, dueno, carpeta } = await comercioDePrueba();
  // Forbidden characters become spaces before the check for dots. So `/..\` is left as `..`, which
  // would lead out of the folder, and `*?` as nothing; both fall back to the usual name. The colon
  // of the last one leaves two spaces, which are joined into one.
  const casos = {
    '..': 'Mi comercio',
    '/..\\': 'Mi comercio',
    '*?': 'Mi comercio',
    'Kiosco: El Sol': 'Kiosco El Sol',
  };
  for (const [nombre, suya] of Object.entries(casos)) {
    await dueno.patch('/comercio', { nombre });
    expect(carpetaCopias(db)).toBe(join(nuevas(carpeta), suya));
  }
  // That it exists is enough for the older folder to win, even when empty. It is looked up at each
  // call, so it counts at once.
  const anterior = join(carpeta, 'documentos', 'Tvl - Copias de seguridad', 'Kiosco El Sol');
  mkdirSync(anterior, { recursive: true });
  expect(carpetaCopias(db)).toBe(anterior);
});

test("each reason keeps its newest, the one just made among them, and nobody else's files are touched or listed", async () => {
  const { db, config } = await comercioDePrueba();
  const carpeta = carpetaCopias(db);
  // Each falls short in one way: no prefix, another extension, no space after the reason, and a
  // copy from before an update outside the program's own folder. At 900 days old they would be the
  // first to go if age alone decided.
  const ajenos = ['mi copia.db', 'tvl-diaria 1.txt', 'tvl-diariamente 1.db', 'antes-de-actualizar-0.db'];
  for (const nombre of [...ajenos, 'tvl-cierre 1.db']) dejar(carpeta, nombre, 900);
  // Made while the clock was ahead.
  for (let i = 1; i <= 14; i++) dejar(carpeta, `tvl-diaria ${i}.db`, -i);
  // It has to go together with its database, which is the one that rotation drops.
  dejar(carpeta, 'tvl-diaria 1.db-wal');
  dejar(config.carpetaCopias, 'antes-de-actualizar-1.db', 500);

  const { archivo } = await hacerCopia(db, 'diaria');

  // Fourteen dated ahead and the new one make 15, and 14 daily ones are kept. By date the new one
  // is the oldest, yet it stays, and `tvl-diaria 1.db` goes in its place. That leaves 14 down to
  // 2.
  const diarias = Array.from({ length: 13 }, (_, i) => `tvl-diaria ${14 - i}.db`);
  expect(readdirSync(carpeta).sort()).toEqual([...ajenos, 'tvl-cierre 1.db', ...diarias, archivo].sort());
  const { copias } = await estadoCopias(db, config);
  expect(copias.map((c) => c.archivo)).toEqual([
    ...diarias,
    archivo,
    'antes-de-actualizar-1.db',
    'tvl-cierre 1.db',
  ]);
  // The 10 bytes are the length of the text that `dejar` writes.
  expect(copias.at(-2)).toMatchObject({ motivo: 'actualizacion', carpeta: 'programa', bytes: 10 });
});

test('on a full disk those that are needed least go first, and the newest whole one never', async () => {
  const { db, dueno } = await comercioDePrueba();
  const carpeta = carpetaCopias(db);
  const { archivo, bytes } = await copiaManual(dueno);
  // Real copies of a whole database, unlike those of `dejar`. The time is counted from noon today,
  // so `minutos` settles the order among files of the same day.
  const dejarOtra = (nombre: string, haceDias: number, minutos = 0) => {
    copyFileSync(join(carpeta, archivo), join(carpeta, nombre));
    const fecha = new Date(new Date().setHours(12, minutos) - haceDias * 86_400_000);
    utimesSync(join(carpeta, nombre), fecha, fecha);
  };
  const quedan = () => readdirSync(carpeta).sort();
  dejarOtra('tvl-diaria vieja.db', 9);
  dejarOtra('tvl-diaria a.db', 5, 1);
  dejarOtra('tvl-cierre a.db', 5, 2);
  dejarOtra('tvl-cierre entera.db', 3);
  // From here on the newest file is the damaged one, and the newest whole one is `tvl-cierre
  // entera.db`.
  rmSync(join(carpeta, archivo));
  dejar(carpeta, 'tvl-manual dañada.db');

  const disco = espiarDisco('statfs');
  const conLibres = (copias: number) =>
    disco.mockResolvedValue({ blocks: 1e9, bavail: Math.ceil(copias * bytes), bsize: 1 } as StatsFs);
  const necesita = (statSync(db.name).size + statSync(`${db.name}-wal`).size) / bytes;
  // One and a half copies short of twice what the database and its WAL take up. Deleting one file
  // wouldn't make up for that, and two do: the daily ones of 9 and of 5 days ago. The closing copy
  // of that same day, one minute newer, stays.
  conLibres(2 * necesita - 1.5);
  const { archivo: nueva } = await hacerCopia(db, 'cierre');
  expect(quedan()).toEqual(['tvl-cierre a.db', 'tvl-cierre entera.db', nueva, 'tvl-manual dañada.db'].sort());

  rmSync(join(carpeta, nueva));
  // Now no deletion is enough. The copy is refused, and the last whole one is not given up for it,
  // although a newer file that can't be restored lies beside it.
  conLibres(0);
  await expect(hacerCopia(db, 'cierre')).rejects.toThrow(
    /^No hay lugar en el disco .* tienen que quedar libres/,
  );
  expect(quedan()).toContain('tvl-cierre entera.db');
  expect((await estadoCopias(db, { carpetaCopias: carpeta })).ultimoError).toContain('otro disco');
});

test('callers of one reason share a copy, and the others come after it', async () => {
  const { db } = await comercioDePrueba();
  const hechas: string[] = [];
  const motivos = ['diaria', 'manual', 'diaria', 'manual'] as const;
  // Names are added as each call ends, so the order of `hechas` also shows that the manual copy
  // came after the daily one.
  await Promise.all(motivos.map(async (motivo) => hechas.push((await hacerCopia(db, motivo)).archivo)));
  const [diaria, manual] = readdirSync(carpetaCopias(db));
  expect(hechas).toEqual([diaria, diaria, manual, manual]);
});

test('with the pendrive out the state says what to do, and with it back the next turn mends it', async () => {
  const { db, dueno } = await comercioDePrueba();
  const unidad = join(carpetaDePrueba(), 'E');
  const estado = async () => (await dueno.get('/copias')).cuerpo;
  await dueno.put('/copias/carpeta', { carpeta: ` ${unidad}/Copias ` });
  await copiaManual(dueno);
  const { ultima } = await estado();

  renameSync(unidad, `${unidad}-afuera`);
  // A plain file where the drive was makes `mkdir` fail. With nothing there, it would create the
  // folder again on this PC and the copy would succeed.
  writeFileSync(unidad, '');
  await copiaDiariaSiFalta(db);
  // `copiaDiariaSiFalta` swallows the failure, but `copiar` has noted it by then. The note changes
  // `ultimoError` and leaves `ultima` alone, and an error is enough to be late, however recent the
  // last copy is.
  expect(await estado()).toMatchObject({ ultima, ultimoError: SIN_CARPETA, atrasada: true, copias: [] });
  expect(negativa(await dueno.post('/copias/ahora'))).toBe(`400 ${SIN_CARPETA}`);

  rmSync(unidad);
  renameSync(`${unidad}-afuera`, unidad);
  // The first turn makes the daily copy; the second finds today's file and makes none, hence a
  // single one in the list.
  await copiaDiariaSiFalta(db);
  await copiaDiariaSiFalta(db);
  const { copias, ...ahora } = await estado();
  expect(ahora).toMatchObject({ porDefecto: false, ultimoError: null, atrasada: false });
  expect(copias).toMatchObject([{ motivo: 'diaria' }, { motivo: 'manual' }]);

  // The list goes from newest to oldest, so this is the daily one. The notes still tell of a
  // recent success, but the next turn looks for the file itself and makes it again.
  rmSync(join(unidad, 'Copias', copias[0].archivo));
  await copiaDiariaSiFalta(db);
  expect((await estado()).copias).toMatchObject([{ motivo: 'diaria' }, { motivo: 'manual' }]);
});

test('a copy that fails its check is a failure, and leaves nothing', async () => {
  const { db, dueno } = await comercioDePrueba();
  romperTabla(db, 'ventas');
  expect(negativa(await dueno.post('/copias/ahora'))).toBe('400 No se pudo hacer la copia de seguridad.');
  // The folder was made before the copy began and stays; the partial file is deleted whether the
  // copy succeeds or fails.
  expect(readdirSync(carpetaCopias(db))).toEqual([]);
});

test('a copy ends although the till writes without a pause', async () => {
  const { db } = await comercioDePrueba();
  engordar(db, 10);
  let escritos = 0;
  // Each write schedules the next, which gives the copy its turns in between. `proximo` has to
  // follow the latest one, or `clearImmediate` would cancel one that already ran and the writing
  // would go on.
  let proximo = setImmediate(function escribir() {
    guardarAjuste(db, 'escritos', ++escritos);
    proximo = setImmediate(escribir);
  });
  const { archivo } = await hacerCopia(db, 'manual').finally(() => clearImmediate(proximo));
  const [copiados] = leerDe(
    join(carpetaCopias(db), archivo),
    "SELECT valor FROM ajustes WHERE clave = 'escritos'",
  );
  // The copy holds one moment of the writing, and more was written after it. A copy without the
  // setting would give NaN and fail here too.
  expect(Number(copiados)).toBeLessThan(escritos);
});

test('what is no folder is refused, and nothing means the usual one', async () => {
  const { dueno, config } = await comercioDePrueba();
  const elegir = (carpeta: unknown) => dueno.put('/copias/carpeta', { carpeta });
  // The limit is 400 characters. Two spaces are no empty text: they get past the way back to the
  // usual folder and are refused once trimmed.
  for (const carpeta of [undefined, 7, ['a'], {}, false, '  ', 'x'.repeat(401)])
    expect(negativa(await elegir(carpeta))).toBe('400 Elegí una carpeta.');
  // A folder inside a file and a path with a null character can't be created. The last one is
  // refused for being relative, before anything is created.
  for (const carpeta of [join(config.archivoBase, 'adentro'), join(config.carpetaCopias, 'a\0b'), 'pendrive'])
    expect(negativa(await elegir(carpeta))).toBe('400 No se puede guardar en esa carpeta.');
  for (const nada of [null, '']) {
    expect((await elegir(carpetaDePrueba())).cuerpo.porDefecto).toBe(false);
    expect((await elegir(nada)).cuerpo.porDefecto).toBe(true);
  }
});

test('the copies are late after two whole days, and before the first', async () => {
  const { db, config } = await comercioDePrueba();
  const atrasada = async (horas?: number) => {
    // Without `horas` no date is saved, as in a shop that never made a copy. Whole days count: 47
    // hours are 1 and not late, 48.02 are 2 and late.
    guardarAjuste(db, 'copias_auto', { ultima: horas && new Date(Date.now() - horas * 3_600_000) });
    return (await estadoCopias(db, config)).atrasada;
  };
  expect([await atrasada(), await atrasada(47), await atrasada(48.02)]).toEqual([true, false, true]);
});

test('only an owner gets near them', async () => {
  const { empleado, nadie } = await comercioDePrueba();
  // Permission to edit the settings is not enough for these routes.
  const beto = await empleado({ configuracion: 'editar' });
  const rutas = [
    ['get', '/copias', 'ver las copias de seguridad'],
    ['post', '/copias/ahora', 'hacer copias de seguridad'],
    ['put', '/copias/carpeta', 'cambiar dónde se guardan las copias'],
    ['post', '/copias/restaurar', 'restaurar una copia'],
    ['get', '/nube/copia', 'ver la copia en la nube'],
    ['put', '/nube/copia', 'cambiar la copia en la nube'],
    ['post', '/nube/copia/ahora', 'subir la copia'],
  ] as const;
  for (const [metodo, camino, que] of rutas) {
    expect(negativa(await beto[metodo](camino))).toBe(`403 Sólo el dueño puede ${que}.`);
    expect((await nadie[metodo](camino)).estado).toBe(401);
  }
});

test.each([
  ['a shop', false, false, 1],
  ['an example', false, true, 0],
  ['a service without automatic copies', true, false, 0],
])('the timer of %s', async (_, sinCopiasAutomaticas, deEjemplo, cuantas) => {
  const { db, config } = await comercioDePrueba();
  // Before `programarCopias`, which reads it once to decide whether there is a timer at all.
  guardarAjuste(db, 'base_de_ejemplo', deEjemplo);
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] });
  const detener = programarCopias(db, { ...config, sinCopiasAutomaticas });
  // Exactly the wait before the first turn; the following ones come an hour apart.
  vi.advanceTimersByTime(20_000);
  vi.useRealTimers();
  // The copy has barely begun when the clock has moved. The stop waits for the queue, so the files
  // can be counted after it.
  await detener();
  expect((await estadoCopias(db, config)).copias).toHaveLength(cuantas);
});

test("closing the till and then the program leaves the day's last copy", async () => {
  const { db, dueno, cerrar } = await comercioDePrueba();
  const carpeta = carpetaCopias(db);
  await dueno.post('/caja/abrir', { inicialCentavos: 0 });
  // Nobody waits for it, so the copy of the closing has to queue behind it and the program stops
  // with work pending.
  void hacerCopia(db, 'diaria');
  await dueno.post('/caja/cerrar', { contadoCentavos: 0 });
  await cerrar();
  const [cierre = '', ...otras] = readdirSync(carpeta);
  expect([cierre, ...otras]).toEqual([
    expect.stringMatching(/^tvl-cierre /),
    expect.stringMatching(/^tvl-diaria /),
  ]);
  // 1 means that the copy already has the till closed, so it was taken after the closing was
  // saved.
  expect(leerDe(join(carpeta, cierre), 'SELECT cerrada IS NOT NULL FROM cajas')).toEqual([1]);
});

test('a stuck disk holds the stop for 30 seconds', async () => {
  const { db } = await servidorDePrueba();
  const disco = compuerta();
  // Holds the queue with a job that doesn't end until the gate opens, as a disk that gives no
  // answer would.
  void filaDeCopias.pedir(db, () => disco.abierta);
  // Before `terminarCopias`, whose time limit has to be set on the fake clock.
  vi.useFakeTimers();
  const termino = vi.fn();
  void terminarCopias(db).then(termino);
  await vi.advanceTimersByTimeAsync(29_999);
  expect(termino).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(termino).toHaveBeenCalled();
  // Lets the held job end, so that it doesn't outlive the test.
  disco.abrir();
});
