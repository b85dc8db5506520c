import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { CodigoLeido } from '#servidor/lib/catalogo/productos/leerCodigo.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { avisar, avisarFalla } from '@/nucleo/componentes/Avisos.tsx';

export const leerFicha = (productoId: number) => api.get<FichaProducto>(`/productos/${productoId}`);

export const buscarCodigo = (codigo: string) => api.get<CodigoLeido>('/productos/leer-codigo', { c: codigo });

/** For a scan: hands over its product, or says that there is none. */
export function leerProducto(codigo: string, tomar: (producto: FichaProducto, codigo: string) => void): void {
  buscarCodigo(codigo).then(({ producto }) => {
    if (producto) tomar(producto, codigo);
    else avisar(`No encontramos el código ${codigo}.`, { falla: true });
  }, avisarFalla);
}
