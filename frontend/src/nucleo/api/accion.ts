import { useRef, useState } from 'react';
import { avisar, avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { confirmar, type Pregunta } from '@/nucleo/componentes/preguntar.ts';
import { puede } from '@/nucleo/sesion/sesion.ts';
import { hayQueLeer } from '@/nucleo/teclado/gesto.ts';
import { esDeUnaPalabra } from '@/nucleo/teclado/palabra.ts';
import { type Api, api, comoRechazo, crearApi, type ErrorApi } from './cliente.ts';
import { releer } from './consultas.ts';

interface Opciones<Argumentos extends unknown[], Resultado> {
  /** What was done: "Producto guardado". */
  aviso?: string | ((resultado: Resultado, ...argumentos: Argumentos) => string);
  /**
   * The notice offers "Deshacer". The service names a change also where its undo is refused, or undoes
   * only a part of what the person did: say this only where it undoes it all.
   */
  deshacer?: boolean;
  /** Asked first, unless this person will be able to undo it. */
  pregunta?: Pregunta | ((...argumentos: Argumentos) => Pregunta);
  /** The refusal stays in `error`, for a form to show, in place of a notice. */
  enFormulario?: boolean;
  alTerminar?(resultado: Resultado, ...argumentos: Argumentos): void;
  /** For what must not outlive the change, such as its receipt. */
  alDeshacer?(): void;
}

interface Accion<Argumentos extends unknown[] = []> {
  /** Never fails: it says whether it was done. */
  hacer(...argumentos: Argumentos): Promise<boolean>;
  ocupada: boolean;
  error: ErrorApi | null;
}

/** The one road of a change: ask if need be, do it once, say so, offer its undo, and read everything again. */
export function useAccion<Argumentos extends unknown[], Resultado>(
  trabajo: (api: Api, ...argumentos: Argumentos) => Promise<Resultado>,
  opciones: Opciones<Argumentos, Resultado> = {},
): Accion<Argumentos> {
  const [ocupada, setOcupada] = useState(false);
  const [error, setError] = useState<ErrorApi | null>(null);
  // A second Enter arrives before the button is drawn as busy. With other arguments it is another change.
  const enCurso = useRef<Argumentos[]>([]);

  async function hacer(...argumentos: Argumentos): Promise<boolean> {
    if (enCurso.current.some((otros) => otros.every((otro, i) => otro === argumentos[i]))) return false;
    const { aviso, pregunta, enFormulario, alTerminar, alDeshacer } = opciones;
    const conVuelta = opciones.deshacer === true && puede('actividad', 'editar');
    const cambios: number[] = [];
    enCurso.current.push(argumentos);
    try {
      if (pregunta && !conVuelta) {
        if (!(await confirmar(typeof pregunta === 'function' ? pregunta(...argumentos) : pregunta)))
          return false;
      }
      setOcupada(true);
      setError(null);
      // What comes after its letter tells.
      const palabra = esDeUnaPalabra();
      if (palabra && (await palabra)) return false;
      const resultado = await trabajo(
        crearApi((id) => cambios.push(id)),
        ...argumentos,
      );
      if (aviso) {
        const texto = typeof aviso === 'function' ? aviso(resultado, ...argumentos) : aviso;
        const volver = () => deshacer(cambios, alDeshacer);
        avisar(texto, { deshacer: conVuelta && cambios.length > 0 ? volver : undefined });
      }
      alTerminar?.(resultado, ...argumentos);
      return true;
    } catch (falla) {
      setError(comoRechazo(falla));
      if (enFormulario) hayQueLeer();
      else avisarFalla(falla);
      return false;
    } finally {
      enCurso.current = enCurso.current.filter((otros) => otros !== argumentos);
      setOcupada(enCurso.current.length > 0);
      releer();
    }
  }

  return { hacer, ocupada, error };
}

/** By its row in the activity log. The answer says what was undone. */
export const deshacerCambio = (api: Api, cambioId: number) =>
  api.post<{ descripcion: string }>(`/actividad/${cambioId}/deshacer`);

async function deshacer(cambios: readonly number[], alDeshacer?: () => void): Promise<void> {
  try {
    for (const id of cambios.toReversed()) await deshacerCambio(api, id);
    avisar('Se deshizo el cambio');
    alDeshacer?.();
  } catch (error) {
    avisarFalla(error);
  }
  releer();
}
