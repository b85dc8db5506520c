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

/** By then a register has noticed that its line is cut. Whoever still gets no answer may do something else. */
const NO_CONTESTA_MS = 10_000;

/** For the till's screen, while it is on show. */
export function useAdelantadas(): void {
  useEffect(() => {
    let atendida: unknown;
    let desde = 0;
    let reloj: ReturnType<typeof setInterval> | undefined;
    const sigue = () => trabaja() && performance.now() - desde < NO_CONTESTA_MS;
    function retiene(): boolean {
      if (sigue()) vigilar();
      return sigue();
    }
    function vigilar(): void {
      reloj ??= setInterval(() => {
        if (sigue()) return seHaceEsperar.poner(hayAdelantadas());
        if (trabaja()) noTomar();
        soltar();
      }, SE_NOTA_MS);
    }
    function soltar(): void {
      if (reloj) seHaceEsperar.poner(false);
      clearInterval(reloj);
      reloj = undefined;
      soltarAdelantadas();
    }
    function alAvanzar(): void {
      const [primera] = tareas.leer();
      if (primera !== atendida) desde = performance.now();
      atendida = primera;
      if (!trabaja()) soltar();
      // One of those that were held may have asked for more, which the others wait for.
      else if (hayAdelantadas()) vigilar();
    }
    function alPreguntar(): void {
      const { dialogo, seSabe } = pregunta.leer();
      // What was scanned asks something itself, and nobody had that answer in mind.
      if (dialogo && !seSabe && tareas.leer()[0]?.tipo === 'entrada') noTomar();
      atendida = undefined;
      alAvanzar();
    }
    alAvanzar();
    const dejar = [
      retenerTeclas({ sigue, retiene }),
      pregunta.escuchar(alPreguntar),
      tareas.escuchar(alAvanzar),
    ];
    return () => {
      for (const dejarDeMirar of dejar) dejarDeMirar();
      noTomar();
      soltar();
    };
  }, []);
}
