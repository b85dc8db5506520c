/*
 * Lists the vehicles whose service falls due within some days, and sends their owners a notice.
 * The days picked and the cut for those not yet told decide together what is asked of the server;
 * the rows are then cut and sorted here, with the untold first. Picking a row or its button sets
 * `elegido`, which opens the sending dialog with the message already written, and sending it marks
 * that vehicle as told.
 */
import { IconBell } from '@tabler/icons-react';
import { useState } from 'react';
import type { AvisoService } from '#servidor/lib/oficios/service.ts';
import { dentroDe, enMayuscula, juntar } from '#shared/formato.ts';
import { BotonMandar } from '@/clientes/envios.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { Plazo } from '@/nucleo/componentes/Plazo.tsx';
import { type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { formatearCuantos, formatearKm, haceCuanto } from '@/nucleo/formato.ts';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { conSuPatente, decirService, saludo, tuVehiculo } from './textos.ts';

/** Whose service falls due, and who was told. */
const RECORTES: Recortes<AvisoService> = { sinAvisar: ['Sin avisar, en 7 días', (a) => !a.avisado] };

/**
 * The sort works on a copy, so the query's data isn't reordered, and it is stable, so each group
 * keeps the order it came in. In the message, dates are compared as text: one before `dentroDe(0)`
 * gives "le tocaba". With no date, because the service goes by kilometres, the fallback is
 * compared with itself, which is never less, and "le toca" stays.
 */
export function Service() {
  const { comercio } = useSesion();
  const [dias, setDias] = useState(15);
  const recorte = useRecorte(RECORTES, dias);
  // The cut says seven days in its title, so while it is on it overrides the filter: with 30
  // picked, 7 is asked for. `dias` keeps the 30 for when the cut is taken off.
  const hasta = recorte.titulo ? 7 : dias;
  const consulta = useConsulta<AvisoService[]>('/vehiculos/avisos', { dias: hasta }, { conservar: true });
  // The notice being sent; undefined keeps the dialog closed.
  const [elegido, elegir] = useState<AvisoService>();
  const marcar = useAccion((api, id: number) => api.post(`/vehiculos/${id}/avisado`));
  // Those who were told and never came pile up with the years.
  const avisos = recorte
    .recortar(consulta.data)
    ?.toSorted((a, b) => Number(a.avisado !== null) - Number(b.avisado !== null));
  return (
    <Pagina
      titulo="Les toca el service"
      subtitulo="Por la fecha, o por los kilómetros que suele hacer cada uno"
      volver="/vehiculos"
    >
      <Lista
        nombre="Vehículos a los que les toca el service"
        conFoco
        consulta={consulta}
        filas={avisos}
        recorte={recorte}
        filtro={String(dias)}
        clave={(a) => a.vehiculoId}
        alAbrir={elegir}
        barra={
          <Filtros
            nombre="Hasta cuándo"
            valor={hasta}
            alCambiar={(otros) => {
              // Picking 15 when `dias` is already 15 changes nothing there, so it is this call
              // that takes the cut off and brings `hasta` from 7 back to 15.
              recorte.quitar();
              setDias(otros);
            }}
            opciones={[15, 30, 60].map((valor) => ({ valor, titulo: `Próximos ${valor} días` }))}
          />
        }
        columnas={[
          { titulo: 'Le toca', ancho: 7.5, celda: (a) => <Plazo dia={a.vence} /> },
          { titulo: 'Vehículo', celda: (a) => <Doble detalle={a.cliente}>{conSuPatente(a)}</Doble> },
          {
            titulo: 'Service',
            // The estimate is compared with null, not tested for truth, so one of 0 km would still
            // be shown.
            celda: (a) => (
              <Doble
                detalle={juntar(
                  a.kmEstimados !== null && `Andará por los ${formatearKm(a.kmEstimados)}`,
                  a.proximoDetalle,
                )}
              >
                {enMayuscula(decirService(a))}
              </Doble>
            ),
          },
          {
            titulo: 'Aviso',
            ancho: 8,
            numero: true,
            // `avisado` holds when the owner was told, hence the "how long ago" under it. While it
            // is null the cell offers the button, which opens the same dialog as the row.
            celda: (a) =>
              a.avisado ? (
                <Doble detalle={haceCuanto(a.avisado)}>Avisado</Doble>
              ) : (
                <BotonMandar onClick={() => elegir(a)}>Avisar</BotonMandar>
              ),
          },
        ]}
        pie={
          avisos &&
          `${formatearCuantos(avisos.length, 'vehículo')} · ${avisos.filter((a) => !a.avisado).length} sin avisar`
        }
        vacio={
          <Vacio
            icono={IconBell}
            titulo="A nadie le toca por ahora"
            texto="Anotá el próximo service al terminar cada orden, y va a aparecer acá unos días antes."
          />
        }
      />
      {elegido && (
        <Mandar
          titulo="Avisarle del service"
          telefono={elegido.telefono}
          mensaje={redactar(
            [saludo(elegido.cliente, comercio.nombre)],
            [
              `A ${tuVehiculo(elegido)} ${(elegido.proximaFecha ?? dentroDe(0)) < dentroDe(0) ? 'le tocaba' : 'le toca'} el service ${decirService(elegido)}.`,
              elegido.proximoDetalle && `Corresponde: ${elegido.proximoDetalle}.`,
            ],
            ['¿Cuándo te queda bien traerlo?'],
          )}
          alMandar={() => marcar.hacer(elegido.vehiculoId)}
          alCerrar={() => elegir(undefined)}
        />
      )}
    </Pagina>
  );
}
