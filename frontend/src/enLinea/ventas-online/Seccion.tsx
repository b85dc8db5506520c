/*
 * The settings of the online stores: their connection, prices, listings and the stock they are
 * offered. `Tiendas` polls one state and passes it down to the cards, which draw from it and keep
 * only passing things of their own, such as an open dialog. The account part of that state,
 * `servidor`, may be missing, so the cards read it with care. Prices and stock are saved to the
 * same address, each card sending just its own part.
 */
import { Alert, Badge, Group, List, Switch, Text } from '@mantine/core';
import { IconCloudOff, IconCloudUpload, IconLink, IconPlugConnected, IconRefresh } from '@tabler/icons-react';
import { useState } from 'react';
import { useSearchParams } from 'wouter';
import type { EstadoTiendas } from '#servidor/lib/enLinea/tiendas/cuentas.ts';
import type { Lectura } from '#servidor/lib/enLinea/tiendas/publicaciones.ts';
import type { Sincronizacion } from '#servidor/lib/enLinea/tiendas/sincronizar.ts';
import { formatearNumero } from '#shared/formato.ts';
import {
  NOMBRE_TIENDA,
  type PrecioDeTienda,
  precioEnTienda,
  REDONDEOS_TIENDA,
  stockEnTienda,
  TIENDAS,
  TIENDAS_MINUTOS_STOCK,
  type Tienda,
} from '#shared/tiendas.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Ajustes } from '@/nucleo/componentes/Ajustes.tsx';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoNumero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { ConectarCuenta } from '@/nucleo/componentes/ConectarCuenta.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { SinServicio, useSinServicio } from '@/nucleo/componentes/SinServicio.tsx';
import { cuando, formatearCuantos } from '@/nucleo/formato.ts';
import { decir, useSesion } from '@/nucleo/sesion/sesion.ts';
import { ParaVincular } from './ParaVincular.tsx';

/**
 * Shared by the polling here and by `ConectarCuenta`, so that the dialog waits for the connection
 * on the same state that the cards draw.
 */
const ESTADO = '/tiendas?sinEsperar=1';
const SIN_CONEXION = 'No hay conexión con el servicio de Torvelo.';
const LO_ULTIMO = 'Esto es lo último que se supo de tus tiendas. Las ventas del local siguen igual.';

/**
 * At most one warning is drawn: having no service at all hides the one about the connection. The
 * listings card appears with a connected store, or with listings still to link even when none is
 * connected, so that these stay within reach.
 */
export default function Tiendas() {
  const sinServicio = useSinServicio();
  return (
    <Cargado consulta={useConsulta<EstadoTiendas>(ESTADO, undefined, { cada: 10_000 })}>
      {(estado) => (
        <>
          {sinServicio && <SinServicio>{LO_ULTIMO}</SinServicio>}
          {estado.sinConexion && !sinServicio && (
            <Alert color="orange" p="xs" flex="none" icon={<IconCloudOff size="1.125rem" aria-hidden />}>
              <b>{SIN_CONEXION}</b> {LO_ULTIMO}
            </Alert>
          )}
          {TIENDAS.map((tienda) => (
            <UnaTienda key={tienda} tienda={tienda} estado={estado} />
          ))}
          {(estado.paraVincular > 0 || TIENDAS.some((tienda) => estado.servidor?.[tienda].conectada)) && (
            <Publicaciones estado={estado} />
          )}
          <Stock estado={estado} />
        </>
      )}
    </Cargado>
  );
}

const publicaciones = (cuantas: number) => formatearCuantos(cuantas, 'publicación');

/**
 * In lower case because it goes in the middle of a sentence: "Hoy 09:05" becomes "hoy 09:05". Null
 * means that it has not happened yet.
 */
const ultimaVez = (instante: string | null) => (instante ? cuando(instante).toLowerCase() : 'todavía nunca');

interface PropsTienda {
  tienda: Tienda;
  estado: EstadoTiendas;
}

/**
 * The card of one store. Connecting takes several steps: the request answers with a URL, keeping
 * it opens `ConectarCuenta`, and closing that dialog may start the first reading of the listings.
 * Without permission to edit the settings, the card has no connection buttons.
 */
function UnaTienda({ tienda, estado }: PropsTienda) {
  const edita = useSesion().puede('configuracion', 'editar');
  const nombre = NOMBRE_TIENDA[tienda];
  // Undefined while the state has no `servidor`. The card then offers to connect, and the button
  // stays enabled, because only an explicit false in `habilitada` disables it.
  const cuenta = estado.servidor?.[tienda];
  // Doubles as the switch of the connection dialog: it is open while there is a URL, and clearing
  // it closes it.
  const [url, setUrl] = useState<string>();
  const conectar = useAccion((api) => api.post<{ url: string }>(`/tiendas/${tienda}/conectar`), {
    alTerminar: (respuesta) => setUrl(respuesta.url),
  });
  const desconectar = useAccion((api) => api.post(`/tiendas/${tienda}/desconectar`), {
    pregunta: {
      titulo: `¿Desconectar ${nombre}?`,
      texto:
        'La tienda sigue vendiendo, pero ya no recibe tu stock ni tus precios, y sus ventas no llegan acá. Lo que vinculaste queda guardado.',
      boton: 'Desconectar',
      peligro: true,
    },
    aviso: `Desconectaste ${nombre}`,
  });
  // The notice adds up the reading: 40 listings with 35 linked and 5 not would say 40 in all, 35
  // "vinculadas" and 5 "para vincular".
  const leer = useAccion((api) => api.post<Lectura>(`/tiendas/${tienda}/leer`), {
    aviso: (lectura) =>
      `${nombre} tiene ${publicaciones(lectura.publicaciones)}: ${formatearCuantos(lectura.vinculadas, 'vinculada')}, ${formatearNumero(lectura.sinVincular)} para vincular`,
  });
  return (
    <Tarjeta
      titulo={nombre}
      ayuda={<Cuenta tienda={tienda} estado={estado} />}
      acciones={
        edita &&
        (cuenta?.conectada ? (
          <>
            <Boton variant="subtle" color="red" loading={desconectar.ocupada} onClick={desconectar.hacer}>
              Desconectar
            </Boton>
            <Boton icono={IconRefresh} loading={leer.ocupada} onClick={leer.hacer}>
              Leer ahora
            </Boton>
          </>
        ) : (
          <Boton
            variant="filled"
            icono={IconPlugConnected}
            disabled={cuenta?.habilitada === false}
            loading={conectar.ocupada}
            onClick={conectar.hacer}
          >
            Conectar {nombre}
          </Boton>
        ))
      }
    >
      {cuenta?.conectada && (
        <Text size="sm">
          {publicaciones(estado.vinculados[tienda])} con tu stock y tu precio. Última lectura:{' '}
          {ultimaVez(estado.ultimaLectura[tienda])}.
        </Text>
      )}
      <Precio tienda={tienda} guardado={estado.config[tienda]} />
      {url && (
        <ConectarCuenta<EstadoTiendas>
          nombre={nombre}
          url={url}
          camino={ESTADO}
          conectada={({ servidor }) => servidor?.[tienda].conectada === true}
          novedad={({ sinConexion }) =>
            sinConexion && (
              <Text size="sm" c="orange">
                {SIN_CONEXION}
              </Text>
            )
          }
          alCerrar={() => {
            // The account is looked up in the state of the latest render, not in an answer from
            // the dialog. Someone who gives up halfway closes it without starting a reading, which
            // needs a connected store.
            setUrl(undefined);
            if (cuenta?.conectada) leer.hacer();
          }}
        />
      )}
    </Tarjeta>
  );
}

/**
 * Says how the store's account stands, from the most limiting case down: not enabled, not
 * connected, connected. The order matters, since a store that is not enabled would otherwise be
 * told to connect.
 */
function Cuenta({ tienda, estado }: PropsTienda) {
  const suyo = estado.servidor?.[tienda];
  // Compared with false on purpose: when the account is unknown, this falls through to the text
  // for a store without connection.
  if (suyo?.habilitada === false)
    return 'La conexión con la tienda todavía no está habilitada. Escribinos y la activamos.';
  // Also covers a missing account, so from here on `suyo` is known to exist.
  if (!suyo?.conectada)
    return 'Sin conectar. Al conectarla, lo publicado con un SKU igual a uno de tus códigos toma tu stock y tu precio.';
  return (
    <>
      Conectada{suyo.cuenta && `: ${suyo.cuenta}`}{' '}
      {suyo.prueba === true && (
        <Badge component="span" color="orange">
          De prueba: no vende de verdad
        </Badge>
      )}
    </>
  );
}

/**
 * An emptied number field gives null, and here empty means 0: `{ recargo: null }` is sent as `{
 * recargo: 0 }`. Only null and undefined are replaced, so a switch turned off still travels as
 * false.
 */
const vaciosEnCero = (cambios: object) =>
  Object.fromEntries(Object.entries(cambios).map(([clave, valor]) => [clave, valor ?? 0]));

/**
 * In centavos: 12.345 pesos.
 */
const PRECIO_DE_EJEMPLO = 1_234_500;

/**
 * 0 is a valid choice, the one that does not round, and needs its own words instead of "A $ 0".
 */
const REDONDEOS = REDONDEOS_TIENDA.map((valor) => ({
  valor,
  titulo: valor ? `A $ ${valor}` : 'Sin redondear',
}));

/**
 * What is saved goes under the store's own key, so one store's price does not touch the other's.
 * The example is worked out from the form's current data with the shared `precioEnTienda`, and
 * counts an empty surcharge as 0, just as it will be saved.
 */
function Precio({ tienda, guardado }: { tienda: Tienda; guardado: PrecioDeTienda }) {
  return (
    <Ajustes<{ recargo: number | null; redondeo: number }>
      guardado={guardado}
      guardar={(api, cambios) => api.put('/tiendas/config', { [tienda]: vaciosEnCero(cambios) })}
    >
      {(f) => (
        <>
          <Group align="start" gap="0.5rem 2rem">
            <CampoPorcentaje label="Recargo sobre tu precio" w="11rem" {...f.campo('recargo')} />
            <Eleccion<number> titulo="Redondear hacia arriba" opciones={REDONDEOS} {...f.campo('redondeo')} />
          </Group>
          <Text size="sm">
            Lo que en el local vale <Dinero centavos={PRECIO_DE_EJEMPLO} />, en {NOMBRE_TIENDA[tienda]} sale{' '}
            <Dinero
              fw={650}
              centavos={precioEnTienda(PRECIO_DE_EJEMPLO, { ...f.datos, recargo: f.datos.recargo ?? 0 })}
            />
            .
          </Text>
        </>
      )}
    </Ajustes>
  );
}

/**
 * Brings together what is pending with the listings: the ones to link, the changes that the stores
 * refused and the sales that wait. Linking and sending need permission to edit the settings; the
 * rest is shown to whoever sees the card. Sending is also disabled while there is no connection.
 */
function Publicaciones({ estado }: { estado: EstadoTiendas }) {
  const { puede, abre } = useSesion();
  const { paraVincular, problemas, ventasEsperando } = estado;
  // The start screen links here with `ver=vincular` to open the panel straight away. The address
  // counts only as the initial value, so closing the panel holds even though the parameter is
  // still there.
  const [vinculando, setVinculando] = useState(useSearchParams()[0].get('ver') === 'vincular');
  // A problem takes the place of the count: if the answer has one, the notice shows it as a
  // failure and does not say how many listings were accepted.
  const mandar = useAccion((api) => api.post<Sincronizacion>('/tiendas/sincronizar'), {
    alTerminar: ({ mandados, problema }) =>
      avisar(problema ?? `Las tiendas aceptaron ${publicaciones(mandados)}`, {
        falla: problema !== undefined,
      }),
  });
  return (
    <Tarjeta
      titulo="Publicaciones"
      ayuda={`Lo que cambia se manda solo cada ${TIENDAS_MINUTOS_STOCK} minutos, y pisa lo que se haya cambiado a mano en la tienda. Último envío: ${ultimaVez(estado.ultimaSincronizacion)}.`}
    >
      <Text size="sm" c={paraVincular > 0 ? 'orange' : undefined} fw={paraVincular > 0 ? 600 : undefined}>
        {paraVincular > 0
          ? decir(`Falta decir qué {producto} es en ${publicaciones(paraVincular)}.`)
          : 'No queda ninguna para vincular.'}
      </Text>
      {puede('configuracion', 'editar') && (
        <Group gap="xs">
          <Boton
            variant={paraVincular > 0 ? 'filled' : 'default'}
            icono={IconLink}
            tecla="F6"
            onClick={() => setVinculando(true)}
          >
            Vincular
          </Boton>
          <Boton
            icono={IconCloudUpload}
            tecla="F7"
            disabled={estado.sinConexion}
            loading={mandar.ocupada}
            onClick={mandar.hacer}
          >
            Mandar todo ahora
          </Boton>
        </Group>
      )}
      {problemas.length > 0 && (
        <Alert color="red" p="sm" role="note" title="Las tiendas no aceptaron estos cambios">
          <List size="sm">
            {problemas.map(({ tienda, texto }, lugar) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two listings may share their name and their refusal.
              <List.Item key={lugar}>
                {NOMBRE_TIENDA[tienda]} · {texto}
              </List.Item>
            ))}
          </List>
        </Alert>
      )}
      {ventasEsperando > 0 && (
        <Text size="sm">
          Hay {formatearCuantos(ventasEsperando, 'venta')} esperando en{' '}
          <Enlace a={abre('ventas-online') && '/ventas-online'}>Ventas online</Enlace>.
        </Text>
      )}
      {vinculando && <ParaVincular alCerrar={() => setVinculando(false)} />}
    </Tarjeta>
  );
}

const STOCK_DE_EJEMPLO = 10;

/**
 * Takes only its two fields out of the configuration, which also holds each store's prices, so
 * this form cannot send those back. The example follows the form's current reserve, with an empty
 * one counted as 0.
 */
function Stock({ estado: { config } }: { estado: EstadoTiendas }) {
  return (
    <Ajustes<{ reserva: number | null; soloMarcados: boolean }>
      guardado={{ reserva: config.reserva, soloMarcados: config.soloMarcados }}
      guardar={(api, cambios) => api.put('/tiendas/config', vaciosEnCero(cambios))}
    >
      {(f) => (
        <Tarjeta
          titulo="Stock que se publica"
          ayuda="Lo que ya está pedido o vendido online no se vuelve a ofrecer."
        >
          <CampoNumero label="Reserva para el local" w="11rem" {...f.campo('reserva')} />
          <Text size="sm">
            Si tenés {STOCK_DE_EJEMPLO} unidades, las tiendas muestran{' '}
            <b>{stockEnTienda(STOCK_DE_EJEMPLO, 0, f.datos.reserva ?? 0)}</b>. En un pack, la reserva cuenta
            packs.
          </Text>
          <Switch
            label={decir('Vender online sólo los {productos} marcados')}
            description="Se marcan en su ficha, en Tiendas online. Los demás quedan con stock 0 en las tiendas."
            {...f.marca('soloMarcados')}
          />
        </Tarjeta>
      )}
    </Ajustes>
  );
}
