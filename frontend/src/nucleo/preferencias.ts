import { useColorScheme } from '@mantine/hooks';
import { type Celda, celda, useCelda } from './celda.ts';
import { escritorio } from './escritorio.ts';

const UN_ANIO = 365 * 86_400;

/**
 * A small value that belongs to this PC and outlives the program; `entender` gets its text, empty the first time.
 * It is kept in a cookie: the service takes another port at each start, and a cookie is the one store that doesn't
 * mind the port.
 */
export function celdaDeEstaPc<T>(nombre: string, entender: (escrito: string) => T): Celda<T> {
  const prefijo = `tvl-${nombre}=`;
  const escrita = document.cookie.split('; ').find((una) => una.startsWith(prefijo)) ?? '';
  const guardada = celda(entender(decodeURIComponent(escrita.slice(prefijo.length))));
  const guardar = () => {
    const valor = encodeURIComponent(String(guardada.leer()));
    // biome-ignore lint/suspicious/noDocumentCookie: read before the first paint, which the Cookie Store can't do.
    document.cookie = `${prefijo}${valor}; path=/; max-age=${UN_ANIO}; samesite=strict`;
  };
  guardada.escuchar(guardar);
  // Written again at each start, so that it never runs out on a PC that is in use.
  guardar();
  return guardada;
}

/** A choice of this PC; the first option holds until somebody chooses. */
export function preferencia<const T extends string | number | boolean>(
  nombre: string,
  opciones: readonly [T, ...T[]],
): Celda<T> {
  return celdaDeEstaPc(
    nombre,
    (escrito) => opciones.find((opcion) => String(opcion) === escrito) ?? opciones[0],
  );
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
