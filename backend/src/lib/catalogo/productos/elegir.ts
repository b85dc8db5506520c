import { enteroEntre } from '../../nucleo/entrada.ts';
import type { FichaProducto, ResumenProducto } from './ficha.ts';
import type { CodigoLeido } from './leerCodigo.ts';
import { type FiltroProductos, type ListaProductos, listarProductos } from './lista.ts';

/** What is told of a product to whoever only picks it for a form: its price, and nothing of what the shop pays. */

/** More than anybody reads through while choosing, and no way to copy the catalogue. */
const A_ELEGIR = 50;

export async function buscarParaElegir(
  ...[db, { q, limite }]: Required<Parameters<typeof listarProductos>>
): Promise<ListaProductos> {
  const filtro: FiltroProductos = { q, limite: enteroEntre(limite, 1, A_ELEGIR, A_ELEGIR) };
  const lista = await listarProductos(db, filtro);
  return { ...lista, productos: lista.productos.map((producto) => ({ ...producto, ...RESERVADO })) };
}

export function fichaParaElegir(ficha: FichaProducto): FichaProducto {
  const { kit } = ficha;
  return {
    ...ficha,
    ...RESERVADO,
    proveedorId: null,
    notas: null,
    kit: kit && {
      ...kit,
      costoCentavos: 0,
      componentes: kit.componentes.map((componente) => ({ ...componente, costoCentavos: 0 })),
    },
  };
}

export const codigoParaElegir = (leido: CodigoLeido): CodigoLeido => ({
  ...leido,
  producto: leido.producto && fichaParaElegir(leido.producto),
});

const RESERVADO = { costoCentavos: 0, proveedor: null } satisfies Partial<ResumenProducto>;
