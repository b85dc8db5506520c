import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';

/** What somebody picked or scanned into a form, while the service still tells what it is. */
const pendientes = new Set<Promise<boolean>>();

let escribio = false;

document.addEventListener('beforeinput', () => {
  escribio = true;
});

/** Whether somebody has typed since the latest of it was asked for: coming late, it must not take the cursor away. */
export const siguioEscribiendo = () => escribio;

/** Whether all of it came. undefined when there is nothing to wait for. */
export const enLectura = (): Promise<boolean> | undefined =>
  pendientes.size === 0 ? undefined : Promise.all(pendientes).then((todas) => todas.every(Boolean));

/** No form is sent without it, nor when it gives false: it came to nothing. A failure is told. */
export function leerAntesDeMandar(lectura: Promise<unknown>): void {
  escribio = false;
  const esta = lectura.then(
    (leido) => conLoDibujado(leido !== false),
    (falla) => {
      avisarFalla(falla);
      return false;
    },
  );
  pendientes.add(esta);
  esta.then(() => pendientes.delete(esta));
}

/** Until then a form would send what it showed before. */
const conLoDibujado = (llego: boolean) =>
  new Promise<boolean>((listo) => {
    setTimeout(listo, 0, llego);
  });
