/*
 * Settings for taking payments with Mercado Pago: linking the account, choosing which QR customers
 * scan and picking this till's Point. One query brings the account's state, which is handed down
 * whole to the cards; the two about QR and Point appear only once an account is linked. Linking
 * goes in two steps, first the address and then the URL that comes back for it, and both are held
 * by the account card. The QR and Point cards save their own forms, apart from each other.
 */
import { Alert, Badge, Group, NativeSelect, Switch, Text } from '@mantine/core';
import { IconAlertTriangle, IconQrcode } from '@tabler/icons-react';
import { useState } from 'react';
import type { EstadoMercadoPago } from '#servidor/lib/enLinea/mercadoPago/cuenta.ts';
import type { TerminalMp } from '#shared/mercadoPago.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { comoRechazo } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Ajustes } from '@/nucleo/componentes/Ajustes.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { ConectarCuenta } from '@/nucleo/componentes/ConectarCuenta.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { Cargado, Rechazo } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { SinServicio, useSinServicio } from '@/nucleo/componentes/SinServicio.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Cartel } from './Cartel.tsx';
import { Direccion } from './Direccion.tsx';

export default function MercadoPago() {
  const consulta = useConsulta<EstadoMercadoPago>('/mercadopago');
  return (
    <Cargado consulta={consulta}>
      {(estado) => (
        <>
          <Cuenta estado={estado} preguntando={consulta.isFetching} alPreguntar={consulta.refetch} />
          {estado.conectado && <ComoPaga {...estado} />}
          {estado.conectado && <Point {...estado} />}
        </>
      )}
    </Cargado>
  );
}

/**
 * The state comes from the parent's query, and asking again refetches that same query, so the
 * other cards are brought up to date too.
 */
interface PropsCuenta {
  estado: EstadoMercadoPago;
  preguntando: boolean;
  alPreguntar(): unknown;
}

/**
 * To link, Direccion hands its URL to setUrl, and that opens ConectarCuenta. The URL lives here
 * because Direccion is unmounted when it closes. With an account already linked, the same address
 * dialog corrects the address and no URL comes out of it.
 */
function Cuenta({ estado, preguntando, alPreguntar }: PropsCuenta) {
  const { habilitado, conectado, cuenta, prueba, sinConexion } = estado;
  // Hides the buttons that change the account. «Probar de nuevo» doesn't depend on it, since it
  // just reads the state again.
  const edita = useSesion().puede('configuracion', 'editar');
  const [conDireccion, setConDireccion] = useState(false);
  const [url, setUrl] = useState<string>();
  const desconectar = useAccion((api) => api.post('/mercadopago/desconectar'), {
    aviso: 'Se desconectó la cuenta de Mercado Pago',
    pregunta: {
      titulo: '¿Desconectar Mercado Pago?',
      texto:
        'Ninguna caja va a poder cobrar ni devolver plata con esta cuenta hasta que la conectes de nuevo.',
      boton: 'Desconectar',
      peligro: true,
    },
  });
  return (
    <Tarjeta
      titulo="Cobro con Mercado Pago"
      ayuda="Cobrá con QR o con Point desde la caja: la venta se registra sola cuando entra el pago."
    >
      <Group gap="xs">
        <Badge color={conectado ? 'green' : 'gray'}>{conectado ? 'Conectada' : 'Sin conectar'}</Badge>
        {conectado && <Text fw={600}>{cuenta}</Text>}
        {conectado && prueba && <Badge color="orange">Cuenta de prueba: no entra plata de verdad</Badge>}
      </Group>
      <Novedades {...estado} />
      <Group gap="xs">
        {edita && habilitado && !conectado && (
          <Boton variant="filled" disabled={sinConexion} onClick={() => setConDireccion(true)}>
            Conectar la cuenta
          </Boton>
        )}
        {edita && conectado && (
          <>
            <Boton disabled={sinConexion} onClick={() => setConDireccion(true)}>
              Corregir la dirección
            </Boton>
            <Boton disabled={sinConexion} loading={desconectar.ocupada} onClick={desconectar.hacer}>
              Desconectar
            </Boton>
          </>
        )}
        {(sinConexion || !habilitado) && (
          <Boton loading={preguntando} onClick={alPreguntar}>
            Probar de nuevo
          </Boton>
        )}
      </Group>
      {conDireccion && (
        <Direccion corrige={conectado} alConectar={setUrl} alCerrar={() => setConDireccion(false)} />
      )}
      {url && (
        <ConectarCuenta<EstadoMercadoPago>
          nombre="Mercado Pago"
          url={url}
          camino="/mercadopago"
          conectada={(ahora) => ahora.conectado}
          novedad={(ahora) => <Novedades {...ahora} />}
          alCerrar={() => setUrl(undefined)}
        />
      )}
    </Tarjeta>
  );
}

/**
 * Turns the account's state into warnings, several at once if they apply. It is drawn both in the
 * card and inside ConectarCuenta, there with the state that ConectarCuenta passes to it.
 */
function Novedades({ habilitado, conectado, ultimoIntento, problemaLocal, sinConexion }: EstadoMercadoPago) {
  // When this is true, SinServicio takes the place of the warning about the connection, so the
  // same outage isn't told twice.
  const sinServicio = useSinServicio();
  const ultimo = 'Esto es lo último que se supo de la cuenta.';
  // An entry is either a pair of title and detail or a falsy value, which the Array.isArray filter
  // drops. The title is also the React key, so two entries mustn't share one. With no connection,
  // the warning about not being enabled is held back; a failed attempt shows just while no account
  // is linked, so an old ultimoIntento goes quiet after a successful one.
  const novedades = [
    sinConexion && !sinServicio && ['No hay conexión con Mercado Pago.', ultimo],
    !sinConexion &&
      !habilitado && [
        'La conexión con Mercado Pago todavía no está habilitada.',
        'Escribinos y la activamos.',
      ],
    !conectado &&
      ultimoIntento && [
        'No se pudo conectar la cuenta.',
        `${ultimoIntento} Empezá otra vez con «Conectar la cuenta».`,
      ],
    problemaLocal && ['Mercado Pago no aceptó la dirección del local.', problemaLocal],
  ];
  return (
    <>
      {sinConexion && sinServicio && <SinServicio>{ultimo}</SinServicio>}
      {novedades.filter(Array.isArray).map(([que, detalle]) => (
        <Alert key={que} color="orange" p="xs" icon={<IconAlertTriangle size="1.125rem" aria-hidden />}>
          <b>{que}</b> {detalle}
        </Alert>
      ))}
    </>
  );
}

/**
 * The mode is saved to the same path as the switch in Point, but this form starts from modo alone,
 * and that one from tarjetasConPoint alone.
 */
function ComoPaga({ modo }: EstadoMercadoPago) {
  // Cartel is mounted only while this is true, so the sign's data isn't asked for until somebody
  // opens it.
  const [conCartel, setConCartel] = useState(false);
  return (
    <Tarjeta titulo="Pagos con QR">
      <Ajustes guardado={{ modo }} guardar={(api, datos) => api.put('/mercadopago/modo', datos)}>
        {({ campo }) => (
          <Eleccion
            titulo="Qué escanea el cliente"
            ayuda="Vale para todas las cajas."
            opciones={[
              { valor: 'pantalla', titulo: 'El QR de la pantalla', detalle: 'Uno para cada venta.' },
              {
                valor: 'mostrador',
                titulo: 'El cartel del mostrador',
                detalle: 'Impreso, uno para cada caja.',
              },
              { valor: 'ambos', titulo: 'Cualquiera de los dos' },
            ]}
            {...campo('modo')}
          />
        )}
      </Ajustes>
      <Group>
        <Boton icono={IconQrcode} onClick={() => setConCartel(true)}>
          Imprimir el cartel de esta caja
        </Boton>
      </Group>
      {conCartel && <Cartel alCerrar={() => setConCartel(false)} />}
    </Tarjeta>
  );
}

/**
 * Two separate forms: which Point this till uses, and, once one is saved, whether cards go through
 * it. The switch depends on the saved Point, not on what is selected in the list and still
 * unsaved.
 */
function Point({ point, tarjetasConPoint, sinConexion }: EstadoMercadoPago) {
  const edita = useSesion().puede('configuracion', 'editar');
  // The list of terminals is requested only for someone who may edit and while there is a
  // connection. In the other cases the path is null, and the select has to make do with the saved
  // Point.
  const { data, error } = useConsulta<TerminalMp[]>(edita && !sinConexion ? '/mercadopago/terminales' : null);
  // Comparing lengths tells whether the saved Point is in the list. With A, B, C and B saved,
  // otros has 2 of 3, so the list is used as it came. With D saved, otros keeps the 3, and D is
  // put in front. With no list yet, 0 equals 0 and the saved one stands alone.
  const otros = data?.filter(({ id }) => id !== point?.id) ?? [];
  // In the account's order, so that the arrows go through them; the chosen one stays even if it is gone from there.
  const terminales = point && otros.length === (data?.length ?? 0) ? [point, ...otros] : (data ?? []);
  // An empty id stands for «Ninguno», in the saved value as in the option. The text about an
  // account without terminals needs a list that arrived empty; while data is undefined it isn't
  // shown.
  return (
    <Tarjeta titulo="Point de esta caja" ayuda="El importe le llega solo al Point, sin tipearlo.">
      <Ajustes
        guardado={{ id: point?.id ?? '' }}
        guardar={(api, datos) => api.put('/mercadopago/point', datos)}
      >
        {({ texto }) => (
          <NativeSelect
            label="Point"
            description={data?.length === 0 && 'Esta cuenta de Mercado Pago no tiene ninguno.'}
            maw="22rem"
            data={[
              { value: '', label: 'Ninguno' },
              ...terminales.map(({ id, nombre }) => ({ value: id, label: nombre })),
            ]}
            {...texto('id')}
          />
        )}
      </Ajustes>
      <Rechazo error={error && comoRechazo(error)} />
      {point && (
        <Ajustes
          guardado={{ tarjetasConPoint }}
          guardar={(api, datos) => api.put('/mercadopago/modo', datos)}
        >
          {({ marca }) => (
            <Switch
              label="Cobrar débito y crédito con este Point"
              description="Apagalo si en esta caja las tarjetas pasan por otro aparato."
              {...marca('tarjetasConPoint')}
            />
          )}
        </Ajustes>
      )}
    </Tarjeta>
  );
}
