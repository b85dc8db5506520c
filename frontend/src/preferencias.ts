import { useColorScheme } from '@mantine/hooks';
import { type Celda, celda, useCelda } from './celda.ts';
import { escritorio } from './escritorio.ts';

const UN_ANIO = 365 * 86_400;

/**
 * A small choice that belongs to this PC; the first option holds until somebody chooses. It is kept in a cookie:
 * the service takes another port at each start, and a cookie is the one store that doesn't mind the port.
 */
export function preferencia<const T extends string | number | boolean>(
  nombre: string,
  opciones: readonly [T, ...T[]],
): Celda<T> {
  const escrita = (opcion: T) => `tvl-${nombre}=${encodeURIComponent(opcion)}`;
  const guardadas = document.cookie.split('; ');
  const elegida = celda(opciones.find((opcion) => guardadas.includes(escrita(opcion))) ?? opciones[0]);
  const guardar = () => {
    // biome-ignore lint/suspicious/noDocumentCookie: read before the first paint, which the Cookie Store can't do.
    document.cookie = `${escrita(elegida.leer())}; path=/; max-age=${UN_ANIO}; samesite=strict`;
  };
  elegida.escuchar(guardar);
  // Written again at each start, so that it never runs out on a PC that is in use.
  guardar();
  return elegida;
}

export const temaElegido = preferencia('tema', ['sistema', 'claro', 'oscuro']);
export const letra = preferencia('letra', [1, 1.15, 1.3]);
/** Whether the second monitor shows the sale to the customer. */
export const conPantallaCliente = preferencia('pantalla-cliente', [false, true]);

export function useEsquema(): 'light' | 'dark' {
  const delSistema = useColorScheme(undefined, { getInitialValueInEffect: false });
  return ({ sistema: delSistema, claro: 'light', oscuro: 'dark' } as const)[useCelda(temaElegido)];
}

/** The desktop zooms the whole page; a browser gets there too, since every size is in rem. */
export function aplicarLetra(): void {
  const aplicar = () => {
    if (escritorio) escritorio.letra(letra.leer());
    else document.documentElement.style.fontSize = `${letra.leer() * 100}%`;
  };
  letra.escuchar(aplicar);
  aplicar();
}
