import { useLocation } from 'wouter';
import type { Compra } from '#servidor/lib/compras/ficha.ts';
import { FACTURA_COMPRA_VACIA, type FacturaCompra, type MedioProveedor } from '#shared/compras.ts';
import { type Celda, celdaGuardada } from '@/nucleo/celda.ts';
import { confirmar } from '@/nucleo/componentes/preguntar.ts';
import type { Renglon, RenglonNuevo } from './renglones.ts';

/** A purchase or an order that is being written. It lives outside its screen, and outlives a reload of the page. */
export interface Borrador {
  /** The order that is being received. */
  pedido: { id: number; numero: number } | null;
  proveedorId: number | null;
  renglones: readonly Renglon[];
  factura: FacturaCompra;
  remito: string;
  /** null: today. */
  fecha: string | null;
  /** null: nobody said. */
  paga: 'todo' | 'parte' | 'nada' | null;
  /** Of a part. */
  pagoCentavos: number | null;
  medio: MedioProveedor | null;
  vence: string | null;
  notas: string;
  /** What the file that it came from teaches about the supplier. It goes to the service as it is. */
  importacion?: unknown;
  /** It was sent, and no answer came: it may have been saved. */
  enDuda: boolean;
}

export const VACIO: Borrador = {
  pedido: null,
  proveedorId: null,
  renglones: [],
  factura: FACTURA_COMPRA_VACIA,
  remito: '',
  fecha: null,
  paga: null,
  pagoCentavos: null,
  medio: null,
  vence: null,
  notas: '',
  enDuda: false,
};

const esBorrador = (leido: unknown): leido is Borrador =>
  typeof leido === 'object' && leido !== null && Object.keys(VACIO).every((clave) => clave in leido);

export const compraEnCurso = celdaGuardada('compra', VACIO, esBorrador);
export const pedidoEnCurso = celdaGuardada('pedido-a-proveedor', VACIO, esBorrador);

export function cambiar(borrador: Celda<Borrador>, cambio: (antes: Borrador) => Partial<Borrador>): void {
  const antes = borrador.leer();
  borrador.poner({ ...antes, ...cambio(antes) });
}

/** What a purchase starts from: an order, a supplier's file. */
export type CompraInicial = Partial<Omit<Borrador, 'renglones'>> & { renglones?: readonly RenglonNuevo[] };

/** Opens the purchase form filled in. It asks before dropping another purchase, and says whether it went ahead. */
export function useCargarCompra(): (inicial: CompraInicial) => Promise<boolean> {
  const [, ir] = useLocation();
  return async ({ renglones = [], ...inicial }) => {
    const actual = compraEnCurso.leer();
    const empezada = actual.renglones.length > 0;
    const esLaMisma = empezada && actual.pedido !== null && actual.pedido.id === inicial.pedido?.id;
    if (!esLaMisma) {
      if (empezada && !(await confirmar(REEMPLAZAR))) return false;
      compraEnCurso.poner({
        ...VACIO,
        ...inicial,
        renglones: renglones.map((r, clave) => ({ ...r, clave })),
      });
    }
    ir('/compras/nueva');
    return true;
  };
}

const REEMPLAZAR = {
  titulo: 'Hay otra compra a medio cargar',
  texto: 'Si empezás esta, se pierden los renglones de la otra.',
  boton: 'Empezar esta',
  peligro: true,
};

/** Everything arrived, until somebody says otherwise. One deleted article would have the whole receipt refused. */
export function recepcionDe({
  id,
  numero,
  proveedorId,
  remito,
  factura,
  notas,
  renglones,
}: Compra): CompraInicial {
  return {
    pedido: { id, numero },
    proveedorId,
    remito: remito ?? '',
    factura,
    notas: notas ?? '',
    renglones: renglones
      .filter((r) => r.enUso)
      .map(({ varianteId, productoId, faltaTalle, nombre, unidad, cantidad, costoCentavos }) => ({
        varianteId,
        productoId,
        faltaTalle,
        nombre,
        unidad,
        cantidad,
        // It was ordered without knowing its cost, not for free.
        costoCentavos: costoCentavos || null,
        pedida: cantidad,
      })),
  };
}
