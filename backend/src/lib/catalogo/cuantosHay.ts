import { redondear } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, ejecutar, fila, filas, sql, transaccion } from '../../db/sql.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import {
  type Campos,
  campos,
  estaVacio,
  idDe,
  idsDe,
  listaDe,
  numeroDe,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { DICE_MENOS, dondeEstaAhora, type Salida, salidasDeStock, sinEseTalle } from './salidas.ts';
import {
  activarPerdidas,
  type Causa,
  type Corregido,
  cantidad,
  type Dicho,
  decirStock,
  desdecir,
  dichoDespues,
  explicar,
  fijarStock,
  leerDichos,
  leerStock,
  moverStock,
  seDijo,
  ultimoMovimiento,
  type YaDicho,
} from './stock.ts';
import { nombreVariante } from './variantes.ts';
import {
  anotarLote,
  type DadoDeBaja,
  lotesDeLaVariante,
  moverEnLote,
  sacarDeSusLotes,
  vaciarLotes,
} from './vencimientos.ts';

/**
 * Somebody says how many there are of an article: by hand, in a stock count, from a sheet, or as it gets its sizes. The
 * first time that corrects nothing. Either nobody kept its stock until then, and what it starts with is no loss, or it
 * stood among those without a size, and comes out of them.
 */

/** What went along with a change of an article, to be taken back with it. */
export interface Seguido {
  /** The product that keeps its stock since then. */
  empezo?: number;
  /** The size that they went to, which keeps them once somebody counted it again. */
  talle?: number;
  /** Lines of the stock's ledger. */
  movimientos: number[];
  /** Those that the goods had before, and the ones that they have where they went. */
  lotes: number[];
  lotesNuevos: number[];
  /** What was said with it. */
  dichos: number[];
  /** What had been said before, and has its reason with it. */
  explicados: { dichoId: number; cantidad: number }[];
  /** The last line of the ledger, when it was done. */
  hasta: number;
}

const nada = (): Seguido => ({
  movimientos: [],
  lotes: [],
  lotesNuevos: [],
  dichos: [],
  explicados: [],
  hasta: 0,
});

// --- By hand -------------------------------------------------------------------------------------

/** Sets the stock to what somebody counted. */
export function ajustarStock(
  db: Base,
  varianteId: number,
  stockReal: unknown,
  motivo: unknown,
  autorId: number,
): { stock: number } {
  const { unidad } = nombreVariante(db, varianteId);
  // A field left empty is nobody's count.
  const escrito = estaVacio(stockReal) ? undefined : stockReal;
  const real = cantidad(escrito, unidad, 'la cantidad', true);
  controlarStockPropio(db, varianteId);
  transaccion(db, () => {
    const habia = leerStock(db, varianteId);
    const causa = aMano(motivo, autorId);
    const { seguidos, resto } = decirCuantosHay(db, [{ varianteId, real }], causa);
    const [dicho] = resto;
    if (dicho?.movimientoId === undefined && seguidos.length === 0) return;
    // With no line of its own in the ledger, it goes with what went along.
    if (dicho && dicho.movimientoId === undefined) seguidos.push({ ...nada(), dichos: [dicho.dichoId] });
    registrarAjuste(db, { varianteId, habia, seguidos, ...dicho }, causa);
  });
  return { stock: real };
}

/**
 * So much came in, or went out below zero: nobody says how many there are. With `lotes`, it is written off for the day on
 * which those expire.
 */
export function sumarAlStock(
  db: Base,
  varianteId: number,
  { entra, motivo, lotes }: Campos,
  autorId: number,
): { stock: number } {
  const { unidad } = nombreVariante(db, varianteId);
  const delta = cantidad(estaVacio(entra) ? undefined : entra, unidad, 'la cantidad', true);
  controlarStockPropio(db, varianteId);
  return transaccion(db, () => {
    const habia = leerStock(db, varianteId);
    cantidad(redondear(habia + delta), unidad, 'la cantidad', true);
    const causa = aMano(motivo, autorId);
    const bajas = delta > 0 ? [] : sacarDeSusLotes(db, varianteId, idsDe(lotes), -delta);
    // What expired may have been sold before: then none is there to be written off.
    if (delta === 0 && !bajas.some((b) => b.cuantos > 0)) return { stock: habia };
    const movimientoId = delta === 0 ? null : moverStock(db, varianteId, delta, causa).movimientoId;
    registrarAjuste(db, { varianteId, habia, movimientoId, delta, bajas }, causa);
    return { stock: leerStock(db, varianteId) };
  });
}

const aMano = (motivo: unknown, usuarioId: number): Causa => ({
  tipo: 'ajuste',
  motivo: textoOpcional(motivo, 120) ?? 'Ajuste de stock',
  usuarioId,
  perdida: true,
});

interface Ajuste {
  varianteId: number;
  habia: number;
  movimientoId?: number | null;
  delta?: number;
  seguidos?: readonly Seguido[];
  bajas?: readonly DadoDeBaja[];
}

function registrarAjuste(
  db: Base,
  { varianteId, habia, movimientoId = null, delta = 0, seguidos = [], bajas = [] }: Ajuste,
  { motivo, usuarioId }: Causa,
): void {
  const { etiqueta } = nombreVariante(db, varianteId);
  const hay = leerStock(db, varianteId);
  registrar(db, {
    usuarioId,
    accion: 'modificar',
    entidad: 'ajuste_stock',
    entidadId: movimientoId,
    descripcion: seguidos.some((s) => s.empezo)
      ? `Empezó a llevar el stock de ${etiqueta}: hay ${hay} (${motivo})`
      : `Ajustó el stock de ${etiqueta}: de ${habia} a ${hay} (${motivo})`,
    antes: { varianteId, delta, seguidos, bajas },
  });
}

/** Undone at the instant of the change: what was counted since stays. */
export const deshacerAjusteStock: Deshacedor = (db, { antes, entidadId, fecha: ocurrio }, quien) => {
  const { varianteId: id, delta, seguidos, bajas } = campos(antes);
  const varianteId = Number(id);
  const motivo = 'Deshacer ajuste';
  if (entidadId !== null) {
    const referencia = `ajuste:${entidadId}` as const;
    if (!desdecir(db, referencia, { motivo, usuarioId: quien, ocurrio })) {
      const causa: Causa = { tipo: 'ajuste', motivo, usuarioId: quien, referencia, ocurrio };
      moverStock(db, varianteId, -Number(delta), causa);
    }
    activarPerdidas(db, sql`movimiento_id = ${entidadId}`, false);
  }
  for (const { loteId, cuantos } of listaDe(bajas))
    moverEnLote(db, { loteId: idDe(loteId), cuantos: -numeroDe(cuantos) });
  deshacerSeguidos(db, seguidos, motivo, quien);
  return `quedan ${leerStock(db, varianteId)}`;
};

// --- What goes along with it ---------------------------------------------------------------------

export const llevaSuStock = (db: Base, varianteId: number) =>
  dato(
    db,
    sql`SELECT p.controla_stock FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId}`,
  ) === 1;

/** Refuses what keeps no stock of its own, and never will: it would be there and nobody could sell it. */
export function controlarStockPropio(db: Base, varianteId: number): void {
  const producto = fila<{ nombre: string; contiene: 0 | 1; ninguno: 0 | 1 }>(
    db,
    sql`SELECT p.nombre, p.es_kit = 1 OR p.pack_variante_id IS NOT NULL AS contiene,
               p.sin_stock = 1 OR COALESCE(p.abono_lavados, 0) > 0 AS ninguno
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId} AND v.activo = 1`,
  );
  if (!producto) throw noEncontrado('ese {producto}');
  const { nombre, contiene, ninguno } = producto;
  if (contiene) throw new ErrorUsuario(`${nombre} no tiene stock propio.`, 'Contá los {productos} que trae.');
  if (ninguno)
    throw new ErrorUsuario(
      `${nombre} no lleva stock.`,
      'Si hay que contarlo, marcá "Llevar el stock" en su ficha.',
    );
}

/** Sets the stock to what somebody says. Gives what went along with it, and then each that had its stock already. */
export function decirCuantosHay(
  db: Base,
  dichos: readonly Dicho[],
  causa: Causa,
): { seguidos: Seguido[]; resto: YaDicho[] } {
  const cuales = conjunto(dichos.map((d) => d.varianteId));
  const empiezan = filas<{ id: number; productoId: number }>(
    db,
    sql`SELECT v.id, p.id AS productoId FROM variantes v JOIN productos p ON p.id = v.producto_id
        WHERE v.id IN ${cuales} AND p.controla_stock = 0 AND p.es_kit = 0 AND p.pack_variante_id IS NULL`,
  );
  const seguidos = [...new Set(empiezan.map((v) => v.productoId))].map((id) =>
    empezarALlevar(db, id, dichos, causa),
  );
  const conTalle = new Map(
    filas<{ id: number; productoId: number; contados: 0 | 1 }>(
      db,
      sql`SELECT v.id, v.producto_id AS productoId, EXISTS (
            SELECT 1 FROM variantes otra WHERE otra.producto_id = v.producto_id AND otra.activo = 1
              AND (otra.talle <> '' OR otra.color <> '') AND ${seDijo(sql`otra.id`)}) AS contados
          FROM variantes v
          WHERE v.id IN ${cuales} AND (v.talle <> '' OR v.color <> '')
            AND EXISTS (SELECT 1 FROM variantes g
                        WHERE g.producto_id = v.producto_id AND g.activo = 1 AND ${DICE_MENOS}
                          AND (g.stock <> 0 OR EXISTS (SELECT 1 FROM dichos d WHERE ${SIN_VER_EL_TALLE})))`,
    ).map((v) => [v.id, v]),
  );
  const reales = new Map(dichos.map((d) => [d.varianteId, d.real]));
  for (const { varianteId } of dichos) {
    const variante = conTalle.get(varianteId);
    if (!variante) continue;
    const seguido = { ...nada(), talle: varianteId };
    saldarConLosSinTalle(db, seguido, variante, reales, causa.usuarioId);
    if (seguido.movimientos.length > 0) seguidos.push(hastaAhora(db, seguido));
  }
  const yaEmpezaron = new Set(empiezan.map((v) => v.id));
  const resto = dichos.filter((d) => !yaEmpezaron.has(d.varianteId));
  return { seguidos, resto: resto.map((dicho) => decirStock(db, dicho, causa)) };
}

/** The same for a change that is taken back as one. */
export function decirDeUnaVez(db: Base, dichos: readonly Dicho[], causa: Causa): Seguido[] {
  if (dichos.length === 0) return [];
  const { seguidos, resto } = decirCuantosHay(db, dichos, causa);
  // Sizes that are taken back keep nothing.
  for (const seguido of seguidos) delete seguido.talle;
  return [...seguidos, hastaAhora(db, { ...nada(), dichos: resto.map((d) => d.dichoId) })];
}

/** Of what there is, as it was said just now. */
export function decirCuandoVencen(
  db: Base,
  varianteId: number | undefined,
  lotes: readonly { vencimiento: string; entra: number }[],
): Seguido[] {
  if (varianteId === undefined || lotes.length === 0) return [];
  const lotesNuevos = lotes.map((lote) => anotarLote(db, varianteId, lote.vencimiento, lote.entra));
  return [{ ...nada(), lotesNuevos }];
}

/** Each of its sizes begins anew, whatever was delivered and sold while nobody kept it. */
export function empezarALlevar(
  db: Base,
  productoId: number,
  dichos: readonly Dicho[],
  { motivo, usuarioId, referencia }: Omit<Causa, 'tipo'>,
): Seguido {
  const seguido = { ...nada(), empezo: productoId };
  ejecutar(
    db,
    sql`UPDATE productos SET controla_stock = 1, sin_stock = 0, actualizado = ${new Date().toISOString()}
        WHERE id = ${productoId} AND controla_stock = 0`,
  );
  const dicho = new Map(dichos.map((d) => [d.varianteId, d]));
  const causa: Causa = { tipo: 'inicial', motivo, usuarioId, referencia };
  for (const varianteId of variantesDe(db, productoId)) {
    seguido.dichos.push(
      decirStock(db, dicho.get(varianteId) ?? { varianteId, real: 0, sinVer: true }, causa).dichoId,
    );
  }
  return hastaAhora(db, seguido);
}

/** A correction `d` of those without a size, `g`, while there were sizes and nobody had seen this one, `v`, since. */
const SIN_VER_EL_TALLE = sql`
  d.variante_id = g.id AND d.tipo <> 'inicial' AND d.instante >= (
    SELECT MIN(creado) FROM variantes
    WHERE producto_id = v.producto_id AND activo = 1 AND (talle <> '' OR color <> ''))
  AND NOT EXISTS (SELECT 1 FROM dichos suyo WHERE suyo.variante_id = v.id AND suyo.visto = 1 AND suyo.id > d.id)`;

/**
 * What there is more of a size than was known stood without one, and what is missing was sold without one: as far as
 * that reaches, but for those that somebody sees there just then. Whoever had looked there before took them for lost, or
 * for left over. What was sold before anybody had counted a size isn't on the shelf.
 */
function saldarConLosSinTalle(
  db: Base,
  seguido: Seguido,
  { id, productoId, contados }: { id: number; productoId: number; contados: 0 | 1 },
  reales: ReadonlyMap<number, number>,
  usuarioId: number | null,
): void {
  const causa = porSuFicha(productoId, 'Ya tiene su talle o color', usuarioId);
  // Whoever counts that size just then may have seen them.
  const alEntrar = { ...causa, ocurrio: undefined };
  const falta = () => redondear((reales.get(id) ?? 0) - leerStock(db, id));
  const losQuePasan = (sobran: number) =>
    falta() > 0 ? Math.min(Math.max(0, sobran), falta()) : Math.max(Math.min(0, sobran), falta());
  if (falta() === 0) return;
  for (const de of sinEseTalle(db, id)) {
    const pasar = (cuantos: number, cuando = causa) =>
      traspasar(db, seguido, de, cuantos, [{ varianteId: id, cantidad: cuantos }], cuando, alEntrar);
    for (const dicho of loCorregidoSinVerlo(db, id, de)) {
      // The first that somebody came upon are no surplus.
      if (dicho.neto > 0 && !seVieronAntes(db, dicho)) continue;
      const pasan = losQuePasan(-dicho.neto);
      if (pasan === 0) continue;
      explicar(db, dicho, -pasan, usuarioId);
      seguido.explicados.push({ dichoId: dicho.id, cantidad: pasan });
      pasar(pasan, { ...causa, ocurrio: dicho.instante });
    }
    const hay = leerStock(db, de);
    const pasan = losQuePasan(redondear(hay - (reales.get(de) ?? 0)));
    if (pasan !== 0) pasar(pasan);
    else if (hay < 0 && falta() > 0 && !contados) {
      // A colour's may have stood without one.
      saldarConLosSinTalle(db, seguido, { id: de, productoId, contados }, reales, usuarioId);
      if (leerStock(db, de) < 0) fijar(db, seguido, de, 0, causa);
    }
  }
}

const seVieronAntes = (db: Base, { id, varianteId }: Corregido) =>
  dato(db, sql`SELECT ${seDijo(sql`${varianteId}`, sql`d.id < ${id}`)}`) === 1;

const loCorregidoSinVerlo = (db: Base, varianteId: number, de: number) =>
  leerDichos(
    db,
    sql`d.id IN (SELECT d.id FROM variantes v JOIN variantes g ON g.id = ${de} JOIN dichos d ON ${SIN_VER_EL_TALLE}
                 WHERE v.id = ${varianteId})`,
  );

/**
 * The product became a pack or a kit: what there was of it is there as what is inside. Where nobody kept its stock, what
 * was delivered says nothing of that.
 */
export function contarLoDeAdentro(
  db: Base,
  productoId: number,
  llevaba: boolean,
  usuarioId: number,
): Seguido {
  const seguido = nada();
  const causa = porSuFicha(productoId, 'Ahora se cuenta por lo que trae', usuarioId);
  for (const id of variantesDe(db, productoId)) {
    const hay = leerStock(db, id);
    const adentro = llevaba && hay > 0 ? salidasDeStock(db, id, hay) : [];
    if (adentro.length > 0) traspasar(db, seguido, id, hay, adentro, causa);
    else if (llevaba && hay < 0) fijar(db, seguido, id, 0, causa);
    else if (!llevaba && hay !== 0) {
      seguido.lotes.push(...lotesDeLaVariante(db, id).flatMap((l) => (l.queda > 0 ? l.id : [])));
      const nadieVio = { varianteId: id, real: 0, sinVer: true };
      seguido.dichos.push(decirStock(db, nadieVio, { ...causa, referencia: undefined }).dichoId);
    }
  }
  return hastaAhora(db, seguido);
}

/** And the way back: what is counted as packs again comes out of what they bring, as far as that reaches. */
export function sacarDeLoDeAdentro(
  db: Base,
  productoId: number,
  traian: readonly Salida[],
  usuarioId: number,
): Seguido {
  const seguido = nada();
  const causa = porSuFicha(productoId, 'Ahora se cuenta aparte', usuarioId);
  for (const { varianteId, cantidad } of traian) {
    const hay = leerStock(db, varianteId);
    const queda = redondear(hay - Math.min(Math.max(0, hay), cantidad));
    fijar(db, seguido, varianteId, queda, causa);
  }
  return hastaAhora(db, seguido);
}

/** By variant of the product, what was sold, came in and so on since the change that `seguidos` went along with. */
export const movidoDesde = (
  db: Base,
  productoId: number,
  movimientoId: number,
  seguidos: unknown,
): Salida[] =>
  filas(
    db,
    sql`SELECT v.id AS varianteId, ROUND(SUM(m.cantidad), 3) AS cantidad
        FROM variantes v JOIN movimientos_stock m ON m.variante_id = v.id AND m.id > ${movimientoId}
        WHERE v.producto_id = ${productoId} AND COALESCE(m.referencia, '') NOT IN (
          SELECT referencia FROM dichos WHERE id IN ${conjunto(listaDe(seguidos).flatMap((s) => idsDe(s.dichos)))})
        GROUP BY v.id HAVING cantidad <> 0`,
  );

/** Once a change is taken back: that of a size which is gone belongs to the ones without, and that of a pack inside. */
export function llevarAdondeVa(
  db: Base,
  productoId: number,
  movido: readonly Salida[],
  usuarioId: number | null,
): void {
  for (const { varianteId, cantidad } of movido) {
    const causa: Causa = {
      ...porSuFicha(productoId, 'Se movió antes de deshacer un cambio', usuarioId),
      // Nobody said how many there are.
      referencia: `variante:${varianteId}`,
    };
    const entran = dondeEstaAhora(db, varianteId, cantidad);
    if (entran.length > 0) traspasar(db, nada(), varianteId, cantidad, entran, causa);
  }
}

/** No goods moved: whoever is counting just then knows that. */
const porSuFicha = (productoId: number, motivo: string, usuarioId: number | null): Causa => ({
  tipo: 'ajuste',
  motivo,
  usuarioId,
  referencia: `producto:${productoId}`,
  ocurrio: new Date().toISOString(),
});

const variantesDe = (db: Base, productoId: number) =>
  columna<number>(
    db,
    sql`SELECT id FROM variantes WHERE producto_id = ${productoId} AND activo = 1 ORDER BY id`,
  );

const hastaAhora = (db: Base, seguido: Seguido): Seguido => ({ ...seguido, hasta: ultimoMovimiento(db) });

function fijar(db: Base, { movimientos }: Seguido, varianteId: number, real: number, causa: Causa): void {
  const movido = fijarStock(db, varianteId, real, causa);
  if (movido) movimientos.push(movido.movimientoId);
}

/** With their expiry days, where it is known which of them they have. */
function traspasar(
  db: Base,
  seguido: Seguido,
  de: number,
  cuantos: number,
  entran: readonly Salida[],
  causa: Causa,
  alEntrar = causa,
): void {
  const [entra, otra] = entran;
  const lotes = lotesDeLaVariante(db, de);
  fijar(db, seguido, de, redondear(leerStock(db, de) - cuantos), causa);
  const quedan = new Map(lotesDeLaVariante(db, de).map((lote) => [lote.id, lote.queda]));
  for (const { id, vencimiento, queda } of entra && !otra ? lotes : []) {
    const pasa = redondear(((queda - (quedan.get(id) ?? 0)) * (entra?.cantidad ?? 0)) / cuantos);
    if (pasa <= 0 || !entra) continue;
    seguido.lotes.push(id);
    seguido.lotesNuevos.push(anotarLote(db, entra.varianteId, vencimiento, pasa, id));
    ejecutar(
      db,
      sql`UPDATE productos SET controla_vencimiento = 1
          WHERE id = (SELECT producto_id FROM variantes WHERE id = ${entra.varianteId}) AND controla_vencimiento = 0`,
    );
  }
  for (const { varianteId, cantidad } of entran) {
    fijar(db, seguido, varianteId, redondear(leerStock(db, varianteId) + cantidad), alEntrar);
  }
}

/**
 * What the change left of them since stays changed: a pack that was sold meanwhile took its cans. An article that somebody
 * counted again goes on keeping its stock, and these are given.
 */
export function deshacerSeguidos(
  db: Base,
  seguidos: unknown,
  motivo: string,
  usuarioId: number | null,
): number[] {
  const siguen: number[] = [];
  for (const { empezo, hasta, ...seguido } of listaDe(seguidos).toReversed()) {
    const movidos = filas<Anotado>(
      db,
      sql`SELECT id, variante_id AS varianteId, cantidad AS neto, COALESCE(referencia, 'ajuste:' || id) AS referencia
          FROM movimientos_stock WHERE id IN ${conjunto(idsDe(seguido.movimientos))} ORDER BY id DESC`,
    );
    const dichos = leerDichos(db, sql`d.id IN ${conjunto(idsDe(seguido.dichos))}`);
    ejecutar(db, sql`DELETE FROM dichos WHERE id IN ${conjunto(dichos.map((d) => d.id))}`);
    const productoId = idDe(empezo);
    const despues = sql`SELECT 1 FROM variantes v
      WHERE v.producto_id = ${productoId} AND ${seDijo(sql`v.id`, sql`d.desde >= ${numeroDe(hasta)}`)}`;
    if (productoId > 0 && dato(db, despues) !== undefined) {
      siguen.push(productoId);
      for (const dicho of dichos) empezarComoSeVio(db, dicho, motivo, usuarioId);
      continue;
    }
    // Whoever counted that size since found them there.
    const recontado = seDijo(sql`${idDe(seguido.talle)}`, sql`d.desde >= ${numeroDe(hasta)}`);
    if (dato(db, sql`SELECT ${recontado}`) === 1) continue;
    // Whoever counted since saw them as they were.
    const ocurrio = dato<string>(db, sql`SELECT fecha FROM movimientos_stock WHERE id = ${numeroDe(hasta)}`);
    for (const { varianteId, neto, referencia } of [...dichos, ...movidos]) {
      const causa: Causa = { tipo: 'ajuste', motivo, usuarioId, referencia, ocurrio };
      fijarStock(db, varianteId, redondear(leerStock(db, varianteId) - neto), causa);
    }
    for (const { dichoId, cantidad } of listaDe(seguido.explicados)) {
      const [dicho] = leerDichos(db, sql`d.id = ${idDe(dichoId)}`);
      if (dicho) explicar(db, dicho, numeroDe(cantidad), usuarioId);
    }
    vaciarLotes(db, conjunto(idsDe(seguido.lotesNuevos)));
    ejecutar(
      db,
      sql`UPDATE lotes SET desde = ${ultimoMovimiento(db)} WHERE id IN ${conjunto(idsDe(seguido.lotes))}`,
    );
    ejecutar(db, sql`UPDATE productos SET controla_stock = 0 WHERE id = ${productoId}`);
  }
  return siguen;
}

/** The stock began with what somebody found afterwards: they missed nothing. */
function empezarComoSeVio(
  db: Base,
  { varianteId, tipo, referencia, instante }: Corregido,
  motivo: string,
  usuarioId: number | null,
): void {
  const neto = dichoDespues(db, varianteId, instante)?.neto ?? 0;
  if (neto !== 0)
    moverStock(db, varianteId, neto, { tipo, motivo, usuarioId, referencia, ocurrio: instante });
}

type Anotado = Pick<Corregido, 'varianteId' | 'neto' | 'referencia'>;
