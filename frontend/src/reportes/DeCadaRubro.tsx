/*
 * Turns the indicators that depend on the kind of business into cards: one component for a
 * workshop, one for a distributor and one for the counter. Each receives figures already computed
 * and mostly just formats them: lists become bars or columns through the helpers of `partes.tsx`,
 * and shares are written with `deCuantos`. They ask the service for nothing and keep no state.
 * `Indicadores.tsx` mounts the first two only when their part of the answer is there, while the
 * counter's is always mounted with the answer and copes with absent parts itself.
 */
import type { Distribuidora } from '#servidor/lib/reportes/indicadores/distribuidora.ts';
import type { Indicadores } from '#servidor/lib/reportes/indicadores/index.ts';
import type { Taller } from '#servidor/lib/reportes/indicadores/taller.ts';
import { formatearDinero, formatearNumero } from '#shared/formato.ts';
import { porcentajeDe } from '#shared/reportes.ts';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos, formatearPorcentaje } from '@/nucleo/formato.ts';
import { decir } from '@/nucleo/sesion/sesion.ts';
import {
  barraDeCantidad,
  barraDeDinero,
  Comparados,
  columnaDeDinero,
  columnaDeNombre,
  columnaDeNumero,
  Listados,
  Respuesta,
} from './partes.tsx';

/** The indicators that only some businesses have. */

/** "3 de 12 (25 %)" */
const deCuantos = (parte: number, total: number) =>
  `${formatearNumero(parte)} de ${formatearNumero(total)} (${formatearPorcentaje(porcentajeDe(parte, total))})`;

/**
 * Reads the fields of `taller` directly, so the caller must check that it is there. The share of
 * those who came back is taken over vehicles and not over orders: with 24 vehicles of which 6 had
 * come before, it says 6 of 24 (25 %), even if those 24 made 30 orders.
 */
export function DelTaller({ taller }: { taller: Taller }) {
  return (
    <>
      <Tarjeta titulo="¿Cómo anduvieron las órdenes?" ayuda="Las que se entregaron en el período.">
        <div>
          <Dato titulo="Entregadas">{formatearNumero(taller.ordenes)}</Dato>
          <Dato titulo="Promedio de las cobradas">{formatearDinero(taller.ticketCentavos)}</Dato>
          <Dato titulo="Mano de obra">{formatearDinero(taller.manoDeObraCentavos)}</Dato>
          <Dato titulo={decir('Repuestos y {productos}')}>{formatearDinero(taller.repuestosCentavos)}</Dato>
          <Dato titulo="Ya habían venido antes">{deCuantos(taller.volvieron, taller.vehiculos)}</Dato>
        </div>
      </Tarjeta>
      <Comparados
        titulo="¿Qué trabajos me piden más?"
        ayuda="Cuántas veces está cada uno en las órdenes entregadas."
        barras={taller.servicios.map((s) => barraDeCantidad(s.nombre, s.veces))}
      />
    </>
  );
}

/**
 * Needs `distribuidora` to be there, as `DelTaller` needs its own part. Not all the cards follow
 * the chosen period: the containers are counted as of today, and sales are grouped by the zone the
 * customer has now, so moving a customer to another zone also moves their past sales.
 */
export function DeLaDistribuidora({ distribuidora }: { distribuidora: Distribuidora }) {
  // `pedidoPromedioCentavos` can come without a value. It is then written as an amount of 0,
  // because `Dinero` is given a number in every case.
  const { porZona, porPreventista, pedidoPromedioCentavos, paradas, devoluciones, envases } = distribuidora;
  // Stops delivered whole are worked out here as the rest: with 20 settled, 3 partial and 2 not
  // delivered, 20 - 3 - 2 = 15, shown as 15 of 20 (75 %). That holds as long as no stop counts
  // both as partial and as not delivered. The test for `rendidas > 0` hides the card when nothing
  // was settled, which also keeps a total of zero out of these three shares.
  return (
    <>
      <Comparados
        titulo="¿En qué zona vendo más?"
        ayuda="Las ventas con cliente, según la zona que tiene hoy en su ficha."
        barras={porZona.map((z) =>
          barraDeDinero(z.zona, z.totalCentavos, formatearCuantos(z.clientes, 'cliente')),
        )}
      />
      <Comparados
        titulo="¿Cuánto vende cada preventista?"
        ayuda="Los pedidos que salieron o se entregaron, antes de las devoluciones."
        barras={porPreventista.map(({ nombre, totalCentavos, pedidos, clientes, promedioCentavos }) =>
          barraDeDinero(
            nombre,
            totalCentavos,
            `${formatearCuantos(pedidos, 'pedido')} de ${formatearDinero(promedioCentavos, { sinDecimales: true })} · ${formatearCuantos(clientes, 'cliente')}`,
          ),
        )}
      >
        <Respuesta>
          Un pedido promedio es de <Dinero centavos={pedidoPromedioCentavos ?? 0} fw={700} />.
        </Respuesta>
      </Comparados>
      {paradas.rendidas > 0 && (
        <Tarjeta titulo="¿Se entrega lo que sale?" ayuda="Las paradas que se rindieron en el período.">
          <div>
            <Dato titulo="Entregadas enteras">
              {deCuantos(paradas.rendidas - paradas.parciales - paradas.noEntregadas, paradas.rendidas)}
            </Dato>
            <Dato titulo="En parte">{deCuantos(paradas.parciales, paradas.rendidas)}</Dato>
            <Dato titulo="No entregadas">{deCuantos(paradas.noEntregadas, paradas.rendidas)}</Dato>
          </div>
        </Tarjeta>
      )}
      <Comparados
        titulo="¿Por qué vuelve la mercadería?"
        ayuda="Lo que volvió del reparto, a precio de venta."
        barras={devoluciones.porMotivo.map((d) => barraDeDinero(d.motivo, d.totalCentavos))}
      >
        <Respuesta>
          Volvieron <Dinero centavos={devoluciones.totalCentavos} fw={700} />.
        </Respuesta>
      </Comparados>
      <Listados
        titulo="¿Cuántos envases tengo en la calle?"
        ayuda="Al día de hoy, sea cual sea el período."
        filas={envases}
        columnas={[
          columnaDeNombre('Envase'),
          columnaDeNumero('Cantidad', 'cantidad'),
          columnaDeNumero('Clientes', 'clientes'),
        ]}
      />
    </>
  );
}

/**
 * The caller spreads into this whatever is left of the answer once it has taken out the general
 * figures, the accounts, the distributor and the workshop. A part that gets a component of its own
 * should be taken out there as well.
 */
export function DelMostrador({
  cajas,
  promociones,
  ropa,
  presupuestos,
}: Pick<Indicadores, 'cajas' | 'promociones' | 'ropa' | 'presupuestos'>) {
  // `cajas` and `ropa` may be absent, and `?.` then hands undefined to `Comparados` and
  // `Listados`, which are the ones that deal with it. `presupuestos` needs its own check because
  // its card reads the fields directly and would throw without it. Its share is sold over made: 12
  // sold of 30 gives 12 of 30 (40 %).
  return (
    <>
      <Comparados
        titulo="¿Cuánto vende cada caja?"
        ayuda="Según la PC en la que se cobró."
        barras={cajas?.map((c) =>
          barraDeDinero(c.nombre, c.totalCentavos, formatearCuantos(c.ventas, 'venta')),
        )}
      />
      <Listados
        titulo="¿Cuánto me cuestan las promociones?"
        ayuda="Lo que descontó cada una. En una venta puede aplicarse varias veces."
        filas={promociones}
        columnas={[
          columnaDeNombre('Promoción'),
          columnaDeNumero('Ventas', 'ventas'),
          columnaDeNumero('Veces', 'veces'),
          columnaDeDinero('Descontó', 'descuentoCentavos'),
        ]}
      />
      <Listados
        titulo="¿Qué talles me faltan?"
        ayuda={decir('Se vendieron en el período y hoy no hay, aunque de ese {producto} queda algo.')}
        filas={ropa?.tallesAgotados}
        columnas={[
          columnaDeNombre(decir('{Producto}')),
          { titulo: 'Talle', numero: true, celda: (t) => t.talle },
          columnaDeNumero('Vendidas', 'vendidas'),
        ]}
      />
      {presupuestos && (
        <Tarjeta
          titulo="¿Cuántos presupuestos se venden?"
          ayuda="De los que hiciste en el período, hasta hoy."
        >
          <div>
            <Dato titulo="Se vendieron">{deCuantos(presupuestos.vendidos, presupuestos.hechos)}</Dato>
            <Dato titulo="Suman">{formatearDinero(presupuestos.vendidoCentavos)}</Dato>
          </div>
        </Tarjeta>
      )}
    </>
  );
}
