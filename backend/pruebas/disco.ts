import archivos from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { onTestFinished, vi } from 'vitest';
import type { Base } from '#servidor/db/conexion.ts';

/** What the service asks of the disk with that function, until the end of the test. */
export function espiarDisco(funcion: 'copyFile' | 'mkdir' | 'statfs' | 'writeFile') {
  const espia = vi.spyOn(archivos, funcion);
  syncBuiltinESMExports();
  onTestFinished(() => {
    espia.mockRestore();
    syncBuiltinESMExports();
  });
  return espia;
}

/** From here on no sale fits, as on a full disk, until the function that it gives is called. */
export function llenarDisco(db: Base): () => void {
  // The limit only keeps the file from growing, and one sale may fit in the pages that it has.
  db.exec(`CREATE TABLE lastre (peso);
           CREATE TRIGGER pesar AFTER INSERT ON movimientos_stock
           BEGIN INSERT INTO lastre VALUES (zeroblob(1000000)); END`);
  db.pragma(`max_page_count = ${db.pragma('page_count', { simple: true })}`);
  return () => void db.pragma('max_page_count = 1000000');
}
