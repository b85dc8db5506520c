/**
 * The other thread of `aparte.ts`: it does one order, answers and ends. Plain JavaScript, since a thread starts
 * without the loader that reads TypeScript.
 */
const { parentPort, workerData } = require('node:worker_threads');
const { closeSync, openSync } = require('node:fs');
const Database = require('better-sqlite3');

const TODAS_LAS_PAGINAS = 0x7fffffff;

const ORDENES = {
  async copiar(origen, destino) {
    hacerPropio(destino);
    await volcar(origen, destino);
    return conBase(destino, {}, (copia) => {
      // Without shared memory, which a pendrive or a network folder may not offer.
      copia.pragma('locking_mode = EXCLUSIVE');
      if (!estaSana(copia)) return false;
      // The image is still marked as having a write-ahead log, and reading it would leave side files.
      copia.pragma('journal_mode = DELETE');
      return true;
    });
  },

  ejecutar: (archivo, ...sentencias) =>
    conBase(archivo, {}, (db) => {
      for (const sentencia of sentencias) db.exec(sentencia);
      return true;
    }),

  revisar: (archivo) => conBase(archivo, { readonly: true }, estaSana).catch(() => false),

  // Table by table, since nothing ends a check that has begun.
  sinDanos: (archivo) =>
    conBase(archivo, { readonly: true }, (db) =>
      db
        .prepare("SELECT name FROM sqlite_master WHERE type = 'table'")
        .pluck()
        .all()
        .every((tabla) => db.pragma(`quick_check(${tabla})`, { simple: true }) === 'ok'),
    ).catch(() => false),

  async reemplazar(origen, destino) {
    await volcar(origen, destino);
    // It is done whatever happens next: this only empties a log that is as large as the database.
    await conBase(destino, {}, (viva) => viva.pragma('wal_checkpoint(TRUNCATE)')).catch(() => {});
    return true;
  },
};

/** Made before anything is written into it, for its owner alone. */
const hacerPropio = (archivo) => closeSync(openSync(archivo, 'a', 0o600));

/** In one step: it reads one moment of the source, however much is written to it meanwhile, and is one transaction. */
async function volcar(origen, destino) {
  const { totalPages } = await conBase(origen, { readonly: true }, (db) =>
    db.backup(destino, { progress: () => TODAS_LAS_PAGINAS }),
  );
  // The driver takes a database that was locked from the start for one with nothing left to copy.
  if (totalPages === 0) throw Object.assign(new Error('La base está ocupada'), { code: 'SQLITE_BUSY' });
}

function estaSana(db) {
  try {
    const esNuestra = db.prepare(
      "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = '_migraciones'",
    );
    return db.pragma('quick_check(1)', { simple: true }) === 'ok' && esNuestra.get() !== undefined;
  } catch {
    return false;
  }
}

async function conBase(archivo, opciones, usar) {
  const db = new Database(archivo, { ...opciones, fileMustExist: true });
  try {
    return await usar(db);
  } finally {
    db.close();
  }
}

const [orden, ...archivos] = workerData;
ORDENES[orden](...archivos).then(
  (resultado) => parentPort.postMessage({ resultado }),
  ({ message, code }) => parentPort.postMessage({ falla: { message, code } }),
);
