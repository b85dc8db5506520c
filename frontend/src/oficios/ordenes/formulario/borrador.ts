/*
 * Holds the draft of an order and turns a stored order into one and back into what is sent.
 * borradorDe opens an order, the screen edits the draft by replacing its parts, and datosDe
 * prepares it for saving. Lines and pieces lose their stored id on the way in and get a clave,
 * which is what the screen finds them by. The rules for what is free of charge and for joining
 * equal articles are here too.
 */
import type { Orden, Pieza, RenglonOrden } from '#servidor/lib/oficios/ordenes/ficha.ts';
import { POR_HORA, type Recepcion, sinFinal } from '#shared/vehiculos.ts';
import { totalRenglon } from '#shared/ventas.ts';

/** An order while it is being written. */
export interface Borrador
  extends Pick<Orden, 'km' | 'pedido' | 'observaciones' | 'prometido' | 'diagnostico'> {
  renglones: readonly Renglon[];
  recepcion: Recepcion;
  siniestro: Omit<NonNullable<Orden['siniestro']>, 'franquiciaCentavos'> & {
    franquiciaCentavos: number | null;
  };
  piezas: readonly (Omit<Pieza, 'id'> & { clave: number })[];
}

export interface Renglon extends Omit<RenglonOrden, 'id' | 'totalCentavos' | 'cantidad' | 'precioCentavos'> {
  clave: number;
  /**
   * null is a field left empty, which is not the same as a 0 that was typed.
   */
  cantidad: number | null;
  precioCentavos: number | null;
  /** Its description is kept without the ending that says so. */
  porHora: boolean;
}

/**
 * Counts up for as long as the page is loaded. Lines and pieces share it, so a clave is not handed
 * out twice.
 */
let ultimaClave = 0;
export const otraClave = () => ++ultimaClave;

/**
 * Fills in what datos does not bring. The order of the spread matters: datos overrides the
 * defaults, while clave, varianteId and descripcion come after it and win, so a copied line cannot
 * keep an old clave. A written 'Frenos' followed by POR_HORA becomes 'Frenos' with porHora true;
 * an article with the same text keeps it whole.
 */
export function renglonNuevo(datos: Partial<Renglon>): Renglon {
  const { varianteId = null, descripcion = '' } = datos;
  const conHoras = varianteId === null && descripcion.endsWith(POR_HORA);
  return {
    tipo: 'trabajo',
    productoId: null,
    llevaStock: false,
    unidad: 'u',
    cantidad: 1,
    precioCentavos: null,
    mecanico: null,
    delCliente: false,
    abonoId: null,
    porHora: conHoras,
    ...datos,
    clave: otraClave(),
    varianteId,
    descripcion: conHoras ? sinFinal(descripcion, POR_HORA) : descripcion,
  };
}

/**
 * borradorDe hands out its recepcion and siniestro as they are, without copying, so a draft must
 * be changed by replacing these objects and not by writing into them.
 */
export const VACIO: Borrador = {
  km: null,
  pedido: null,
  observaciones: null,
  prometido: null,
  diagnostico: null,
  renglones: [],
  recepcion: { combustible: null, testigos: null, elementos: [], llaves: null, objetos: null, danios: {} },
  siniestro: {
    aseguradoraId: null,
    aseguradora: null,
    numero: null,
    perito: null,
    inspeccion: null,
    franquiciaCentavos: null,
  },
  piezas: [],
};

export function borradorDe(orden: Orden): Borrador {
  const { km, pedido, observaciones, prometido, diagnostico } = orden;
  return {
    km,
    pedido,
    observaciones,
    prometido,
    diagnostico,
    // Those that are changed get other ids.
    renglones: orden.renglones.map(({ id: _, ...r }) => renglonNuevo(r)),
    recepcion: orden.recepcion ?? VACIO.recepcion,
    siniestro: orden.siniestro ?? VACIO.siniestro,
    piezas: orden.piezas.map(({ id: _, ...p }) => ({ ...p, clave: otraClave() })),
  };
}

/** As the service takes it. */
export function datosDe(b: Borrador) {
  // A blank description gets no ending, or a line of hours without text would look as if it had
  // one.
  const renglones = b.renglones.map((r) => ({
    ...r,
    // Left empty it would be taken for one.
    cantidad: r.cantidad ?? 0,
    descripcion: r.porHora && r.descripcion.trim() ? r.descripcion + POR_HORA : r.descripcion,
  }));
  return { ...b, renglones };
}

export type DatosDeOrden = ReturnType<typeof datosDe>;

export const esSinCargo = (r: Renglon) => r.delCliente || r.abonoId !== null;

/**
 * A price or quantity still empty counts as 0, so the amount can be shown while the line is being
 * written.
 */
export const importeDe = (r: Renglon) =>
  esSinCargo(r) ? 0 : totalRenglon(r.precioCentavos ?? 0, r.cantidad ?? 0);

/** One more of an article joins its line. Labour goes to whoever did the last job. */
export function conRenglon(renglones: readonly Renglon[], nuevo: Renglon): Renglon[] {
  // Joins only goods counted by the unit and not brought by the customer. With 2 on the order and
  // 1 more added, the line keeps its place and price, goes to 3 and takes the new clave. Goods in
  // other units get a line of their own.
  const igual =
    nuevo.tipo === 'articulo' && nuevo.varianteId !== null && nuevo.unidad === 'u'
      ? renglones.find((r) => r.varianteId === nuevo.varianteId && !r.delCliente)
      : undefined;
  if (igual)
    return renglones.map((r) =>
      r === igual ? { ...r, clave: nuevo.clave, cantidad: (r.cantidad ?? 0) + (nuevo.cantidad ?? 0) } : r,
    );
  // Replaces whatever mecanico the new line brought. Goods get null, and so does the first job.
  const mecanico =
    nuevo.tipo === 'trabajo' ? (renglones.findLast((r) => r.mecanico)?.mecanico ?? null) : null;
  return [...renglones, { ...nuevo, mecanico }];
}
