/*
 * Fills the help panel with updates, remote support, problem reports, the tour and the list of
 * keys. The state of the update picks both the sentence and the control on its card. The card for
 * remote support needs the desktop program and appears only where `escritorio` exists. What is
 * asked of that program goes through `useAccion`, which keeps the button busy meanwhile.
 */
import { Progress, Text } from '@mantine/core';
import { IconBug, IconHeadset, IconRoute } from '@tabler/icons-react';
import type { Actualizacion, EstadoActualizacion, Resultado } from '#shared/escritorio.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { reportar } from '@/nucleo/api/problemas.ts';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { cuando } from '@/nucleo/formato.ts';
import { useActualizacion } from './actualizacion.ts';
import { mostrarRecorrido } from './personal.ts';
import { CopiarElQueEspera } from './Reportar.tsx';

/**
 * Only text to read: the keys are bound elsewhere, so a shortcut that changes there has to be
 * changed here by hand. The panel lists them in the order written here.
 */
const TECLAS = {
  F1: 'Vender',
  'Ctrl+K': 'Buscar cualquier cosa',
  'Alt+1 a Alt+9': 'Las pantallas del menú, en su orden',
  F2: 'Cargar algo nuevo en una lista',
  'Ctrl+F': 'Buscar en la lista',
  Enter: 'Seguir con lo que falta, o guardar',
  'Ctrl+Enter': 'Guardar sin pasar por lo demás',
  Escape: 'Volver',
  'Ctrl+Z': 'Deshacer lo que acabás de hacer',
  'Ctrl+L': 'Bloquear o cambiar de persona',
};

export default function Ayuda({ alCerrar }: { alCerrar(): void }) {
  const actualizacion = useActualizacion(1000);
  // A refusal comes back as a value with `ok: false`. `exigir` turns it into an exception so that
  // the action fails, instead of ending well with a notice about a program that didn't open.
  const llamar = useAccion(async () => exigir(await escritorio?.ayudaRemota()), {
    aviso: 'Se abre el programa de ayuda: decile a soporte el número que muestra',
  });
  function recorrer(): void {
    // Closing is part of showing the tour: `Marco` draws it only while no window is open.
    mostrarRecorrido(true);
    alCerrar();
  }
  return (
    <Panel titulo="Pedir ayuda" ancho={28} alCerrar={alCerrar}>
      {actualizacion && actualizacion.estado !== 'apagada' && <Version {...actualizacion} />}
      {escritorio && (
        <Tarjeta titulo="Ayuda a distancia" ayuda="Dejá que soporte vea esta pantalla mientras hablan.">
          <Boton icono={IconHeadset} loading={llamar.ocupada} onClick={llamar.hacer}>
            Abrir la ayuda remota
          </Boton>
        </Tarjeta>
      )}
      <Tarjeta titulo="¿Algo no anda?" ayuda="Contale a soporte qué pasó.">
        <Boton icono={IconBug} onClick={() => reportar()}>
          Reportar un problema
        </Boton>
        <CopiarElQueEspera>Copiar el reporte que todavía no salió</CopiarElQueEspera>
      </Tarjeta>
      <Tarjeta titulo="Para empezar" ayuda="Un minuto para conocer lo principal.">
        <Boton icono={IconRoute} onClick={recorrer}>
          Ver el recorrido
        </Boton>
      </Tarjeta>
      <Tarjeta titulo="Teclas">
        <div>
          {Object.entries(TECLAS).map(([tecla, para]) => (
            <Dato key={tecla} titulo={para}>
              <Tecla leida>{tecla}</Tecla>
            </Dato>
          ))}
        </div>
      </Tarjeta>
    </Panel>
  );
}

/**
 * Only an explicit `ok: false` throws, with the answer's own error. An undefined answer passes as
 * if it had gone well.
 */
function exigir(respuesta: Resultado | undefined): void {
  if (respuesta?.ok === false) throw new ErrorApi(respuesta.error);
}

/**
 * The type asks for a sentence for each state, so a new state won't compile without one. 'apagada'
 * can stay empty because `Ayuda` doesn't draw the card then.
 */
const ESTADOS: Readonly<Record<EstadoActualizacion, string>> = {
  apagada: '',
  buscando: 'Buscando una versión nueva…',
  'al-dia': 'Tenés la última versión.',
  descargando: 'Bajando la versión nueva. Podés seguir trabajando.',
  lista: 'Hay una versión nueva. Se instala sola al cerrar Torvelo.',
  'sin-copia':
    'Hay una versión nueva, pero no se pudo copiar tus datos antes de instalarla. Fijate que haya lugar en el disco.',
  error: 'No se pudo buscar una versión nueva. Fijate que haya internet.',
};

/**
 * While downloading there is a bar and no button, and the bar stands at 0 until `progreso` is
 * known. Both 'lista' and 'sin-copia' offer to install, so whoever has made room on the disk can
 * try again. The remaining states, 'error' among them, offer another search. The last line is left
 * out while there is no `revisada`.
 */
function Version({ estado, progreso, revisada }: Actualizacion) {
  const buscar = useAccion(async () => escritorio?.buscarActualizacion());
  const instalar = useAccion(async () => escritorio?.instalarActualizacion(), {
    pregunta: {
      titulo: '¿Instalar ahora?',
      texto:
        'Torvelo se cierra y vuelve a abrir solo. Antes, terminá o dejá en espera la venta que estés haciendo.',
      boton: 'Instalar',
    },
  });
  return (
    <Tarjeta titulo="Actualizaciones" ayuda={ESTADOS[estado]}>
      {estado === 'descargando' ? (
        <Progress value={progreso ?? 0} aria-label="Descarga" />
      ) : estado === 'lista' || estado === 'sin-copia' ? (
        <Boton variant="filled" loading={instalar.ocupada} onClick={instalar.hacer}>
          Instalar ahora
        </Boton>
      ) : (
        <Boton loading={buscar.ocupada} onClick={buscar.hacer}>
          Buscar ahora
        </Boton>
      )}
      {revisada && (
        <Text size="xs" c="dimmed">
          Última revisión: {cuando(revisada)}
        </Text>
      )}
    </Tarjeta>
  );
}
