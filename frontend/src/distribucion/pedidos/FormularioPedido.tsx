/*
 * Takes a new order or changes an existing one, in one form over the sales draft. To change one,
 * the lines are first read back with their products, and the form opens when they have arrived.
 * From then on the lines live in the draft and the rest in the form's fields; the total comes from
 * both, and with the customer's balance and other open orders it gives the excess over the limit.
 * That excess decides whether saving goes straight to the service or first opens the question
 * about authorization, which saves through the same action.
 */
import { NativeSelect, Text } from '@mantine/core';
import { useQuery } from '@tanstack/react-query';
import { useId, useRef, useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Pedido, ResumenPedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import { ESTADOS_PEDIDO_ABIERTOS, proximoDiaEntrega } from '#shared/distribuidora.ts';
import { sumarPor } from '#shared/tablas.ts';
import { articuloDe } from '@/catalogo/articulos.ts';
import { useListasDeClientes } from '@/catalogo/catalogos.ts';
import { leerFicha } from '@/catalogo/leer.ts';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { tituloSaldo } from '@/clientes/saldo.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useAlDia, useConsulta } from '@/nucleo/api/consultas.ts';
import { Tecla } from '@/nucleo/componentes/Boton.tsx';
import { CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Leida } from '@/nucleo/componentes/Ficha.tsx';
import { comoOpciones, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { usePersonas } from '@/nucleo/sesion/personas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { CampoNotas } from '@/ventas/papeles/Campos.tsx';
import { Redaccion, useBorrador } from '@/ventas/papeles/Redaccion.tsx';
import { precioDe, type Renglon, renglonDe, subtotalDe } from '@/ventas/papeles/renglones.ts';
import { useStockLibre } from './libre.tsx';
import { PasaElTope } from './PasaElTope.tsx';

interface Props {
  alGuardar(pedido: Pedido): void;
  alCerrar(): void;
}

/**
 * Spread into the request it adds no field, so the order goes without any consent.
 */
const SIN_AUTORIZAR = {};

/**
 * What the form needs of a customer, kept this small so that datosDe can make one from an order
 * without reading the customer.
 */
type Comprador = Pick<Cliente, 'id' | 'nombre' | 'saldoCentavos' | 'topeCentavos' | 'listaId'>;

/** Its lines keep the prices that were agreed. */
export function CambiarPedido({ pedido, ...props }: Props & { pedido: Pedido }) {
  const consulta = useQuery({
    // Each time anew: those of the last time may be from before they were changed.
    queryKey: ['renglones', useId()],
    queryFn: () => renglonesDe(pedido),
    enabled: useAlDia(),
    gcTime: 0,
  });
  // The form is mounted with the lines already in hand, because it keeps its first lines as the
  // measure of what changed; filled in later, they would all count as a change.
  return (
    <Leida consulta={consulta} titulo={`Cambiar el pedido N.º ${pedido.numero}`} alCerrar={props.alCerrar}>
      {(renglones) => <FormularioPedido pedido={pedido} renglones={renglones} {...props} />}
    </Leida>
  );
}

export function FormularioPedido({
  pedido,
  renglones,
  alGuardar,
  alCerrar,
}: Props & { pedido?: Pedido; renglones?: Renglon[] }) {
  const { puede } = useSesion();
  // Whoever may edit sales picks among all the lists, and the draft is told the same through
  // precios.
  const libres = puede('ventas', 'editar');
  const listas = useListasDeClientes();
  const personas = usePersonas();
  const borrador = useBorrador({ renglones });
  // The lines of the first render, kept to be compared by identity when saving. A new array counts
  // as a change even if its values are equal.
  const [estaban] = useState(borrador.renglones);
  const f = useFormulario(() => datosDe(pedido), pedido);
  const { cliente, entrega, preventistaId, notas } = f.datos;
  // The select works with text: '' gives 0 and so null, which is the normal price.
  const listaId = Number(f.datos.listaId) || null;
  const total = subtotalDe(borrador.renglones, listaId);
  const credito = useCredito(cliente, total, pedido);
  const [preguntando, setPreguntando] = useState(false);

  // The consent is spread last, both when creating and when changing, so one action serves for
  // saving with authorization and without it.
  const guardar = useAccion<[consentimiento: object], Pedido>(
    (api, consentimiento) => {
      const items = borrador.renglones.map((r) => ({
        varianteId: r.varianteId,
        cantidad: r.cantidad,
        // An emptied price is refused, not taken for the list's.
        precioCentavos: precioDe(r, listaId) ?? -1,
        descuentoCentavos: r.descuentoCentavos,
      }));
      const datos = { clienteId: cliente?.id ?? 0, listaId, entrega, preventistaId, notas };
      if (!pedido) return api.post<Pedido>('/pedidos', { ...datos, items, ...consentimiento });
      // The customer is an object in the form, so it is taken out of the changes and goes as an
      // id. The test is against undefined because a customer taken away is null, which is also a
      // change and goes as 0.
      const { cliente: otroCliente, ...cambios } = f.cambios;
      // Spreading false adds nothing: with the lines untouched, items isn't sent at all.
      return api.put<Pedido>(`/pedidos/${pedido.id}`, {
        ...cambios,
        ...(otroCliente !== undefined && { clienteId: datos.clienteId }),
        ...(borrador.renglones !== estaban && { items }),
        ...consentimiento,
      });
    },
    {
      // The same save can leave the order waiting for authorization, so the notice goes by the
      // state in the answer.
      aviso: ({ numero, estado }) =>
        `Pedido N.º ${numero} ${estado === 'espera' ? 'esperando autorización' : 'guardado'}`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alGuardar,
    },
  );

  function ponerLista(nueva: number | null): void {
    f.cambiar({ listaId: String(nueva ?? '') });
    // Another list is another agreement.
    if (pedido && nueva !== listaId) {
      // With the written price gone, a line goes by its catalogue price. Those at 0 have none to
      // go by and keep what was written. In a new order this step is skipped.
      borrador.cambiarRenglones((antes) =>
        antes.map((r) => (r.catalogoCentavos > 0 ? { ...r, escritoCentavos: undefined } : r)),
      );
    }
  }

  // Choosing the same customer again still replaces the object, with its balance and limit, but
  // leaves the list and the salesperson as they were. A salesperson who isn't among personas
  // becomes ''.
  function elegir(elegido: Cliente | null): void {
    f.cambiar({ cliente: elegido });
    if (!elegido || elegido.id === cliente?.id) return;
    // Whoever took an order stays with it.
    if (!pedido)
      f.cambiar({ preventistaId: String(personas.find((p) => p.id === elegido.preventistaId)?.id ?? '') });
    // A list that isn't among those on offer becomes the normal price. Going through ponerLista
    // matters: in an order being changed, another list also drops the agreed prices.
    ponerLista(listas.find((lista) => lista.id === elegido.listaId)?.id ?? null);
  }

  const { preventistaId: loTomo, preventista: nombre } = pedido ?? {};
  // Whoever took it may have left the shop since.
  const seFue = loTomo && nombre && !personas.some(({ id }) => id === loTomo);
  // Without that permission the choice is down to the list of the customer in the form and the one
  // the order had, besides the normal price.
  const permitidas = listas.filter(({ id }) => libres || id === cliente?.listaId || id === pedido?.listaId);
  return (
    <Redaccion
      titulo={pedido ? `Cambiar el pedido N.º ${pedido.numero}` : 'Nuevo pedido'}
      borrador={borrador}
      precios={{ listaId, libres }}
      totalCentavos={total}
      bajoElNombre={useStockLibre(borrador.renglones, pedido)}
      campoCliente={<CampoCliente valor={cliente} alCambiar={elegir} />}
      enviar={{
        texto: 'Guardar',
        ...guardar,
        // Otherwise the question shows it, over this form.
        error: credito.pideAutorizacion ? null : guardar.error,
        // Over the limit nothing is sent yet: the question opens, and its buttons call guardar
        // with the consent or without it.
        hacer: () => (credito.pideAutorizacion ? setPreguntando(true) : guardar.hacer(SIN_AUTORIZAR)),
      }}
      alCerrar={alCerrar}
    >
      {cliente && <Credito cliente={cliente} {...credito} />}
      <CampoFecha porVenir label="Se entrega el" {...f.campo('entrega')} />
      {listas.length > 0 && (
        <NativeSelect
          label="Lista de precios"
          data={comoOpciones(permitidas, 'Precio normal')}
          value={f.datos.listaId}
          onChange={({ currentTarget }) => ponerLista(Number(currentTarget.value) || null)}
        />
      )}
      <NativeSelect
        label="Preventista"
        data={comoOpciones(seFue ? [...personas, { id: loTomo, nombre }] : personas, 'Nadie')}
        {...f.texto('preventistaId')}
      />
      <CampoNotas maxLength={400} minRows={1} {...f.texto('notas')} />
      {preguntando && cliente && (
        <PasaElTope
          cliente={cliente.nombre}
          excesoCentavos={credito.exceso}
          accion={guardar}
          dejarEsperando={() => guardar.hacer(SIN_AUTORIZAR)}
          alCerrar={() => setPreguntando(false)}
        />
      )}
    </Redaccion>
  );
}

/**
 * The value may be the short form made from an order, but a choice has to bring the whole
 * customer: elegir also reads its salesperson.
 */
interface PropsCliente {
  valor: Comprador | null;
  alCambiar(cliente: Cliente | null): void;
}

function CampoCliente(props: PropsCliente) {
  const campo = useRef<HTMLInputElement>(null);
  useAtajos({ F9: () => campo.current?.focus() });
  return (
    <ElegirCliente
      ref={campo}
      conAlta
      required
      aria-keyshortcuts="F9"
      label={
        <>
          Cliente <Tecla>F9</Tecla>
        </>
      }
      {...props}
    />
  );
}

/** What the service will say of the limit, to ask before saving. It has the last word. */
function useCredito(cliente: Comprador | null, total: number, pedido: Pedido | undefined) {
  const conTope = cliente !== null && cliente.topeCentavos !== null;
  // This searches by name, so it can bring orders of other customers; the sum below goes by id.
  // Until the answer comes, the others count as 0.
  const abiertos =
    useConsulta<ResumenPedido[]>(conTope ? '/pedidos' : null, { q: cliente?.nombre }).data ?? [];
  // The order being changed is left out, since its new total is added apart and would count twice.
  const otros = sumarPor(abiertos, (p) =>
    p.clienteId === cliente?.id && p.id !== pedido?.id && ESTADOS_PEDIDO_ABIERTOS.includes(p.estado)
      ? p.totalCentavos
      : 0,
  );
  // Above 0 it is what passes the limit, below 0 what is left. Owing 50000, with 20000 in other
  // orders and 40000 in this one, a limit of 100000 is passed by 10000; with 20000 in this one,
  // the result is -10000 and 10000 are left.
  const exceso = conTope ? cliente.saldoCentavos + otros + total - (cliente.topeCentavos ?? 0) : 0;
  // An authorization holds for the same customer and up to the total it had: authorized at 40000,
  // the order can go down to 39000 without asking, but 41000 asks again.
  const yaAutorizado =
    pedido?.autorizado && pedido.clienteId === cliente?.id && total <= pedido.totalCentavos;
  // An order that adds up to 0 doesn't ask, even if the customer was already over the limit.
  return { otros, exceso, pideAutorizacion: exceso > 0 && total > 0 && !yaAutorizado };
}

/**
 * Balance and excess are shown without their sign, so the titles beside them have to tell which
 * way each one goes.
 */
function Credito({ cliente, otros, exceso }: { cliente: Comprador; otros: number; exceso: number }) {
  const { saldoCentavos: saldo, topeCentavos: tope } = cliente;
  return (
    <div>
      <Dato titulo={saldo < 0 ? tituloSaldo(saldo) : 'Debe'}>
        <Dinero centavos={Math.abs(saldo)} />
      </Dato>
      <Dato titulo="Otros pedidos">{otros > 0 && <Dinero centavos={otros} />}</Dato>
      <Dato titulo="Tope">{tope === null ? 'Sin tope' : <Dinero centavos={tope} />}</Dato>
      {tope !== null && (
        <Dato
          titulo={
            exceso > 0 ? (
              <Text span inherit c="red">
                Lo pasa por
              </Text>
            ) : (
              'Le queda'
            )
          }
        >
          <Dinero centavos={Math.abs(exceso)} c={exceso > 0 ? 'red' : undefined} fw={600} />
        </Dato>
      )}
    </div>
  );
}

/**
 * Ids are held as text, with '' for none, because that is what the selects give back. The next
 * delivery day is proposed where the order brings none.
 */
function datosDe(pedido: Pedido | undefined) {
  // Balance, limit and list come from the order itself, so the credit can be worked out before
  // anybody chooses a customer.
  const cliente: Comprador | null = pedido
    ? {
        id: pedido.clienteId,
        nombre: pedido.cliente,
        saldoCentavos: pedido.deudaCentavos,
        topeCentavos: pedido.topeCentavos,
        listaId: pedido.listaId,
      }
    : null;
  return {
    cliente,
    entrega: (pedido?.entrega ?? proximoDiaEntrega()) as string | null,
    listaId: String(pedido?.listaId ?? ''),
    preventistaId: String(pedido?.preventistaId ?? ''),
    notas: pedido?.notas ?? '',
  };
}

/**
 * The products are read at the same time and the lines keep their order. If one reading fails they
 * all do, and the form doesn't open.
 */
function renglonesDe({ items }: Pedido): Promise<Renglon[]> {
  return Promise.all(
    items.map(
      async ({ productoId, varianteId, nombre, unidad, cantidad, precioCentavos, descuentoCentavos }) => {
        const producto = await leerFicha(productoId);
        const variante = producto.variantes.find((v) => v.id === varianteId);
        // One that is gone stays in sight, for somebody to take it out.
        const renglon = variante
          ? renglonDe(articuloDe(producto, variante), cantidad)
          : { varianteId, nombre, unidad, cantidad, catalogoCentavos: precioCentavos };
        // The agreed price goes in as a written one, over whatever the catalogue says now: agreed
        // at 1000 and listed today at 1200, the line stays at 1000.
        return { ...renglon, escritoCentavos: precioCentavos, descuentoCentavos };
      },
    ),
  );
}
