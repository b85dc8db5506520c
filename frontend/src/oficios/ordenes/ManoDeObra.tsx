/*
 * Adds up, for a chosen period, what each person did, charged and earns in commission, in a list
 * whose rows open the dialog to change their percentage. The same screen serves workshops and car
 * washes: the washing queue feature changes the titles, the starting period and the columns. The
 * figures per person come from the server already worked out; only the total in the footer is
 * added up here.
 */
import { IconUsers } from '@tabler/icons-react';
import { useState } from 'react';
import type { ManoDeObra as Fila } from '#servidor/lib/oficios/manoDeObra.ts';
import { formatearDinero, formatearNumero, inicioDiaLocal, sumarDias } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoPeriodo } from '@/nucleo/componentes/CampoPeriodo.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { diasDe, type Periodo } from '@/nucleo/componentes/periodo.ts';
import { porcentajeEnColumna } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Comision } from './Comisiones.tsx';

/** What each mechanic or washer did in a period, and earns by it. */
export function ManoDeObra({ volver }: { volver: string }) {
  const { tiene, puede } = useSesion();
  const lavan = tiene('fila_lavado');
  // Washers start on the current day and workshops on the month. This is only the first value: the
  // period is then whatever the user picks.
  const [periodo, setPeriodo] = useState<Periodo>(lavan ? 'hoy' : 'mes');
  const [quien, elegir] = useState<string>();
  const { desde, hasta } = diasDe(periodo);
  // The query wants two moments, and a period may lack either end, so far-off days stand in for
  // them. The end is the start of the day after the last one, so that this last day is covered
  // whole: a period ending on 31 March asks up to the start of 1 April.
  const consulta = useConsulta<Fila[]>(
    '/ordenes/mecanicos',
    {
      desde: inicioDiaLocal(desde ?? '2000-01-01'),
      hasta: inicioDiaLocal(sumarDias(hasta ?? '2999-12-31', 1)),
    },
    { conservar: true },
  );
  const filas = consulta.data;
  // Looked up by name in the current rows, so the dialog shows the percentage that the list has,
  // and goes away if the person is not among the rows of another period.
  const elegida = filas?.find(({ mecanico }) => mecanico === quien);
  // Builds a money column from its title and the amount to take from each row, so that the amounts
  // share one width and alignment.
  const dinero = (titulo: string, centavos: (fila: Fila) => number) => ({
    titulo,
    ancho: 9,
    numero: true,
    celda: (fila: Fila) => <Dinero centavos={centavos(fila)} />,
  });
  // Rows open only for those who may edit users, and the one named 'SIN INDICAR' never does, as
  // there is no person there to give a percentage to. That comparison is by exact text, so it must
  // match the name that the server sends.
  return (
    <Pagina
      titulo={lavan ? 'Comisiones de los lavadores' : 'Mano de obra y comisiones'}
      subtitulo={lavan ? 'De los autos que ya se retiraron' : 'De las órdenes entregadas, sin los repuestos'}
      volver={volver}
    >
      <Lista
        nombre="Mano de obra por persona"
        conFoco
        consulta={consulta}
        filas={filas}
        clave={(f) => f.mecanico}
        alAbrir={
          puede('usuarios', 'editar') ? (f) => f.mecanico !== 'SIN INDICAR' && elegir(f.mecanico) : undefined
        }
        barra={<CampoPeriodo valor={periodo} alCambiar={setPeriodo} />}
        columnas={[
          { titulo: 'Quién', minimo: 8, celda: (f) => f.mecanico },
          { titulo: lavan ? 'Autos' : 'Órdenes', ancho: 5.5, numero: true, celda: (f) => f.ordenes },
          !lavan && {
            titulo: 'Horas',
            ancho: 5,
            numero: true,
            prescindible: true,
            celda: (f) => formatearNumero(f.horas),
          },
          dinero('Cobrado', (f) => f.totalCentavos),
          tiene('abonos_lavado') && dinero('Con abono', (f) => f.conAbonoCentavos),
          {
            titulo: 'Comisión',
            ancho: 9,
            numero: true,
            // The percentage goes along with the amount it yields, which is the one added up in
            // the footer.
            celda: (f) => (
              <Doble detalle={porcentajeEnColumna(f.comisionPorcentaje)}>
                <Dinero centavos={f.comisionCentavos} fw={700} />
              </Doble>
            ),
          },
        ]}
        pie={filas && `Comisiones: ${formatearDinero(sumarPor(filas, (f) => f.comisionCentavos))}`}
        vacio={
          <Vacio
            icono={IconUsers}
            titulo="No se entregó ningún trabajo en esos días"
            texto="Anotá quién hace cada trabajo, y acá vas a ver cuánto le toca."
          />
        }
      />
      {elegida && (
        <Comision
          persona={{ nombre: elegida.mecanico, porcentaje: elegida.comisionPorcentaje }}
          alCerrar={() => elegir(undefined)}
        />
      )}
    </Pagina>
  );
}
