/*
 * Lists the two kinds of sale that a register still has to settle: those made offline and not yet
 * sent, and those charged just as the connection dropped, whose result is unknown. In both lists a
 * refused sale carries an `error`, and that text is what opens the manual ways out: do it again at
 * the counter or discard it. The first kind is polled here, the second comes from
 * `useSinConfirmar`. Both go back to the counter through `irAlMostrador` and share the same row,
 * `UnaVenta`.
 */
import { Divider, Group, Stack, Text, TextInput } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { navigate } from 'wouter/use-browser-location';
import type {
  CajaConectada,
  EstadoPuesto,
  VentaParaCargar,
  VentaPendiente,
} from '#servidor/red/terminal/tipos.ts';
import { formatearDinero } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { detalleAbierto, notarPuesto } from '@/nucleo/puesto/estado.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { type Borrador, esBorrador } from '@/ventas/vender/cuentas/borrador.ts';
import { caminoSinConfirmar, useSinConfirmar } from '@/ventas/vender/mostrador/sinConfirmar.ts';

/** A day without connection leaves hundreds, and only the refused ones need anybody. */
const A_LA_VISTA = 30;

/** The sales made without connection that the main PC doesn't have. */
export function Pendientes({ pendientes, conectado, ultimoError }: EstadoPuesto) {
  const { esDueno } = useSesion().usuario;
  // Polled every 3 seconds, so that sales leave the list as they are sent without anybody touching
  // it.
  const consulta = useConsulta<VentaPendiente[]>('/caja-conectada/pendientes', undefined, { cada: 3000 });
  const [descartando, setDescartando] = useState<VentaPendiente | null>(null);
  // Brings a refused sale back to the counter. Its lines are requested first, and the `id` and
  // total go along with them to `cargarDeNuevo`.
  const cargar = useAccion(async (api, { id, totalCentavos }: VentaPendiente) => {
    const venta = await api.get<VentaParaCargar>(
      `/caja-conectada/pendientes/${encodeURIComponent(id)}/renglones`,
    );
    // Checked before `irAlMostrador`, so with nothing left to load the user stays on this list and
    // reads why.
    if (venta.renglones.length === 0) throw NADA_QUE_CARGAR;
    (await irAlMostrador()).cargarDeNuevo(id, totalCentavos, venta);
  });
  // Placed after the hooks because React needs them called in the same order on every render, also
  // when there is nothing to show.
  if (pendientes === 0) return null;

  // Refused sales go first, because the list is cut at 30 and one further down would be out of
  // reach. The comparison gives 0 to a refused sale and 1 to a waiting one, so errors of null,
  // "x", null come out as "x", null, null. The sort is stable, which keeps the order within each
  // group, and `toSorted` returns a copy, leaving the query's own data untouched.
  const ventas = consulta.data?.toSorted((a, b) => Number(a.error === null) - Number(b.error === null)) ?? [];
  return (
    <Tarjeta
      titulo="Ventas que esperan"
      ayuda={
        ventas.some(({ error }) => error)
          ? 'Las que la PC principal no acepta, el dueño las carga de nuevo o las descarta.'
          : conectado && ultimoError
            ? `${ultimoError}. Después se mandan solas.`
            : 'Se hicieron sin conexión. Se mandan solas cuando vuelve.'
      }
    >
      <Cargado consulta={consulta}>
        {() => (
          <Ventas>
            {ventas.slice(0, A_LA_VISTA).map((venta) => (
              <UnaVenta key={venta.id} {...venta}>
                {venta.error && esDueno && (
                  <>
                    {conectado && (
                      <Boton size="xs" onClick={() => cargar.hacer(venta)}>
                        Cargar de nuevo
                      </Boton>
                    )}
                    <Boton size="xs" onClick={() => setDescartando(venta)}>
                      Descartar
                    </Boton>
                  </>
                )}
              </UnaVenta>
            ))}
          </Ventas>
        )}
      </Cargado>
      {ventas.length > A_LA_VISTA && (
        <Text size="sm" c="dimmed">
          Y {ventas.length - A_LA_VISTA} más.
        </Text>
      )}
      {descartando && <Descartar venta={descartando} alCerrar={() => setDescartando(null)} />}
    </Tarjeta>
  );
}

/**
 * Names both steps because the sale stays in the list after failing to load: it still has to be
 * discarded by hand.
 */
const NADA_QUE_CARGAR = new ErrorApi(
  'Ya no se vende nada de lo que llevaba esa venta.',
  'Hacela a mano en Vender, y después descartá esta.',
);

/**
 * The module is imported before anything moves: if it can't be loaded, the panel stays open and
 * the page doesn't change. Then the panel is closed, as it would cover the counter. Callers get
 * the module back and run their own function only after the navigation.
 */
async function irAlMostrador() {
  const mostrador = await import('./cargarDeNuevo.ts');
  detalleAbierto.poner(false);
  navigate('/vender');
  return mostrador;
}

/**
 * Mounted only while a sale is chosen, so the reason starts empty for each one.
 */
function Descartar({ venta, alCerrar }: { venta: VentaPendiente; alCerrar(): void }) {
  const [motivo, setMotivo] = useState('');
  // The dialog closes through `alTerminar`, that is, once the request is done. The whole action is
  // also spread into `enviar`, which is how the dialog's button runs it.
  const descartar = useAccion(
    (api) => api.post(`/caja-conectada/pendientes/${encodeURIComponent(venta.id)}/descartar`, { motivo }),
    { aviso: 'Venta descartada', enFormulario: true, alTerminar: alCerrar },
  );
  return (
    <Dialogo
      titulo={`¿Descartar la venta de ${formatearDinero(venta.totalCentavos)}?`}
      subtitulo={venta.articulos.join(', ')}
      alCerrar={alCerrar}
      enviar={{ texto: 'Descartar', peligro: true, ...descartar }}
    >
      <Text size="sm">No va a llegar a la PC principal: no cuenta en la caja ni descuenta el stock.</Text>
      <TextInput
        label="Por qué la descartás"
        placeholder="La cargué a mano en la PC principal"
        maxLength={200}
        value={motivo}
        onChange={(evento) => setMotivo(evento.currentTarget.value)}
      />
    </Dialogo>
  );
}

/** The sales whose answer was lost, and that this register couldn't make by itself. */
export function EnDuda({ conectado, quitada, sinConfirmar }: EstadoPuesto) {
  // Doing the sale again needs a refusal, a connection, the `ventas` permission and a draft that
  // `esBorrador` recognises. Discarding is for the owner, and only when the sale was refused or
  // the register was removed. While neither is so, the sale may still be confirmed by itself, and
  // no button is offered.
  const { puede, usuario } = useSesion();
  // The query is enabled only when the state counts some unconfirmed sale; until it has data the
  // list is empty and the card stays hidden.
  const ventas = useSinConfirmar(sinConfirmar > 0).data ?? [];
  const retomar = useAccion(async (_, venta: Borrador) => (await irAlMostrador()).retomarEnDuda(venta));
  // The answer is the register's new state, and `notarPuesto` receives it directly, without
  // waiting for the next check.
  const descartar = useAccion((api, id: string) => api.delete<CajaConectada>(caminoSinConfirmar(id)), {
    pregunta: {
      titulo: '¿Descartar esta venta?',
      texto:
        'Esta caja no la manda más. Si el cliente se llevó las cosas y no está en Ventas, hay que hacerla de nuevo.',
      boton: 'Descartar',
      peligro: true,
    },
    alTerminar: notarPuesto,
  });
  // Also keeps the test below meaningful: `every` is true for an empty list, which would announce
  // refused sales where there are none.
  if (ventas.length === 0) return null;
  // The help text goes from the most certain case to the least: all refused, so none is
  // registered; register removed, so somebody has to look at the main PC; otherwise they confirm
  // themselves. A single sale without `error` is enough to leave the first case.
  return (
    <Tarjeta
      titulo="Ventas sin confirmar"
      ayuda={
        ventas.every(({ error }) => error)
          ? 'Se cortó la conexión al cobrarlas, y la PC principal no las aceptó: no están registradas.'
          : quitada
            ? 'Se cortó la conexión al cobrarlas. Fijate en Ventas de la PC principal si llegaron, antes de descartarlas.'
            : 'Se cortó la conexión al cobrarlas. Se confirman solas cuando vuelve: no las cobres de nuevo.'
      }
    >
      <Ventas>
        {ventas.map(({ id, borrador, ...venta }) => (
          <UnaVenta key={id} {...venta}>
            {venta.error && conectado && puede('ventas') && esBorrador(borrador) && (
              <Boton size="xs" onClick={() => retomar.hacer(borrador)}>
                Cobrarla de nuevo
              </Boton>
            )}
            {(venta.error || quitada) && usuario.esDueno && (
              <Boton size="xs" onClick={() => descartar.hacer(id)}>
                Descartar
              </Boton>
            )}
          </UnaVenta>
        ))}
      </Ventas>
    </Tarjeta>
  );
}

function Ventas({ children }: { children: ReactNode }) {
  return (
    <Stack component="ul" gap="xs" m={0} p={0}>
      {children}
    </Stack>
  );
}

/**
 * Leaves out `id` and `intentos`, which the row doesn't use. That lets `EnDuda`, which takes `id`
 * off for the key, share it with `Pendientes`.
 */
interface PropsVenta extends Omit<VentaPendiente, 'id' | 'intentos'> {
  /** What can be done with it. */
  children: ReactNode;
}

/**
 * The reason for a refusal and the buttons share the lower line: the text takes the free width,
 * and without it the buttons stay at the right edge.
 */
function UnaVenta({ fecha, totalCentavos, articulos, error, children }: PropsVenta) {
  return (
    <Stack component="li" gap="0.25rem" fz="sm">
      <Divider mb="0.25rem" />
      <Group align="baseline" wrap="nowrap">
        <Text inherit flex={1}>
          {articulos.join(', ')}
        </Text>
        <Text size="xs" c="dimmed" flex="none">
          {cuando(fecha)}
        </Text>
        <Dinero centavos={totalCentavos} fw={600} />
      </Group>
      <Group gap="xs" justify="flex-end">
        {error && (
          <Text inherit c="red" flex="1 1 14rem">
            {error}
          </Text>
        )}
        {children}
      </Group>
    </Stack>
  );
}
