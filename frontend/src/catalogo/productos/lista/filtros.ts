import type { FiltroProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { CON_ETIQUETAS, CON_FRACCIONES } from '#shared/funciones/grupos.ts';
import type { Funcion } from '#shared/funciones.ts';

export interface Filtro {
  /** The flag that asks the service for it, and its name in the address. */
  id: keyof FiltroProductos;
  titulo: string;
  /** Said when no product is in that case. */
  ninguno: string;
  /** Offered with any of these; always, without any. */
  funciones?: readonly Funcion[];
}

// biome-ignore format: one filter to a line
export const FILTROS: readonly Filtro[] = [
  { id: 'pocoStock', titulo: 'Con poco stock', ninguno: 'Nada llegó a su stock mínimo' },
  { id: 'vencenPronto', titulo: 'Vencidos o por vencer', ninguno: 'Nada vence en los próximos 7 días', funciones: ['vencimientos'] },
  { id: 'sinPrecio', titulo: 'Sin precio', ninguno: 'Todo tiene su precio' },
  { id: 'paraCompletar', titulo: 'Para completar', ninguno: 'No queda nada por completar' },
  { id: 'margenBajo', titulo: 'Con ganancia baja', ninguno: 'Todo deja la ganancia que querés', funciones: ['margen_bajo'] },
  { id: 'sinVentas', titulo: 'Que no se venden', ninguno: 'No hay mercadería parada', funciones: ['sin_ventas'] },
  { id: 'etiquetasViejas', titulo: 'Con etiqueta vieja', ninguno: 'Todas las etiquetas están al día', funciones: CON_ETIQUETAS },
  { id: 'fraccionados', titulo: 'Por kilo, metro o litro', ninguno: 'Todo se vende por unidad', funciones: CON_FRACCIONES },
  { id: 'retazos', titulo: 'Rollos con retazo', ninguno: 'Ningún rollo quedó en retazo', funciones: ['fracciones_kits'] },
];
