import { redondear, texto } from '#shared/formato.ts';
import { cuantoLeyo } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, fila, type Sql, sql, transaccion } from '../../../db/sql.ts';
import { type Campos, decimalDe, estaVacio, idDelCamino, loEscrito } from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { loQueEstaAfuera } from '../afuera.ts';
import { controlarStockPropio, llevaSuStock } from '../cuantosHay.ts';
import { queDice } from '../productos/leerCodigo.ts';
import { controlarStockMaximo } from '../stock.ts';
import { nombreVariante, precioDeVariante } from '../variantes.ts';
import { anotarLoVendidoDesde } from '../vendido.ts';
import { type ItemRecuento, leerItems, recuentoAbierto } from './ficha.ts';
import { vistoDespues } from './movido.ts';

/** What people count: with the reader, by hand or from the sheet. */

/** One pass of the reader adds 1, or what a scale's label weighs. In the mode `fijar` the quantity stands for all. */
export function contar(db: Base, id: number, datos: Campos): ItemRecuento {
  return transaccion(db, () => {
    recuentoAbierto(db, id);
    const { varianteId, cantidad } =
      datos.varianteId == null
        ? leerPasada(db, texto(datos.codigo).trim())
        : { varianteId: idDelCamino(datos.varianteId) };
    anotarContado(db, id, varianteId, datos, cantidad);
    return leerItem(db, id, varianteId);
  });
}

/**
 * In a count that is open, inside the caller's transaction. `datos` is {cantidad, modo, sigue, empezado}: what is added
 * to a count, or with `sigue` stands for it, goes on from its first pass, and what moved since then concerns it all.
 */
export function anotarContado(
  db: Base,
  id: number,
  varianteId: number,
  datos: Campos,
  deUnaPasada = 1,
): void {
  controlarStockPropio(db, varianteId);
  const fijar = datos.modo === 'fijar';
  const cuanto = !fijar && estaVacio(datos.cantidad) ? deUnaPasada : leerContado(datos.cantidad);
  if (Number.isNaN(cuanto)) throw new ErrorUsuario(REVISAR_CONTADO);
  const sigue = !fijar || datos.sigue === true;
  const llevaba = sigue ? yaContado(db, id, varianteId) : undefined;
  // Somebody else counted it since, and closed that: it starts anew.
  const antes = llevaba?.vistoDespues ? undefined : llevaba;
  const contado = redondear(cuanto + (fijar ? 0 : (antes?.contado ?? 0)));
  controlarStockMaximo(contado, REVISAR_CONTADO);
  if (!llevaba) seguirlo(db, id, varianteId);
  const { empezado, desde, afuera } = antes ?? alContar(db, varianteId, datos.empezado);
  // It is typed later: nobody followed what keeps no stock until then.
  if (!llevaba && empezado && !estaVacio(datos.empezado) && !llevaSuStock(db, varianteId)) {
    anotarLoVendidoDesde(db, varianteId, empezado);
  }
  // Replaced and not updated: the new row is the newest one even within a millisecond.
  ejecutar(
    db,
    sql`REPLACE INTO recuento_items (recuento_id, variante_id, contado, actualizado, empezado, desde, afuera)
        VALUES (${id}, ${varianteId}, ${contado}, ${new Date().toISOString()}, ${empezado}, ${desde}, ${afuera})`,
  );
}

/** From here on its stock is followed, also of what keeps none. */
function seguirlo(db: Base, id: number, varianteId: number): void {
  ejecutar(
    db,
    sql`INSERT OR IGNORE INTO recuento_items (recuento_id, variante_id, contado, actualizado)
        VALUES (${id}, ${varianteId}, 0, '')`,
  );
}

interface AlContar {
  empezado: string | null;
  /** The last line of the stock's ledger. */
  desde: number | null | Sql;
  afuera: number;
}

/** How things stand while it is counted, or stood at the instant `dicho`. */
function alContar(db: Base, varianteId: number, dicho: unknown): AlContar {
  const ahora = Date.now();
  const instante = estaVacio(dicho) ? ahora : Math.min(Date.parse(texto(dicho)) || ahora, ahora);
  const empezado = new Date(instante).toISOString();
  const anteriores =
    instante < ahora ? sql`WHERE variante_id = ${varianteId} AND fecha < ${empezado}` : sql``;
  return {
    empezado,
    desde: sql`(SELECT COALESCE(MAX(id), 0) FROM movimientos_stock ${anteriores})`,
    afuera: loQueEstaAfuera(db, empezado).get(varianteId) ?? 0,
  };
}

export const REVISAR_CONTADO = 'Revisá la cantidad.';

/** At one go. */
const MAXIMO_CONTADO = 1_000_000;

/** A counted quantity; NaN when it is none. An empty field is nobody's count, and least of all zero. */
export function leerContado(valor: unknown): number {
  const contado = decimalDe(loEscrito(valor));
  return contado >= 0 && contado <= MAXIMO_CONTADO ? contado : Number.NaN;
}

function leerPasada(db: Base, codigo: string): { varianteId: number; cantidad?: number } {
  if (!codigo) throw new ErrorUsuario('Pasá el lector o elegí el {producto}.');
  const dicho = queDice(db, codigo);
  if (!dicho) {
    throw new ErrorUsuario(
      `No encontramos el código ${codigo}.`,
      'Buscalo por el nombre o cargalo como {producto} nuevo.',
      404,
    );
  }
  const { varianteId, balanza } = dicho;
  if (varianteId === null) {
    throw new ErrorUsuario(`El código ${codigo} es de varios talles o colores.`, 'Elegí cuál contaste.');
  }
  const { unidad } = nombreVariante(db, varianteId);
  return { varianteId, cantidad: cuantoLeyo(balanza, unidad, precioDeVariante(db, varianteId) ?? 0) };
}

function yaContado(db: Base, id: number, varianteId: number) {
  return fila<AlContar & { contado: number; desde: number | null; vistoDespues: 0 | 1 }>(
    db,
    sql`SELECT contado, empezado, desde, afuera, ${vistoDespues(sql`i.variante_id`, sql`i.empezado`)} AS vistoDespues
        FROM recuento_items i
        WHERE recuento_id = ${id} AND variante_id = ${varianteId}`,
  );
}

function leerItem(db: Base, id: number, varianteId: number): ItemRecuento {
  const [item] = leerItems(db, id, [varianteId]);
  if (!item) throw noEncontrado('ese {producto}');
  return { ...item, empezado: yaContado(db, id, varianteId)?.empezado ?? null };
}

export function quitarContado(db: Base, id: number, varianteId: number): void {
  recuentoAbierto(db, id);
  ejecutar(db, sql`DELETE FROM recuento_items WHERE recuento_id = ${id} AND variante_id = ${varianteId}`);
}
