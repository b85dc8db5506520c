import type { Base } from '../conexion.ts';
import type { Migracion } from '../herramientas.ts';

type Numerada = 'clientes' | 'proveedores';

export const m047: Migracion = {
  id: '047-codigo-clientes-proveedores',
  descripcion: 'Número de cliente y de proveedor',
  aplicar(db, { agregarColumna, crearIndice }) {
    for (const tabla of ['clientes', 'proveedores'] as const) {
      agregarColumna(tabla, 'codigo', 'TEXT');
      crearIndice(`ix_${tabla}_codigo`, tabla, 'codigo');
      crearIndice(`ix_${tabla}_numero`, tabla, NUMERO);
      numerarExistentes(db, tabla);
      db.exec(`
        CREATE TRIGGER IF NOT EXISTS tr_${tabla}_codigo AFTER INSERT ON ${tabla}
        WHEN coalesce(NEW.codigo, '') = ''
        BEGIN
          UPDATE ${tabla} SET codigo = (${siguienteNumero(tabla)}) WHERE id = NEW.id;
        END`);
    }
  },
};

function numerarExistentes(db: Base, tabla: Numerada): void {
  const ids = db
    .prepare<[], number>(`SELECT id FROM ${tabla} WHERE coalesce(codigo, '') = '' ORDER BY id`)
    .pluck();
  const numerar = db.prepare<[number]>(
    `UPDATE ${tabla} SET codigo = (${siguienteNumero(tabla)}) WHERE id = ?`,
  );
  for (const id of ids.all()) numerar.run(id);
}

/**
 * The value of a code made only of digits; with more than nine of them, only when written without leading zeros.
 * The index over it serves only queries that repeat this very text.
 */
const NUMERO = `CASE WHEN codigo NOT GLOB '*[^0-9]*' AND (length(codigo) BETWEEN 1 AND 9 OR codigo >= '1')
          THEN CAST(codigo AS INTEGER) END`;

/**
 * The query for the next automatic number: the greatest in use plus one, or 1000 to begin with.
 * Codes of ten digits or more take part only once 999999999 is in use: from there on the numbering is among them.
 */
export function siguienteNumero(tabla: Numerada): string {
  return `SELECT coalesce(max(${NUMERO}), 999) + 1 FROM ${tabla}
    WHERE ${NUMERO} < CASE WHEN EXISTS (SELECT 1 FROM ${tabla} WHERE codigo = '999999999') THEN 1e18 ELSE 1e9 END`;
}
