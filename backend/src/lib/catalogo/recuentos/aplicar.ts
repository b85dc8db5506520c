import { cuantos, redondear, texto } from '#shared/formato.ts';
import { afueraDe, loQueHay, movidoDespues, quizasYaEstaba } from '#shared/recuentos.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, dato, ejecutar, filas, sql, transaccion } from '../../../db/sql.ts';
import { type Control, type Deshacedor, enPieDespuesDe, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, idsDe, listaDe, numeroDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { loQueEstaAfuera } from '../afuera.ts';
import { decirCuantosHay, deshacerSeguidos } from '../cuantosHay.ts';
import { dondeEstaAhora } from '../salidas.ts';
import {
  type Causa,
  cantidad,
  type Dicho,
  decirStock,
  desdecir,
  dichoDespues,
  explicar,
  leerDichos,
  leerStock,
  moverStock,
  referenciaRecuento,
  seDijo,
} from '../stock.ts';
import { type ItemRecuento, leerItems, type Recuento, recuentoAbierto, sinContar } from './ficha.ts';
import { entroDesde, vistoDespues } from './movido.ts';
import { contadoEn } from './otros.ts';

/** The end of a stock count: the stock is corrected to it, or it is discarded. */

interface Correccion extends Dicho {
  /** The system has another stock, or none. */
  corrige: boolean;
  /** So many stood beside what other counts have. */
  seSuman?: number;
  /** Somebody looked later, and knows better. */
  superado?: boolean;
}

/**
 * Sets the stock to what was counted, whatever was sold in between unless `conMovido` takes it into account, with
 * `dudas` as [{varianteId, dudoso, yaEstaba}] for what may have been counted already. What the counts `enOtroLugar` found
 * comes on top; `sinContarEnCero` also empties what nobody found.
 */
export function aplicarRecuento(
  db: Base,
  id: number,
  { sinContarEnCero, conMovido, dudas, enOtroLugar }: Campos,
  autorId: number,
): { ajustados: number } {
  return transaccion(db, () => {
    const recuento = recuentoAbierto(db, id);
    const correcciones = [
      ...loQueContaron(db, id, conMovido === true && listaDe(dudas), idsDe(enOtroLugar)),
      ...(sinContarEnCero === true ? loQueNadieEncontro(db, recuento, conMovido === true) : []),
    ];
    if (correcciones.length === 0) {
      throw new ErrorUsuario(
        'Todavía no contaste nada.',
        'Pasá el lector por cada {producto} o escribí la cantidad.',
      );
    }
    const causa: Causa = {
      tipo: 'recuento',
      motivo: `Recuento: ${recuento.nombre}`,
      usuarioId: autorId,
      referencia: referenciaRecuento(id),
      perdida: true,
    };
    const ajustados = correcciones.filter((c) => c.corrige).length;
    const mudados = correcciones.filter((c) => dondeEstaAhora(db, c.varianteId, 1).length > 0);
    const enSuLugar = correcciones.filter((c) => !mudados.includes(c) && !c.superado);
    const sumados = sumarALosOtros(db, enSuLugar, idsDe(enOtroLugar), autorId);
    const { seguidos } = decirCuantosHay(db, enSuLugar, causa);
    // As many more, or less, where they are by now: what else is there was counted by itself.
    for (const { varianteId, real, instante } of mudados) {
      const delta = redondear(real - leerStock(db, varianteId));
      if (delta !== 0) moverStock(db, varianteId, delta, causa);
      decirStock(db, { varianteId, real: leerStock(db, varianteId), instante }, causa);
    }
    cerrar(db, id, 'aplicado');
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'recuento',
      entidadId: id,
      descripcion: `Aplicó el control de stock "${recuento.nombre}": ${resultado(ajustados)}`,
      antes: { recuentoId: id, seguidos, sumados },
    });
    return { ajustados };
  });
}

function resultado(ajustados: number): string {
  if (ajustados === 0) return 'todo coincidía';
  return `corrigió el stock de ${cuantos(ajustados, '{producto}')}`;
}

function loQueContaron(
  db: Base,
  id: number,
  dudas: readonly Campos[] | false,
  enOtroLugar: readonly number[],
): Correccion[] {
  const items = new Map(
    filas<{ varianteId: number; empezado: string | null; superado: 0 | 1 }>(
      db,
      sql`SELECT variante_id AS varianteId, empezado, ${vistoDespues(sql`i.variante_id`, sql`i.empezado`)} AS superado
          FROM recuento_items i WHERE recuento_id = ${id} ORDER BY variante_id`,
    ).map((i) => [i.varianteId, i]),
  );
  const respuestas = new Map((dudas || []).map((duda) => [duda.varianteId, duda]));
  const seSuman = new Set(
    columna<number>(
      db,
      sql`SELECT i.variante_id FROM recuentos r JOIN recuento_items i ON i.recuento_id = r.id
          WHERE r.id IN ${conjunto(enOtroLugar)} AND r.estado = 'aplicado'`,
    ),
  );
  return leerItems(db, id, [...items.keys()]).map((item) => {
    const despues = dudas && movidoDespues(item, yaEstaba(item, respuestas.get(item.varianteId)));
    const contado = dudas ? loQueHay(item, despues || 0) : redondear((item.contado ?? 0) + afueraDe(item));
    const seSuma = seSuman.has(item.varianteId) ? (item.contado ?? 0) : undefined;
    const real = seSuma === undefined ? contado : redondear(item.sistema + seSuma);
    const corrige = item.empieza === true || redondear(real - item.sistema) !== 0;
    // While counting, halves may add up; what becomes stock is sold whole.
    if (corrige) cantidad(real, item.unidad, `la cantidad de ${item.nombre}`, true);
    const { empezado, superado } = items.get(item.varianteId) ?? {};
    return {
      ...{ varianteId: item.varianteId, real, corrige, instante: empezado ?? undefined },
      ...(seSuma && { seSuman: seSuma }),
      superado: superado === 1 && dudas !== false && seSuma === undefined,
    };
  });
}

interface Sumado {
  varianteId: number;
  /** The count that has it beside its own. */
  referencia: string;
  cantidad: number;
}

/** What stood in another place was never missing where somebody else had counted: those who missed most have it first. */
function sumarALosOtros(
  db: Base,
  correcciones: readonly Correccion[],
  otros: readonly number[],
  usuarioId: number,
): Sumado[] {
  const suyas = conjunto(otros.map(referenciaRecuento));
  return correcciones.flatMap(({ varianteId, seSuman: quedan = 0 }) => {
    if (quedan === 0) return [];
    const dichos = leerDichos(db, sql`d.variante_id = ${varianteId} AND d.referencia IN ${suyas}`);
    return dichos
      .toSorted((a, b) => a.neto - b.neto)
      .flatMap((dicho, i) => {
        const cantidad = i === dichos.length - 1 ? quedan : Math.min(quedan, Math.max(0, -dicho.neto));
        if (cantidad === 0) return [];
        quedan = redondear(quedan - cantidad);
        explicar(db, dicho, -cantidad, usuarioId);
        return [{ varianteId, referencia: dicho.referencia, cantidad }];
      });
  });
}

/** Only whoever counted knows, and more may have been entered since they were asked. */
function yaEstaba(item: ItemRecuento, respuesta: Campos | undefined): boolean {
  if (item.dudoso && (respuesta ? respuesta.dudoso !== item.dudoso : quizasYaEstaba(item))) {
    throw new ErrorUsuario(
      `Después de contar ${item.nombre} se anotaron cambios en su stock.`,
      'Decí si ya estaban cuando lo contaste.',
      409,
    );
  }
  return respuesta?.yaEstaba === true;
}

/**
 * What is in an order or on a truck nobody could find, and what came in while people counted they may have passed by.
 * What another count has, or had when it was closed since this one began, isn't missing, nor what was said otherwise.
 */
function loQueNadieEncontro(db: Base, recuento: Recuento, conMovido: boolean): Correccion[] {
  const deOtros = contadoEn(
    db,
    recuento.id,
    sql`(otro.estado = 'abierto' OR otro.estado = 'aplicado' AND otro.cerrado >= ${recuento.creado})`,
  );
  const nadie = sql`${sinContar(recuento)} AND p.controla_stock = 1 AND v.stock <> 0
    AND v.id NOT IN ${conjunto(deOtros.map((c) => c.varianteId))}
    ${conMovido ? sql`AND NOT ${seDijo(sql`v.id`, sql`d.instante >= ${recuento.creado}`)}` : sql``}`;
  const afuera = loQueEstaAfuera(db);
  const entro = conMovido ? entroDesde(db, recuento.creado, nadie) : undefined;
  return filas<{ varianteId: number; stock: number }>(
    db,
    sql`SELECT v.id AS varianteId, v.stock ${nadie} ORDER BY v.id`,
  ).flatMap(({ varianteId, stock }) => {
    const real = loQueHay({
      contado: Math.max(0, entro?.get(varianteId) ?? 0),
      sistema: stock,
      movido: 0,
      afuera: afuera.get(varianteId) ?? 0,
    });
    return real === stock ? [] : [{ varianteId, real, corrige: true, sinVer: true }];
  });
}

/** Whoever found more in another place went by what this one had found: closed anew, it would be there twice. */
export const siNadieSeSumo: Control = (db, { id, entidadId }) => {
  const otro = dato<string>(
    db,
    sql`SELECT (SELECT nombre FROM recuentos WHERE id = entidad_id) FROM ${enPieDespuesDe(id, 'recuento')}
          AND EXISTS (SELECT 1 FROM json_each(antes, '$.sumados') sumado
                      WHERE sumado.value ->> 'referencia' = ${referenciaRecuento(Number(entidadId))})`,
  );
  if (otro === undefined) return;
  throw new ErrorUsuario(`Lo que encontró "${otro}" se sumó a este control.`, `Deshacé primero "${otro}".`);
};

export const deshacerRecuento: Deshacedor = (db, { antes, fecha }, quien) => {
  const { recuentoId, seguidos, sumados } = campos(antes);
  const id = Number(recuentoId);
  const motivo = 'Deshacer recuento';
  desdecir(db, referenciaRecuento(id), { motivo, usuarioId: quien, ocurrio: fecha });
  for (const { varianteId, referencia, cantidad } of listaDe(sumados)) {
    const [dicho] = leerDichos(
      db,
      sql`d.variante_id = ${idDe(varianteId)} AND d.referencia = ${texto(referencia)}`,
    );
    if (!dicho) continue;
    const despues = dichoDespues(db, dicho.varianteId, fecha);
    explicar(db, dicho, numeroDe(cantidad), quien);
    if (despues) explicar(db, despues, -numeroDe(cantidad), quien);
  }
  ejecutar(db, sql`UPDATE recuentos SET estado = 'abierto', cerrado = NULL WHERE id = ${id}`);
  const siguen = deshacerSeguidos(db, seguidos, motivo, quien).length;
  return siguen > 0 ? `${siguen} siguen llevando stock porque se contaron después` : undefined;
};

export function descartarRecuento(db: Base, id: number): void {
  recuentoAbierto(db, id);
  cerrar(db, id, 'descartado');
}

function cerrar(db: Base, id: number, estado: Recuento['estado']): void {
  ejecutar(
    db,
    sql`UPDATE recuentos SET estado = ${estado}, cerrado = ${new Date().toISOString()} WHERE id = ${id}`,
  );
}
