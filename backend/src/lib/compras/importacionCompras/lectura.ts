/*
 * Turns what pedirLectura reads from a supplier's invoice into purchase rows, voucher data and a
 * notice when the issuer looks like a different supplier. The rows are kept as they were read,
 * under an id, and each answer is computed from them, so VAT can be switched on or off without
 * asking for another reading. leerCompra has to run first, since releerCompra and
 * renglonesDeLectura start from the id it stored. Each row either becomes a priced one, resolved
 * against the chosen supplier, or is listed as omitted with its reason.
 */
import { esTipoComprobanteCompra, type FacturaCompra } from '#shared/compras.ts';
import { diaArgentino, esDia, formatearCuit, redondear, soloDigitos } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { controlarIncluida, pedirLectura } from '../../archivos/lectura.ts';
import { type Campos, campos, centavosDe, listaDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { enTurnos, type Trabajo } from '../../nucleo/trabajo.ts';
import { numeroLeido, textoLeido } from '../planillas/leido.ts';
import { Retenidos } from '../planillas/retenidos.ts';
import { type AnalisisCompra, proveedorDe } from './analisis.ts';
import { limpiarCodigoProveedor } from './equivalencias.ts';
import { pideDescuento, precioDe } from './precio.ts';
import {
  describir,
  fechaDeCelda,
  hayCantidad,
  type Leidos,
  precioPosible,
  type RenglonLeido,
} from './renglones.ts';
import { resolverRenglones } from './resolver.ts';

/** A supplier's invoice from a photo or a PDF: the same rows as from a spreadsheet, and its voucher. */

export interface LecturaCompra extends AnalisisCompra {
  origen: 'lectura';
  lectura: {
    /** The issuer, as it was read. */
    proveedor: Campos;
    comprobante: { factura: FacturaCompra; numero: string | null; fecha: string | null };
    totalCentavos: number | null;
    /** Another supplier than the chosen one issued it. */
    avisoProveedor: string | null;
    cupo: Campos;
  };
}

/**
 * What is kept between requests. Its rows are raw, with no VAT or discount applied; storing
 * computed costs here would apply both again on each rereading.
 */
interface Leida {
  archivo: string;
  proveedorId: number;
  renglones: readonly Campos[];
  lectura: LecturaCompra['lectura'];
}

const LECTURAS = new Retenidos<Leida>(
  60,
  () => new ErrorUsuario('Pasó mucho tiempo desde que se leyó el archivo.', 'Volvé a elegirlo.'),
);

/** `datos` is {archivo (base64), nombre, proveedorId, confirmaExtra, confirmaLecturas}. */
export async function leerCompra(db: Base, datos: Campos): Promise<LecturaCompra> {
  // Both checks come before the reading is requested, so if either throws, none is asked for.
  controlarIncluida(db);
  const proveedor = proveedorDe(db, datos.proveedorId);
  const { cuerpo, nombre } = await pedirLectura(db, 'compra', datos, 'Cargá la compra a mano');
  const factura = campos(cuerpo.factura);
  // An identity check: it relies on campos handing back the very object it was given, and ends
  // here, before anything is stored, when the answer holds no such invoice.
  if (factura !== cuerpo.factura) {
    throw new ErrorUsuario(
      'No se pudo leer el archivo en este momento.',
      'Probá de nuevo en un rato, o cargá la compra a mano.',
      503,
    );
  }
  const emisor = campos(factura.proveedor);
  const totales = campos(factura.totales);
  const { id } = LECTURAS.guardar(db, {
    archivo: nombre,
    proveedorId: proveedor.id,
    renglones: listaDe(factura.renglones),
    lectura: {
      proveedor: emisor,
      comprobante: leerComprobante(campos(factura.comprobante), totales),
      totalCentavos: importeLeido(totales.total),
      avisoProveedor: avisoDeOtroEmisor(emisor, proveedor),
      cupo: campos(cuerpo.cupo),
    },
  });
  // The first pass adds VAT exactly when the reading says that the prices come without it.
  return enTurnos(db, releerCompra(db, id, factura.preciosSinIva));
}

/** The same reading again, with or without VAT on its costs: it uses none of the month's. */
export function* releerCompra(db: Base, id: unknown, conIva: unknown): Trabajo<LecturaCompra> {
  const leida = LECTURAS.renovar(id);
  // Only a literal true adds VAT; a missing value or the text "true" doesn't.
  const sumarIva = conIva === true;
  const { renglones, omitidas } = leerRenglones(leida.renglones, sumarIva);
  // The spread has to come first: the resolved rows below replace the raw ones of the same name.
  // There are no columns to ask about, and the discount is decided row by row, hence the empty
  // lists and the null.
  return {
    ...leida,
    origen: 'lectura',
    formatoRecordado: false,
    hojas: [],
    dudas: [],
    disputas: [],
    quizasTotales: [],
    encabezados: [],
    sumarIva,
    restarDescuento: null,
    renglones: yield* resolverRenglones(db, leida.proveedorId, renglones),
    omitidas,
  };
}

/** The rows for a price list. */
export function* renglonesDeLectura(db: Base, id: unknown, sumarIva: unknown) {
  const { proveedorId, archivo, renglones, omitidas } = yield* releerCompra(db, id, sumarIva);
  return { proveedorId, archivo, renglones, omitidas };
}

function leerRenglones(enviados: readonly Campos[], sumarIva: boolean): Leidos {
  const leidos: Leidos = { renglones: [], omitidas: [] };
  enviados.forEach((enviado, i) => {
    // Rows are numbered from 1 by their place in the reading, omitted ones included, so the
    // numbers don't shift when one is left out.
    const leido = leerRenglon(i + 1, enviado, sumarIva);
    if (typeof leido === 'string') leidos.omitidas.push({ fila: i + 1, motivo: leido });
    else leidos.renglones.push(leido);
  });
  return leidos;
}

/** The row, or why it is omitted. */
function leerRenglon(fila: number, enviado: Campos, sumarIva: boolean): RenglonLeido | string {
  const codigoProveedor = limpiarCodigoProveedor(textoLeido(enviado.codigoProveedor));
  // A row without a description goes by its code, which is why describir gets null as its code
  // below.
  const base = textoLeido(enviado.descripcion) ?? codigoProveedor;
  const cantidad = numeroLeido(enviado.cantidad) ?? 0;
  if (!hayCantidad(cantidad)) return `${base ?? 'Renglón'}: sin cantidad`;
  const costoCentavos = costoDeRenglon(enviado, cantidad, sumarIva);
  // Compared with undefined because 0 is a valid cost: a unit at 100 % off with no amount.
  if (costoCentavos === undefined) return `${base ?? 'Renglón'}: sin precio`;
  const vencimiento = fechaDeCelda(textoLeido(enviado.vencimiento));
  // A barcode is kept only if it is 8 to 14 digits and nothing else; otherwise it is null and the
  // row stays.
  return {
    fila,
    codigoBarras: textoLeido(enviado.codigoBarras)?.match(/^\d{8,14}$/)?.[0] ?? null,
    codigoProveedor,
    ...describir(base, textoLeido(enviado.talle), textoLeido(enviado.color), null),
    ...(vencimiento && { vencimiento }),
    cantidad: redondear(cantidad),
    costoCentavos,
  };
}

function costoDeRenglon(enviado: Campos, cantidad: number, sumarIva: boolean): number | undefined {
  const unitario = numeroLeido(enviado.precioUnitario) ?? 0;
  const importe = numeroLeido(enviado.importe) ?? 0;
  if (unitario <= 0 && importe <= 0) return undefined;
  // An unread price is NaN, not 0, so that precioDe divides the amount by the quantity: 900 for 10
  // gives 90, with no discount taken off. The quantity is already known to be above 0.
  const escrito = {
    cantidad,
    precio: unitario > 0 ? unitario : Number.NaN,
    importe,
    queda: 1 - (numeroLeido(enviado.descuentoPorcentaje) ?? 0) / 100,
  };
  // The discount comes off unless the amount shows that the price already has it. For 10 at 100
  // with 10 % off, an amount of 900 gives 90, while one of 1000 leaves 100. With no amount to
  // tell, it comes off.
  const pesos = precioDe(escrito, pideDescuento(escrito) >= 0);
  // A row with no rate of its own gets 21 %, so 90 becomes 108.90.
  return precioPosible(sumarIva ? pesos * (1 + (numeroLeido(enviado.alicuotaIva) ?? 21) / 100) : pesos);
}

function leerComprobante({ tipo, numero, fecha }: Campos, totales: Campos): Leida['lectura']['comprobante'] {
  // Unread amounts count as 0 here, whereas totalCentavos stays null. An unknown type or a date
  // after today in Argentina becomes null.
  return {
    factura: {
      tipo: esTipoComprobanteCompra(tipo) ? tipo : null,
      neto21Centavos: importeLeido(totales.neto21) ?? 0,
      iva21Centavos: importeLeido(totales.iva21) ?? 0,
      neto105Centavos: importeLeido(totales.neto105) ?? 0,
      iva105Centavos: importeLeido(totales.iva105) ?? 0,
      otrosCentavos: importeLeido(totales.otros) ?? 0,
      exentoCentavos: importeLeido(totales.exento) ?? 0,
    },
    numero: textoLeido(numero),
    fecha: esDia(fecha) && fecha <= diaArgentino(new Date()) ? fecha : null,
  };
}

function importeLeido(pesos: unknown): number | null {
  // Pesos to centavos: 1234.5 gives 123450. NaN fails the comparison below just as a negative
  // does, so both end as null, while 0 stays 0.
  const centavos = centavosDe((numeroLeido(pesos) ?? Number.NaN) * 100);
  return centavos >= 0 ? centavos : null;
}

function avisoDeOtroEmisor(emisor: Campos, elegido: { nombre: string; cuit: string | null }): string | null {
  const leido = soloDigitos(textoLeido(emisor.cuit) ?? '');
  const suyo = soloDigitos(elegido.cuit ?? '');
  // Compares digits only, so hyphens don't matter. Unless both numbers have 11 digits there is
  // nothing to compare, and no notice is given.
  if (leido.length !== 11 || suyo.length !== 11 || leido === suyo) return null;
  const quien = textoLeido(emisor.nombre) ?? 'otro proveedor';
  return `El comprobante es de ${quien} (CUIT ${formatearCuit(leido)}), no de ${elegido.nombre}. Revisá el proveedor.`;
}
