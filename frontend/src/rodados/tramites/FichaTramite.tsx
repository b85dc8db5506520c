/*
 * Shows the paperwork of one operation in a side panel and lets whoever has permission edit it.
 * The outer component reads the record, and the inner one lays the user's unsaved changes over it,
 * so every field shows the mix of both. The fields for steps and pledge keep no state of their
 * own: they report each change upwards, where it joins the pending ones until they are saved.
 * Saving, finishing and reopening all go through the same request.
 */
import { Checkbox, Fieldset, Group, Stack, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { Tramite } from '#servidor/lib/rodados/tramites.ts';
import { type PasosHechos, ULTIMO_ANIO_CON_FERIADOS } from '#shared/agencia.ts';
import { formatearDia, juntar } from '#shared/formato.ts';
import { formatearMoneda } from '#shared/rodados.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero, CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { ANCHO_FICHA, Leida } from '@/nucleo/componentes/Ficha.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { conDominio, EnRojo, hoy, Nota, Parte } from '@/rodados/comun.tsx';
import { CampoNotas } from '@/ventas/papeles/Campos.tsx';
import { diasUsados, NOMBRE_TIPO, pasosDe, sinFeriados, Urgencia } from './plazo.tsx';

export function FichaTramite({ operacionId, alCerrar }: { operacionId: number; alCerrar(): void }) {
  // The answer may be null, which isn't an error: the operation exists in the address but its
  // paperwork was never started, so a panel says where to start it.
  return (
    <Leida
      consulta={useConsulta<Tramite | null>(`/tramites/operacion/${operacionId}`)}
      titulo="Trámite"
      alCerrar={alCerrar}
    >
      {(tramite) =>
        tramite ? (
          <Detalle tramite={tramite} alCerrar={alCerrar} />
        ) : (
          <Panel titulo="Trámite" ancho={ANCHO_FICHA} alCerrar={alCerrar}>
            <Vacio titulo="Esa operación no tiene trámite" texto="Se empieza desde la operación." />
          </Panel>
        )
      }
    </Leida>
  );
}

/**
 * The part of the record that can be edited here, as the fields need it.
 */
type Datos = Pick<Tramite, 'prenda' | 'gestor' | 'notas'> & {
  /**
   * A missing step hasn't been touched, while null means that its date was taken away. The two
   * must stay apart, because null has to reach the server and replace the saved date.
   */
  pasos: Partial<Record<keyof PasosHechos, string | null>>;
  /**
   * Null stands for an empty field, and the sums below take it as zero.
   */
  costoGestorCentavos: number | null;
  gastosCentavos: number | null;
};

function Detalle({ tramite, alCerrar }: { tramite: Tramite; alCerrar(): void }) {
  const { id, tipo, plazo, terminado, operacionId, operacionNumero, moneda, cobradoCentavos } = tramite;
  const { puede, abre } = useSesion();
  const edita = puede('tramites', 'editar');
  // Only what is touched is kept and sent: the rest follows the record, whoever else changes it.
  const [cambios, setCambios] = useState<Partial<Datos>>({});
  // Changes go last so that they win over the record. The steps are merged on their own: a plain
  // spread would replace them all, and dating one step would make the others look undone.
  const datos: Datos = { ...tramite, ...cambios, pasos: { ...tramite.pasos, ...cambios.pasos } };
  // It builds on the previous state, so two changes in a row don't lose the first. The steps are
  // merged one by one here too, while any other key, the pledge included, is replaced whole.
  const cambiar = (mas: Partial<Datos>) =>
    setCambios((antes) => ({ ...antes, ...mas, pasos: { ...antes.pasos, ...mas.pasos } }));

  // The argument says how the paperwork should end up: true finishes it, false reopens it, and
  // undefined leaves that undecided here. Pending changes go along in each case, so finishing or
  // reopening also saves what was typed.
  const guardar = useAccion<[termina: boolean | undefined], Tramite>(
    (api, termina) => api.put<Tramite>(`/tramites/${id}`, { ...cambios, terminado: termina }),
    {
      // The wording compares the saved record with the state before saving, since the server may
      // finish it when a plain save dates the last step.
      aviso: (nuevo) =>
        nuevo.terminado === terminado
          ? 'Trámite guardado'
          : nuevo.terminado
            ? 'Trámite terminado'
            : 'Trámite reabierto',
      deshacer: true,
      enFormulario: true,
      // After reopening, the pending changes are already in the record, so they are emptied and
      // the user goes on editing. Any other save closes the panel.
      alTerminar: (nuevo) => (terminado && !nuevo.terminado ? setCambios({}) : alCerrar()),
    },
  );
  // Dating the last step finishes it; one that was reopened isn't finished again by a note.
  const comoQueda = cambios.pasos?.entregado ? undefined : terminado;
  // Taken from the merged data, so the result moves as the user types. With 100000 charged to the
  // buyer, 60000 for the agent and 55000 of other expenses, the cost is 115000 and the last line
  // reads "Pone la agencia" with 15000; the title gives the direction and the amount goes without
  // a sign.
  const costos = (datos.costoGestorCentavos ?? 0) + (datos.gastosCentavos ?? 0);
  // Without permission to edit there is no save button or F8, and the fieldset disables the fields
  // inside it. The main button sends comoQueda, whereas F8 sends the opposite of the current
  // state.
  return (
    <Panel
      // It stays open when it is taken up again, and what was typed by then is saved.
      key={`${terminado}`}
      titulo={`${NOMBRE_TIPO[tipo]} · ${conDominio(tramite)}`}
      subtitulo={
        <Group gap="xs" mt="0.25rem">
          <Urgencia {...tramite} />
          <Enlace a={abre('operaciones') && `/operaciones/${operacionId}`}>
            Operación N.º {operacionNumero}
          </Enlace>
          {juntar(tramite.comprador, tramite.telefono)}
        </Group>
      }
      ancho={ANCHO_FICHA}
      alCerrar={alCerrar}
      enviar={edita ? { ...guardar, texto: 'Guardar', hacer: () => guardar.hacer(comoQueda) } : undefined}
      pie={
        edita && (
          <Boton tecla="F8" onClick={() => guardar.hacer(!terminado)}>
            {terminado ? 'Reabrir' : 'Dar por terminado'}
          </Boton>
        )
      }
    >
      {plazo && !terminado && (
        <Dato fuerte titulo={`Van ${diasUsados(plazo)}`}>
          <EnRojo si={plazo.vencido}>
            {plazo.vencido ? 'Venció' : 'Vence'} el {formatearDia(plazo.vence)}
          </EnRojo>
        </Dato>
      )}
      {plazo && sinFeriados(plazo) && (
        <Nota color="orange">
          El plazo es estimado: los feriados nacionales llegan hasta {ULTIMO_ANIO_CON_FERIADOS}. Los
          siguientes se cargan en Configuración, en Agencia.
        </Nota>
      )}
      <Fieldset variant="unstyled" m={0} miw={0} disabled={!edita}>
        <Stack>
          <Stack gap="0.375rem">
            {pasosDe(tramite).map(({ id: paso, nombre }) => (
              <Hecho
                key={paso}
                nombre={nombre}
                valor={datos.pasos[paso] ?? null}
                alCambiar={(dia) => cambiar({ pasos: { [paso]: dia } })}
              />
            ))}
          </Stack>
          <Prenda valor={datos.prenda} alCambiar={(prenda) => cambiar({ prenda })} />
          <Parte titulo="Gestor y costos" />
          <Columnas minimo={11}>
            <TextInput
              label="Gestor"
              maxLength={80}
              value={datos.gestor ?? ''}
              onChange={({ currentTarget }) => cambiar({ gestor: currentTarget.value })}
            />
            <CampoDinero
              label="Lo que cobra el gestor"
              moneda={moneda}
              valor={datos.costoGestorCentavos}
              alCambiar={(costoGestorCentavos) => cambiar({ costoGestorCentavos })}
            />
            <CampoDinero
              label="Otros gastos"
              moneda={moneda}
              valor={datos.gastosCentavos}
              alCambiar={(gastosCentavos) => cambiar({ gastosCentavos })}
            />
          </Columnas>
          <div>
            <Dato titulo="Se le cobró al comprador">{formatearMoneda(cobradoCentavos, moneda)}</Dato>
            <Dato titulo="Costó">{formatearMoneda(costos, moneda)}</Dato>
            <Dato fuerte titulo={costos > cobradoCentavos ? 'Pone la agencia' : 'Queda para la agencia'}>
              {formatearMoneda(Math.abs(cobradoCentavos - costos), moneda)}
            </Dato>
          </div>
          <CampoNotas
            maxLength={400}
            value={datos.notas ?? ''}
            onChange={({ currentTarget }) => cambiar({ notas: currentTarget.value })}
          />
        </Stack>
      </Fieldset>
    </Panel>
  );
}

/** Ticking it dates it today; the day can then be changed. */
function Hecho({
  nombre,
  valor,
  alCambiar,
}: {
  nombre: string;
  /**
   * The date is the whole state of a step: null means not done, so a tick can't exist without a
   * day.
   */
  valor: string | null;
  alCambiar(dia: string | null): void;
}) {
  // Both controls write the same value. Unticking the box drops the date, and a null from the date
  // field unticks the box.
  return (
    <Group justify="space-between" wrap="nowrap">
      <Checkbox
        label={nombre}
        checked={valor !== null}
        onChange={({ currentTarget }) => alCambiar(currentTarget.checked ? hoy() : null)}
      />
      <CampoFecha aria-label={`Fecha: ${nombre}`} w="10rem" valor={valor} alCambiar={alCambiar} />
    </Group>
  );
}

function Prenda({
  valor,
  alCambiar,
}: {
  /**
   * Null means that there is no pledge, which differs from a pledge whose two dates are still
   * null.
   */
  valor: Tramite['prenda'];
  alCambiar(prenda: Tramite['prenda']): void;
}) {
  if (!valor) {
    // Adding one just creates it with both dates empty, which is enough to bring up the two steps
    // below. Nothing is stored until the panel is saved.
    return (
      <Group>
        <Boton size="xs" onClick={() => alCambiar({ inscripta: null, levantada: null })}>
          Agregar una prenda
        </Boton>
      </Group>
    );
  }
  // Each change hands over the whole pledge with the other date copied, because the parent
  // replaces this object instead of merging it as it does with the steps.
  return (
    <Stack gap="0.375rem">
      <Parte titulo="Prenda" />
      <Hecho
        nombre="Prenda inscripta"
        valor={valor.inscripta}
        alCambiar={(inscripta) => alCambiar({ ...valor, inscripta })}
      />
      <Hecho
        nombre="Prenda levantada"
        valor={valor.levantada}
        alCambiar={(levantada) => alCambiar({ ...valor, levantada })}
      />
    </Stack>
  );
}
