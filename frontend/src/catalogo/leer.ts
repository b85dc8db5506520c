import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { CodigoLeido } from '#servidor/lib/catalogo/productos/leerCodigo.ts';
import { api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { hayAdelantadas } from '@/nucleo/teclado/adelantadas.ts';
import { enLectura, leerAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { seTecleoDesde } from '@/nucleo/teclado/escrito.ts';
import { type Leido, varianteSegura } from './articulos.ts';

export const leerFicha = (productoId: number) => api.get<FichaProducto>(`/productos/${productoId}`);

export const buscarCodigo = (codigo: string) => api.get<CodigoLeido>('/productos/leer-codigo', { c: codigo });

export class CodigoDesconocido extends ErrorApi {
  readonly codigo: string;

  constructor(codigo: string, comoSeguir?: string) {
    super(`No encontramos el código ${codigo}.`, comoSeguir);
    this.codigo = codigo;
  }
}

/** The same, where there has to be a product of that code. */
export async function leerCodigo(codigo: string, comoSeguir?: string): Promise<Leido> {
  const { producto, ...dicho } = await buscarCodigo(codigo);
  if (!producto) throw new CodigoDesconocido(codigo, comoSeguir);
  return { ...dicho, producto };
}

/** Of a product that was picked: it may have been found by a code, or by words that name its size. */
export async function leerElegido(productoId: number, escrito = ''): Promise<Leido> {
  const [ficha, leido] = await Promise.all([
    leerFicha(productoId),
    escrito ? buscarCodigo(escrito) : undefined,
  ]);
  if (leido?.producto?.id === productoId) return { ...leido, producto: leido.producto };
  return { producto: ficha, varianteId: varianteSegura(ficha, escrito)?.id ?? null };
}

interface AlLeer {
  /** What to do when no product has the code, instead of saying so. */
  siNoEsta?: (() => void) | undefined;
  /** As in `leerAntesDeMandar`. */
  trae?: boolean;
}

/** For a scan: hands over what it says, in the order of the scans. */
export function leerProducto(codigo: string, tomar: (leido: Leido) => unknown, alLeer: AlLeer = {}): void {
  const { siNoEsta, trae } = alLeer;
  const desde = performance.now();
  const losDeAntes = enLectura();
  const leer = async () => {
    try {
      const leido = await leerCodigo(codigo, siNoEsta && 'Si es nuevo, pasalo otra vez y cargalo.');
      await losDeAntes;
      return await tomar(leido);
    } catch (error) {
      // Whoever went on typing expects no form to open.
      const sigue = hayAdelantadas() || seTecleoDesde(desde);
      if (!siNoEsta || sigue || !(error instanceof CodigoDesconocido)) throw error;
      siNoEsta();
    }
  };
  leerAntesDeMandar(leer(), { trae });
}
