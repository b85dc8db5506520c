/** Which promotions a sale earns, and how much each takes off. The screens and the service run the same. */

export const TIPOS_PROMOCION = ['nxm', 'segunda', 'cantidad', 'combo'] as const;
export type TipoPromocion = (typeof TIPOS_PROMOCION)[number];

export interface ReglaPromocion {
  tipo: TipoPromocion;
  /** Units to take (nxm), or from how many on (cantidad). */
  lleva: number | null;
  paga: number | null;
  porcentaje: number | null;
  /** Of each unit (cantidad), or of the whole combo. */
  precioCentavos: number | null;
}

export interface ProductoEnPromo {
  productoId: number;
  nombre: string;
  /** Units of it in one combo; 1 in the other kinds. */
  cantidad: number;
  precioCentavos: number;
  costoCentavos: number;
}

interface BajoCosto {
  productoId: number;
  nombre: string;
  costoCentavos: number;
  precioPromoCentavos: number;
}

export interface Promocion extends ReglaPromocion {
  /** The one made first takes its units first. */
  id: number;
  nombre: string;
  /** Calendar days; both count. */
  desde: string | null;
  hasta: string | null;
  activa: boolean;
  productos: ProductoEnPromo[];
  bajoCosto: BajoCosto[];
}

export interface RenglonPromo {
  productoId: number;
  cantidad: number;
  precioUnitario: number;
  sinPromo: boolean;
}

export interface PromoAplicada {
  promocionId: number;
  nombre: string;
  veces: number;
  descuentoCentavos: number;
}

/** A line with the units that no promotion has taken yet: a unit counts for one promotion at most. */
interface Libre {
  productoId: number;
  precio: number;
  libres: number;
}

/** Without a day, of promotions that are all in force. */
export function aplicarPromociones(
  renglones: readonly RenglonPromo[],
  promociones: readonly Promocion[],
  hoy?: string,
): PromoAplicada[] {
  const libres: Libre[] = renglones.map((r) => ({
    productoId: r.productoId,
    precio: r.precioUnitario,
    // What is sold by weight or by length never joins.
    libres: !r.sinPromo && r.cantidad > 0 && Number.isInteger(r.cantidad) ? r.cantidad : 0,
  }));

  const aplicadas: PromoAplicada[] = [];
  for (const promo of promociones) {
    if (hoy !== undefined && !promoVigente(promo, hoy)) continue;
    const suyos = libres.filter(
      (r) => r.libres > 0 && promo.productos.some((p) => p.productoId === r.productoId),
    );
    if (suyos.length === 0) continue;
    const { veces, descuento } = APLICAR[promo.tipo](promo, suyos);
    if (descuento > 0) {
      aplicadas.push({
        promocionId: promo.id,
        nombre: promo.nombre,
        veces,
        descuentoCentavos: Math.round(descuento),
      });
    }
  }
  return aplicadas;
}

export function promoVigente(
  { activa, desde, hasta }: Pick<Promocion, 'activa' | 'desde' | 'hasta'>,
  hoy: string,
): boolean {
  return activa && (!desde || desde <= hoy) && (!hasta || hasta >= hoy);
}

interface Ahorro {
  veces: number;
  descuento: number;
}

const NADA: Ahorro = { veces: 0, descuento: 0 };

const APLICAR: Readonly<Record<TipoPromocion, (promo: Promocion, renglones: Libre[]) => Ahorro>> = {
  /** Dearest first, in groups: the cheapest of each group are free, and the cheapest of all are left over. */
  nxm({ lleva, paga }, renglones) {
    if (!lleva || paga === null || lleva <= paga) return NADA;
    const porPrecio = masCarosPrimero(renglones);
    const veces = Math.floor(unidades(porPrecio) / lleva);
    let descuento = 0;
    let lugar = 0;
    tomar(porPrecio, veces * lleva, (cuantas, precio) => {
      // How many of these units fall on the free places of their groups.
      descuento += precio * (gratisHasta(lugar + cuantas, lleva, paga) - gratisHasta(lugar, lleva, paga));
      lugar += cuantas;
    });
    return { veces, descuento };
  },

  segunda({ porcentaje }, renglones) {
    if (!porcentaje) return NADA;
    let veces = 0;
    let descuento = 0;
    for (const renglon of renglones) {
      const pares = Math.floor(renglon.libres / 2);
      descuento += Math.round((renglon.precio * porcentaje) / 100) * pares;
      renglon.libres -= pares * 2;
      veces += pares;
    }
    return { veces, descuento };
  },

  cantidad({ lleva, precioCentavos }, renglones) {
    if (!lleva || precioCentavos === null) return NADA;
    let veces = 0;
    let descuento = 0;
    for (const renglon of renglones) {
      if (renglon.libres < lleva || renglon.precio <= precioCentavos) continue;
      descuento += (renglon.precio - precioCentavos) * renglon.libres;
      renglon.libres = 0;
      veces++;
    }
    return { veces, descuento };
  },

  /** Takes its units even when the combo is no cheaper than they are. */
  combo({ precioCentavos, productos }, renglones) {
    if (precioCentavos === null || productos.length === 0) return NADA;
    const partes = productos.map((p) => ({
      cantidad: Math.max(1, p.cantidad),
      renglones: masCarosPrimero(renglones.filter((r) => r.productoId === p.productoId)),
    }));
    const veces = Math.min(...partes.map((p) => Math.floor(unidades(p.renglones) / p.cantidad)));
    let normal = 0;
    for (const parte of partes) {
      tomar(parte.renglones, veces * parte.cantidad, (cuantas, precio) => {
        normal += cuantas * precio;
      });
    }
    return { veces, descuento: Math.max(0, normal - veces * precioCentavos) };
  },
};

const unidades = (renglones: readonly Libre[]) => renglones.reduce((total, r) => total + r.libres, 0);

const masCarosPrimero = (renglones: readonly Libre[]) => [...renglones].sort((a, b) => b.precio - a.precio);

/** Of the first `lugares` units laid out in groups, how many are free. */
function gratisHasta(lugares: number, lleva: number, paga: number): number {
  return Math.floor(lugares / lleva) * (lleva - paga) + Math.max(0, (lugares % lleva) - paga);
}

/** Uses up that many units, line by line. */
function tomar(
  renglones: readonly Libre[],
  cuantas: number,
  usar: (cuantas: number, precio: number) => void,
): void {
  let faltan = cuantas;
  for (const renglon of renglones) {
    const lleva = Math.min(faltan, renglon.libres);
    if (lleva <= 0) continue;
    usar(lleva, renglon.precio);
    renglon.libres -= lleva;
    faltan -= lleva;
  }
}

/** What one unit of each product comes to under the promotion. */
export function preciosEnPromo(
  promo: ReglaPromocion,
  productos: readonly ProductoEnPromo[],
): { productoId: number; precioPromoCentavos: number }[] {
  const valorCombo = productos.reduce((total, p) => total + p.precioCentavos * p.cantidad, 0);
  return productos.map((p) => ({
    productoId: p.productoId,
    precioPromoCentavos: precioEnPromo(promo, p.precioCentavos, valorCombo),
  }));
}

function precioEnPromo(
  { tipo, lleva, paga, porcentaje, precioCentavos }: ReglaPromocion,
  lista: number,
  valorCombo: number,
): number {
  switch (tipo) {
    case 'combo':
      return valorCombo === 0 ? 0 : Math.round((lista * (precioCentavos ?? 0)) / valorCombo);
    case 'nxm':
      return lleva ? Math.round((lista * (paga ?? 0)) / lleva) : lista;
    case 'segunda':
      return Math.round(lista * (1 - (porcentaje ?? 0) / 200));
    case 'cantidad':
      return precioCentavos ?? lista;
  }
}

export function bajoCostoEnPromo(promo: ReglaPromocion, productos: readonly ProductoEnPromo[]): BajoCosto[] {
  const precios = preciosEnPromo(promo, productos);
  return productos
    .map(({ productoId, nombre, costoCentavos }, i) => ({
      productoId,
      nombre,
      costoCentavos,
      precioPromoCentavos: precios[i]?.precioPromoCentavos ?? 0,
    }))
    .filter((p) => p.costoCentavos > 0 && p.costoCentavos > p.precioPromoCentavos);
}

/** In one line: "Llevás 3, pagás 2". */
export function describirPromo(promo: ReglaPromocion, dinero: (centavos: number) => string): string {
  const precio = dinero(promo.precioCentavos ?? 0);
  switch (promo.tipo) {
    case 'nxm':
      return `Llevás ${promo.lleva}, pagás ${promo.paga}`;
    case 'segunda':
      return `Segunda unidad al ${promo.porcentaje} % menos`;
    case 'cantidad':
      return `Desde ${promo.lleva} unidades, ${precio} cada una`;
    case 'combo':
      return `Combo a ${precio}`;
  }
}
