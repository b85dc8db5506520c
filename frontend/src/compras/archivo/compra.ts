import type { RenglonResuelto } from '#servidor/lib/compras/importacionCompras/analisis.ts';
import type { Como } from '#servidor/lib/compras/importacionCompras/resolver.ts';
import { redondear } from '#shared/formato.ts';
import { esCostoDudoso } from '#shared/listas.ts';
import type { CompraInicial } from '@/compras/carga/borrador.ts';
import type { DeProveedor } from '@/compras/planillas/DeProveedor.tsx';
import type { Elegido, Union } from '@/compras/planillas/Unir.tsx';

export interface ArchivoDeCompra extends DeProveedor {
  /** What the person said of a row, by its number; null separates it. It outlives a change of columns. */
  aMano: Readonly<Record<number, Union | null>>;
}

export interface Revisado extends Omit<RenglonResuelto, 'articulo'> {
  articulo: (Elegido & { como: Como }) | null;
  /** All that is missing is which of its sizes came. */
  faltaTalle: boolean;
  /** In the shop's own units. */
  unidades: number;
  /** null: the supplier tells what a kilo costs, and nobody how many of them make one. */
  costoUnitario: number | null;
}

const NO_SON_KILOS = 'El importe no es el de tantos kilos: fijate cuántos vinieron.';

export function revisados({ leido, aMano }: ArchivoDeCompra): Revisado[] {
  return leido.renglones.map((renglon) => {
    const dicho = aMano[renglon.fila];
    const multiplicador = dicho?.multiplicador ?? renglon.multiplicador;
    const articulo: Revisado['articulo'] =
      dicho === undefined ? renglon.articulo : dicho && { ...dicho.articulo, como: 'a_mano' };
    const esDeOtraCosa = renglon.porKilo && multiplicador === 1 && articulo && articulo.unidad !== 'kg';
    return {
      ...renglon,
      faltaTalle: dicho === undefined && renglon.entero !== undefined,
      articulo,
      multiplicador,
      unidades: redondear(renglon.cantidad * multiplicador),
      costoUnitario: esDeOtraCosa ? null : Math.round(renglon.costoCentavos / multiplicador),
      ...(renglon.deLaPieza && articulo?.unidad === 'kg' && { aviso: NO_SON_KILOS }),
    };
  });
}

/** Goods that came free say nothing of a cost. */
export const esDudoso = ({ articulo, costoUnitario }: Revisado) =>
  !!costoUnitario && esCostoDudoso(articulo?.costoCentavos ?? 0, costoUnitario);

/** The purchase that the tied rows make, and what saving it will teach about the supplier. */
export function comoCompra(archivo: ArchivoDeCompra): CompraInicial {
  const { id, proveedorId, lectura } = archivo.leido;
  const unidos = revisados(archivo).flatMap((r) => (r.articulo ? [{ ...r, articulo: r.articulo }] : []));
  return {
    proveedorId,
    ...(lectura && {
      factura: lectura.comprobante.factura,
      remito: lectura.comprobante.numero ?? '',
      fecha: lectura.comprobante.fecha,
    }),
    renglones: unidos.map(({ articulo, unidades, costoUnitario, vencimiento }) => ({
      varianteId: articulo.varianteId,
      nombre: articulo.nombre,
      unidad: articulo.unidad ?? 'u',
      cantidad: unidades,
      costoCentavos: costoUnitario,
      costoActual: articulo.costoCentavos,
      vence: articulo.conVencimiento,
      vencimiento,
    })),
    importacion: {
      id,
      ...archivo.opciones,
      equivalencias: unidos.map(({ articulo, entero, base, ...r }) => ({
        varianteId: articulo.varianteId,
        // Of an article in sizes whose row states none, the next may be another.
        sinTalle: entero !== undefined && base === undefined,
        descripcion: r.descripcion,
        codigoProveedor: r.codigoProveedor,
        multiplicador: r.multiplicador,
      })),
    },
  };
}
