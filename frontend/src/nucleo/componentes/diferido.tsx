import { type ComponentType, useEffect } from 'react';
import { celda, useCelda } from '@/nucleo/celda.ts';
import { trasLasAdelantadas } from '@/nucleo/teclado/adelantadas.ts';
import { useAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { pasarCodigo, useLector } from '@/nucleo/teclado/lector.ts';

/**
 * A component whose code is fetched when it is first needed, or ahead with `precargar`. It stands in for React's
 * `lazy`, which holds whatever had to wait for 300 ms however soon it came: long enough to lose a scan.
 */
export function diferido<Props extends object>(traer: () => Promise<{ default: ComponentType<Props> }>) {
  const traido = celda<{ Componente?: ComponentType<Props>; falla?: unknown }>({});
  const precargar = () =>
    traer().then(
      (modulo) => traido.poner({ Componente: modulo.default }),
      (falla) => traido.poner({ falla }),
    );

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each component, when its module loads.
  function Diferido(props: Props) {
    const { Componente, falla } = useCelda(traido);
    useEffect(() => {
      if (!Componente) precargar();
    }, [Componente]);
    // Whoever opened it by heart goes on typing and scanning.
    const enCamino = !Componente && !falla;
    useAntesDeMandar(enCamino, { trae: true });
    useLector(enCamino ? (codigo) => trasLasAdelantadas(() => pasarCodigo(codigo)) : null);
    if (falla) throw falla;
    return Componente && <Componente {...props} />;
  }
  return Object.assign(Diferido, { precargar });
}
