import { totalComprado } from '#shared/compras.ts';
import { redondear } from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';

/** Of one that is loaded while it is being bought. */
export const AL_CARGAR = 'No cuentes en el stock lo que estás comprando: entra al recibirlo.';

export interface RenglonNuevo {
  varianteId: number;
  /** Its sizes and colours cost the same, where it is known. */
  productoId?: number;
  /** It has come in sizes since it was ordered, and nobody said yet which these are. */
  faltaTalle?: boolean;
  nombre: string;
  unidad: Unidad;
  /** null while its field is empty; so is the cost. */
  cantidad: number | null;
  costoCentavos: number | null;
  vencimiento?: string | null;
  /** What the order asked for. */
  pedida?: number;
  /** The product's cost today, where it is known. */
  costoActual?: number;
  /** Its product is kept by lots, so Enter stops at the expiry day. */
  vence?: boolean;
}

export interface Renglon extends RenglonNuevo {
  /** An article may stand on several lines, for several lots or costs. */
  clave: number;
}

const claveNueva = (renglones: readonly Renglon[]) => Math.max(-1, ...renglones.map((r) => r.clave)) + 1;

/**
 * An article that was scanned or picked, and the line that it went to. One more goes on the line that it has, unless
 * that line is a lot already. What was ordered is being checked, not counted: its quantity stays as it is.
 */
export function conArticulo(
  renglones: readonly Renglon[],
  nuevo: RenglonNuevo,
): { renglones: readonly Renglon[]; clave: number } {
  const suyo = renglones.findLast((r) => r.varianteId === nuevo.varianteId);
  if (suyo && (suyo.pedida !== undefined || !suyo.vencimiento)) {
    const cantidad =
      suyo.pedida === undefined ? redondear((suyo.cantidad ?? 0) + (nuevo.cantidad ?? 0)) : suyo.cantidad;
    const alDia = { ...suyo, cantidad, vence: nuevo.vence, costoActual: nuevo.costoActual };
    return { renglones: renglones.map((r) => (r === suyo ? alDia : r)), clave: suyo.clave };
  }
  const clave = claveNueva(renglones);
  const otroTalle = renglones.findLast((r) => esDelMismo(r, nuevo));
  const costoCentavos = suyo ? suyo.costoCentavos : (otroTalle?.costoCentavos ?? nuevo.costoCentavos);
  return { renglones: [...renglones, { ...nuevo, costoCentavos, clave }], clave };
}

const esDelMismo = (a: RenglonNuevo, b: RenglonNuevo) =>
  a.productoId !== undefined && a.productoId === b.productoId;

/** What is typed as the cost of one size is also that of those further down, until one is given its own. */
export function cambiado(
  renglones: readonly Renglon[],
  clave: number,
  cambios: Partial<Renglon>,
): readonly Renglon[] {
  const cual = renglones.findIndex((r) => r.clave === clave);
  const antes = renglones[cual];
  const { costoCentavos } = cambios;
  return renglones.map((r, i) => {
    if (i === cual) return { ...r, ...cambios };
    const loSigue = antes && i > cual && esDelMismo(r, antes) && r.costoCentavos === antes.costoCentavos;
    return loSigue && costoCentavos !== undefined ? { ...r, costoCentavos } : r;
  });
}

/** The same article once more, right under its line. */
export function repetido(renglones: readonly Renglon[], cual: number): ReturnType<typeof conArticulo> {
  const clave = claveNueva(renglones);
  const otro = (r: Renglon) => ({ ...r, clave, cantidad: 1, vencimiento: null, pedida: undefined });
  return { renglones: renglones.flatMap((r) => (r.clave === cual ? [r, otro(r)] : r)), clave };
}

/** The field that somebody still has to fill in. What was ordered and didn't arrive needs neither. */
export function queLeFalta({
  cantidad,
  costoCentavos,
  pedida,
}: RenglonNuevo): 'Cantidad' | 'Costo' | undefined {
  if (!cantidad) return pedida === undefined ? 'Cantidad' : undefined;
  return costoCentavos === null ? 'Costo' : undefined;
}

/** As the service takes them. */
export function comoEntrada(renglones: readonly RenglonNuevo[]) {
  return renglones.map(({ varianteId, cantidad, costoCentavos, vencimiento }) => ({
    varianteId,
    cantidad: cantidad ?? 0,
    costoCentavos: costoCentavos ?? 0,
    vencimiento,
  }));
}

export const totalDe = (renglones: readonly RenglonNuevo[]) => totalComprado(comoEntrada(renglones));
