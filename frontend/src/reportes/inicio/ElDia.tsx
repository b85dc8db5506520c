/*
 * Draws the leading figures of the start screen, each card with its own query, so one that is slow
 * or fails leaves the others standing. ElDia chooses the cards by feature and permission. Where a
 * reading is missing, SinCifra can hold the card's place until the figure arrives. Some people may
 * not see amounts, so a card that shows money to only some of them checks veImportes or a flag in
 * its data first, and falls back to a count or a word.
 */
import type { ReactNode } from 'react';
import type { EstadoCaja } from '#servidor/lib/caja/caja.ts';
import type { MiMes } from '#servidor/lib/reportes/vendedores.ts';
import {
  dentroDe,
  enPesos,
  formatearDinero,
  formatearMoneda,
  formatearNumero,
  inicioDiaLocal,
  LOCALE,
} from '#shared/formato.ts';
import { avanceDe } from '#shared/reportes.ts';
import { type Consulta, useConsulta } from '@/nucleo/api/consultas.ts';
import { veImportes } from '@/nucleo/asunto.ts';
import { Cifra } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Avance } from '@/nucleo/componentes/graficos/Barras.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { cuando, formatearCuantos, formatearPorcentaje } from '@/nucleo/formato.ts';
import { puede, tiene } from '@/nucleo/sesion/sesion.ts';
import { useVentasDeHoy } from '@/ventas/hoy.ts';
import { Tendencia } from './partes.tsx';
import { AL_DIA } from './pendientes.ts';
import { useReporte } from './reporte.ts';

/** Today so far, the drawer, and one's own month. */
export function ElDia() {
  // ElMes has no condition here because its own answer decides: it draws nothing for somebody who
  // has no month to show.
  return (
    <Columnas minimo={11}>
      {tiene('operaciones_unidades') && puede('reportes') && <UnidadesDelMes />}
      {puede('ventas') && <Hoy />}
      {puede('caja') && <LaCaja />}
      <ElMes />
    </Columnas>
  );
}

/** Keeps a figure's place while it comes, and says so if it doesn't. */
function SinCifra({ titulo, consulta }: { titulo: string; consulta: Consulta<unknown> }) {
  // The non-breaking space keeps the detail line open while loading, so the card doesn't grow when
  // the figure comes. An error uses that same line.
  return (
    <Cifra titulo={titulo} detalle={consulta.error ? 'No se pudo leer. Se vuelve a probar solo.' : '\u00a0'}>
      —
    </Cifra>
  );
}

function Renglon({ children }: { children: ReactNode }) {
  // A false child leaves no empty div behind. Several children arrive as an array, which counts as
  // true even if each of them is false.
  return children && <div>{children}</div>;
}

function Hoy() {
  const consulta = useVentasDeHoy(AL_DIA.cada);
  const titulo = `${veImportes() ? 'Vendido hoy' : 'Ventas de hoy'}${tiene('operaciones_unidades') ? ' en la caja' : ''}`;
  // Looks at the data and not at the error, so an earlier reading that the query still holds stays
  // on screen when a later one fails.
  if (!consulta.data) return <SinCifra titulo={titulo} consulta={consulta} />;
  const { ventas, totalCentavos } = consulta.data;
  // Leaving here also keeps HaceUnaSemana from being mounted, so last week's report isn't asked
  // for on behalf of somebody who can't see amounts.
  if (!veImportes()) return <Cifra titulo={titulo}>{formatearNumero(ventas)}</Cifra>;
  // The average waits for a second sale: with one it would repeat the total, and with none it
  // would divide by zero.
  return (
    <Cifra
      titulo={titulo}
      detalle={
        <>
          <Renglon>
            {ventas === 0 ? 'Todavía no hubo ventas' : formatearCuantos(ventas, 'venta')}
            {ventas > 1 && ` · ticket promedio ${enPesos(totalCentavos / ventas)}`}
            {puede('reportes') && (
              <>
                {' '}
                · <Enlace a="/reportes?periodo=hoy">Ver el reporte</Enlace>
              </>
            )}
          </Renglon>
          <HaceUnaSemana hoyCentavos={totalCentavos} leido={consulta.dataUpdatedAt} />
        </>
      }
    >
      {formatearDinero(totalCentavos)}
    </Cifra>
  );
}

/** Up to the same time of day: a morning against a whole day would always look bad. */
function HaceUnaSemana({ hoyCentavos, leido }: { hoyCentavos: number; leido: number }) {
  // Counted from when today's figure was read, not from now, so that both sides cover the same
  // stretch of the day.
  const entonces = new Date(leido);
  entonces.setDate(entonces.getDate() - 7);
  // Sixty seconds carry over to the next minute: 10:15:20 becomes 10:16:00. Readings within one
  // minute then ask for the same range.
  entonces.setSeconds(60, 0);
  const antes = useReporte(inicioDiaLocal(dentroDe(-7, new Date(leido))), entonces.toISOString()).data;
  // A percentage needs a positive base, so a week-ago total of zero or less gives no comparison.
  if (!antes || antes.totalCentavos <= 0) return null;
  const dia = new Date(leido).toLocaleDateString(LOCALE, { weekday: 'long' });
  // With 120000 today against 100000 then, the change is 20, and with 80000 it is -20. The sign
  // picks the wording below and Math.abs drops it from the number.
  const cambio = Math.round(((hoyCentavos - antes.totalCentavos) * 100) / antes.totalCentavos);
  const vendido = <span className="cifra">{enPesos(antes.totalCentavos)}</span>;
  // Before anything is sold the change would read as a fall of 100%, so only the old amount is
  // told. A change that rounds to 0 is told the same way.
  if (hoyCentavos <= 0 || cambio === 0)
    return (
      <div>
        El {dia} pasado, a esta hora: {vendido}
      </div>
    );
  return (
    <div>
      <Tendencia cambio={cambio}>
        {formatearPorcentaje(Math.abs(cambio))} {cambio > 0 ? 'más' : 'menos'}
      </Tendencia>{' '}
      que el {dia} pasado a esta hora ({vendido})
    </div>
  );
}

/** A dealership sells a few units a month, and none of them at the till. */
function UnidadesDelMes() {
  const titulo = 'Unidades vendidas este mes';
  // Keeping 7 characters of a day such as 2025-06-18 leaves 2025-06, and adding -01 gives the
  // first of the month. The range ends where tomorrow starts, so today is in it whole.
  const consulta = useReporte(inicioDiaLocal(`${dentroDe(0).slice(0, 7)}-01`), inicioDiaLocal(dentroDe(1)));
  const unidades = consulta.data?.unidades;
  if (!unidades) return <SinCifra titulo={titulo} consulta={consulta} />;
  return (
    <Cifra
      titulo={titulo}
      detalle={unidades.porMoneda.map(({ moneda, totalCentavos }) => (
        <Renglon key={moneda}>{formatearMoneda(totalCentavos, moneda, { sinDecimales: true })}</Renglon>
      ))}
    >
      {unidades.operaciones}
    </Cifra>
  );
}

function LaCaja() {
  const consulta = useConsulta<EstadoCaja>('/caja', {}, AL_DIA);
  if (!consulta.data) return <SinCifra titulo="Caja" consulta={consulta} />;
  const caja = consulta.data.actual;
  // No current drawer is a real answer, that it is closed, unlike the missing reading handled
  // above.
  if (!caja) {
    return (
      <Cifra titulo="Caja" detalle="Abrila con el cambio antes de vender">
        Cerrada
      </Cifra>
    );
  }
  const detalle = `Desde ${cuando(caja.abierta).toLowerCase()} · ${formatearCuantos(caja.ventas, 'venta')}`;
  // When the expected cash is hidden, neither pesos nor dollars are shown, just that the drawer is
  // open, since when and with how many sales.
  return caja.esperadoOculto ? (
    <Cifra titulo="Caja" detalle={detalle}>
      Abierta
    </Cifra>
  ) : (
    <Cifra
      titulo="Efectivo en la caja"
      detalle={
        <>
          {caja.dolares && <Renglon>y {formatearMoneda(caja.dolares.esperadoCentavos, 'USD')}</Renglon>}
          <Renglon>{detalle}</Renglon>
        </>
      }
    >
      {formatearDinero(caja.efectivoEsperadoCentavos)}
    </Cifra>
  );
}

/** For whoever has a goal or a commission. */
function ElMes() {
  const consulta = useConsulta<MiMes | null>('/reportes/mi-mes', {}, AL_DIA);
  const mes = consulta.data;
  // Still loading and a null answer both draw nothing, and only an error gets a card. Holding a
  // place here would flash an empty card at people who have no goal or commission.
  if (!mes) return consulta.error && <SinCifra titulo="Mi mes" consulta={consulta} />;
  const { netoCentavos, objetivoCentavos, comisionPorcentaje, comisionCentavos } = mes;
  const avance = avanceDe(mes);
  const comision = formatearPorcentaje(comisionPorcentaje);
  // Its growth from one day to the next would tell a blind count what was sold.
  const aCiegas = !veImportes() && puede('caja');
  const cumplido = netoCentavos >= objetivoCentavos;
  // What stands in for the amount in a blind count: the commission rate when there is no progress
  // to tell, otherwise whether the goal was reached.
  const sinPesos = avance === null ? comision : cumplido ? '¡Llegaste!' : 'En camino';
  return (
    <Cifra
      titulo="Mi mes"
      detalle={
        <>
          <Avance {...mes} />
          <Renglon>
            {avance !== null &&
              !aCiegas &&
              `${cumplido ? '¡Llegaste al objetivo!' : 'Objetivo:'} ${enPesos(objetivoCentavos)}`}
          </Renglon>
          <Renglon>
            {comisionPorcentaje > 0 &&
              (aCiegas
                ? `Tu comisión es el ${comision} de lo que vendés`
                : `Comisión (${comision}): ${enPesos(comisionCentavos)}`)}
          </Renglon>
        </>
      }
    >
      {aCiegas ? sinPesos : formatearDinero(netoCentavos)}
    </Cifra>
  );
}
