import { formatearDia } from '#shared/formato.ts';
import {
  aplicarPromociones,
  describirPromo,
  type ProductoEnPromo,
  type Promocion,
  promoVigente,
  type ReglaPromocion,
} from '#shared/promociones.ts';
import { sumarPor } from '#shared/tablas.ts';
import { formatearPrecio } from '@/nucleo/formato.ts';
import { TIPOS } from './tipos.ts';

/** A promotion, saved or still being put together. */
export type Borrador = Omit<Promocion, 'id' | 'bajoCosto'> & { id?: number };

export function estadoDe(promo: Borrador, hoy: string) {
  if (promoVigente(promo, hoy)) return 'Vigente';
  if (promo.hasta && promo.hasta < hoy) return 'Terminada';
  return promo.activa ? 'Programada' : 'Pausada';
}

/** The shared description writes decimals with a point, as spreadsheets want them. */
export const comoEs = (regla: ReglaPromocion) =>
  describirPromo(regla, formatearPrecio).replace(/\.(?=\d %)/, ',');

/** "Del 01/03/2026 al 31/03/2026"; nothing for one without days. */
export function decirVigencia({ desde, hasta }: Borrador): string | undefined {
  if (desde && hasta) return `Del ${formatearDia(desde)} al ${formatearDia(hasta)}`;
  if (hasta) return `Hasta el ${formatearDia(hasta)}`;
  return desde ? `Desde el ${formatearDia(desde)}` : undefined;
}

export const decirProducto = ({ cantidad, nombre }: ProductoEnPromo) =>
  cantidad > 1 ? `${cantidad} × ${nombre}` : nombre;

/** One that is chosen again is one more unit of a combo, and nothing new to the other kinds. */
export function conProducto(promo: Borrador, nuevo: ProductoEnPromo): Borrador {
  const { tipo, productos } = promo;
  const yaEsta = productos.find((p) => p.productoId === nuevo.productoId);
  if (!yaEsta) return { ...promo, productos: [...productos, nuevo] };
  if (tipo !== 'combo') return promo;
  return {
    ...promo,
    productos: productos.map((p) => (p === yaEsta ? { ...p, cantidad: p.cantidad + nuevo.cantidad } : p)),
  };
}

export function nombreSugerido(promo: Borrador): string {
  const nombres = promo.productos.map((p) => p.nombre).join(promo.tipo === 'combo' ? ' + ' : ', ');
  if (!nombres) return '';
  const nombre = `${TIPOS[promo.tipo].nombre(promo)} ${nombres}`;
  return nombre.length > 60 ? `${nombre.slice(0, 59)}…` : nombre;
}

interface Ejemplo {
  lleva: ProductoEnPromo[];
  normal: number;
  descuento: number;
}

/** The smallest sale that earns it, charged by the till's own engine, whatever the promotion's days. */
export function ejemploDe(promo: Borrador): Ejemplo {
  const lleva = canasta(promo, promo.productos).filter((p) => p.cantidad > 0);
  const [aplicada] = aplicarPromociones(
    lleva.map((p) => ({ ...p, precioUnitario: p.precioCentavos, sinPromo: false })),
    [{ ...promo, id: 0, activa: true, bajoCosto: [] }],
  );
  return {
    lleva,
    normal: sumarPor(lleva, (p) => p.cantidad * p.precioCentavos),
    descuento: aplicada?.descuentoCentavos ?? 0,
  };
}

function canasta({ tipo, lleva }: ReglaPromocion, productos: readonly ProductoEnPromo[]): ProductoEnPromo[] {
  if (tipo === 'combo') return [...productos];
  const unidades = tipo === 'segunda' ? 2 : (lleva ?? 0);
  const [caro, ...otros] = productos.toSorted((a, b) => b.precioCentavos - a.precioCentavos);
  const barato = tipo === 'nxm' && unidades > 1 && otros.at(-1);
  if (!caro) return [];
  // A mix shows which one goes free.
  return barato
    ? [
        { ...caro, cantidad: unidades - 1 },
        { ...barato, cantidad: 1 },
      ]
    : [{ ...caro, cantidad: unidades }];
}

/** Those that would take its units: made before it, with a product in common and days in common still to come. */
export function lasQueVanAntes(promo: Borrador, todas: readonly Promocion[], hoy: string): Promocion[] {
  return todas.filter((otra) => {
    const primerDia = [promo.desde ?? hoy, otra.desde ?? hoy].reduce((a, b) => (a > b ? a : b), hoy);
    return (
      otra.id < (promo.id ?? Number.POSITIVE_INFINITY) &&
      promoVigente(otra, primerDia) &&
      promoVigente({ ...promo, activa: true }, primerDia) &&
      otra.productos.some((suyo) => promo.productos.some((p) => p.productoId === suyo.productoId))
    );
  });
}
