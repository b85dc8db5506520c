/*
 * Chooses the car wash screen from the route and, by default, shows the live queue as a board with
 * one column per stage. The queue is asked for repeatedly, and the time of the last answer is
 * handed down as the clock for the minutes on the cards. A single plate field drives the board:
 * what is typed filters the cards, and Enter opens the matching car or starts the entry of a new
 * one. The open car is looked up again in each answer, so its sheet shows current data.
 */
import { Badge, Group, Text, TextInput } from '@mantine/core';
import { IconCar, IconDeviceTv, IconHistory, IconUsers } from '@tabler/icons-react';
import { type ComponentRef, useRef, useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { FilaLavadero, Lavado } from '#servidor/lib/oficios/lavadero/fila.ts';
import { juntar } from '#shared/formato.ts';
import { ETAPAS, minutosDesde } from '#shared/lavadero.ts';
import { LARGO_MINIMO_PATENTE, normalizarPatente } from '#shared/vehiculos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { Pizarra } from '@/nucleo/componentes/Pizarra.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { useAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { ManoDeObra } from '@/oficios/ordenes/ManoDeObra.tsx';
import { Patente } from '@/oficios/vehiculos/Patente.tsx';
import { Entrada } from './Entrada.tsx';
import { FichaLavado } from './FichaLavado.tsx';
import { Retirados } from './Retirados.tsx';
import { Tele } from './Tele.tsx';
import { decirMinutos, NOMBRE_ETAPA, senasDe } from './textos.ts';

export default function Pantalla() {
  // The parameters are null on plain /lavadero, so cual is undefined there. That and any word not
  // listed below end in the queue.
  const cual = useRoute<{ cual: string }>('/lavadero/:cual')[1]?.cual;
  if (cual === 'tele') return <Tele />;
  if (cual === 'comisiones') return <ManoDeObra volver="/lavadero" />;
  return cual === 'retirados' ? <Retirados /> : <Lavadero />;
}

function Lavadero() {
  const { tiene, puede } = useSesion();
  const [, ir] = useLocation();
  // There is no timer in the cards: dataUpdatedAt of this query is their only clock, so the
  // minutes advance with each answer.
  const consulta = useConsulta<FilaLavadero>('/lavadero', {}, { cada: 10_000 });
  // The first plate is typed as it opens, and is none of a car that has left since it was open before.
  useAntesDeMandar(consulta.isFetching && !consulta.isFetchedAfterMount, { trae: true });
  return (
    <Pagina
      titulo="Lavadero"
      acciones={
        <>
          {consulta.data?.config.tele && (
            <Boton icono={IconDeviceTv} tecla="F8" onClick={() => ir('/lavadero/tele')}>
              Tele
            </Boton>
          )}
          {tiene('horas_mano_obra') && puede('reportes') && (
            <Boton icono={IconUsers} tecla="F6" onClick={() => ir('/lavadero/comisiones')}>
              Comisiones
            </Boton>
          )}
          <Boton icono={IconHistory} tecla="F7" onClick={() => ir('/lavadero/retirados')}>
            Retirados
          </Boton>
        </>
      }
    >
      {/* The minutes go by also when the queue stays as it was. */}
      <Cargado consulta={consulta}>{(fila) => <Fila fila={fila} ahora={consulta.dataUpdatedAt} />}</Cargado>
    </Pagina>
  );
}

/**
 * Used only while no plate is typed. During a search an empty column means no match, not an empty
 * stage.
 */
const VACIAS = {
  espera: 'Nadie espera.',
  lavando: 'No se está lavando ninguno.',
  listo: 'No hay ninguno para retirar.',
};

function Fila({ fila, ahora }: { fila: FilaLavadero; ahora: number }) {
  // Without this permission the field still finds and opens cars of the queue, but no new one can
  // be entered.
  const carga = useSesion().puede('ordenes', 'editar');
  const campo = useRef<HTMLInputElement>(null);
  // Gives the arrow key a way from the field into the board; alSalir brings the focus back to the
  // field.
  const pizarra = useRef<ComponentRef<typeof Pizarra>>(null);
  const [escrita, setEscrita] = useState('');
  const [corta, setCorta] = useState(false);
  const [entra, setEntra] = useState<string>();
  // Holds the id and not the wash itself. Each answer brings new objects, and the lookup below
  // picks the current one; once the car has left the queue it finds nothing and the sheet goes
  // away.
  const [abierto, abrir] = useState<number>();
  const aLaPatente = () => campo.current?.focus();
  useAtajos({ F2: aLaPatente, 'Ctrl+F': aLaPatente });

  // Text that gives no plate becomes '', and since every string includes '', the whole queue stays
  // in view.
  const patente = normalizarPatente(escrita) ?? '';
  // Matches any part of the plate: 'B12' finds AB123CD. A car without a plate counts as '' and is
  // seen only while nothing is typed.
  const aLaVista = fila.lavados.filter((l) => (l.patente ?? '').includes(patente));
  const lavado = fila.lavados.find((l) => l.id === abierto);
  const entera = patente.length >= LARGO_MINIMO_PATENTE;

  /** A car that is in the queue opens, also by a part of its plate. Any other comes in. */
  function seguir(): void {
    // A plate long enough to be whole must match exactly, so a similar one in the queue isn't
    // opened in its place. A shorter piece opens a car only if it is the single match: with
    // AB123CD and AC456EF waiting, 'AC' opens the second and 'A' opens none. An empty field never
    // opens a car, even if just one is there.
    const enFila = entera
      ? aLaVista.find((l) => l.patente === patente)
      : patente && aLaVista.length === 1 && aLaVista[0];
    // The queue is checked before the entry, so a plate already waiting opens its sheet and isn't
    // entered a second time.
    if (enFila) abrir(enFila.id);
    else if (entera && carga) setEntra(patente);
    else setCorta(true);
    // Cleared only when something opened, which also brings back the full board. After a refusal
    // the text stays, to be completed.
    if (enFila || (entera && carga)) setEscrita('');
  }

  return (
    <>
      <Group gap="sm" wrap="nowrap">
        <TextInput
          ref={campo}
          size="md"
          w="13rem"
          flex="none"
          autoFocus
          data-autofocus
          autoComplete="off"
          // An article's code is no plate: the reader leaves a field that names its keys alone.
          inputMode="text"
          aria-label="Patente"
          placeholder="Patente"
          maxLength={12}
          leftSection={<IconCar size="1.25rem" aria-hidden />}
          rightSection={<Tecla>F2</Tecla>}
          styles={{ input: { textTransform: escrita ? 'uppercase' : undefined, fontWeight: 700 } }}
          error={corta}
          value={escrita}
          onChange={({ currentTarget }) => {
            // The red mark belongs to the last Enter, so the next change of the text takes it
            // away.
            setCorta(false);
            setEscrita(currentTarget.value);
          }}
          onKeyDown={(evento) => {
            // Looked up by the key's name. Other keys give undefined and keep their normal effect,
            // so letters are still typed; the arrow does too if the board isn't mounted.
            const hacer = {
              Enter: seguir,
              ArrowDown: pizarra.current?.enfocar,
              Escape: () => setEscrita(''),
            }[evento.key];
            if (hacer) evento.preventDefault();
            hacer?.();
          }}
        />
        {carga && (
          <Boton
            variant="filled"
            size="md"
            flex="none"
            tabIndex={-1}
            rightSection={<Tecla>Enter</Tecla>}
            onClick={seguir}
          >
            Entra un auto
          </Boton>
        )}
        <Text size="sm" c={corta ? 'red' : 'dimmed'} role="status">
          {corta
            ? 'Escribí la patente entera, por ejemplo AB 123 CD.'
            : 'Con las flechas vas a los autos de la fila.'}
        </Text>
      </Group>
      <Pizarra
        ref={pizarra}
        columnas={ETAPAS.map((etapa) => {
          // Taken from the filtered cars, so the number in the heading counts the cards in view
          // and not the whole stage.
          const tarjetas = aLaVista.filter((l) => l.etapa === etapa);
          return {
            titulo: NOMBRE_ETAPA[etapa],
            detalle: <b>{tarjetas.length}</b>,
            vacia: patente ? '' : VACIAS[etapa],
            tarjetas,
          };
        })}
        alAbrir={({ id }) => abrir(id)}
        alSalir={aLaPatente}
      >
        {(uno) => <Auto lavado={uno} ahora={ahora} />}
      </Pizarra>
      {entra && <Entrada patente={entra} alCerrar={() => setEntra(undefined)} />}
      {lavado && <FichaLavado lavado={lavado} fila={fila} alCerrar={() => abrir(undefined)} />}
    </>
  );
}

/** After this long somebody is getting impatient. */
const ESPERA_LARGA_MIN = 30;

function Auto({ lavado, ahora }: { lavado: Lavado; ahora: number }) {
  const { etapa, lavador, cobrado } = lavado;
  // Each stage counts from its own start: arrival, start of the wash, or its end. A car that
  // arrived at 10:00 and began at 10:20 shows 5 minutes at 10:25, not 25.
  const minutos = minutosDesde(
    { espera: lavado.ingreso, lavando: lavado.inicio, listo: lavado.terminado }[etapa],
    ahora,
  );
  // Only waiting cars turn red, from exactly 30 minutes on. One that has been ready for 45 stays
  // dimmed.
  const impaciente = etapa === 'espera' && minutos >= ESPERA_LARGA_MIN;
  return (
    <>
      <Group component="span" justify="space-between" gap="xs" wrap="nowrap">
        <Patente patente={lavado.patente} fz="lg" />
        <Text span inherit className="cifra" c={impaciente ? 'red' : 'dimmed'} fw={600}>
          {decirMinutos(minutos)}
        </Text>
      </Group>
      <Text span size="xs" c="dimmed" truncate>
        {juntar(senasDe(lavado), lavado.cliente)}
      </Text>
      <Text span inherit lineClamp={2}>
        {lavado.servicios}
      </Text>
      <Group component="span" gap="0.25rem">
        {lavador && (
          <Badge component="span" color="gray">
            {lavador}
          </Badge>
        )}
        {lavado.gratis && <Badge component="span">Gratis</Badge>}
        {lavado.conAbono && <Badge component="span">Abono</Badge>}
        {etapa === 'listo' && lavado.telefono && (
          <Badge component="span" color={lavado.avisadoListo ? 'gray' : 'orange'}>
            {lavado.avisadoListo ? 'Avisado' : 'Sin avisar'}
          </Badge>
        )}
        {cobrado ? (
          <Badge component="span" color="green" ml="auto">
            Pagado
          </Badge>
        ) : (
          <Dinero centavos={lavado.totalCentavos} fw={600} ml="auto" />
        )}
      </Group>
    </>
  );
}
