import type { Base } from '#servidor/db/conexion.ts';

/** From here on no sale fits, as on a full disk, until the function that it gives is called. */
export function llenarDisco(db: Base): () => void {
  // The limit only keeps the file from growing, and one sale may fit in the pages that it has.
  db.exec(`CREATE TABLE lastre (peso);
           CREATE TRIGGER pesar AFTER INSERT ON movimientos_stock
           BEGIN INSERT INTO lastre VALUES (zeroblob(1000000)); END`);
  db.pragma(`max_page_count = ${db.pragma('page_count', { simple: true })}`);
  return () => void db.pragma('max_page_count = 1000000');
}
