import type { Base } from '../../db/conexion.ts';
import { sql, transaccion } from '../../db/sql.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { campos, idDe } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { avisarNuevaFactura } from './cola.ts';
import { seEstaMandando, ventaAnulada, yaTieneFactura } from './facturas.ts';
import { importesQueQuedan, itemsConNota } from './importes.ts';
import { estaAnulada, notaQueLaAnula, reposicionVigente } from './notas.ts';
import {
  buscarFila,
  cambiar,
  estadoDeVenta,
  estaRetenido,
  type FilaComprobante,
  facturaVigente,
  itemsDe,
  marcarDescartado,
  obtenerFila,
} from './tabla.ts';

/** Giving up a voucher that the agency doesn't have. Neither that nor its undo may leave anything invoiced twice. */

export function descartar(db: Base, id: number, usuarioId: number): void {
  transaccion(db, () => {
    const c = obtenerFila(db, id);
    if (c.estado === 'descartado') return;
    controlarDescarte(db, c);
    marcarDescartado(db, id);
    registrar(db, {
      usuarioId,
      accion: 'borrar',
      entidad: 'comprobante_descartado',
      entidadId: id,
      descripcion: 'Descartó una factura que no se autorizó',
      antes: { id, estado: c.estado },
      despues: { estadoDeVenta: estadoDeVenta(db, c.venta_id) },
    });
  });
}

/** The vouchers that were discarded with it stay so. */
export const deshacerDescarte: Deshacedor = (db, { antes, despues }) => {
  const { id, estado } = campos(antes);
  const c = buscarFila(db, idDe(id));
  if (c?.estado !== 'descartado') return undefined;
  controlarVuelta(db, c, campos(despues).estadoDeVenta);
  cambiar(db, c.id, sql`estado = ${estado === 'rechazado' ? estado : 'pendiente'}`);
  avisarNuevaFactura(db);
  return undefined;
};

function controlarDescarte(db: Base, c: FilaComprobante): void {
  if (c.estado === 'autorizado') {
    throw new ErrorUsuario(
      'Esa factura ya está autorizada.',
      'Para anularla, anulá la venta o hacé una nota de crédito.',
    );
  }
  // A reservation that came with a backup is on its way nowhere.
  if (c.numero_intentado !== null && !estaRetenido(c)) throw seEstaMandando();
  controlarQueNadaCuenteConEl(db, c);
  // What it invoices again may have come back since, with a note on the first invoice.
  if (c.clase === 'factura' && c.detalle !== null && importesQueQuedan(db, c).total < c.total_centavos) {
    throw new ErrorUsuario('Lo que volvió después ya se acreditó contando con este comprobante.');
  }
  const anulada = laQueAnula(db, c);
  if (anulada && enSuLugar(db, anulada)) throw new ErrorUsuario('Esa venta ya tiene otra factura.');
}

function controlarVuelta(db: Base, c: FilaComprobante, ventaEstaba: unknown): void {
  controlarQueNadaCuenteConEl(db, c);
  const venta = estadoDeVenta(db, c.venta_id);
  const noSePuede = (motivo: string, comoSeguir?: string) =>
    new ErrorUsuario(`No se puede deshacer: ${motivo}.`, comoSeguir);
  if (c.clase === 'factura') {
    if (c.detalle === null && venta === 'anulada') throw ventaAnulada();
    if (enSuLugar(db, c)) throw yaTieneFactura();
  } else if (hayOtraNota(db, c)) {
    throw noSePuede('ya se hizo otra nota de crédito en su lugar');
  }
  if (c.asociado_id === null) return;
  if (venta !== ventaEstaba) {
    throw noSePuede(venta === 'anulada' ? 'esa venta se anuló' : 'esa venta ya no está anulada');
  }
  const corregido = buscarFila(db, c.asociado_id);
  if (corregido?.estado === 'descartado') throw noSePuede('el comprobante que corrige se descartó');
  if (corregido?.clase !== 'factura') return;
  const queda = importesQueQuedan(db, corregido).total;
  // Without the note, its invoice was put right for less.
  if (queda < c.total_centavos) throw noSePuede('a su factura ya no le queda tanto para acreditar');
  // An exchange's note was discarded since, and a whole one leaves nothing of its invoice.
  if (queda > c.total_centavos && c.detalle === null) {
    throw noSePuede(
      'a su factura le queda más para acreditar',
      'Hacé otra nota de crédito desde la factura.',
    );
  }
}

/** An invoice that was taken back whole was so for what its exchanges' vouchers had left of it by then. */
function controlarQueNadaCuenteConEl(db: Base, c: FilaComprobante): void {
  let factura: FilaComprobante | undefined = c;
  while (factura && factura.detalle !== null) factura = buscarFila(db, factura.asociado_id);
  if (!factura || factura.id === c.id || !estaAnulada(db, factura.id)) return;
  throw new ErrorUsuario('Su factura ya se anuló por lo que quedaba, contando este comprobante.');
}

/** The invoice that a note cancels whole, and that would count again without it. */
function laQueAnula(db: Base, c: FilaComprobante): FilaComprobante | undefined {
  const factura = c.clase === 'nota_credito' ? buscarFila(db, c.asociado_id) : undefined;
  return factura && (c.detalle === null || factura.detalle !== null) ? factura : undefined;
}

/** The invoice that is current for the same sale, or for the same returned lines. */
function enSuLugar(db: Base, factura: FilaComprobante): FilaComprobante | undefined {
  return factura.asociado_id === null
    ? facturaVigente(db, factura.venta_id)
    : reposicionVigente(db, factura.asociado_id);
}

function hayOtraNota(db: Base, nota: FilaComprobante): boolean {
  const anulada = laQueAnula(db, nota);
  if (anulada) return notaQueLaAnula(db, anulada) !== undefined;
  const cubiertos = itemsConNota(db, nota.venta_id ?? 0);
  return (itemsDe(nota) ?? []).some((item) => cubiertos.has(item));
}
