import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, ejecutar, fila, sql } from '../../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { primeraVariante } from '../variantes.ts';

const AJUSTE = 'teclas_rapidas';

/** The variants on the till's quick keys, in their order. */
export function leerTeclas(db: Base): number[] {
  const guardadas = leerAjuste(db, AJUSTE);
  return Array.isArray(guardadas) ? guardadas : [];
}

/** Changes all the quick keys, and with them the mark that each product's card shows. */
export function ponerTeclas(db: Base, variantes: readonly number[]): void {
  guardarAjuste(db, AJUSTE, variantes);
  const conTecla = sql`(SELECT producto_id FROM variantes WHERE id IN ${conjunto(variantes)})`;
  ejecutar(
    db,
    sql`UPDATE productos SET tecla_rapida = NOT tecla_rapida WHERE tecla_rapida <> (id IN ${conTecla})`,
  );
}

/** Puts a product on the till's quick keys, or takes it off, as its card and its switch say. */
export function sincronizarTecla(db: Base, productoId: number): void {
  const producto = fila<{ tecla_rapida: 0 | 1; activo: 0 | 1 }>(
    db,
    sql`SELECT tecla_rapida, activo FROM productos WHERE id = ${productoId}`,
  );
  if (!producto) return;
  const teclas = leerTeclas(db);
  const variantes = columna<number>(db, sql`SELECT id FROM variantes WHERE producto_id = ${productoId}`);
  const esta = teclas.some((tecla) => variantes.includes(tecla));
  const deberia = producto.tecla_rapida === 1 && producto.activo === 1;
  if (esta === deberia) return;
  if (esta) {
    guardarAjuste(
      db,
      AJUSTE,
      teclas.filter((tecla) => !variantes.includes(tecla)),
    );
    return;
  }
  const variante = primeraVariante(db, productoId);
  if (variante !== undefined) guardarAjuste(db, AJUSTE, [...teclas, variante]);
}
