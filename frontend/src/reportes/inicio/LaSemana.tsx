/*
 * Shows how last week went at the till and lets the summary be sent by WhatsApp. One reading of
 * the week feeds the figures, the lists and the message, so what is sent is built from the same
 * data as what is on screen. Semanas gets only the week's first day and sits in its own Resguardo,
 * apart from the rest. The lists go through Bloque, which leaves out the empty ones.
 */
import { Group, Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import type { Semana } from '#servidor/rutas/inicio.ts';
import { diaYMes, enMayuscula, enPesos, formatearNumero } from '#shared/formato.ts';
import { comparacionSemanal, mensajeResumenSemanal, type ResumenSemanal } from '#shared/semanal.ts';
import { decirSinCosto } from '#shared/ventas.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useMembrete } from '@/nucleo/comercio.ts';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { Resguardo } from '@/nucleo/componentes/Resguardo.tsx';
import { formatearCantidad, formatearCuantos, formatearDiaYMes } from '@/nucleo/formato.ts';
import { BotonWhatsapp } from '@/nucleo/impresion/botones.tsx';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';
import { tiene, useSesion } from '@/nucleo/sesion/sesion.ts';
import { Subtitulo, Tendencia } from './partes.tsx';
import { AL_DIA } from './pendientes.ts';
import { Semanas } from './Semanas.tsx';

export function LaSemana() {
  // A week that is over changes little, so it is read again five times less often than at the
  // plain AL_DIA.cada pace.
  const consulta = useConsulta<Semana>('/inicio/semana', {}, { cada: 5 * AL_DIA.cada });
  const [mandando, setMandando] = useState(false);
  const semana = consulta.data;
  // MandarSemana is mounted only while it is open, and it needs the reading as well as the flag
  // because its props are spread from it.
  return (
    <Tarjeta
      titulo="La semana pasada"
      ayuda={tiene('operaciones_unidades') && 'En la caja, sin las unidades'}
      acciones={
        semana && (
          <Text size="sm" c="dimmed" mt={2}>
            Del {diaYMes(semana.resumen.desde)} al {diaYMes(semana.resumen.hasta)}
          </Text>
        )
      }
    >
      <Cargado consulta={consulta}>
        {({ resumen }) => (
          <>
            <Group justify="space-between" align="start" gap="xs">
              <Vendido {...resumen} />
              <BotonWhatsapp size="xs" onClick={() => setMandando(true)}>
                Mandar por WhatsApp
              </BotonWhatsapp>
            </Group>
            <Resguardo>
              <Semanas lunes={resumen.desde} />
            </Resguardo>
            <Listas {...resumen} />
          </>
        )}
      </Cargado>
      {mandando && semana && <MandarSemana {...semana} alCerrar={() => setMandando(false)} />}
    </Tarjeta>
  );
}

function Vendido({ vendido, anterior }: ResumenSemanal) {
  const { ventas, totalCentavos, mediaCentavos, gananciaCentavos, sinCostoCentavos } = vendido;
  // There may be nothing to compare with, in which case the line under the total stays without
  // text.
  const comparacion = comparacionSemanal({ vendido, anterior });
  if (ventas === 0) return <Text c="dimmed">No hubo ventas en la caja esa semana.</Text>;
  // Profit is hidden only when it is null. A zero or a loss is still shown, and the note on sales
  // without a cost follows either way.
  return (
    <div>
      <Text className="cifra" fz="1.625rem" fw={700} lh={1.2}>
        {enPesos(totalCentavos)}
      </Text>
      <Text size="sm">
        {comparacion && <Tendencia cambio={comparacion.cambio}>{enMayuscula(comparacion.texto)}</Tendencia>}
      </Text>
      <Text size="sm" c="dimmed">
        {formatearCuantos(ventas, 'venta')} · ticket promedio {enPesos(mediaCentavos)}
        {gananciaCentavos !== null && (
          <Text span inherit display="block">
            Ganancia:{' '}
            <Text span inherit fw={650} c="var(--mantine-color-text)">
              {enPesos(gananciaCentavos)}
            </Text>
          </Text>
        )}
        {decirSinCosto(sinCostoCentavos)}
      </Text>
    </div>
  );
}

/**
 * Any of the three lists may be missing from the summary. masGanancia falls back to an empty list,
 * and the other two reach Bloque as undefined, which it also takes as empty, so no block needs a
 * condition here.
 */
function Listas({ desde, masGanancia = [], dejaron, reponer }: ResumenSemanal) {
  const { abre } = useSesion();
  // Stock is worded by row: 1 gives "Queda", 3 gives "Quedan", and zero or less gives "Sin stock".
  // The link to the whole list is passed only to somebody who can open the products.
  return (
    <>
      <Bloque
        titulo="Lo que más ganancia dejó"
        filas={masGanancia.map((a) => [a.nombre, enPesos(a.gananciaCentavos)])}
      />
      <Bloque
        titulo="Dejaron de comprar"
        ayuda={`Habían comprado dos veces o más en las cuatro semanas anteriores, y nada desde el ${diaYMes(desde)}.`}
        filas={dejaron?.clientes.map((c) => [c.nombre, `Última compra el ${formatearDiaYMes(c.ultima)}`])}
        total={dejaron?.total}
      />
      <Bloque
        titulo="Para reponer"
        filas={reponer?.articulos.map((a) => [
          a.nombre,
          a.stock > 0
            ? `${a.stock === 1 ? 'Queda' : 'Quedan'} ${formatearCantidad(a.stock, a.unidad)}`
            : 'Sin stock',
        ])}
        total={reponer?.total}
        losDemas={abre('productos') && '/productos?filtro=pocoStock'}
      />
    </>
  );
}

interface PropsBloque {
  titulo: string;
  ayuda?: string;
  /**
   * Undefined is allowed so that a list missing from the summary can be passed straight on.
   */
  filas: [nombre: string, valor: ReactNode][] | undefined;
  /**
   * How many there are in the whole list, of which the rows may be only a part. Leave it out when
   * the rows are all there is.
   */
  total?: number;
  /** The address of the whole list. */
  losDemas?: string | false;
}

/**
 * The default for total reads filas after that one has had its own default, so the order of the
 * two matters. With neither given, total is 0 and nothing is drawn. With 5 rows and a total of 12,
 * the last line says 7 more.
 */
function Bloque({ titulo, ayuda, filas = [], total = filas.length, losDemas }: PropsBloque) {
  if (total === 0) return null;
  return (
    <div>
      <Subtitulo>{titulo}</Subtitulo>
      {ayuda && (
        <Text size="xs" c="dimmed">
          {ayuda}
        </Text>
      )}
      {filas.map(([nombre, valor], i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: names may repeat, and a row holds no state.
        <Group key={i} justify="space-between" align="start" wrap="nowrap" fz="sm" py={2}>
          {nombre} <span className="cifra">{valor}</span>
        </Group>
      ))}
      {total > filas.length && (
        <Text size="sm" c="dimmed">
          <Enlace a={losDemas}>y {formatearNumero(total - filas.length)} más</Enlace>
        </Text>
      )}
    </div>
  );
}

/** To the owner's own number, if the ticket's settings have it. */
function MandarSemana({ resumen, comercio, alCerrar }: Semana & { alCerrar(): void }) {
  // Undefined until the settings arrive, and the dialog is drawn without waiting for them.
  const telefono = useMembrete().data?.ticket.whatsappDueno;
  return (
    <Mandar
      titulo="Resumen de la semana"
      mensaje={mensajeResumenSemanal(resumen, comercio)}
      telefono={telefono}
      alCerrar={alCerrar}
    />
  );
}
