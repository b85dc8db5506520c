/*
 * Creates the invoice of a sale, withdraws it on undo, corrects its buyer, changes its letter and
 * puts it back in the queue. The letter comes from the seller's and the buyer's VAT conditions
 * together, so a change in either means working out the split of the amounts again, and then that
 * of the notes tied to the invoice. An invoice can be rewritten only while it has no attempted
 * number and is neither authorised nor discarded. Creation, correction and the change of the
 * shop's data each run in one transaction, so the row, its notes and the audit entry change
 * together or not at all.
 */
import {
  CONSUMIDOR_FINAL,
  DOC,
  type Emisor,
  type Letra,
  letraDeTipo,
  letraPara,
  NOMBRE_DOC,
  problemaReceptor,
  type Receptor,
} from '#shared/arca.ts';
import { nombrePersona, soloDigitos, texto } from '#shared/formato.ts';
import { NOMBRE_DE_CLIENTE_MAXIMO } from '#shared/limites.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, dato, ejecutar, fila, sql, transaccion } from '../../db/sql.ts';
import { cambiarCliente } from '../clientes/guardar.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { type Comercio, guardarComercio, leerComercio } from '../nucleo/comercio.ts';
import { type Campos, campos, idDe, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { crearRespiro } from '../nucleo/respiro.ts';
import { vigilarBase } from '../nucleo/restaurando.ts';
import { type Comprobante, obtenerComprobante } from './comprobantes.ts';
import { leerConfigArca } from './configuracion.ts';
import {
  type Importes,
  importesDevueltos,
  importesQueQuedan,
  importesVenta,
  repartirPorAlicuota,
  totalFacturable,
} from './importes.ts';
import {
  buscarFila,
  type Contenido,
  cambiar,
  estaRetenido,
  type FilaComprobante,
  facturaVigente,
  filasDonde,
  importesDe,
  insertar,
  itemsDe,
  marcarDescartado,
  obtenerFila,
  receptorDe,
  reescribir,
  retener,
  SIN_FACTURA,
  salio,
} from './tabla.ts';

/** A sale's invoice: made here, and left for the queue to send. */

export const ventaAnulada = () => new ErrorUsuario('Esa venta está anulada: no se puede facturar.');
export const yaTieneFactura = () => new ErrorUsuario('Esa venta ya tiene factura.');
const yaSeDescarto = () => new ErrorUsuario('Ese comprobante se descartó.');
export const seEstaMandando = () =>
  new ErrorUsuario('Esa factura se está mandando a ARCA.', 'Esperá un momento y probá de nuevo.');

/** `tolerante`: a problem with the buyer's data refuses nothing, and the invoice is born rejected with it. */
export function crearFactura(
  db: Base,
  ventaId: number,
  datos: unknown,
  usuarioId: number,
  tolerante = false,
): Comprobante {
  return transaccion(db, () => {
    const venta = fila<{ numero: number; estado: string }>(
      db,
      sql`SELECT numero, estado FROM ventas WHERE id = ${ventaId}`,
    );
    if (!venta) throw noEncontrado('esa venta');
    if (venta.estado !== 'cerrada') throw ventaAnulada();
    // The letter isn't known yet, and needn't be: it decides how the amount is split, not how much
    // it is.
    const total = totalFacturable(db, ventaId);
    if (total <= 0) throw sinImporte();
    const vigente = facturaVigente(db, ventaId);
    // An invoice blocks another only while something of it is left to credit. One of 10000 with
    // exchange notes for 4000 still has 6000, so this throws; with notes for the full 10000
    // nothing is left and a new invoice can be made.
    if (vigente && importesQueQuedan(db, vigente).total > 0) throw yaTieneFactura();
    const emisor = leerComercio(db)?.condicionIva;
    const { receptor, problema } = validarReceptor(datos, total, emisor);
    if (problema && !tolerante) throw new ErrorUsuario(problema);

    const letra = letraPara(emisor, receptor.condicionIva);
    const { puntoVenta, ambiente } = leerConfigArca(db);
    // No invoice is passed, so nothing that earlier notes credited is added: the new one is for
    // what the sale has to invoice now.
    const importes = importesVenta(db, ventaId, letra);
    const id = insertar(
      db,
      {
        ventaId,
        clase: 'factura',
        letra,
        receptor,
        importes,
        puntoVenta: puntoVenta ?? 1,
        ambiente,
        problema,
      },
      usuarioId,
    );
    ejecutar(db, sql`UPDATE ventas SET facturar = 1 WHERE id = ${ventaId}`);
    // Data with a problem, which gets this far only when `tolerante`, must not reach the
    // customer's card.
    if (!problema) completarFicha(db, ventaId, datos, usuarioId);
    // The id kept in `antes` is what `deshacerFactura` reads to find the invoice again.
    registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'comprobante',
      entidadId: id,
      descripcion: `Pidió la factura ${letra} de la venta N.º ${venta.numero}`,
      antes: { id },
    });
    return obtenerComprobante(db, id);
  });
}

/**
 * Gives a text when the undo can't be done, and undefined when it is done or there was nothing
 * left to undo. An invoice that has gone out is left as it is.
 */
export const deshacerFactura: Deshacedor = (db, { antes }) => {
  const factura = buscarFila(db, idDe(campos(antes).id));
  if (!factura || factura.estado === 'descartado') return undefined;
  if (salio(factura)) return 'ya se mandó a ARCA: si hay que anularla, hacé una nota de crédito';
  marcarDescartado(db, factura.id);
  return undefined;
};

/** Every sale that was to be invoiced and isn't gets its invoice, to the final consumer. */
export async function facturarMarcadas(
  db: Base,
  usuarioId: number,
): Promise<{ creadas: number; necesitanDatos: number }> {
  const cuenta = { creadas: 0, necesitanDatos: 0 };
  const sigue = vigilarBase(db);
  const respirar = crearRespiro();
  // The ids are read once, before the loop pauses between sales, which is why each sale is looked
  // at again before it is invoiced.
  const porMirar = columna<number>(
    db,
    sql`SELECT id FROM ventas WHERE id IN (SELECT venta_id FROM por_facturar) ORDER BY fecha, id`,
  );
  for (const id of porMirar) {
    await respirar();
    if (!sigue()) return cuenta;
    // Somebody may have invoiced or annulled it meanwhile.
    if (!dato(db, sql`SELECT 1 FROM ventas v WHERE v.id = ${id} AND ${SIN_FACTURA}`)) continue;
    // With no data the buyer has no document and is a final consumer. Being tolerant, a sale that
    // needs more than that gets a rejected invoice instead of stopping the loop, and counts under
    // `necesitanDatos`.
    const { estado } = crearFactura(db, id, null, usuarioId, true);
    cuenta[estado === 'rechazado' ? 'necesitanDatos' : 'creadas']++;
  }
  return cuenta;
}

/** The notes that wait for the invoice follow it: the agency wants them of its letter. */
export function corregirReceptor(db: Base, id: number, datos: unknown, usuarioId: number): Comprobante {
  return transaccion(db, () => {
    const factura = obtenerFila(db, id);
    // Has to come before any write: what follows assumes an invoice that may still change.
    controlarCorreccion(factura);
    const emisor = leerComercio(db)?.condicionIva;
    const { receptor, problema } = validarReceptor(datos, factura.total_centavos, emisor);
    if (problema) throw new ErrorUsuario(problema);

    const letra = letraPara(emisor, receptor.condicionIva);
    // Another VAT condition can mean another letter, so the stored split can't be reused even when
    // the total stays the same.
    const importes = recalcular(db, factura, letra);
    if (importes.total <= 0) throw sinImporte();
    reescribirConNotas(db, factura.id, { letra, receptor, importes });
    cambiar(db, id, sql`estado = 'pendiente', error = NULL, proximo_intento = NULL`);
    // Looks at the row as it was read at the start, before the state was reset, so an invoice that
    // was being held back is held again and doesn't leave because of the correction.
    if (estaRetenido(factura)) retener(db, sql`id = ${id}`);

    completarFicha(db, factura.venta_id, datos, usuarioId);
    const corregida = obtenerComprobante(db, id);
    const deLaVenta = corregida.ventaNumero === null ? '' : ` de la venta N.º ${corregida.ventaNumero}`;
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'comprobante_datos',
      entidadId: id,
      descripcion: `Corrigió los datos del cliente de la factura${deLaVenta}`,
    });
    return corregida;
  });
}

/**
 * Saves the shop's data. Under another VAT condition, the invoices that the agency has heard nothing of get the letter
 * that they need now: gives how many.
 */
export function cambiarComercio(
  db: Base,
  cambios: Campos,
  autorId: number,
): Comercio & { facturasConOtraLetra?: number } {
  return transaccion(db, () => {
    const comercio = guardarComercio(db, cambios, autorId);
    // One with an attempted number is left out, since the agency may already know it under its
    // present letter.
    const sinNumero = filasDonde(
      db,
      sql`c.clase = 'factura' AND c.estado IN ('pendiente', 'rechazado') AND c.numero_intentado IS NULL`,
    );
    // The filter also does the work: `ponerLetra` rewrites the invoice and tells whether its
    // letter changed. Held invoices are skipped before it is called.
    const cambiadas = sinNumero.filter(
      (factura) => !estaRetenido(factura) && ponerLetra(db, factura, comercio),
    );
    return { ...comercio, ...(cambiadas.length > 0 && { facturasConOtraLetra: cambiadas.length }) };
  });
}

/** Back into the queue, without its pause. */
export function reintentar(db: Base, id: number): Comprobante {
  const { estado } = obtenerFila(db, id);
  if (estado === 'descartado') throw yaSeDescarto();
  // An authorised one is returned untouched, so asking again for it does no harm.
  if (estado !== 'autorizado') cambiar(db, id, sql`estado = 'pendiente', proximo_intento = NULL`);
  return obtenerComprobante(db, id);
}

/** Makes a receptor of anything, and tells what the agency would object to in it. */
export function validarReceptor(
  datos: unknown,
  total: number,
  emisor: Emisor,
): { receptor: Receptor; problema: string | undefined } {
  // `datos` can be anything: a field that is neither text nor a number reads as empty text, so odd
  // input ends in the defaults below instead of throwing here.
  const escrito = (campo: keyof Receptor) => {
    const valor = campos(datos)[campo];
    return typeof valor === 'string' || typeof valor === 'number' ? String(valor) : '';
  };
  const tipo = idDe(escrito('docTipo'));
  const docTipo = NOMBRE_DOC[tipo] ? tipo : DOC.ninguno;
  const condicion = idDe(escrito('condicionIva'));
  const receptor = {
    docTipo,
    // No document is that long, so what is cut off changes no verdict.
    docNro: docTipo === DOC.ninguno ? '0' : soloDigitos(escrito('docNro')).slice(0, 20),
    nombre: nombrePersona(escrito('nombre')).slice(0, NOMBRE_DE_CLIENTE_MAXIMO) || null,
    condicionIva: condicion > 0 ? condicion : CONSUMIDOR_FINAL,
    domicilio: textoOpcional(escrito('domicilio'), 120),
  };
  // The problem is returned, not thrown, because `crearFactura` may go on with it while
  // `corregirReceptor` refuses.
  return { receptor, problema: problemaReceptor(receptor, total, emisor) };
}

/** What was asked for an invoice, the card of the same CUIT needn't be asked again. */
function completarFicha(db: Base, ventaId: number | null, datos: unknown, usuarioId: number): void {
  const { docNro, condicionIva } = campos(datos);
  // Finds only a card with a document and no VAT condition, so one already filled in is never
  // overwritten. A null `ventaId` matches no row.
  const ficha = fila<{ id: number; documento: string }>(
    db,
    sql`SELECT c.id, c.documento FROM ventas v JOIN clientes c ON c.id = v.cliente_id
        WHERE v.id = ${ventaId} AND c.documento IS NOT NULL AND c.condicion_iva IS NULL`,
  );
  const dicho = idDe(condicionIva) > 0 && soloDigitos(texto(docNro));
  // Both sides are compared as bare digits, so separators don't matter. The 11 digits keep shorter
  // documents out, and a sale invoiced to somebody else's CUIT leaves the customer's card alone.
  if (ficha && dicho && dicho.length === 11 && dicho === soloDigitos(ficha.documento)) {
    cambiarCliente(db, ficha.id, { condicionIva }, usuarioId);
  }
}

const sinImporte = () =>
  new ErrorUsuario(
    'Esa venta no tiene importe para facturar.',
    'Pasa con los cambios que quedaron a favor del cliente.',
  );

function controlarCorreccion({ estado, numero_intentado, clase }: FilaComprobante): void {
  if (estado === 'descartado') throw yaSeDescarto();
  if (estado === 'autorizado') {
    throw new ErrorUsuario(
      'Esa factura ya está autorizada: no se puede cambiar.',
      'Si los datos estaban mal, anulala con una nota de crédito y hacé otra.',
    );
  }
  // A number has been tried, so the agency may have the invoice with its present data even though
  // no answer is stored.
  if (numero_intentado !== null) throw seEstaMandando();
  if (clase !== 'factura') throw new ErrorUsuario('La nota de crédito usa los datos de su factura.');
}

function ponerLetra(db: Base, factura: FilaComprobante, { condicionIva: emisor }: Comercio): boolean {
  const receptor = receptorDe(factura);
  const letra = letraPara(emisor, receptor.condicionIva);
  // Most changes of the shop's data don't touch the letter; then neither the invoice nor its notes
  // are rewritten.
  if (letra === letraDeTipo(factura.tipo)) return false;
  reescribirConNotas(db, factura.id, { letra, receptor, importes: recalcular(db, factura, letra) });
  const problema = problemaReceptor(receptor, factura.total_centavos, emisor);
  // The same buyer can be unacceptable under the new condition. The invoice then waits as
  // rejected, with the reason, until its data is corrected.
  if (problema) cambiar(db, factura.id, sql`estado = 'rechazado', error = ${problema}`);
  return true;
}

/**
 * The invoice is rewritten first, because a note for the whole of it takes its amounts from the
 * stored row.
 */
function reescribirConNotas(db: Base, id: number, contenido: Omit<Contenido, 'clase'>): void {
  const { letra, receptor } = contenido;
  reescribir(db, id, { clase: 'factura', ...contenido });
  const notas = filasDonde(db, sql`c.asociado_id = ${id} AND c.estado <> 'autorizado'`);
  // What is left for a whole one depends on the partial ones.
  for (const nota of notas.toSorted((a, b) => Number(a.detalle === null) - Number(b.detalle === null))) {
    // A null `detalle` marks a note for the whole invoice, which gets what is left. With the
    // invoice at 10000 and a partial note of 3000, it is for 7000. The invoice is read again here
    // to get its new letter and split.
    const importes =
      nota.detalle === null ? importesQueQuedan(db, obtenerFila(db, id)) : recalcular(db, nota, letra);
    reescribir(db, nota.id, { clase: nota.clase, letra, receptor, importes });
  }
}

/**
 * Splits the amounts for `letra` in one of three ways: from the returned lines for a partial note,
 * from the stored amounts when there is no sale, and from the sale otherwise.
 */
function recalcular(db: Base, c: FilaComprobante, letra: Letra): Importes {
  const items = itemsDe(c);
  // The note's own total is the ceiling: if its lines now add up to 12000 and it was for 10000,
  // the 10000 is shared out between their rates.
  if (items) return importesDevueltos(db, items, letra, c.total_centavos);
  if (c.venta_id === null) return importesDe(c);
  const anulada = filasDonde(
    db,
    sql`c.asociado_id = ${c.id} AND c.detalle IS NULL AND c.estado <> 'descartado'`,
  );
  // Once a whole note exists the total is kept and only divided anew. Otherwise it is worked out
  // from the sale, adding back what the invoice's notes credited: 7000 to invoice now and 3000
  // credited give 10000.
  return anulada.length > 0
    ? repartirPorAlicuota(db, c.venta_id, letra, c.total_centavos)
    : importesVenta(db, c.venta_id, letra, c);
}
