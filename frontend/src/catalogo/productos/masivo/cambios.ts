import type { DatosProducto } from '#servidor/lib/catalogo/productos/datos.ts';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import { precioConPorcentaje } from '#shared/redondeos.ts';
import { decirStock } from '@/catalogo/articulos.ts';
import { formatearCantidad } from '@/nucleo/formato.ts';
import type { PorPorcentaje } from './porcentaje.tsx';

/** What is done to each of the marked products. */
export interface Cambio {
  /** What it is about, as the product has it now. */
  antes(p: FichaProducto): string;
  /** Nothing while the form doesn't say it yet, and for a product that it leaves as it is. */
  hacer(p: FichaProducto): { despues: string; cuerpo: DatosProducto | 'borrar' } | undefined;
  /** In place of a change of each, the service reprices all of them at once: it knows which are in a clearance. */
  aumento?: PorPorcentaje | null;
}

const NADA = '—';
const precio = (p: FichaProducto) => formatearDinero(p.precioCentavos);

export function porPorcentaje(cambio: PorPorcentaje | null): Cambio {
  return {
    antes: precio,
    aumento: cambio,
    hacer(p) {
      if (!cambio) return undefined;
      const precioCentavos = precioConPorcentaje(p.precioCentavos, cambio.porcentaje, cambio.redondeo);
      return { despues: formatearDinero(precioCentavos), cuerpo: { precioCentavos } };
    },
  };
}

export function mismoPrecio(precioCentavos: number | null): Cambio {
  return {
    antes: precio,
    hacer: (p) =>
      precioCentavos === null || precioCentavos === p.precioCentavos
        ? undefined
        : { despues: formatearDinero(precioCentavos), cuerpo: { precioCentavos } },
  };
}

export function mismoNombre(de: 'categoria' | 'proveedor' | 'marca', nombre: string): Cambio {
  const campo = { categoria: 'categoriaNueva', proveedor: 'proveedorNuevo', marca: 'marca' }[de];
  return {
    antes: (p) => p[de] ?? NADA,
    hacer: (p) =>
      nombre === '' || nombre === p[de] ? undefined : { despues: nombre, cuerpo: { [campo]: nombre } },
  };
}

export function mismoMinimo(stockMinimo: number | null): Cambio {
  return {
    antes: (p) => (p.controlaStock ? formatearCantidad(p.stockMinimo, p.unidad) : 'No lleva'),
    hacer: (p) =>
      stockMinimo === null || !p.controlaStock || stockMinimo === p.stockMinimo
        ? undefined
        : { despues: formatearCantidad(stockMinimo, p.unidad), cuerpo: { stockMinimo } },
  };
}

export const borrarlos: Cambio = {
  antes: (p) => (p.controlaStock ? decirStock(p) : NADA),
  hacer: (p) => (p.activo ? { despues: 'Borrado', cuerpo: 'borrar' } : undefined),
};
