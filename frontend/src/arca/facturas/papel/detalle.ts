import type { Comprobante } from '#servidor/lib/arca/comprobantes.ts';
import type { RenglonDeVenta, Venta } from '#servidor/lib/ventas/ficha.ts';
import { DOC, netoDe } from '#shared/arca.ts';
import { aPesos, soloDigitos } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Cuenta } from '@/caja/venta/cuentas.ts';
import { renglonesConNota } from '@/ventas/comprobantes/deVenta.ts';

/** What a voucher's paper says, as figures. */

type DeLaVenta = Pick<Venta, 'renglones' | 'comprobantes' | 'totalCentavos'>;

/**
 * Its lines and what stands between them and its total, which together always make that total: an A's without their
 * VAT, and then they make its net. `deLaVenta` are the sale's discounts and surcharges.
 */
export function detalleDe(
  c: Comprobante,
  venta: DeLaVenta,
  deLaVenta: readonly Cuenta[],
): { renglones: RenglonDeVenta[]; ajustes: Cuenta[] } {
  // A note that was asked for by hand names no lines, even when its invoice is for a few.
  const items = c.items ?? venta.comprobantes.find(({ id }) => id === c.asociadoId)?.items;
  let renglones = items
    ? venta.renglones.filter(({ id }) => items.includes(id)).map(enPositivo)
    : sinLosAcreditados(c, venta);
  let ajustes = items ? [] : [...deLaVenta];
  if (c.letra === 'A') {
    renglones = renglones.map(sinIva);
    ajustes = ajustes.map((a) => ({
      ...a,
      centavos: Math.round((a.centavos * c.netoCentavos) / c.totalCentavos),
    }));
  }

  const suma = sumarPor(renglones, (r) => r.totalCentavos) + sumarPor(ajustes, (a) => a.centavos);
  const resto = (c.letra === 'A' ? c.netoCentavos : c.totalCentavos) - suma;
  // The voucher's VAT was rounded by rate, not by line.
  const esRedondeo = Math.abs(resto) <= renglones.length + ajustes.length;
  const titulo = esRedondeo ? 'Redondeo' : queFalta(c, venta, resto);
  return { renglones, ajustes: resto === 0 ? ajustes : [...ajustes, { titulo, centavos: resto }] };
}

/** Goods come back without the discount with which they were paid, and a whole voucher leaves out what came back. */
function queFalta({ items }: Comprobante, venta: DeLaVenta, resto: number): string {
  if (resto > 0) return 'Ajuste';
  return items || renglonesConNota(venta).length > 0 ? 'Descuento por medio de pago' : 'Volvió en otra venta';
}

/** What the agency's own page checks a voucher by. */
export function direccionQr(c: Comprobante, cuit: string): string {
  const { docTipo, docNro } = c.receptor;
  const datos = {
    ver: 1,
    fecha: c.fecha,
    cuit: Number(soloDigitos(cuit)),
    ptoVta: c.puntoVenta,
    tipoCmp: c.tipo,
    nroCmp: c.numero,
    importe: aPesos(c.totalCentavos),
    moneda: 'PES',
    ctz: 1,
    ...(docTipo !== DOC.ninguno && { tipoDocRec: docTipo, nroDocRec: Number(docNro) }),
    tipoCodAut: 'E',
    codAut: Number(c.cae),
  };
  return `https://www.afip.gob.ar/fe/qr/?p=${btoa(JSON.stringify(datos))}`;
}

/** Notes may have been made or discarded since: the lines left out are those that its total says were. */
function sinLosAcreditados(c: Comprobante, venta: DeLaVenta): RenglonDeVenta[] {
  const conNota = renglonesConNota(venta);
  const fuera =
    [conNota, [], venta.renglones.filter((r) => r.devolucion)].find(
      (cuales) => venta.totalCentavos - sumarPor(cuales, (r) => r.totalCentavos) === c.totalCentavos,
    ) ?? conNota;
  return venta.renglones.filter((r) => !fuera.includes(r));
}

const enPositivo = (r: RenglonDeVenta) => ({ ...r, cantidad: -r.cantidad, totalCentavos: -r.totalCentavos });

const sinIva = (r: RenglonDeVenta) => ({
  ...r,
  precioUnitarioCentavos: netoDe(r.precioUnitarioCentavos, r.iva),
  descuentoCentavos: netoDe(r.descuentoCentavos, r.iva),
  totalCentavos: netoDe(r.totalCentavos, r.iva),
});
