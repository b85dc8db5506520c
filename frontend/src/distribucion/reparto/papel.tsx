/*
 * Builds what gets printed for a delivery sheet: the list the driver takes out, the settlement
 * once he is back, and a receipt for each stop. Every builder works from the HojaDeRuta it is
 * given and returns a title, content and options for the print layer; nothing is fetched or stored
 * here. The two list papers share their first columns, while the receipts are made one by one and
 * then bound into a single job with a named page per stop. Amounts stay in centavos until they are
 * formatted, so sums are taken on numbers and not on text.
 */
import type { ReactNode } from 'react';
import type { HojaDeRuta, Parada } from '#servidor/lib/distribucion/reparto/ficha.ts';
import { formatearDia, formatearDinero, formatearNumero, juntar } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { totalRenglon } from '#shared/ventas.ts';
import { decirCheque } from '@/caja/CamposCheque.tsx';
import { Saldo } from '@/clientes/cuenta/Recibo.tsx';
import type { Membrete } from '@/nucleo/comercio.ts';
import {
  Bloque,
  type Comprobante,
  comoPapel,
  Destacado,
  EnPartes,
  Firma,
  Importe,
  Linea,
  Renglones,
} from '@/nucleo/impresion/Comprobante.tsx';
import { pieDeCadaUno } from '@/nucleo/impresion/hojas.ts';
import { Encabezado, ESTILO_LISTADO } from '@/nucleo/impresion/Listado.tsx';
import type { Papel } from '@/nucleo/impresion/papel.tsx';
import { ESTILO_TABLA, Firmas, Tabla } from '@/nucleo/impresion/Tabla.tsx';
import { decirEnvases } from './envases.ts';
import { decirCobros, decirDiferencia, estadoDeParada, tituloDe } from './textos.ts';

const estilo = ESTILO_LISTADO + ESTILO_TABLA;

/**
 * The first word matters: papelDeRendicion replaces "Sale" with "Salió" in this text once the trip
 * is over.
 */
export const datosDelViaje = ({ fecha, chofer, vehiculo }: HojaDeRuta) =>
  juntar(`Sale el ${formatearDia(fecha)}`, chofer, vehiculo);

/** The first columns of both papers: whose stop it is, and something more about it. */
const cadaParada = (detalle: (parada: Parada) => ReactNode) => [
  { titulo: 'N.º', ancho: 8, celda: (p: Parada) => p.orden },
  {
    titulo: 'Cliente',
    celda: (p: Parada) => (
      <>
        <b>{p.cliente}</b>
        {detalle(p)}
      </>
    ),
  },
];

/**
 * Zero gives false, which React draws as nothing, so the cell stays blank on paper. Any other
 * amount is printed, negative ones included.
 */
const siHay = (centavos: number) => centavos !== 0 && formatearDinero(centavos);

/** What the driver carries, with room to write. */
export function papelDeHoja(hoja: HojaDeRuta): Papel {
  const { lista } = hoja;
  // Rows are 13 mm high to leave room for handwriting, except the totals row (.sumas). "Cobré" and
  // "Volvió" have no celda because the driver fills them in by hand.
  return {
    titulo: tituloDe(hoja),
    estilo: `${estilo} tbody tr:not(.sumas) { height: 13mm }`,
    contenido: (
      <>
        <Encabezado titulo={tituloDe(hoja)} fecha={hoja.fecha}>
          <p>{datosDelViaje(hoja)}</p>
          <p>{hoja.notas}</p>
        </Encabezado>
        <Tabla
          filas={lista}
          columnas={[
            ...cadaParada((p) => (
              <>
                <small>
                  <EnPartes texto={juntar(p.direccion, p.zona, p.telefono)} />
                </small>
                {p.envases && <small>Envases: {decirEnvases(p)}</small>}
              </>
            )),
            {
              titulo: 'Pedido',
              cifra: true,
              celda: (p) => (
                <>
                  <b>{formatearDinero(p.totalCentavos)}</b>
                  <small>N.º {p.pedidoNumero}</small>
                </>
              ),
              suma: formatearDinero(sumarPor(lista, (p) => p.totalCentavos)),
            },
            {
              titulo: 'Debía',
              cifra: true,
              celda: (p) => siHay(p.deudaAnteriorCentavos),
            },
            { titulo: 'Cobré', ancho: 27 },
            { titulo: 'Volvió', ancho: 24 },
          ]}
        />
        <Firmas de={['Controló la carga', 'Chofer']} />
      </>
    ),
  };
}

export function papelDeRendicion(hoja: HojaDeRuta): Papel {
  // Null means that the figure isn't there yet, and zero is a real amount, hence the comparisons
  // with null below instead of a plain truth test.
  const { lista, aRendir, efectivoEntregadoCentavos: entregado, diferenciaCentavos: diferencia } = hoja;
  const titulo = `Rendición de la hoja N.º ${hoja.numero}`;
  // One getter feeds both the cells and the sum at the foot, so the two can't drift apart. A zero
  // cell is left blank, but the sum is printed even when it is zero.
  const columna = (nombre: string, cuanto: (p: Parada) => number) => ({
    titulo: nombre,
    cifra: true,
    celda: (p: Parada) => siHay(cuanto(p)),
    suma: formatearDinero(sumarPor(lista, cuanto)),
  });
  // One row for each cheque, naming the customer it came from. The double brackets are needed
  // because flatMap takes off the outer one and must leave the pair whole; a payment without a
  // cheque gives an empty array and so no row.
  const cheques = lista.flatMap((p) =>
    p.cobros.flatMap((c) =>
      c.cheque
        ? [[`Cheque ${decirCheque(c.cheque)}, de ${p.cliente}`, formatearDinero(c.importeCentavos)]]
        : [],
    ),
  );
  // Pairs of label and formatted amount, which the second table takes apart by position. Transfers
  // and cash are totals for the whole trip, while cheques go one by one.
  const cuentas = [
    ['Transferencias', formatearDinero(aRendir.transferenciaCentavos)],
    ...cheques,
    ['Efectivo que cobró', formatearDinero(aRendir.efectivoCentavos)],
    ...(entregado === null ? [] : [['Efectivo que entregó', formatearDinero(entregado)]]),
  ];
  return {
    titulo,
    estilo,
    contenido: (
      <>
        <Encabezado titulo={titulo} fecha={hoja.fecha}>
          <p>{datosDelViaje(hoja).replace('Sale', 'Salió')}</p>
          <p>{hoja.notas}</p>
        </Encabezado>
        <Tabla
          filas={lista}
          columnas={[
            ...cadaParada((p) => (
              <>
                <small>{juntar(estadoDeParada(p), decirCobros(p.cobros), p.notas)}</small>
                <small>{decirVueltas(p)}</small>
              </>
            )),
            columna('Salió', (p) => p.totalCentavos),
            columna('Volvió', (p) => p.devueltoCentavos),
            columna('Cobró', (p) => p.cobradoCentavos),
          ]}
        />
        <h2>Lo que trajo</h2>
        <Tabla
          filas={cuentas}
          columnas={[
            { titulo: 'Qué', celda: ([que]) => que },
            {
              titulo: 'Importe',
              cifra: true,
              // Already text, so the foot can't add it up: it shows the difference of the
              // settlement instead, or that it is still to be closed.
              celda: ([, cuanto]) => cuanto,
              suma: diferencia === null ? 'Falta cerrar la rendición' : decirDiferencia(diferencia),
            },
          ]}
        />
        <Firmas de={['Chofer', 'Recibió']} />
      </>
    ),
  };
}

const decirVueltas = ({ vueltas = [] }: Parada) =>
  vueltas.map((v) => `${formatearNumero(v.cantidad)} × ${v.nombre} (${v.motivo.toLowerCase()})`).join(', ');

/**
 * Renames the price for the printed lines and works out the discount as the full line less what
 * was charged. If the full line comes to 10000 and totalCentavos is 9000, the discount is 1000.
 */
export const renglonesDe = ({ items }: Parada) =>
  items.map((item) => ({
    ...item,
    precioUnitarioCentavos: item.precioCentavos,
    descuentoCentavos: totalRenglon(item.precioCentavos, item.cantidad) - item.totalCentavos,
  }));

/** What goes with the goods, for the customer to sign. */
export function comprobanteDeParada(hoja: HojaDeRuta, parada: Parada): Comprobante {
  const { totalCentavos: total, devueltoCentavos, cobradoCentavos, ventaAnulada } = parada;
  const debia = parada.deudaAnteriorCentavos;
  // The balances appear only when the sale stands and the customer's account wasn't at zero
  // before. With 5000 owed, an order of 10000, 2000 returned and 9000 paid, the new balance is
  // 5000 + 10000 - 2000 - 9000 = 4000.
  return {
    titulo: `Pedido N.º ${parada.pedidoNumero}`,
    fecha: hoja.salida ?? undefined,
    enHoja: true,
    sinSaludo: true,
    contenido: (
      <>
        {ventaAnulada && <Destacado titulo="ANULADO" />}
        <Bloque>
          <Linea titulo="Cliente">{parada.cliente}</Linea>
          <Linea titulo="Dirección">{juntar(parada.direccion, parada.zona)}</Linea>
          <Linea titulo="Reparto">{`Hoja N.º ${hoja.numero}, parada ${parada.orden}`}</Linea>
          <Linea titulo="Chofer">{hoja.chofer}</Linea>
          <Linea titulo="Venta">{parada.ventaNumero && `N.º ${parada.ventaNumero}`}</Linea>
          <Linea titulo="Envases">{decirEnvases(parada)}</Linea>
        </Bloque>
        <Renglones renglones={renglonesDe(parada)} />
      </>
    ),
    final: (
      <>
        <Bloque>
          <Importe fuerte titulo="Total" centavos={total} />
          <Importe titulo="Volvió" centavos={-devueltoCentavos} />
          <Importe titulo="Pagó" centavos={cobradoCentavos} />
          {!ventaAnulada && debia !== 0 && (
            <>
              <Saldo titulo="Saldo anterior" centavos={debia} />
              <Saldo
                titulo="Saldo con este pedido"
                centavos={debia + total - devueltoCentavos - cobradoCentavos}
              />
            </>
          )}
        </Bloque>
        <Bloque>{parada.vueltas && <p>Volvió: {decirVueltas(parada)}.</p>}</Bloque>
        <Firma>Recibí conforme: firma y aclaración</Firma>
      </>
    ),
  };
}

/** Each stop's on sheets of its own. */
export function papelDeParadas(membrete: Membrete, hoja: HojaDeRuta): Papel {
  // The name must be unique within the sheet, and so must orden: it serves as the CSS page, as the
  // React key and as the link between a footer and its stop.
  const papeles = hoja.lista.map((parada) => ({
    ...comoPapel(membrete, comprobanteDeParada(hoja, parada)),
    pagina: `parada-${parada.orden}`,
  }));
  // The styles come from the first paper alone, so the receipts must not come to need different
  // ones; an empty sheet has none to take. The gap of 20 mm applies on screen and not in print.
  return {
    titulo: `Paradas de la hoja N.º ${hoja.numero}`,
    estilo: `${papeles[0]?.estilo ?? ''} @media screen { div + div > article { margin-top: 20mm } }`,
    pie: pieDeCadaUno(
      papeles.map(({ pagina, titulo }) => ({ pagina, quien: juntar(membrete.comercio?.nombre, titulo) })),
    ),
    contenido: papeles.map(({ pagina, contenido }) => (
      <div key={pagina} style={{ page: pagina }}>
        {contenido}
      </div>
    )),
  };
}
