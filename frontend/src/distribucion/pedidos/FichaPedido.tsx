/*
 * Shows one order and offers whatever its state and the session's permissions allow. The order is
 * read once at the top and handed down, and the buttons, warnings and dialogs are derived from it
 * rather than from copies. Simple moves between stages post straight away, while authorizing,
 * preparing, delivering, changing and cancelling first open a dialog. Delivery can go two ways, by
 * the dialog here or by taking the order to the selling screen, and both depend on the same
 * condition.
 */
import { Alert, Text, TextInput } from '@mantine/core';
import {
  IconArrowBackUp,
  IconBuildingStore,
  IconChecks,
  IconLockOpen,
  IconPackageExport,
  IconPencil,
} from '@tabler/icons-react';
import { useState } from 'react';
import type { Pedido, RenglonDePedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import {
  ESTADOS_PEDIDO_ABIERTOS,
  ESTADOS_PEDIDO_ENTREGABLES,
  estadoDePedido,
} from '#shared/distribuidora.ts';
import { formatearDinero, formatearNumero, juntar } from '#shared/formato.ts';
import { direccionCliente } from '@/clientes/direccion.ts';
import { tituloSaldo } from '@/clientes/saldo.ts';
import { abrirEnVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { BotonQuitar, Ficha, Filas, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { cuando, decirDia, formatearCantidad } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { AlMostrador, EnlaceVenta, FilaArticulo } from '@/ventas/papeles/enFicha.tsx';
import type { PropsFicha } from '@/ventas/papeles/Papeles.tsx';
import { comoImpreso } from '@/ventas/papeles/textos.ts';
import { EntregarPedido } from './EntregarPedido.tsx';
import { CambiarPedido } from './FormularioPedido.tsx';
import { PasaElTope } from './PasaElTope.tsx';
import { Preparar } from './Preparar.tsx';
import { comprobanteDe, mensajeDe, tituloDe } from './papel.tsx';

/**
 * Leida takes care of the time before the order is there, so Detalle can count on having one.
 * `clave` is turned into a number before it goes into the path.
 */
export function FichaPedido({ clave, alCerrar }: PropsFicha) {
  return (
    <Leida consulta={useConsulta<Pedido>(`/pedidos/${Number(clave)}`)} titulo="Pedido" alCerrar={alCerrar}>
      {(pedido) => <Detalle pedido={pedido} alCerrar={alCerrar} />}
    </Leida>
  );
}

/**
 * An order on a route sheet is excluded even if its state allows delivery. Both the 'Cobrar' and
 * 'Entregar' buttons rely on this, so they appear and disappear together for someone who may edit
 * orders.
 */
const seEntregaAparte = ({ estado, hojaId }: Pedido) =>
  ESTADOS_PEDIDO_ENTREGABLES.includes(estado) && hojaId === null;

/**
 * The balance is shown without its sign, so the title, chosen from the signed figure, has to tell
 * which way it goes. A null limit means there is none, whereas 0 is a real limit and is displayed
 * as such. The balance turns red on `pasaTopeCentavos`, not by comparing debt and limit here.
 */
function Detalle({ pedido, alCerrar }: { pedido: Pedido; alCerrar(): void }) {
  const sesion = useSesion();
  const {
    id,
    deudaCentavos: deuda,
    topeCentavos: tope,
    faltantes,
    autorizado,
    hojaNumero,
    ventaNumero,
  } = pedido;
  const [cancelando, setCancelando] = useState(false);
  // Cancelling requires an open order as well as permission to edit orders.
  const abierto = ESTADOS_PEDIDO_ABIERTOS.includes(pedido.estado);
  return (
    <Ficha
      titulo={`${tituloDe(pedido)} · ${pedido.cliente}`}
      estado={estadoDePedido(pedido)}
      detalle={`Entrega: ${decirDia(pedido.entrega).toLowerCase()}`}
      alCerrar={alCerrar}
      cifras={
        <>
          <Cifra titulo="Total del pedido">
            <Dinero centavos={pedido.totalCentavos} />
          </Cifra>
          <Cifra
            titulo={tituloSaldo(deuda, 'Saldo de su cuenta')}
            color={pedido.pasaTopeCentavos > 0 ? 'red' : undefined}
            detalle={tope === null ? 'Sin tope' : `Su tope es ${formatearDinero(tope)}`}
          >
            <Dinero centavos={Math.abs(deuda)} />
          </Cifra>
        </>
      }
      acciones={<Acciones pedido={pedido} />}
      quitar={
        abierto &&
        sesion.puede('pedidos', 'editar') && (
          <BotonQuitar tecla="Delete" onClick={() => setCancelando(true)}>
            Cancelar
          </BotonQuitar>
        )
      }
      papel={
        <Entregar
          comprobante={comprobanteDe(pedido)}
          mensaje={mensajeDe(pedido, sesion.comercio.nombre)}
          telefono={pedido.telefono}
        />
      }
      principal={
        seEntregaAparte(pedido) && (
          <AlMostrador onClick={() => abrirEnVender('pedido', id)}>Cobrar</AlMostrador>
        )
      }
    >
      {faltantes.length > 0 && (
        <Alert color="orange" p="xs" role="note">
          <b>No alcanza el stock libre.</b>{' '}
          {faltantes
            .map((f) => `${f.nombre}: pide ${formatearNumero(f.pide)}, hay ${formatearNumero(f.libre)}`)
            .join('. ')}
          .
        </Alert>
      )}
      <Filas titulo={sesion.decir('{Productos}')}>
        {pedido.items.map((item) => (
          <FilaArticulo key={item.id} renglon={comoImpreso(item)} mas={loEntregado(item)} />
        ))}
      </Filas>
      <Notas>{pedido.notas}</Notas>
      <div>
        <Dato titulo="Cliente">
          <Enlace a={direccionCliente(sesion, pedido.clienteId)}>{pedido.cliente}</Enlace>
        </Dato>
        <Dato titulo="Dirección">{juntar(pedido.direccion, pedido.zona)}</Dato>
        <Dato titulo="Teléfono">{pedido.telefono}</Dato>
        <Dato titulo="Hoja de ruta">
          {hojaNumero !== null && (
            <Enlace a={sesion.abre('reparto') && `/reparto/${pedido.hojaId}`}>N.º {hojaNumero}</Enlace>
          )}
        </Dato>
        <Dato titulo="Su venta">
          {ventaNumero !== null && <EnlaceVenta numero={ventaNumero} id={pedido.ventaId} />}
        </Dato>
        <Dato titulo="Lista de precios">{pedido.lista}</Dato>
        <Dato titulo="Preventista">{pedido.preventista}</Dato>
        <Dato titulo="Autorizó pasar el tope">
          {autorizado && `${autorizado.usuario} · ${cuando(autorizado.fecha)}`}
        </Dato>
        <Dato
          titulo={pedido.origen === 'celular' ? 'Llegó del celular de' : 'Lo anotó'}
        >{`${pedido.usuario} · ${cuando(pedido.fecha)}`}</Dato>
      </div>
      {cancelando && <Cancelar pedido={pedido} alCerrar={() => setCancelando(false)} />}
    </Ficha>
  );
}

/**
 * Speaks up only when the delivery differs from the order. Null means no delivered quantity is
 * recorded, which is not the same as 0: for 10 ordered, null and 10 show nothing, 6 shows
 * 'entregado' with that quantity, and 0 shows 'no se entregó'.
 */
function loEntregado({ entregada, cantidad, unidad }: RenglonDePedido) {
  if (entregada === null || entregada === cantidad) return null;
  return (
    <Text span inherit c="orange">
      {entregada === 0 ? 'no se entregó' : `entregado: ${formatearCantidad(entregada, unidad)}`}
    </Text>
  );
}

/**
 * The keys are the stage values sent to the server, and the texts finish the notice, as in 'El
 * pedido N.º 7 volvió a Preparados'. `pasar` takes its argument type from these keys, so a new
 * stage has to be added here before it can be used.
 */
const ETAPAS = {
  retira: 'queda para retirar',
  preparado: 'volvió a Preparados',
  armar: 'volvió a Pendientes',
};

/**
 * Works out the buttons for the order's current state and holds the dialogs they open. Moving
 * between stages needs no dialog, because the action can be undone from its notice.
 */
function Acciones({ pedido }: { pedido: Pedido }) {
  const { id, numero, estado, hojaId } = pedido;
  const edita = useSesion().puede('pedidos', 'editar');
  // A single value for the four dialogs, so no two can be open at once; null means none.
  const [haciendo, setHaciendo] = useState<'autorizar' | 'preparar' | 'entregar' | 'cambiar' | null>(null);
  const cerrar = () => setHaciendo(null);
  const autorizar = useAccion(
    (api, consentimiento: object) => api.post(`/pedidos/${id}/autorizar`, consentimiento),
    {
      aviso: `Pedido N.º ${numero} autorizado`,
      // Whoever may lend more needn't be able to change orders.
      deshacer: edita,
      enFormulario: true,
      alTerminar: cerrar,
    },
  );
  const pasar = useAccion((api, a: keyof typeof ETAPAS) => api.post(`/pedidos/${id}/etapa`, { a }), {
    aviso: (_, a) => `El pedido N.º ${numero} ${ETAPAS[a]}`,
    deshacer: true,
  });
  // Has to stay below the hooks, since React needs them to run in the same order on each render. A
  // closed order gets no buttons. Without edit permission something is shown only in 'espera',
  // where authorizing is still possible.
  if (!ESTADOS_PEDIDO_ABIERTOS.includes(estado) || (!edita && estado !== 'espera')) return null;

  // Prepared and not yet on a route sheet: only then can it be set aside for pickup. From
  // 'preparado', going back to pending also requires this.
  const suelto = estado === 'preparado' && hojaId === null;
  // Entries whose condition fails are false and get filtered out at the end. 'Para retirar' and 'A
  // preparados' can share the R key because one needs 'preparado' and the other 'retira'. An
  // editor who opens an order in 'retira' gets 'Cambiar', 'A preparados' and 'A pendientes', plus
  // 'Entregar' if it can be delivered separately.
  const botones = [
    edita && { texto: 'Cambiar', tecla: 'F3', icono: IconPencil, hacer: () => setHaciendo('cambiar') },
    estado === 'espera' && {
      texto: 'Autorizar',
      tecla: 'A',
      icono: IconLockOpen,
      // Kept outside the `edita` group on purpose of permissions: someone who can't edit orders
      // sees this button and no other.
      hacer: () => setHaciendo('autorizar'),
    },
    ...(edita
      ? [
          estado === 'armar' && {
            texto: 'Preparar',
            tecla: 'P',
            icono: IconChecks,
            hacer: () => setHaciendo('preparar'),
          },
          seEntregaAparte(pedido) && {
            texto: 'Entregar',
            tecla: 'N',
            icono: IconPackageExport,
            hacer: () => setHaciendo('entregar'),
          },
          suelto && {
            texto: 'Para retirar',
            tecla: 'R',
            icono: IconBuildingStore,
            hacer: () => pasar.hacer('retira'),
          },
          estado === 'retira' && {
            texto: 'A preparados',
            tecla: 'R',
            icono: IconArrowBackUp,
            hacer: () => pasar.hacer('preparado'),
          },
          (suelto || estado === 'retira') && {
            texto: 'A pendientes',
            tecla: 'V',
            icono: IconArrowBackUp,
            hacer: () => pasar.hacer('armar'),
          },
        ]
      : []),
  ].filter((boton) => boton !== false);
  // `texto` serves as key, so the labels must stay distinct. What remains after taking out the
  // label and the handler, the shortcut and the icon, goes to the button as props.
  return (
    <>
      {botones.map(({ texto, hacer, ...boton }) => (
        <Boton key={texto} onClick={hacer} {...boton}>
          {texto}
        </Boton>
      ))}
      {haciendo === 'autorizar' && (
        <PasaElTope cliente={pedido.cliente} excesoCentavos={0} accion={autorizar} alCerrar={cerrar} />
      )}
      {haciendo === 'preparar' && <Preparar ids={[id]} alCerrar={cerrar} />}
      {haciendo === 'entregar' && <EntregarPedido pedido={pedido} alCerrar={cerrar} />}
      {haciendo === 'cambiar' && <CambiarPedido pedido={pedido} alGuardar={cerrar} alCerrar={cerrar} />}
    </>
  );
}

/**
 * Cancelling doesn't take the order off its route sheet, so when it is on one the subtitle tells
 * the user to do that afterwards.
 */
function Cancelar({ pedido: { id, numero, hojaNumero }, alCerrar }: { pedido: Pedido; alCerrar(): void }) {
  // Optional: left blank, it is sent as an empty string.
  const [motivo, setMotivo] = useState('');
  const cancelar = useAccion((api) => api.post(`/pedidos/${id}/cancelar`, { motivo }), {
    aviso: `Pedido N.º ${numero} cancelado`,
    deshacer: true,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  return (
    <Dialogo
      titulo={`Cancelar el pedido N.º ${numero}`}
      subtitulo={hojaNumero !== null && `Después sacalo de la hoja de ruta N.º ${hojaNumero}.`}
      alCerrar={alCerrar}
      enviar={{ texto: 'Cancelar el pedido', peligro: true, ...cancelar }}
    >
      <TextInput
        label="Motivo"
        placeholder="Si querés"
        maxLength={120}
        value={motivo}
        onChange={({ currentTarget }) => setMotivo(currentTarget.value)}
      />
    </Dialogo>
  );
}
