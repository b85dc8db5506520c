/*
 * Starts the phone summary: gives mostrarVinculada the labels for its data and PIN, the view to
 * draw, and a callback that leaves the session after a long time hidden.
 */
import {
  CELULAR_ETIQUETA_CIFRAR,
  CELULAR_ETIQUETA_PIN,
  celularAad,
  type ResumenCelular,
} from '#shared/celular.ts';
import { mostrarVinculada } from '../comun/arranque.tsx';
import { Resumen } from './Resumen.tsx';

/** A phone that was put away for longer asks for the PIN again. */
const MINUTOS_GUARDADO = 10;

mostrarVinculada<ResumenCelular>(
  {
    nombre: 'celular',
    etiquetaDatos: CELULAR_ETIQUETA_CIFRAR,
    etiquetaPin: CELULAR_ETIQUETA_PIN,
    aadDatos: celularAad,
    deCalle: false,
  },
  (resumen) => <Resumen {...resumen} />,
  (telefono) => {
    // Renewed at each hiding: after 9 minutes the page just continues, after 11 it calls salir.
    let guardado = Date.now();
    document.addEventListener('visibilitychange', () => {
      if (document.hidden) guardado = Date.now();
      else if (Date.now() - guardado > MINUTOS_GUARDADO * 60_000) telefono.salir();
    });
  },
);
