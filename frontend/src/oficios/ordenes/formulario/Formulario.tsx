/*
 * Holds the form of an order, the same for a new one and for one being changed: the caller gives
 * the starting draft and the function that stores it. The fields read and write one form object,
 * whose lines also give the total at the foot. On saving, a draft that can be read again is first
 * joined by unir with what is stored at that moment, and only then sent. CambiarOrden loads an
 * existing order and supplies those pieces; which fields and tabs appear depends on the kind of
 * business.
 */
import { Group, Text, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { Orden } from '#servidor/lib/oficios/ordenes/ficha.ts';
import { sumarPor } from '#shared/tablas.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoFecha, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Leida } from '@/nucleo/componentes/Ficha.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Solapas } from '@/nucleo/componentes/Solapas.tsx';
import { formatearKm } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { conLoDeOtros } from '@/nucleo/unir.ts';
import { conSuPatente } from '@/oficios/vehiculos/textos.ts';
import { tituloOrden } from '../textos.ts';
import { type Borrador, borradorDe, type DatosDeOrden, datosDe, importeDe } from './borrador.ts';
import { Piezas, Siniestro } from './Chapa.tsx';
import { HojaDeRecepcion } from './Recepcion.tsx';
import { type Para, Renglones } from './Renglones.tsx';

interface Props {
  titulo: string;
  para: Para & Pick<Orden, 'vehiculo' | 'patente' | 'cliente'>;
  /**
   * Read on the first render alone; a different draft given later changes nothing.
   */
  inicial: Borrador;
  /** What the odometer read the last time. */
  kmAnteriores?: number | null;
  /** What is stored now of one that is being changed: what nobody touched is written as it is there. */
  releer?(api: Api): Promise<Borrador>;
  /**
   * Gets the data ready to be sent, already joined with what is stored if releer was given.
   */
  guardar(api: Api, datos: DatosDeOrden): Promise<Orden>;
  alGuardar(orden: Orden): void;
  alCerrar(): void;
}

export function FormularioOrden({ titulo, para, kmAnteriores, alCerrar, ...props }: Props) {
  const { tiene } = useSesion();
  // Callers build a new inicial each time they render, so the first is kept here. unir needs
  // exactly the draft the person started from to tell their changes from those of others.
  const [antes] = useState(props.inicial);
  const f = useFormulario(antes);
  const guardar = useAccion(
    async (api) => {
      // A new order has no releer, so guardada is undefined and the form's data go as they are.
      // When changing one, only the edits are laid over what was just read.
      const guardada = await props.releer?.(api);
      return props.guardar(api, datosDe(guardada ? unir(antes, f.cambios, guardada) : f.datos));
    },
    {
      // enLavadero is declared further down. That works because this function runs once the order
      // is saved, when the render has finished; calling it right here would throw.
      aviso: (orden) => `${tituloOrden(orden)} ${enLavadero ? 'guardado' : 'guardada'}`,
      deshacer: true,
      enFormulario: true,
      alTerminar: props.alGuardar,
    },
  );
  const enLavadero = tiene('fila_lavado');
  // Neither a car wash nor a bike shop: it decides whether the odometer and the reception sheet
  // are there.
  const deAutos = !enLavadero && !tiene('taller_bicis');

  // Made once and placed in one of two layouts: straight in the panel for a car wash, or inside
  // the first tab for the others.
  const renglones = <Renglones f={f} para={para} />;
  return (
    <Panel
      titulo={`${titulo} · ${conSuPatente(para)}`}
      subtitulo={para.cliente}
      ancho={62}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
      pie={
        <Group gap="xs" mr="auto" align="baseline">
          <Text c="dimmed">Total</Text>
          <Text component="output" aria-label="Total" fz="1.5rem" fw={700} lh={1.2}>
            <Dinero centavos={sumarPor(f.datos.renglones, importeDe)} />
          </Text>
        </Group>
      }
    >
      {enLavadero ? (
        <>
          {renglones}
          <TextInput label="Notas" maxLength={500} {...f.texto('observaciones')} />
        </>
      ) : (
        <>
          <Group gap="sm" align="start" wrap="nowrap">
            <TextInput
              label="Qué pide el cliente"
              data-ofrece
              flex={1}
              maxLength={500}
              {...f.texto('pedido')}
            />
            {deAutos && (
              <CampoNumero
                label="Kilómetros"
                // The next service goes by them.
                data-ofrece={tiene('aviso_service') || undefined}
                w="10rem"
                placeholder={kmAnteriores ? `Tenía ${formatearKm(kmAnteriores)}` : undefined}
                {...f.campo('km')}
              />
            )}
            <CampoFecha porVenir label="Para cuándo" w="9rem" {...f.campo('prometido')} />
          </Group>
          <Solapas
            primera="Trabajos y repuestos"
            solapas={{
              'Trabajos y repuestos': renglones,
              Diagnóstico: (
                <>
                  <Textarea
                    label="Diagnóstico"
                    autosize
                    minRows={3}
                    maxLength={1000}
                    {...f.texto('diagnostico')}
                  />
                  <Textarea
                    label="Observaciones"
                    autosize
                    minRows={2}
                    maxLength={500}
                    {...f.texto('observaciones')}
                  />
                </>
              ),
              Recepción: deAutos && <HojaDeRecepcion {...f.campo('recepcion')} />,
              Siniestro: tiene('siniestros') && <Siniestro {...f.campo('siniestro')} />,
              Piezas: tiene('piezas_orden') && <Piezas {...f.campo('piezas')} />,
            }}
          />
        </>
      )}
    </Panel>
  );
}

/** What is stored now, with what was changed in the form. */
function unir(antes: Borrador, cambios: Partial<Borrador>, guardada: Borrador): Borrador {
  // Three results: undefined if the lines weren't touched, null if the changes can't be joined
  // with someone else's, or the joined list. The pieces below follow the same rule.
  const renglones = cambios.renglones && conLoDeOtros(antes.renglones, cambios.renglones, guardada.renglones);
  const piezas = cambios.piezas && conLoDeOtros(antes.piezas, cambios.piezas, guardada.piezas);
  // It has to compare with null itself, since undefined just means untouched. Throwing here comes
  // before guardar, so nothing is written.
  if (renglones === null || piezas === null) {
    throw new ErrorApi(
      'Mientras la cambiabas, otra persona cambió lo mismo en esta orden.',
      'Salí y abrila de nuevo para ver cómo quedó.',
    );
  }
  // The order of the spreads decides who wins. If this person changed pedido and another one
  // changed prometido, both changes stay; if both changed pedido, the one from this form stays.
  // Lines and pieces go last, so the joined lists replace the raw ones in cambios.
  return {
    ...guardada,
    ...cambios,
    renglones: renglones ?? guardada.renglones,
    piezas: piezas ?? guardada.piezas,
  };
}

export function CambiarOrden({ id, alCerrar }: { id: number; alCerrar(): void }) {
  const consulta = useConsulta<Orden>(`/ordenes/${id}`);
  // The form starts from what it is first given.
  const [alDia, setAlDia] = useState(false);
  // It waits for the request to end, as a copy kept from before would fix an old draft as the
  // starting point. It never goes back to false, so a later reload doesn't take the form away
  // while someone is typing. The check on alDia keeps this from setting state on every render.
  if (!alDia && !consulta.isFetching) setAlDia(true);
  return (
    <Leida
      consulta={{ ...consulta, data: alDia ? consulta.data : undefined }}
      titulo="Orden"
      alCerrar={alCerrar}
    >
      {(orden) => (
        <FormularioOrden
          titulo={tituloOrden(orden)}
          para={orden}
          inicial={borradorDe(orden)}
          releer={async (api) => borradorDe(await api.get<Orden>(`/ordenes/${id}`))}
          guardar={(api, datos) => api.put(`/ordenes/${id}`, datos)}
          alGuardar={alCerrar}
          alCerrar={alCerrar}
        />
      )}
    </Leida>
  );
}
