/*
 * Shows the appointments of one day as a list, or of its week as a board with a column per day.
 * Everything hangs from one chosen date: the range to query, the title and the steps back and
 * forth are worked out from it on each render. Opening an appointment keeps only its id, and the
 * card is fed from the query's latest data. Saving a new appointment or moving one takes the view
 * to its date.
 */
import { Group, Text } from '@mantine/core';
import { IconCalendarEvent, IconChevronLeft, IconChevronRight } from '@tabler/icons-react';
import { type ComponentRef, useRef, useState } from 'react';
import type { Turno } from '#servidor/lib/oficios/turnos.ts';
import { dentroDe, enMayuscula, juntar, LOCALE, sumarDias } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { Pizarra } from '@/nucleo/componentes/Pizarra.tsx';
import { type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { FichaTurno } from './FichaTurno.tsx';
import { FormularioTurno } from './FormularioTurno.tsx';
import { decirDia, esPeluqueria, horaDeFin, mediodiaDe, NOMBRE_ESTADO } from './textos.ts';

const RECORTES: Recortes<Turno> = { porAtender: ['Sólo por atender', (t) => t.estado === 'reservado'] };

/** The appointments of a day or of its week. */
export function Agenda() {
  const { puede } = useSesion();
  // null is today, also after midnight.
  const [elegido, elegirDia] = useState<string | null>(null);
  const [porSemana, setPorSemana] = useState(false);
  const [abierto, abrir] = useState<number>();
  const [creando, setCreando] = useState(false);
  const dia = elegido ?? dentroDe(0);
  // getDay counts from Sunday as 0, so (day + 6) % 7 is how many days have gone by since Monday. A
  // Wednesday gives (3 + 6) % 7 = 2 and goes back two days, a Sunday gives 6 and a Monday 0.
  const desde = porSemana ? sumarDias(dia, -((mediodiaDe(dia).getDay() + 6) % 7)) : dia;
  // For a single day both ends of the range are the same date; a week ends on the Sunday, six days
  // after its Monday.
  const hasta = sumarDias(desde, porSemana ? 6 : 0);
  const consulta = useConsulta<Turno[]>('/turnos', { desde, hasta }, { cada: 60_000 });
  const recorte = useRecorte(RECORTES, `${dia} ${porSemana}`);
  // Looked up by id on each render, so the card follows a refreshed query. It goes away by itself
  // when the appointment isn't in the range that was read.
  const turno = consulta.data?.find((t) => t.id === abierto);
  // Steps from the chosen day and not from the Monday, so a week forward from a Thursday is the
  // next Thursday, and that is the day shown on leaving the week.
  const pasar = (sentido: 1 | -1) => elegirDia(sumarDias(dia, sentido * (porSemana ? 7 : 1)));
  const verlo = ({ fecha }: Turno) => elegirDia(fecha);
  const crear = puede('turnos', 'editar') && (() => setCreando(true));
  // The date last picked in the field. The field shows it only while it is also the day in view,
  // so stepping to another day or going back to today empties it. The list compares with it too,
  // and gets conFoco as false for a day that was picked there.
  const [buscado, buscarDia] = useState<string | null>(null);

  return (
    <Pagina
      titulo={esPeluqueria() ? 'Peluquería' : 'Turnos'}
      subtitulo={porSemana ? `Del ${decirDia(desde)} al ${decirDia(hasta)}` : enMayuscula(decirDia(dia))}
      acciones={crear && <BotonNuevo onClick={crear}>Nuevo turno</BotonNuevo>}
    >
      <Group gap="xs">
        <Boton icono={IconChevronLeft} tecla="F7" onClick={() => pasar(-1)}>
          Antes
        </Boton>
        <Boton tecla="H" onClick={() => elegirDia(null)}>
          Hoy
        </Boton>
        <Boton icono={IconChevronRight} tecla="F8" onClick={() => pasar(1)}>
          Después
        </Boton>
        <CampoFecha
          cercana
          aria-label="Ir al día"
          placeholder="Ir al día"
          w="8.75rem"
          valor={buscado === elegido ? buscado : null}
          alCambiar={(otro) => {
            // Emptying the field passes null, which leaves the day in view as it is.
            buscarDia(otro);
            if (otro) elegirDia(otro);
          }}
        />
        <Boton ml="auto" tecla="F6" onClick={() => setPorSemana(!porSemana)}>
          {porSemana ? 'Ver el día' : 'Ver la semana'}
        </Boton>
      </Group>
      {porSemana ? (
        <Cargado consulta={consulta}>
          {(turnos) => <Semana lunes={desde} turnos={turnos} alAbrir={(t) => abrir(t.id)} />}
        </Cargado>
      ) : (
        <Lista
          key={dia}
          nombre="Turnos del día"
          conFoco={buscado !== dia}
          consulta={consulta}
          recorte={recorte}
          filas={recorte.recortar(consulta.data)}
          clave={(t) => t.id}
          alAbrir={(t) => abrir(t.id)}
          columnas={COLUMNAS}
          pie={consulta.data && resumenDe(consulta.data)}
          vacio={
            <Vacio icono={IconCalendarEvent} titulo="No hay turnos para este día">
              {crear && <Boton onClick={crear}>Dar un turno</Boton>}
            </Vacio>
          }
        />
      )}
      {turno && (
        <FichaTurno
          turno={turno}
          alMover={(movido) => {
            // Without this the card would open again on the new day, whose data has the same id.
            abrir(undefined);
            verlo(movido);
          }}
          alCerrar={() => abrir(undefined)}
        />
      )}
      {creando && <FormularioTurno dia={dia} alGuardar={verlo} alCerrar={() => setCreando(false)} />}
    </Pagina>
  );
}

function resumenDe(turnos: readonly Turno[]): string {
  const dados = turnos.filter((t) => t.estado !== 'cancelado');
  // A cancelled one counts in neither number, while one who didn't come still counts as given. Of
  // five, with one cancelled and two reserved, it says 4 given and 2 to attend. The caller passes
  // the whole day, not the rows left by the filter.
  return `${formatearCuantos(dados.length, 'turno')} · ${dados.filter((t) => t.estado === 'reservado').length} por atender`;
}

const COLUMNAS: Columna<Turno>[] = [
  {
    titulo: 'Hora',
    ancho: 6.5,
    celda: (t) => (
      <Doble detalle={`a ${horaDeFin(t)}`}>
        <b className="cifra">{t.hora}</b>
      </Doble>
    ),
  },
  {
    titulo: 'Quién viene',
    minimo: 16,
    // With no pet or vehicle the customer moves up to the main line and the detail stays empty, so
    // the name isn't shown twice.
    celda: (t) => <Doble detalle={t.mascota && t.cliente}>{juntar(t.mascota ?? t.cliente, t.raza)}</Doble>,
  },
  {
    titulo: 'Servicio',
    celda: (t) => <Doble detalle={juntar(t.atiende, t.notas)}>{t.servicio}</Doble>,
  },
  {
    titulo: 'Precio',
    ancho: 8,
    numero: true,
    prescindible: true,
    // A price of 0 is shown as an empty cell and not as an amount.
    celda: (t) => t.precioCentavos > 0 && <Dinero centavos={t.precioCentavos} />,
  },
  {
    titulo: 'Estado',
    ancho: 7.5,
    celda: (t) => (
      <Doble detalle={t.estado === 'reservado' && t.avisado && 'Se le recordó'}>
        <Insignia estado={NOMBRE_ESTADO[t.estado]} />
      </Doble>
    ),
  },
];

function Semana({
  lunes,
  turnos,
  alAbrir,
}: {
  lunes: string;
  turnos: readonly Turno[];
  alAbrir(turno: Turno): void;
}) {
  const pizarra = useRef<ComponentRef<typeof Pizarra>>(null);
  useAtajos({ ArrowDown: () => pizarra.current?.enfocar() });
  // Always seven columns, also for days without appointments. Cards are matched by the date's text
  // and keep the order in which the query brought them; cancelled ones stay on the board, with
  // their state written below.
  const columnas = [0, 1, 2, 3, 4, 5, 6].map((dias) => {
    const dia = sumarDias(lunes, dias);
    return {
      titulo: enMayuscula(mediodiaDe(dia).toLocaleDateString(LOCALE, { weekday: 'short', day: 'numeric' })),
      resaltada: dia === dentroDe(0),
      vacia: 'Libre',
      tarjetas: turnos.filter((t) => t.fecha === dia),
    };
  });
  return (
    <Pizarra ref={pizarra} columnas={columnas} alAbrir={alAbrir}>
      {(t) => (
        <>
          <b className="cifra">{t.hora}</b>
          <Text span size="xs" fw={600} lineClamp={3}>
            {t.mascota ?? t.cliente}
          </Text>
          <Text span size="xs" c="dimmed" lineClamp={2}>
            {t.servicio}
          </Text>
          {t.estado !== 'reservado' && (
            <Text
              span
              size="xs"
              fw={600}
              c={t.estado === 'no_vino' ? 'red' : t.estado === 'cancelado' ? 'dimmed' : 'green'}
            >
              {NOMBRE_ESTADO[t.estado]}
            </Text>
          )}
        </>
      )}
    </Pizarra>
  );
}
