import { type Clase, letraDeTipo, numeroComprobante } from '#shared/arca.ts';
import { LOCALE } from '#shared/formato.ts';
import { agruparPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { filas, sql, transaccion } from '../../db/sql.ts';
import { registrar } from '../nucleo/auditoria.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { type Comprobante, obtenerComprobante } from './comprobantes.ts';
import { crearFactura } from './facturas.ts';
import {
  importesDevueltos,
  importesQueQuedan,
  importesVenta,
  itemsAcreditados,
  originalDe,
  totalFacturable,
} from './importes.ts';
import {
  buscarFila,
  estaRetenido,
  type FilaComprobante,
  facturaVigente,
  filasDonde,
  importesDe,
  insertar,
  marcarDescartado,
  type Nuevo,
  obtenerFila,
  receptorDe,
  reescribir,
  salio,
  ultimaDonde,
} from './tabla.ts';

/**
 * What went out to the agency is never changed: a credit note takes an invoice back, and a new invoice takes a note
 * back. What hasn't gone out yet is just discarded. So a sale's vouchers follow it through exchanges and annulments.
 */

export interface ComprobanteAbierto extends Comprobante {
  /** What a credit note can still take back of it. */
  quedaCentavos: number;
}

export function abrirComprobante(db: Base, id: number): ComprobanteAbierto {
  const comprobante = obtenerComprobante(db, id);
  return { ...comprobante, quedaCentavos: importesQueQuedan(db, obtenerFila(db, id)).total };
}

/** Somebody asks for it. */
export function pedirNotaCredito(db: Base, facturaId: number, usuarioId: number): Comprobante {
  return transaccion(db, () => {
    const { estado, nombre, puntoVenta, numero } = obtenerComprobante(db, facturaId);
    if (estado !== 'autorizado') {
      throw new ErrorUsuario(
        'Sólo se hace nota de crédito de una factura autorizada.',
        'Si no se autorizó, descartala.',
      );
    }
    const factura = buscarFila(db, facturaId);
    const seAnuloConElla = factura && estaAnulada(db, originalDe(db, factura)?.id ?? null);
    const queda = factura && !seAnuloConElla ? importesQueQuedan(db, factura).total : 0;
    if (factura && !notaQueLaAnula(db, factura) && queda === 0) {
      throw new ErrorUsuario('De esa factura ya se acreditó todo, con lo que volvió.');
    }
    const nota = crearNotaCredito(db, facturaId, usuarioId);
    registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'nota_credito',
      entidadId: nota.id,
      descripcion: `Pidió la nota de crédito de la ${nombre.toLocaleLowerCase(LOCALE)} ${numeroComprobante(puntoVenta, numero)}`,
    });
    return nota;
  });
}

/** For all that is left of the invoice. Asked for twice, it is one note. */
export function crearNotaCredito(db: Base, facturaId: number, usuarioId: number): Comprobante {
  const factura = buscarFila(db, facturaId);
  if (factura?.clase !== 'factura') throw noEncontrado('esa factura');
  const id =
    notaQueLaAnula(db, factura)?.id ??
    insertar(
      db,
      { ...igualA(factura, 'nota_credito'), importes: importesQueQuedan(db, factura), detalle: null },
      usuarioId,
    );
  return obtenerComprobante(db, id);
}

/**
 * One partial note for each invoiced sale that the exchange takes goods back from, as far as its invoice is for more
 * than what the customer has by now. Gives how many.
 */
export function notasPorCambio(db: Base, ventaId: number, usuarioId: number): number {
  let hechas = 0;
  for (const { origen, renglones } of vueltasDe(db, ventaId)) {
    const factura = facturaVigente(db, origen);
    // The agency has nothing of a rejected one to take back: it is put right instead.
    if (!factura || (factura.estado === 'rechazado' && !estaRetenido(factura))) {
      ponerAlDia(db, origen, usuarioId);
      continue;
    }
    const sobra = importesQueQuedan(db, factura).total - Math.max(0, totalFacturable(db, origen));
    if (sobra <= 0) continue;
    const nota = igualA(factura, 'nota_credito');
    const yaEstan = itemsAcreditados(db, factura.id);
    const detalle = renglones.filter((r) => !yaEstan.has(r.itemId));
    const items = detalle.map((r) => r.itemId);
    const importes = importesDevueltos(db, items, nota.letra, sobra);
    if (importes.total <= 0) continue;
    insertar(db, { ...nota, ventaId, importes, detalle: JSON.stringify(detalle) }, usuarioId);
    hechas++;
  }
  return hechas;
}

export function alAnularVenta(db: Base, ventaId: number, usuarioId: number): void {
  for (const nota of notasParcialesDeOrigen(db, ventaId)) reponer(db, nota, usuarioId);
  for (const factura of filasDonde(db, sql`${facturasDe(ventaId)} AND c.estado <> 'descartado'`)) {
    if (!salio(factura)) marcarDescartado(db, factura.id);
    else if (importesQueQuedan(db, factura).total > 0) crearNotaCredito(db, factura.id, usuarioId);
  }
  for (const { origen } of vueltasDe(db, ventaId)) ponerAlDia(db, origen, usuarioId);
}

export function alReaplicarVenta(db: Base, ventaId: number, usuarioId: number): void {
  for (const nota of notasParcialesDeOrigen(db, ventaId)) {
    const reposicion = estaAnulada(db, nota.asociado_id) ? undefined : reposicionVigente(db, nota.id);
    if (!reposicion) continue;
    // Of the replacement itself, whose buyer and letter somebody may have corrected.
    if (salio(reposicion)) copiaParcial(db, reposicion, 'nota_credito', reposicion.id, usuarioId);
    else marcarDescartado(db, reposicion.id);
  }
  notasPorCambio(db, ventaId, usuarioId);
  volverAFacturar(db, ventaId, usuarioId);
}

/** The lines that came back in the sale, by the earlier sale that they are from. */
function vueltasDe(db: Base, ventaId: number) {
  const vueltas = filas<{ origen: number; itemId: number; totalCentavos: number }>(
    db,
    sql`SELECT vendido.venta_id AS origen, d.id AS itemId, -d.total_centavos AS totalCentavos
        FROM venta_items d JOIN venta_items vendido ON vendido.id = d.devuelve_item_id
        WHERE d.venta_id = ${ventaId} AND d.total_centavos < 0 ORDER BY d.id`,
  );
  return [...agruparPor(vueltas, (v) => v.origen)].map(([origen, suyas]) => ({
    origen,
    renglones: suyas.map(({ itemId, totalCentavos }) => ({ itemId, totalCentavos })),
  }));
}

/**
 * Goods came back while their sale had no invoice that could be credited, or are the customer's again since: its
 * invoice is for what they have by now. One that went out is replaced when it is for less.
 */
function ponerAlDia(db: Base, ventaId: number, usuarioId: number): void {
  const factura = facturaVigente(db, ventaId);
  if (!factura) return;
  const aFacturar = totalFacturable(db, ventaId);
  const queda = importesQueQuedan(db, factura).total;
  if (queda === aFacturar) return;
  if (!salio(factura) && !estaRetenido(factura)) {
    const letra = letraDeTipo(factura.tipo);
    const importes = importesVenta(db, ventaId, letra, factura);
    if (importes.total <= 0) marcarDescartado(db, factura.id);
    else reescribir(db, factura.id, { clase: 'factura', letra, receptor: receptorDe(factura), importes });
  } else if (aFacturar > queda) {
    if (queda > 0) crearNotaCredito(db, factura.id, usuarioId);
    crearFactura(db, ventaId, receptorDe(factura), usuarioId, true);
  }
}

/** Taken back whole, or followed by another: either way its notes count for good. */
export function estaAnulada(db: Base, facturaId: number | null): boolean {
  const factura = buscarFila(db, facturaId);
  if (!factura) return false;
  const vigente = facturaVigente(db, factura.venta_id);
  return notaQueLaAnula(db, factura) !== undefined || (vigente !== undefined && vigente.id > factura.id);
}

export function copiaParcial(
  db: Base,
  base: FilaComprobante,
  clase: Clase,
  asociadoId: number,
  usuarioId: number,
): number {
  return insertar(db, { ...igualA(base, clase), asociadoId }, usuarioId);
}

/** The exchange's notes on the invoices of earlier sales. */
export function notasParcialesDeOrigen(db: Base, ventaId: number): FilaComprobante[] {
  return filasDonde(
    db,
    sql`c.venta_id = ${ventaId} AND c.clase = 'nota_credito' AND c.detalle IS NOT NULL AND c.estado <> 'descartado'
        AND (SELECT detalle IS NULL FROM comprobantes WHERE id = c.asociado_id)`,
  );
}

/** The invoice that takes a partial note back, unless a note took it back in turn. */
export function reposicionVigente(db: Base, notaId: number): FilaComprobante | undefined {
  return reposicionesDe(db, notaId).findLast((reposicion) => !notaQueLaAnula(db, reposicion));
}

/** Any note of a replacement invoice is for all of it. */
export function notaQueLaAnula(db: Base, factura: FilaComprobante): FilaComprobante | undefined {
  return filasDonde(db, sql`c.asociado_id = ${factura.id} AND c.estado <> 'descartado'`).findLast(
    (nota) => nota.detalle === null || factura.detalle !== null,
  );
}

const facturasDe = (ventaId: number) =>
  sql`c.venta_id = ${ventaId} AND c.clase = 'factura' AND c.detalle IS NULL`;

const reposicionesDe = (db: Base, notaId: number) =>
  filasDonde(db, sql`c.asociado_id = ${notaId} AND c.estado <> 'descartado'`);

/** A voucher that says the same, and points to it. */
function igualA(base: FilaComprobante, clase: Clase): Nuevo {
  return {
    ventaId: base.venta_id,
    clase,
    letra: letraDeTipo(base.tipo),
    puntoVenta: base.punto_venta,
    ambiente: base.ambiente,
    receptor: receptorDe(base),
    importes: importesDe(base),
    asociadoId: base.id,
    detalle: base.detalle,
  };
}

/** The exchange is off: what its note took off the earlier invoice counts again. */
function reponer(db: Base, nota: FilaComprobante, usuarioId: number): void {
  // Annulled since, the invoice needed this note to be taken back whole.
  if (reposicionVigente(db, nota.id) || estaAnulada(db, nota.asociado_id)) return;
  const ultima = reposicionesDe(db, nota.id).at(-1);
  const suNota = ultima && notaQueLaAnula(db, ultima);
  if (suNota && !salio(suNota)) marcarDescartado(db, suNota.id);
  else if (salio(nota)) copiaParcial(db, nota, 'factura', nota.id, usuarioId);
  else marcarDescartado(db, nota.id);
}

/** Only its latest invoice counts: those before it, and their notes, are history. */
function volverAFacturar(db: Base, ventaId: number, usuarioId: number): void {
  const ultima = ultimaDonde(db, facturasDe(ventaId));
  if (!ultima || facturaVigente(db, ventaId)) return;
  const nota = notaQueLaAnula(db, ultima);
  if (nota && !salio(nota)) marcarDescartado(db, nota.id);
  else if (totalFacturable(db, ventaId) > 0) crearFactura(db, ventaId, receptorDe(ultima), usuarioId, true);
}
