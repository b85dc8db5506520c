/*
 * Loads one sales report for a range of days and lays it out as headline figures, charts and
 * breakdowns. Ventas turns the days into instants and makes the single request, and the loaded
 * report goes down as a prop, so the sections below work from the same reading. Cifras comes first
 * and decides for itself whether there is anything to show, while the charts and Desglose wait for
 * at least one sale. The chart functions work out the ends of their axis from the rows, and
 * Desglose turns each list into bars or table rows.
 */
import type { Reporte } from '#servidor/lib/reportes/reporteVentas.ts';
import { diasEntreFechas, formatearDinero, formatearMoneda, formatearNumero } from '#shared/formato.ts';
import { unidadDe } from '#shared/productos.ts';
import { nombreDeHora } from '#shared/reportes.ts';
import { decirSinCosto } from '#shared/ventas.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { Cifra, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Grafico } from '@/nucleo/componentes/graficos/Grafico.tsx';
import { pasoPara, puntoDeVentas, serieDeVentas } from '@/nucleo/componentes/graficos/serie.ts';
import { Columnas, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { cantidadEnColumna, formatearCuantos } from '@/nucleo/formato.ts';
import { decir, useSesion } from '@/nucleo/sesion/sesion.ts';
import {
  barraDeCantidad,
  barraDeDinero,
  Comparados,
  columnaDeDinero,
  columnaDeNombre,
  ElMejor,
  Listados,
  Mosaico,
  POR_RENGLON,
  Respuesta,
  SinVentas,
} from './partes.tsx';
import { type Dias, instantesDe } from './periodo.ts';

/**
 * Cifras is drawn even when the report has no sales, because cancelled sales and collections can
 * exist without one. SinVentas then takes the place of the charts and breakdowns. The chart by day
 * needs a first day before the last: a single day would give it just one point, and the chart by
 * hour already covers that case.
 */
export function Ventas({ dias }: { dias: Dias }) {
  return (
    <Cargado consulta={useConsulta<Reporte>('/reportes', instantesDe(dias))}>
      {(reporte) => (
        <>
          <Cifras reporte={reporte} />
          {reporte.ventas === 0 ? (
            <SinVentas />
          ) : (
            <>
              {dias.primero < dias.ultimo && <PorDia reporte={reporte} dias={dias} />}
              <PorHora reporte={reporte} />
              <Desglose reporte={reporte} />
            </>
          )}
        </>
      )}
    </Cargado>
  );
}

type Props = { reporte: Reporte };

/** A dealership's units and what is collected on account are no sales, and may come in days without any. */
function Cifras({ reporte }: Props) {
  // The hook has to stay above the early return, since React needs the same hooks to run on each
  // draw.
  const { tiene } = useSesion();
  const { ventas, anuladas, cobrosCentavos, unidades, cobradoUsdCentavos, peluqueriaCentavos } = reporte;
  // The figures go away only when all four are zero or missing. The `?.` covers both a report
  // without units and one whose units had no operations. With 0 sales and 2 cancelled ones they
  // still show, so the cancellations are not lost from sight.
  if (!ventas && !anuladas && !cobrosCentavos && !unidades?.operaciones) return null;
  // Used only when the report brings no units. With units, the "Otros cobros" card has its own
  // fixed wording.
  const susCobros = `${nombreMedio('cuenta')}, ${tiene('cuotas_propias') ? 'cuotas y señas' : 'señas, regalos y recargas'}`;
  // Null and zero mean different things for the last two cards: null hides the card, while a zero
  // is still shown as a figure. Both amounts are already inside another card, dollars in the other
  // collections and grooming in what was sold, so the cards must not be added up to get a total.
  return (
    <Columnas minimo={11}>
      {unidades && (
        <Cifra
          titulo="Unidades vendidas"
          detalle={unidades.porMoneda.map(({ moneda, totalCentavos }) => (
            <Dinero key={moneda} centavos={totalCentavos} moneda={moneda} display="block" />
          ))}
        >
          {formatearNumero(unidades.operaciones)}
        </Cifra>
      )}
      <Cifra
        titulo={unidades ? 'Vendido en la caja' : 'Vendido'}
        detalle={`${formatearCuantos(ventas, 'venta')}${anuladas ? ` y ${formatearCuantos(anuladas, 'anulada')}` : ''}`}
      >
        {formatearDinero(reporte.totalCentavos)}
      </Cifra>
      <Cifra
        titulo="Ganancia estimada"
        detalle={decirSinCosto(reporte.sinCostoCentavos) || 'Sin recargos, menos el costo'}
      >
        {formatearDinero(reporte.gananciaCentavos)}
      </Cifra>
      <Cifra titulo="Ticket promedio" detalle="Por cada venta">
        {formatearDinero(reporte.ticketPromedioCentavos)}
      </Cifra>
      <Cifra titulo="Otros cobros" detalle={unidades ? 'Unidades, cuotas y señas' : susCobros}>
        {formatearDinero(cobrosCentavos)}
      </Cifra>
      {cobradoUsdCentavos !== null && (
        <Cifra titulo="Cobrado en dólares" detalle="Está en otros cobros, en pesos">
          {formatearMoneda(cobradoUsdCentavos, 'USD')}
        </Cifra>
      )}
      {peluqueriaCentavos !== null && (
        <Cifra titulo="Peluquería" detalle="Es parte de lo vendido">
          {formatearDinero(peluqueriaCentavos)}
        </Cifra>
      )}
    </Columnas>
  );
}

/**
 * PorDia looks these up with what pasoPara returns, so the keys have to match its steps letter by
 * letter, accent included.
 */
const EL_MEJOR = { día: 'El mejor día', semana: 'La mejor semana', mes: 'El mejor mes' };

/**
 * The step and the points are both worked out from the same two ends, after any trimming. Passing
 * the asked days to one and the trimmed days to the other could leave a title that doesn't fit its
 * chart.
 */
function PorDia({ reporte: { porDia }, dias }: Props & { dias: Dias }) {
  // Whoever types 1990 to mean "always" wants no decades of zeros.
  const muchos = diasEntreFechas(dias.primero, dias.ultimo) > 731;
  // Past 731 days the ends shrink to the first and last rows, which counts on porDia being in
  // ascending order. Asked for 1990-01-01 to 2025-06-30, with rows from 2024-03-05 to 2025-06-20,
  // the chart runs between those last two. A shorter range keeps its quiet ends, and with no rows
  // the asked days are used.
  const primero = (muchos && porDia[0]?.dia) || dias.primero;
  const ultimo = (muchos && porDia.at(-1)?.dia) || dias.ultimo;
  const paso = pasoPara(primero, ultimo);
  const puntos = serieDeVentas(porDia, primero, ultimo);
  return (
    <Tarjeta titulo={`Por ${paso}`} acciones={<ElMejor puntos={puntos} antes={EL_MEJOR[paso]} />}>
      <Grafico nombre={`Vendido por ${paso}`} puntos={puntos} />
    </Tarjeta>
  );
}

/**
 * Quiet hours between the first and last sale get a point too, so the axis doesn't jump over them.
 * Hours before the first row and after the last are left out.
 */
function PorHora({ reporte: { porHora } }: Props) {
  const primera = porHora[0]?.hora ?? 0;
  // Needs porHora in order of hour. Rows from 9 to 12 give a length of 12 - 9 + 1 = 4, and so the
  // hours 9, 10, 11 and 12. The + 1 keeps the last hour in.
  const horas = Array.from({ length: (porHora.at(-1)?.hora ?? 0) - primera + 1 }, (_, i) => primera + i);
  // The filter hands over a list, empty for an hour without rows, which is how such an hour still
  // becomes a point.
  const puntos = horas.map((hora) =>
    puntoDeVentas(
      `${hora} h`,
      nombreDeHora(hora),
      porHora.filter((h) => h.hora === hora),
    ),
  );
  return (
    <Tarjeta titulo="Por hora" acciones={<ElMejor puntos={puntos} antes="La mejor hora" />}>
      <Grafico nombre="Vendido por hora" puntos={puntos} alto={10} />
    </Tarjeta>
  );
}

function Desglose({ reporte }: Props) {
  // Sizes and colours may be missing from the report, hence the `?.` on those two alone. noSeVende
  // brings the full count next to what may be only part of the articles: with a total of 40 and 10
  // articles, the sentence says 40 and then introduces the 10 listed.
  const { porMedio, porVendedor, porCategoria, porTalle, porColor, masVendidos, noSeVende } = reporte;
  return (
    <Mosaico>
      <Comparados
        titulo="Por medio de pago"
        barras={porMedio.map((m) => barraDeDinero(nombreMedio(m.medio), m.totalCentavos))}
      />
      <Comparados
        titulo="Por persona"
        ayuda="Con recargos. Una devolución le resta a quien la tomó."
        barras={porVendedor.map((p) =>
          barraDeDinero(p.usuario, p.totalCentavos, formatearCuantos(p.ventas, 'venta')),
        )}
      />
      <Comparados
        titulo={decir('Por {categoria}')}
        ayuda={POR_RENGLON}
        barras={porCategoria.map((c) => barraDeDinero(c.nombre, c.totalCentavos))}
      />
      <Listados
        titulo="Lo más vendido"
        ayuda={decir(`${POR_RENGLON} Al exportar salen todos los {productos}.`)}
        filas={masVendidos}
        columnas={[
          columnaDeNombre(decir('{Producto}')),
          {
            titulo: 'Cantidad',
            numero: true,
            // The unit is read from each row, because products measured in different units can
            // share this column.
            celda: (a) => cantidadEnColumna(a.cantidad, unidadDe(a.unidad)),
          },
          columnaDeDinero('Vendido', 'totalCentavos'),
        ]}
      />
      <Comparados
        titulo="Unidades por talle"
        barras={porTalle?.map((t) => barraDeCantidad(t.talle, t.cantidad))}
      />
      <Comparados
        titulo="Unidades por color"
        barras={porColor?.map((c) => barraDeCantidad(c.color, c.cantidad))}
      />
      <Listados
        titulo="Lo que no se vendió"
        ayuda="Ya estaba antes de esos días y hoy tiene stock."
        filas={noSeVende.articulos}
        columnas={[
          columnaDeNombre(decir('{Producto}')),
          { titulo: 'Stock', numero: true, celda: (a) => cantidadEnColumna(a.stock, unidadDe(a.unidad)) },
          columnaDeDinero('Al costo', 'costoCentavos'),
        ]}
      >
        <Respuesta>
          <b>{cuantosProductos(noSeVende.total)}</b> sin ninguna venta.
          {noSeVende.total > noSeVende.articulos.length && ' Los que más plata tienen parada:'}
        </Respuesta>
      </Listados>
    </Mosaico>
  );
}
