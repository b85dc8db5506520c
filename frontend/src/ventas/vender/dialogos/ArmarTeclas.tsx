/*
 * Edits the list of quick keys as a draft over what the service has. Until something is changed,
 * the saved keys are shown; the first change copies them into cambio, where teclas is the draft
 * and antes the list it started from. Saving reads the keys again and uses antes to merge the
 * draft with what others changed meanwhile. Each change goes through cambiar, which holds the
 * limit.
 */
import { Group, Text } from '@mantine/core';
import { IconArrowDown, IconArrowUp } from '@tabler/icons-react';
import { useState } from 'react';
import type { MasVendido, Tecla } from '#servidor/lib/ventas/mostrador.ts';
import { TECLAS_MAXIMO } from '#shared/limites.ts';
import { ElegirArticulo } from '@/catalogo/ElegirProducto.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, BotonIcono, QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { leerAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { conLoDeOtros } from '@/nucleo/unir.ts';
import type { Cerrable } from '../mostrador/dialogo.ts';

/**
 * The variant identifies a key, not its name: comparing, removing and moving all go by clave.
 */
interface Elegida extends Pick<Tecla, 'nombre'> {
  /** Of its variant. */
  clave: number;
}

const elegidaDe = ({ varianteId, nombre }: Pick<Tecla, 'varianteId' | 'nombre'>): Elegida => ({
  clave: varianteId,
  nombre,
});

/**
 * Keys that are there already keep their place, and only unknown ones go behind them: 1, 2 with 2,
 * 3 gives 1, 2, 3.
 */
const conEstas = (teclas: readonly Elegida[], nuevas: readonly Elegida[]) => [
  ...teclas,
  ...nuevas.filter((nueva) => !teclas.some((t) => t.clave === nueva.clave)),
];

export function ArmarTeclas({ alCerrar }: Cerrable) {
  const consulta = useConsulta<Tecla[]>('/ventas/teclas');
  // Also empty while the keys are being read, so consulta.data has to be asked before taking it
  // for the saved list.
  const guardadas = consulta.data?.map(elegidaDe) ?? [];
  /** From the first change on, with those that it began with, once they are known. */
  const [cambio, setCambio] = useState<{ antes?: readonly Elegida[]; teclas: readonly Elegida[] }>();
  // The state set during render just below happens once per draft: it fills in antes, which makes
  // its own condition false. Without that check it would render for ever.
  const teclas = cambio?.teclas ?? guardadas;
  // What was scanned while they were still being read comes behind them.
  if (cambio && !cambio.antes && consulta.data)
    setCambio({ antes: guardadas, teclas: conEstas(guardadas, cambio.teclas) });

  // The default value starts the draft from the saved keys. Working on the previous state lets
  // several changes in a row build on each other. What exceeds TECLAS_MAXIMO is cut from the end,
  // so the newest additions are dropped first.
  const cambiar = (hacer: (teclas: readonly Elegida[]) => readonly Elegida[]) =>
    setCambio((cambio = { ...(consulta.data && { antes: guardadas }), teclas: guardadas }) => ({
      ...cambio,
      teclas: hacer(cambio.teclas).slice(0, TECLAS_MAXIMO),
    }));
  const sumar = (nuevas: readonly Pick<Tecla, 'varianteId' | 'nombre'>[]) =>
    cambiar((estas) => conEstas(estas, nuevas.map(elegidaDe)));
  const quitar = ({ clave }: Elegida) => cambiar((estas) => estas.filter((t) => t.clave !== clave));
  // The key is taken out before it is put back, so lugar counts in the shortened list: B of A, B,
  // C moved to 2 gives A, C, B. Going up from the first place asks for -1, which toSpliced would
  // count from the end; hence the floor of 0.
  const mover = (tecla: Elegida, lugar: number) =>
    cambiar((estas) => estas.filter((t) => t.clave !== tecla.clave).toSpliced(Math.max(0, lugar), 0, tecla));

  const sumarVendidos = useAccion((api) => api.get<MasVendido[]>('/ventas/mas-vendidos'), {
    alTerminar: sumar,
  });
  const guardar = useAccion(
    async (api) => {
      // Somebody else may have changed them meanwhile.
      const ahora = (await api.get<Tecla[]>('/ventas/teclas')).map(elegidaDe);
      // Without antes nothing was changed here, so what was just read goes back as it is. Where
      // the merge gives no result, this draft wins.
      const todas = cambio?.antes
        ? (conLoDeOtros(cambio.antes, cambio.teclas, ahora) ?? cambio.teclas)
        : ahora;
      // Only the variants are sent, in the order shown.
      return api.put('/ventas/teclas', { variantes: todas.map((t) => t.clave) });
    },
    {
      aviso: 'Teclas rápidas guardadas',
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );

  return (
    <Panel
      titulo="Teclas rápidas"
      subtitulo={`${teclas.length} de ${TECLAS_MAXIMO}. Las primeras nueve salen también con Ctrl y su número.`}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar, deshabilitado: !consulta.data }}
      pie={
        <Boton
          tecla="F2"
          loading={sumarVendidos.ocupada}
          onClick={() => leerAntesDeMandar(sumarVendidos.hacer())}
        >
          Sumar lo más vendido
        </Boton>
      }
    >
      <ElegirArticulo
        label="Agregar una tecla"
        conLector
        disabled={teclas.length >= TECLAS_MAXIMO}
        alElegir={({ variante, nombre }) => sumar([{ varianteId: variante.id, nombre }])}
      />
      <Cargado consulta={consulta}>
        {() =>
          teclas.length === 0 ? (
            <Vacio
              titulo="Todavía no hay teclas"
              texto="Sirven para lo que no tiene código y para lo que más sale."
            />
          ) : (
            <div>
              {teclas.map((tecla, lugar) => (
                <Group key={tecla.clave} gap="0.25rem" wrap="nowrap" py="0.125rem">
                  <Text size="sm" c="dimmed" w="1.5rem" className="cifra">
                    {lugar + 1}
                  </Text>
                  <Text size="sm" flex={1} truncate>
                    {tecla.nombre}
                  </Text>
                  <BotonIcono icono={IconArrowUp} titulo="Subir" onClick={() => mover(tecla, lugar - 1)} />
                  <BotonIcono icono={IconArrowDown} titulo="Bajar" onClick={() => mover(tecla, lugar + 1)} />
                  <QuitarFila titulo="Quitar" onClick={() => quitar(tecla)} />
                </Group>
              ))}
            </div>
          )
        }
      </Cargado>
    </Panel>
  );
}
