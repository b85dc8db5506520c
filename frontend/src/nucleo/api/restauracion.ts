/** After a restore nothing that this window has read is true any more, not even the sale in progress. */

const MARCA = 'restauracion';
const NOTICIA = 'restaurada';

/** What to tell whoever is at a window that has just started afresh. */
export const noticiaDeRestauracion = sessionStorage.getItem(NOTICIA);

// Here and not before the reload, until which the old page may go on storing things.
if (noticiaDeRestauracion !== null) {
  for (const clave of Object.keys(sessionStorage)) if (clave !== 'token') sessionStorage.removeItem(clave);
}

/** The sign-in stays, for as long as the restored data know it. */
export function empezarDeNuevo(noticia = ''): void {
  sessionStorage.setItem(NOTICIA, noticia);
  location.reload();
}

let propia = false;

/** One that this window asks for: it tells the person what became of it, and not only that there was one. */
export async function restaurarDesdeAca(restaurar: () => Promise<unknown>, noticia: string): Promise<void> {
  propia = true;
  try {
    await restaurar();
    empezarDeNuevo(noticia);
  } finally {
    propia = false;
  }
}

/** Goes with every request, so that the service does nothing for a window that is behind. */
export const marcaConocida = () => sessionStorage.getItem(MARCA);

/** `marca` comes with every answer of the service, and is another after each restore. */
export function notarRestauracion(marca: string | null): void {
  const conocida = marcaConocida();
  if (conocida === null) sessionStorage.setItem(MARCA, marca ?? '');
  else if (!propia && marca !== null && marca !== conocida && !sessionStorage.getItem(NOTICIA)) {
    empezarDeNuevo(
      sinEstrenar()
        ? ''
        : 'Se restauró una copia de seguridad. Si había una venta empezada, cargala de nuevo.',
    );
  }
}

/** As in a PC that has just become a register: what its main PC restored some day is no news there. */
const sinEstrenar = () => Object.keys(sessionStorage).every((clave) => SIN_NADIE.includes(clave));

/** What a window keeps also before anybody has worked at it; the last is what it knows of its register. */
const SIN_NADIE = [MARCA, NOTICIA, 'puesto'];
