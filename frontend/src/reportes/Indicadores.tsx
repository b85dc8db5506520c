/*
 * Fetches all the indicators of a period in one request and lays them out as a mosaic of cards.
 * The answer is split on arrival: the general figures go to `DeLasVentas` and `LoPerdido`, the
 * accounts to `DeLasCuentas`, and the rest to the components of `DeCadaRubro.tsx`. Parts that may
 * be absent are tested before mounting their component or inside it. The cards mostly just format;
 * the one series rearranged here is the week, from the numbered days of the service to seven
 * points that start on Monday.
 */
import type { Cuentas } from '#servidor/lib/reportes/indicadores/cuentas.ts';
import type { Ganancia, Generales } from '#servidor/lib/reportes/indicadores/generales.ts';
import type { Indicadores as Todos } from '#servidor/lib/reportes/indicadores/index.ts';
import { formatearNumero } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Grafico } from '@/nucleo/componentes/graficos/Grafico.tsx';
import { puntoDeVentas } from '@/nucleo/componentes/graficos/serie.ts';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos, formatearFecha, formatearPorcentaje } from '@/nucleo/formato.ts';
import { decir } from '@/nucleo/sesion/sesion.ts';
import { DeLaDistribuidora, DelMostrador, DelTaller } from './DeCadaRubro.tsx';
import {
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

export function Indicadores({ dias }: { dias: Dias }) {
  return (
    <Cargado consulta={useConsulta<Todos>('/reportes/indicadores', instantesDe(dias))}>
      {({ generales, cuentas, distribuidora, taller, ...delMostrador }) => {
        // No entry for any weekday is taken as no sales in the period. The notice then replaces
        // the sales cards alone: the others still get their turn, because there can be losses or
        // debts without a single sale.
        const huboVentas = generales.porDiaSemana.length > 0;
        return (
          <>
            {!huboVentas && <SinVentas />}
            <Mosaico>
              {huboVentas && <DeLasVentas generales={generales} />}
              {taller && <DelTaller taller={taller} />}
              {distribuidora && <DeLaDistribuidora distribuidora={distribuidora} />}
              <DelMostrador {...delMostrador} />
              <LoPerdido perdidas={generales.perdidas} />
              {cuentas && <DeLasCuentas cuentas={cuentas} />}
            </Mosaico>
          </>
        );
      }}
    </Cargado>
  );
}

/** From Monday, each with the number that the service gives it. */
const SEMANA = ['Lunes', 'Martes', 'Miércoles', 'Jueves', 'Viernes', 'Sábado', 'Domingo'].map(
  (nombre, i) => ({
    nombre,
    numero: (i + 1) % 7,
  }),
);

/**
 * The bar measures the profit in money and the margin is only its note, so something with a high
 * margin that sold little still gets a short bar.
 */
const barraDeGanancia = ({ nombre, gananciaCentavos, margen }: Ganancia) =>
  barraDeDinero(nombre, gananciaCentavos, `margen ${formatearPorcentaje(margen)}`);

/**
 * Mounted only when there were sales, so it has no empty state of its own for the week.
 */
function DeLasVentas({ generales }: { generales: Generales }) {
  const { articulosPorVenta, renglonesPorVenta, anuladas, concentracion, porDiaSemana } = generales;
  // Every weekday gets its point, and one without sales gets an empty list, so the chart keeps its
  // seven places. Sunday goes last although its number is 0: its index is 6, and (6 + 1) % 7 = 0.
  // Monday, with index 0, has number 1. The short label is the first three letters, "Lun" for
  // "Lunes".
  const semana = SEMANA.map(({ nombre, numero }) =>
    puntoDeVentas(
      nombre.slice(0, 3),
      nombre,
      porDiaSemana.filter((d) => d.dia === numero),
    ),
  );
  // An average that is null leaves its `Dato` without content instead of showing a zero that
  // nobody measured. The amount of the cancelled sales is left out in the same way when there are
  // none, since the title already gives the count. `concentracion` may be missing, and then its
  // whole card goes.
  return (
    <>
      <Comparados
        titulo="¿Qué me deja más ganancia?"
        ayuda={decir(
          `Lo vendido menos su costo. No cuenta lo que se vendió antes de cargarlo. ${POR_RENGLON}`,
        )}
        barras={generales.masGanancia.map(barraDeGanancia)}
      />
      <Comparados
        titulo={decir('¿Qué {categorias} rinden más?')}
        ayuda="Por su ganancia. Lo que no tiene costo cargado cuenta todo como ganancia."
        barras={generales.categorias.map(barraDeGanancia)}
      />
      <Tarjeta
        titulo="¿Qué días vendo más?"
        ayuda="Suma todos los lunes del período, todos los martes, y así."
      >
        <ElMejor puntos={semana} antes="El mejor" />
        <Grafico nombre="Vendido por día de la semana" puntos={semana} alto={10} />
      </Tarjeta>
      <Tarjeta
        titulo="¿Cómo es una venta?"
        ayuda="Cuenta las de más de $ 0: una devolución sola no es una venta."
      >
        <div>
          <Dato titulo="Ventas">{formatearNumero(generales.ventas)}</Dato>
          <Dato titulo="Unidades por venta">
            {articulosPorVenta !== null && formatearNumero(articulosPorVenta)}
          </Dato>
          <Dato titulo="Renglones por venta">
            {renglonesPorVenta !== null && formatearNumero(renglonesPorVenta)}
          </Dato>
          <Dato titulo="Descuentos y promociones, en total">
            <Dinero centavos={generales.descuentosCentavos} />
          </Dato>
          <Dato titulo={formatearCuantos(anuladas.cantidad, 'anulada')}>
            {anuladas.cantidad > 0 && <Dinero centavos={anuladas.totalCentavos} />}
          </Dato>
        </div>
      </Tarjeta>
      {concentracion && (
        <Tarjeta
          titulo={decir('¿De cuántos {productos} dependo?')}
          ayuda="Empezando por los que más plata trajeron."
        >
          <Respuesta>
            Con <b>{formatearNumero(concentracion.articulos)}</b> de los{' '}
            {formatearNumero(concentracion.vendidos)} {decir('{productos}')} que vendiste hacés el 80&nbsp;%
            de la venta.
          </Respuesta>
        </Tarjeta>
      )}
    </>
  );
}

function LoPerdido({ perdidas }: Pick<Generales, 'perdidas'>) {
  // The parent mounts this without looking at `perdidas`, so the check has to be here, before
  // `porTipo` is read.
  if (!perdidas) return null;
  return (
    <Comparados
      titulo="¿Cuánta mercadería perdí?"
      ayuda="Al costo de hoy. Lo que se deshizo no cuenta."
      barras={perdidas.porTipo.map((t) =>
        barraDeDinero(t.tipo, t.costoCentavos, `cantidad ${formatearNumero(t.cantidad)}`),
      )}
    >
      <Respuesta>
        <Dinero centavos={perdidas.totalCentavos} fw={700} /> en total.
      </Respuesta>
    </Comparados>
  );
}

/**
 * Both cards speak of today and not of the chosen period, so changing the period isn't expected to
 * change them.
 */
function DeLasCuentas({
  cuentas: { deudaCentavos, tramos, diasCobro, dejaronDeComprar },
}: {
  cuentas: Cuentas;
}) {
  // The debt card needs a debt above 0, but the list of customers who stopped buying doesn't
  // depend on it: a shop that is owed nothing can still have lost some. `diasCobro` is compared
  // with null and not just tested, so that an average of 0 days is still told.
  return (
    <>
      {deudaCentavos > 0 && (
        <Comparados
          titulo="¿Cuánto me deben, y desde cuándo?"
          ayuda="Al día de hoy, sea cual sea el período. Cada pago cancela lo más viejo."
          barras={tramos.map((t) =>
            barraDeDinero(t.tramo, t.totalCentavos, formatearCuantos(t.clientes, 'cliente')),
          )}
        >
          <Respuesta>
            Te deben <Dinero centavos={deudaCentavos} fw={700} />.
            {diasCobro !== null && ` Tardás alrededor de ${formatearCuantos(diasCobro, 'día')} en cobrar.`}
          </Respuesta>
        </Comparados>
      )}
      <Listados
        titulo="¿Quiénes dejaron de comprar?"
        ayuda="Al día de hoy: hace 30 días que no compran, y en los 90 anteriores compraron dos veces o más."
        filas={dejaronDeComprar}
        columnas={[
          columnaDeNombre('Cliente'),
          { titulo: 'Última compra', numero: true, celda: (c) => formatearFecha(c.ultima) },
          columnaDeDinero('Compró', 'antesCentavos'),
        ]}
      />
    </>
  );
}
