import { cuantos, dentroDe, formatearImporte, nombrePersona, texto } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { IMPORTE_MAXIMO } from '#shared/limites.ts';
import { type EstadoSena, estadoDeSena } from '#shared/papeles.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, ejecutar, filas, type Sql, sql, transaccion } from '../../db/sql.ts';
import {
  armarHoja,
  articulosXlsx,
  type Columna,
  type HojaXlsx,
  pesosXlsx,
} from '../archivos/planilla/index.ts';
import { activarCobro, registrarCobro, textoMedio, validarCobro } from '../caja/cobros.ts';
import type { Devolvible } from '../caja/devueltos.ts';
import { type Salida, salidasDeStock } from '../catalogo/salidas.ts';
import { type Causa, moverStock } from '../catalogo/stock.ts';
import {
  type ArticuloIndicado,
  leerArticulo,
  revisarCantidades,
  varianteALaVenta,
} from '../catalogo/variantes.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { edita } from '../nucleo/derechos.ts';
import {
  type Campos,
  campos,
  controlarMostrado,
  estaVacio,
  idDe,
  leerEntero,
  loEscrito,
  notaOpcional,
  soloLas,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';

/**
 * Layaways: garments put aside for a customer who left a deposit. They leave the stock at once, so the sale that takes
 * them home moves none. A garment is out of the stock exactly while a sale took it or its layaway is `apartada`.
 */

interface PrendaReservada {
  id: number;
  varianteId: number;
  productoId: number;
  nombre: string;
  cantidad: number;
  precioCentavos: number;
  foto: null;
}

interface PrendaRetirada {
  id: number;
  nombre: string;
  cantidad: number;
  precioCentavos: number;
  ventaNumero: number;
}

export interface PagoSena {
  id: number;
  fecha: string;
  medio: string;
  importeCentavos: number;
  usuario: string;
}

export interface Sena {
  id: number;
  cliente: string;
  telefono: string | null;
  fecha: string;
  vence: string;
  estado: EstadoSena;
  notas: string | null;
  vencida: boolean;
  items: PrendaReservada[];
  retiradas: PrendaRetirada[];
  pagos: PagoSena[];
  /** Once a part was picked up, what is still reserved and what is left of the deposit for it. */
  totalCentavos: number;
  pagadoCentavos: number;
  faltaCentavos: number;
  /**
   * Of a closed one: what the shop still has of the deposit. It was cancelled, its pick-up was annulled since, or
   * somebody paid at another till what the sale charged too.
   */
  sobraCentavos: number;
}

interface CambioSena {
  sena: Sena;
  cambioId: number;
}

/** `datos` is {cliente, telefono, dias, items: [{varianteId, cantidad}], medio, senaCentavos, notas}. */
export function crearSena(
  db: Base,
  funciones: ReadonlySet<Funcion>,
  datos: Campos,
  autorId: number,
): CambioSena {
  const cliente = nombrePersona(datos.cliente);
  if (cliente.length < 3) throw new ErrorUsuario('Escribí el nombre del cliente.');
  const dias = leerEntero(loEscrito(datos.dias) ?? 15, [1, 180], 'Revisá el plazo.', 'Entre 1 y 180 días.');
  if (!Array.isArray(datos.items) || datos.items.length === 0) {
    throw new ErrorUsuario('Agregá al menos una prenda.');
  }
  const { medio, importe } = validarCobro(db, funciones, datos.medio, datos.senaCentavos);
  const prendas = datos.items.map((item) => leerIndicada(db, campos(item)));
  const total = valor(prendas);
  if (total > IMPORTE_MAXIMO) throw revisarCantidades();
  if (importe > total) {
    throw new ErrorUsuario('La seña es mayor que el total.', `El total es ${formatearImporte(total)}.`);
  }

  return transaccion(db, () => {
    const fecha = new Date().toISOString();
    const { id } = ejecutar(
      db,
      sql`INSERT INTO senas (cliente, telefono, fecha, vence, total_centavos, notas, usuario_id)
          VALUES (${cliente}, ${textoOpcional(datos.telefono, 40)}, ${fecha}, ${dentroDe(dias)}, ${total},
                  ${notaOpcional(datos.notas, 300)}, ${autorId})`,
    );
    for (const prenda of prendas) apartar(db, { id, cliente }, prenda, autorId);
    const concepto = `Seña de ${cliente}`;
    registrarCobro(db, { tipo: 'sena', refId: id, concepto, medio, importe }, autorId);
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'sena',
      entidadId: id,
      descripcion:
        `Reservó ${cuantos(prendas.length, 'prenda')} para ${cliente} ` +
        `con una seña de ${formatearImporte(importe)} (${textoMedio(medio)})`,
      antes: { senaId: id },
    });
    return { sena: obtenerSena(db, id), cambioId };
  });
}

/** `datos` is {medio, importeCentavos}. */
export function pagarSena(
  db: Base,
  funciones: ReadonlySet<Funcion>,
  id: number,
  datos: Campos,
  autorId: number,
): CambioSena {
  const { cliente, faltaCentavos } = senaAbierta(db, id);
  const { medio, importe } = validarCobro(db, funciones, datos.medio, datos.importeCentavos);
  if (importe > faltaCentavos) {
    throw new ErrorUsuario('Es más de lo que falta.', `Falta ${formatearImporte(faltaCentavos)}.`);
  }
  return transaccion(db, () => {
    const concepto = `Pago de la reserva de ${cliente}`;
    const cobroId = registrarCobro(db, { tipo: 'sena', refId: id, concepto, medio, importe }, autorId);
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'cobro',
      entidadId: cobroId,
      descripcion: `${cliente} pagó ${formatearImporte(importe)} de su reserva (${textoMedio(medio)})`,
      antes: { cobroId },
    });
    return { sena: obtenerSena(db, id), cambioId };
  });
}

/** An overdue layaway gets its days from today, any other from its own due day. */
export function extenderSena(db: Base, id: number, cuanto: unknown, autorId: number): Sena {
  const { cliente, vence } = senaAbierta(db, id);
  const dias = leerEntero(loEscrito(cuanto) ?? 7, [1, 90], 'Revisá los días.');
  const nuevo = dentroDe(dias, new Date(Math.max(Date.now(), Date.parse(`${vence}T12:00:00`))));
  return transaccion(db, () => {
    ejecutar(db, sql`UPDATE senas SET vence = ${nuevo} WHERE id = ${id}`);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'sena_plazo',
      entidadId: id,
      descripcion: `Extendió ${dias} días la reserva de ${cliente}`,
      antes: { senaId: id, vence, nuevo },
    });
    return obtenerSena(db, id);
  });
}

/**
 * `datos` is {devolver, medio, senaCentavos}: whether the customer gets back what is left of the deposit, how, and how
 * much the screen said that it is.
 */
export function cancelarSena(
  db: Base,
  funciones: ReadonlySet<Funcion>,
  id: number,
  datos: Campos,
  autorId: number,
): CambioSena {
  const { cliente, pagadoCentavos: queda } = senaAbierta(db, id);
  controlarMostrado(datos.senaCentavos, queda, `La seña ahora es de ${formatearImporte(queda)}.`);
  const devolucion =
    datos.devolver === true && queda > 0
      ? validarCobro(db, funciones, estaVacio(datos.medio) ? 'efectivo' : datos.medio, queda)
      : undefined;
  return transaccion(db, () => {
    moverPrendas(db, reservadas(db, id), seCancelo(cliente, autorId));
    const cobroId = devolucion
      ? registrarCobro(
          db,
          {
            tipo: 'sena_devolucion',
            refId: id,
            concepto: `Devolución de la seña de ${cliente}`,
            medio: devolucion.medio,
            importe: -devolucion.importe,
          },
          autorId,
        )
      : null;
    cerrar(db, id);
    const plata = formatearImporte(queda);
    const destino = devolucion
      ? ` y se devolvieron ${plata}`
      : `; la seña de ${plata} quedó para el comercio`;
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'sena_cancelada',
      entidadId: id,
      descripcion: `Canceló la reserva de ${cliente}: las prendas volvieron al stock${queda > 0 ? destino : ''}`,
      antes: { senaId: id, cobroId },
    });
    return { sena: obtenerSena(db, id), cambioId };
  });
}

export function obtenerSena(db: Base, id: number): Sena {
  const [sena] = leerSenas(db, sql`WHERE s.id = ${id}`);
  if (!sena) throw noEncontrado('esa reserva');
  return sena;
}

export function listarSenas(db: Base, abiertas = true): Sena[] {
  return leerSenas(
    db,
    abiertas
      ? sql`WHERE s.estado = 'apartada' ORDER BY s.vence, s.id LIMIT 300`
      : sql`WHERE s.estado <> 'apartada' ORDER BY s.id DESC LIMIT 300`,
  );
}

export function contarSenasVencidas(db: Base): number {
  const hoy = dentroDe(0);
  return dato<number>(db, sql`SELECT COUNT(*) FROM senas WHERE estado = 'apartada' AND vence < ${hoy}`) ?? 0;
}

/** The same list as a sheet. */
export function exportarSenas(db: Base, abiertas: boolean, solo?: unknown): HojaXlsx[] {
  return [
    armarHoja(
      'Apartados',
      COLUMNAS,
      soloLas(solo, listarSenas(db, abiertas), (s) => s.id),
    ),
  ];
}

const COLUMNAS: readonly Columna<Sena>[] = [
  ['Fecha', 'fechaHora', 16, (s) => s.fecha],
  ['Vence', 'fecha', 11, (s) => s.vence],
  ['Cliente', 'texto', 26, (s) => s.cliente],
  ['Teléfono', 'texto', 16, (s) => s.telefono],
  ['Reservado', 'texto', 44, (s) => articulosXlsx(s.items)],
  ['Ya retiró', 'texto', 30, (s) => articulosXlsx(s.retiradas)],
  ['Total', 'dinero', 13, (s) => pesosXlsx(s.totalCentavos)],
  ['Pagó', 'dinero', 13, (s) => pesosXlsx(s.pagadoCentavos)],
  // Whoever took everything paid the rest with that sale.
  ['Falta', 'dinero', 13, (s) => (s.estado === 'apartada' ? pesosXlsx(s.faltaCentavos) : null)],
  ['Estado', 'texto', 11, estadoDeSena],
  ['Notas', 'texto', 30, (s) => s.notas],
];

// --- What sales need -----------------------------------------------------------------------------

/** What is left of the deposit. A sale uses it by a payment that names the layaway, and gives it back when annulled. */
export function senaDisponible(db: Base, senaId: number): number {
  return dato<number>(db, sql`SELECT ${PAGADO} - ${USADO} FROM senas s WHERE s.id = ${senaId}`) ?? 0;
}

/** Its deposit is what was collected for it, so there is nothing else to write. */
export const SENA_DE_RESERVA: Devolvible = {
  tipo: 'sena',
  derecho: edita('ventas'),
  efecto: 'Se descuenta de la seña que dejó.',
  disponible: (db, id) => Math.max(0, senaDisponible(db, id)),
};

/** The value of the garments that are still reserved, without those that are being picked up right now. */
export function valorQueQueda(db: Base, senaId: number, sinItems: readonly number[] = []): number {
  return valor(reservadas(db, senaId).filter((prenda) => !sinItems.includes(prenda.id)));
}

/** The sale takes the garments of its lines home. A layaway with none left is closed. */
export function retirarPrendas(db: Base, ventaId: number): void {
  const { cambios } = ejecutar(
    db,
    sql`UPDATE sena_items SET retirado_venta_id = ${ventaId}
        WHERE id IN (SELECT sena_item_id FROM venta_items WHERE venta_id = ${ventaId})`,
  );
  if (cambios === 0) return;
  ejecutar(
    db,
    sql`UPDATE senas SET estado = 'retirada', venta_id = ${ventaId}, cerrada = ${new Date().toISOString()}
        WHERE id IN (SELECT sena_id FROM sena_items WHERE retirado_venta_id = ${ventaId})
          AND NOT EXISTS (
            SELECT 1 FROM sena_items i WHERE i.sena_id = senas.id AND i.retirado_venta_id IS NULL)`,
  );
}

/** The sale is annulled: its garments are reserved again, or back in the stock when the rest was cancelled since. */
export function reabrirSena(db: Base, ventaId: number, usuarioId: number): void {
  const vuelven = leerPrendas(db, sql`i.retirado_venta_id = ${ventaId}`);
  if (vuelven.length === 0) return;
  ejecutar(db, sql`UPDATE sena_items SET retirado_venta_id = NULL WHERE retirado_venta_id = ${ventaId}`);
  ejecutar(
    db,
    sql`UPDATE senas SET estado = 'apartada', venta_id = NULL, cerrada = NULL
        WHERE estado = 'retirada' AND id IN ${conjunto(vuelven.map((p) => p.senaId))}`,
  );
  for (const prenda of vuelven.filter((p) => p.estado === 'cancelada')) {
    moverPrendas(db, [prenda], seCancelo(prenda.cliente, usuarioId));
  }
}

/** What a reserved garment took out of the stock, for a sale that sold it and takes it back. */
export function salidasReservadas(db: Base, senaItemId: number): Salida[] {
  return leerPrendas(db, sql`i.id = ${senaItemId}`).flatMap((prenda) => salidasDePrenda(db, prenda));
}

// --- Garments and the stock ----------------------------------------------------------------------

interface PrendaIndicada extends ArticuloIndicado {
  precioCentavos: number;
}

function leerIndicada(db: Base, item: Campos): PrendaIndicada {
  const articulo = leerArticulo(db, { ...item, cantidad: item.cantidad ?? 1 });
  const aLaVenta = varianteALaVenta(db, articulo.varianteId);
  if (!aLaVenta) throw noEncontrado('esa prenda');
  return { ...articulo, precioCentavos: aLaVenta.precioCentavos };
}

function valor(prendas: readonly { precioCentavos: number; cantidad: number }[]): number {
  return prendas.reduce((total, p) => total + totalRenglon(p.precioCentavos, p.cantidad), 0);
}

/**
 * Puts a garment aside. It takes the same stock that selling it would, and its own where nobody keeps that yet: what is
 * counted first is without it, and gets it back.
 */
function apartar(
  db: Base,
  { id: senaId, cliente }: { id: number; cliente: string },
  { varianteId, nombre, cantidad, precioCentavos }: PrendaIndicada,
  quien: number,
): void {
  const { id } = ejecutar(
    db,
    sql`INSERT INTO sena_items (sena_id, variante_id, nombre, cantidad, precio_centavos)
        VALUES (${senaId}, ${varianteId}, ${nombre}, ${cantidad}, ${precioCentavos})`,
  );
  const propia = dato<1>(
    db,
    sql`SELECT 1 FROM variantes v JOIN productos p ON p.id = v.producto_id
        WHERE v.id = ${varianteId} AND p.es_kit = 0 AND p.pack_variante_id IS NULL`,
  );
  for (const salida of propia ? [{ varianteId, cantidad }] : salidasDeStock(db, varianteId, cantidad)) {
    const motivo = `Reservada para ${cliente}`;
    mover(db, { id, senaId, varianteId }, salida, { tipo: 'apartado', motivo, usuarioId: quien });
  }
}

interface Prenda {
  id: number;
  senaId: number;
  varianteId: number;
  cantidad: number;
  precioCentavos: number;
  estado: EstadoSena;
  cliente: string;
}

function leerPrendas(db: Base, cuales: Sql): Prenda[] {
  return filas<Prenda>(
    db,
    sql`SELECT i.id, i.sena_id AS senaId, i.variante_id AS varianteId, i.cantidad, i.precio_centavos AS precioCentavos,
               s.estado, s.cliente
        FROM sena_items i JOIN senas s ON s.id = i.sena_id WHERE ${cuales} ORDER BY i.id`,
  );
}

function reservadas(db: Base, senaId: number): Prenda[] {
  return leerPrendas(db, sql`i.sena_id = ${senaId} AND i.retirado_venta_id IS NULL`);
}

interface CausaPrenda extends Omit<Causa, 'referencia'> {
  tipo: 'apartado' | 'vuelve_apartado';
}

/** Puts garments back into the stock, or aside again. */
function moverPrendas(db: Base, prendas: readonly Prenda[], causa: CausaPrenda): void {
  for (const prenda of prendas) {
    for (const salida of salidasDePrenda(db, prenda)) mover(db, prenda, salida, causa);
  }
}

/**
 * What the garment took when it was put aside, whatever its product is made of by now. The stock ledger knows: a
 * garment that keeps its own stock moved it under its layaway, and what a kit or a pack holds moved under the garment.
 * Putting it aside again repeats the same movements, so each one counts once.
 */
function salidasDePrenda(db: Base, { id, senaId, varianteId, cantidad }: Prenda): Salida[] {
  return filas<Salida>(
    db,
    sql`SELECT variante_id AS varianteId, -cantidad AS cantidad FROM movimientos_stock
        WHERE tipo = 'apartado' AND referencia = ${`sena:${senaId}`}
          AND variante_id = ${varianteId} AND cantidad = ${-cantidad}
        UNION
        SELECT variante_id, -cantidad FROM movimientos_stock
        WHERE tipo = 'apartado' AND referencia = ${`sena_item:${id}`}`,
  );
}

const seCancelo = (cliente: string, usuarioId: number): CausaPrenda => ({
  tipo: 'vuelve_apartado',
  motivo: `Se canceló la reserva de ${cliente}`,
  usuarioId,
});

function mover(
  db: Base,
  prenda: Pick<Prenda, 'id' | 'senaId' | 'varianteId'>,
  { varianteId, cantidad }: Salida,
  causa: CausaPrenda,
): void {
  const delta = causa.tipo === 'apartado' ? -cantidad : cantidad;
  moverStock(db, varianteId, delta, {
    ...causa,
    referencia: varianteId === prenda.varianteId ? `sena:${prenda.senaId}` : `sena_item:${prenda.id}`,
  });
}

// --- Reading -------------------------------------------------------------------------------------

const COBROS = sql`c.tipo IN ('sena', 'sena_devolucion') AND c.activo = 1`;

const PAGADO = sql`
  (SELECT COALESCE(SUM(c.importe_centavos), 0) FROM cobros c WHERE c.ref_id = s.id AND ${COBROS})`;

const USADO = sql`
  (SELECT COALESCE(SUM(p.importe_centavos), 0) FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
   WHERE p.ref_id = s.id AND p.medio = 'sena' AND v.estado = 'cerrada')`;

interface SenaLeida extends Omit<Sena, 'vencida' | `${'total' | 'pagado' | 'falta' | 'sobra'}Centavos`> {
  total: number;
  pagado: number;
  usado: number;
}

/** `cuales` is the query's end, from its WHERE on. */
function leerSenas(db: Base, cuales: Sql): Sena[] {
  const senas = filas<Omit<SenaLeida, 'items' | 'retiradas' | 'pagos'>>(
    db,
    sql`SELECT s.id, s.cliente, s.telefono, s.fecha, s.vence, s.estado, s.notas, s.total_centavos AS total,
               ${PAGADO} AS pagado, ${USADO} AS usado
        FROM senas s ${cuales}`,
  ).map((s): SenaLeida => ({ ...s, items: [], retiradas: [], pagos: [] }));
  const porId = new Map(senas.map((s) => [s.id, s]));
  const ids = conjunto([...porId.keys()]);

  const items = filas<
    Omit<PrendaReservada, 'foto'> & { senaId: number; ventaId: number | null; ventaNumero: number }
  >(
    db,
    sql`SELECT i.sena_id AS senaId, i.id, i.variante_id AS varianteId, v.producto_id AS productoId, i.nombre,
               i.cantidad, i.precio_centavos AS precioCentavos, i.retirado_venta_id AS ventaId,
               COALESCE(venta.numero, 0) AS ventaNumero
        FROM sena_items i
        JOIN variantes v ON v.id = i.variante_id
        LEFT JOIN ventas venta ON venta.id = i.retirado_venta_id
        WHERE i.sena_id IN ${ids} ORDER BY i.id`,
  );
  for (const { senaId, varianteId, productoId, ventaId, ventaNumero, ...prenda } of items) {
    const sena = porId.get(senaId);
    if (ventaId === null) sena?.items.push({ ...prenda, varianteId, productoId, foto: null });
    else sena?.retiradas.push({ ...prenda, ventaNumero });
  }

  const pagos = filas<PagoSena & { senaId: number }>(
    db,
    sql`SELECT c.ref_id AS senaId, c.id, c.fecha, c.medio, c.importe_centavos AS importeCentavos,
               COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario
        FROM cobros c LEFT JOIN usuarios u ON u.id = c.usuario_id
        WHERE c.ref_id IN ${ids} AND ${COBROS} ORDER BY c.id`,
  );
  for (const { senaId, ...pago } of pagos) porId.get(senaId)?.pagos.push(pago);
  return senas.map(conTotales);
}

function conTotales({ total, pagado, usado, ...sena }: SenaLeida): Sena {
  const { estado, vence, items, retiradas } = sena;
  const abierta = estado === 'apartada';
  const queda = Math.max(0, pagado - usado);
  const totalCentavos = abierta && retiradas.length > 0 ? valor(items) : total;
  const pagadoCentavos = abierta ? queda : pagado;
  return {
    ...sena,
    vencida: estado === 'apartada' && vence < dentroDe(0),
    totalCentavos,
    pagadoCentavos,
    faltaCentavos: Math.max(0, totalCentavos - pagadoCentavos),
    sobraCentavos: abierta ? 0 : queda,
  };
}

/** The layaway, as long as something of it is reserved. */
function senaAbierta(db: Base, id: number): Sena {
  const sena = obtenerSena(db, id);
  if (sena.estado !== 'apartada') throw new ErrorUsuario('Esa reserva ya está cerrada.');
  return sena;
}

function cerrar(db: Base, id: number): void {
  const ahora = new Date().toISOString();
  ejecutar(db, sql`UPDATE senas SET estado = 'cancelada', cerrada = ${ahora} WHERE id = ${id}`);
}

// --- Undo ----------------------------------------------------------------------------------------

export const deshacerSena: Deshacedor = (db, { antes }, quien) => {
  const id = idDe(campos(antes).senaId);
  const { estado, retiradas } = obtenerSena(db, id);
  if (estado !== 'apartada') throw new ErrorUsuario('No se puede deshacer: la reserva ya se cerró.');
  if (retiradas.length > 0 || dato(db, sql`SELECT 1 FROM senas s WHERE s.id = ${id} AND ${USADO} > 0`)) {
    throw new ErrorUsuario('No se puede deshacer: ya se retiró una parte de la reserva.');
  }
  const pagos = sql`SELECT c.id FROM cobros c WHERE c.ref_id = ${id} AND c.tipo = 'sena' AND c.activo = 1`;
  // One that was given back by now went out of a till already.
  if (senaDisponible(db, id) > 0) {
    for (const cobroId of columna<number>(db, pagos)) activarCobro(db, cobroId, false);
  }
  const causa = { tipo: 'vuelve_apartado', motivo: 'Deshacer reserva', usuarioId: quien } as const;
  moverPrendas(db, reservadas(db, id), causa);
  cerrar(db, id);
  return undefined;
};

export const deshacerPlazoSena: Deshacedor = (db, { antes }) => {
  const { senaId, vence } = campos(antes);
  ejecutar(db, sql`UPDATE senas SET vence = ${texto(vence)} WHERE id = ${idDe(senaId)}`);
  return undefined;
};

export const deshacerSenaCancelada: Deshacedor = (db, { antes }, quien) => {
  const { senaId, cobroId } = campos(antes);
  const id = idDe(senaId);
  if (obtenerSena(db, id).estado !== 'cancelada') return undefined;
  if (cobroId != null) activarCobro(db, idDe(cobroId), false);
  const motivo = 'Deshacer cancelación de la reserva';
  moverPrendas(db, reservadas(db, id), { tipo: 'apartado', motivo, usuarioId: quien });
  ejecutar(db, sql`UPDATE senas SET estado = 'apartada', cerrada = NULL WHERE id = ${id}`);
  return undefined;
};
