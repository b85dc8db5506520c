import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { CodigoLeido } from '#servidor/lib/catalogo/productos/leerCodigo.ts';
import { api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { leerAntesDeMandar, siguioEscribiendo } from '@/nucleo/teclado/enLectura.ts';

export const leerFicha = (productoId: number) => api.get<FichaProducto>(`/productos/${productoId}`);

export const buscarCodigo = (codigo: string) => api.get<CodigoLeido>('/productos/leer-codigo', { c: codigo });

/** For a scan: hands over its product. When there is none it says so, unless somebody knows what to do then. */
export function leerProducto(
  codigo: string,
  tomar: (producto: FichaProducto, codigo: string) => unknown,
  siNoEsta?: () => void,
): void {
  const lectura = buscarCodigo(codigo).then(({ producto }) => {
    if (producto) return tomar(producto, codigo);
    if (siNoEsta && !siguioEscribiendo()) return siNoEsta();
    throw new ErrorApi(
      `No encontramos el código ${codigo}.`,
      siNoEsta && 'Si es nuevo, pasalo otra vez y cargalo.',
    );
  });
  leerAntesDeMandar(lectura);
}
