/*
 * Lists the orders taken, joining two sources by `ref`: the messages kept on this phone and the
 * orders that the shop's catalogue reports. Messages the catalogue doesn't list come first with
 * their sending status, then the shop's own entries with their state there. For the latter, the
 * phone's total is compared with the shop's to point out a change.
 */
import type { ReactNode } from 'react';
import { NOMBRE_ESTADO_PEDIDO } from '#shared/distribuidora.ts';
import { cuando, formatearDinero } from '#shared/formato.ts';
import type { PedidoDeCatalogo } from '#shared/preventa.ts';
import { esClaveDe } from '#shared/tablas.ts';
import { TarjetaDeEnvio } from '../comun/Anotado.tsx';
import { deberiaFigurar, type Envio, NO_FIGURA, type Situacion, situacionDe } from '../comun/envios.ts';
import { Pantalla } from '../comun/Pantalla.tsx';
import { Dato, Insignia, Nota, Vacio } from '../comun/piezas.tsx';
import { useTelefono } from '../comun/useTelefono.ts';
import type { Catalogo } from './catalogo.ts';

/** A catalogue lists no more than these. */
const PEDIDOS_LISTADOS = 40;

/** What became of each order: first those that the shop doesn't list, then as the shop tells it. */
export function Pedidos({ catalogo, solapas }: { catalogo: Catalogo; solapas: ReactNode }) {
  const { envios, vinculoId, subido } = useTelefono();
  const { pedidos, generado } = catalogo;
  // Only a full list can have pushed older orders out, so below the limit this stays '' and
  // nothing is dropped for its age. The last entry is taken as the oldest.
  const desde = pedidos.length >= PEDIDOS_LISTADOS ? (pedidos.at(-1)?.fecha ?? '') : '';
  // One the shop hasn't taken stays in view. With the oldest listed at 10:00:00, one taken at
  // 10:00:30 is within the minute and is left out, while one taken at 10:02 is kept. Filtering
  // makes a new array, so reversing it leaves `envios` as it was.
  const sinListar = envios
    .filter(({ ref, mensaje }) => 'items' in mensaje && !pedidos.some((pedido) => pedido.ref === ref))
    // One that the PC took together with the oldest listed, or before it, simply fell off the end.
    .filter(({ tomado }) => !tomado || !desde || Date.parse(tomado) - Date.parse(desde) > 60_000)
    .reverse();
  // This catalogue can only tell about messages sent over the present link, so those of another go
  // straight to their ordinary status.
  const situacion = (envio: Envio) =>
    envio.vinculoId === vinculoId && deberiaFigurar(envio, generado, subido)
      ? NO_FIGURA
      : situacionDe(envio, vinculoId);
  /** What the customer was told. */
  const anotado = ({ ref, total }: PedidoDeCatalogo) =>
    envios.find((envio) => envio.ref === ref)?.totalCentavos ?? total;
  // An order with no total on this phone falls back to the shop's in `anotado`, so it never shows
  // as changed.
  return (
    <Pantalla primera titulo="Mis pedidos" subtitulo={catalogo.comercio} pie={solapas}>
      {sinListar.length + pedidos.length === 0 && (
        <Vacio>Todavía no tomaste pedidos. Elegí un cliente para empezar.</Vacio>
      )}
      {sinListar.map((envio) => (
        <TarjetaDeEnvio key={envio.ref} envio={envio} situacion={situacion(envio)} />
      ))}
      {pedidos.map((pedido) => (
        <article key={pedido.numero} className="tarjeta pila" aria-label={`Pedido de ${pedido.cliente}`}>
          <Dato que={<b>{pedido.cliente}</b>} detalle={`N.º ${pedido.numero} · ${cuando(pedido.fecha)}`}>
            {formatearDinero(pedido.total)}
          </Dato>
          <Insignia {...enElComercio(pedido)} />
          {anotado(pedido) !== pedido.total && (
            <Nota tono="espera">Cambió: lo anotaste por {formatearDinero(anotado(pedido))}.</Nota>
          )}
        </article>
      ))}
    </Pantalla>
  );
}

/**
 * States without an entry here get the neutral tone.
 */
const TONOS: Record<string, Situacion['tono']> = {
  espera: 'espera',
  parcial: 'espera',
  entregado: 'bien',
  no_entregado: 'mal',
  cancelado: 'mal',
};

function enElComercio({ estado }: PedidoDeCatalogo): Situacion {
  // A state this page has no name for still proves that the order arrived, so it says just that.
  if (!esClaveDe(NOMBRE_ESTADO_PEDIDO, estado)) return { texto: 'Llegó al comercio', tono: 'neutro' };
  return { texto: NOMBRE_ESTADO_PEDIDO[estado], tono: TONOS[estado] ?? 'neutro' };
}
