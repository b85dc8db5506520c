/*
 * Gives customers and suppliers a code, numbers the existing rows and leaves a trigger that
 * numbers new ones. The column comes first, since the rest reads it.
 */
import type { Base } from '../conexion.ts';
import type { Migracion } from '../herramientas.ts';
import { CODIGO_COMO_NUMERO, consultaDelSiguiente, type Numerada } from '../numeracion.ts';

export const m047: Migracion = {
  id: '047-codigo-clientes-proveedores',
  descripcion: 'Número de cliente y de proveedor',
  aplicar(db, { agregarColumna, crearIndice }) {
    for (const tabla of ['clientes', 'proveedores'] as const) {
      agregarColumna(tabla, 'codigo', 'TEXT');
      crearIndice(`ix_${tabla}_codigo`, tabla, 'codigo');
      crearIndice(`ix_${tabla}_numero`, tabla, CODIGO_COMO_NUMERO);
      numerarExistentes(db, tabla);
      // The trigger acts only when the code is null or empty, so one given on insert stays.
      db.exec(`
        CREATE TRIGGER IF NOT EXISTS tr_${tabla}_codigo AFTER INSERT ON ${tabla}
        WHEN coalesce(NEW.codigo, '') = ''
        BEGIN
          UPDATE ${tabla} SET codigo = (${consultaDelSiguiente(tabla)}) WHERE id = NEW.id;
        END`);
    }
  },
};

/**
 * The subquery runs anew for each row, in order of id, and so sees the code just given.
 */
function numerarExistentes(db: Base, tabla: Numerada): void {
  const ids = db
    .prepare<[], number>(`SELECT id FROM ${tabla} WHERE coalesce(codigo, '') = '' ORDER BY id`)
    .pluck();
  const numerar = db.prepare<[number]>(
    `UPDATE ${tabla} SET codigo = (${consultaDelSiguiente(tabla)}) WHERE id = ?`,
  );
  for (const id of ids.all()) numerar.run(id);
}
