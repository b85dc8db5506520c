import { useEffect } from 'react';
import { seHaceEsperar } from '@/nucleo/componentes/Avisos.tsx';
import { hayAdelantadas, retenerTeclas, soltarAdelantadas } from '@/nucleo/teclado/adelantadas.ts';
import { capaDeArriba } from '@/nucleo/teclado/capas.tsx';
import { noTomar, SE_NOTA_MS } from '@/nucleo/teclado/enLectura.ts';
import { pregunta, tareas } from './cola.ts';

/**
 * While the till still works on what was asked before, and no question is on show, nobody knows what the next key is for:
 * a weight, the answer to "¿Cómo paga?", another article. So every key waits.
 */
const trabaja = () => tareas.leer().length > 0 && !pregunta.leer().dialogo && capaDeArriba() === 0;

/** For the till's screen, while it is on show. */
export function useAdelantadas(): void {
  useEffect(() => {
    let reloj: ReturnType<typeof setInterval> | undefined;
    function retiene(): boolean {
      if (!trabaja()) return false;
      reloj ??= setInterval(() => seHaceEsperar.poner(hayAdelantadas()), SE_NOTA_MS);
      return true;
    }
    function avanzar(): void {
      if (reloj) seHaceEsperar.poner(false);
      clearInterval(reloj);
      reloj = undefined;
      soltarAdelantadas();
    }
    const alQuedarLibre = () => trabaja() || avanzar();
    function alPreguntar(): void {
      const { dialogo, seSabe } = pregunta.leer();
      // What was scanned asks something itself, and nobody had that answer in mind.
      if (dialogo && !seSabe && tareas.leer()[0]?.tipo === 'entrada') noTomar();
      alQuedarLibre();
    }
    const dejar = [
      retenerTeclas({ sigue: trabaja, retiene }),
      pregunta.escuchar(alPreguntar),
      tareas.escuchar(alQuedarLibre),
    ];
    return () => {
      for (const dejarDeMirar of dejar) dejarDeMirar();
      noTomar();
      avanzar();
    };
  }, []);
}
