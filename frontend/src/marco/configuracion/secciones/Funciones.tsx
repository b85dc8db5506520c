/*
 * Lists the functions included for the shop and lets the owner switch each one on or off. The
 * service gives what is included and what was switched off; the set in use is derived from both
 * and shared by all rows, because functions can require one another. Each row uses that set to say
 * what it still needs and what would go off along with it.
 */
import { Switch, Text } from '@mantine/core';
import type { FuncionesComercio } from '#servidor/lib/nucleo/funciones.ts';
import { FUNCIONES, type Funcion, quitarApagadas } from '#shared/funciones.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { enumerar } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from '../Configuracion.module.css';

const nombrar = (funciones: readonly Funcion[]) => enumerar(funciones.map((f) => `«${FUNCIONES[f].nombre}»`));

export function Funciones() {
  const { esDueno } = useSesion().usuario;
  const consulta = useConsulta<FuncionesComercio>('/comercio/funciones');
  // Sends a single function and its new state, not the whole list. The notice receives the same
  // arguments after the result, which it ignores.
  const cambiar = useAccion(
    (api, funcion: Funcion, usar: boolean) => api.put('/comercio/funciones', { funcion, usar }),
    {
      aviso: (_, funcion, usar) => `${usar ? 'Prendiste' : 'Apagaste'} ${nombrar([funcion])}`,
      deshacer: true,
    },
  );
  return (
    <Cargado consulta={consulta}>
      {({ incluidas, apagadas }) => {
        // Only this set is thinned out. The rows below come from incluidas, so a function that is
        // off stays listed and can be switched on again.
        const activas = quitarApagadas(new Set(incluidas), apagadas);
        return (
          <Tarjeta
            titulo="Funciones"
            ayuda={
              esDueno
                ? 'Apagá lo que no usás y las pantallas quedan más simples. No se borra nada.'
                : 'Esto lo elige el dueño del comercio.'
            }
          >
            <div className={clases.filas}>
              {incluidas.map((funcion) => (
                <Fila
                  key={funcion}
                  funcion={funcion}
                  activas={activas}
                  alCambiar={esDueno ? cambiar.hacer : undefined}
                />
              ))}
            </div>
          </Tarjeta>
        );
      }}
    </Cargado>
  );
}

interface PropsFila {
  funcion: Funcion;
  activas: ReadonlySet<Funcion>;
  /**
   * Absent for anyone but the owner, which disables the switch and hides the warning about what
   * else would go off.
   */
  alCambiar?(funcion: Funcion, usar: boolean): unknown;
}

function Fila({ funcion, activas, alCambiar }: PropsFila) {
  const { nombre, descripcion, requiere = [] } = FUNCIONES[funcion];
  // Requirements that aren't in use. While one is missing the switch is disabled and the row names
  // what to switch on first.
  const faltan = requiere.filter((f) => !activas.has(f));
  // Tries out switching this function off without changing anything. If A and B are in use and
  // quitarApagadas drops B along with A, arrastra on the row of A is B.
  const quedarian = quitarApagadas(activas, [funcion]);
  // The function itself is left out, or each active row would warn that it switches itself off. A
  // function already off loses nothing here, so it shows no warning.
  const arrastra = [...activas].filter((f) => f !== funcion && !quedarian.has(f));
  return (
    <div>
      <Switch
        label={<b>{nombre}</b>}
        description={
          <>
            {descripcion}
            <Text span inherit display="block" c="orange">
              {faltan.length > 0 && `Para usarla, primero prendé ${nombrar(faltan)}.`}
            </Text>
            {alCambiar && arrastra.length > 0 && `Si la apagás, también apagás ${nombrar(arrastra)}.`}
          </>
        }
        checked={activas.has(funcion)}
        disabled={!alCambiar || faltan.length > 0}
        onChange={({ currentTarget }) => alCambiar?.(funcion, currentTarget.checked)}
      />
    </div>
  );
}
