/*
 * Opens a new order by settling one question at a time: which vehicle, its size if that is
 * missing, whose it is, and whether it already has an order in the workshop. NuevaOrden keeps the
 * vehicle and the person who brings it in state; an answer changes that state, and the next render
 * moves on to whatever is still open. Once nothing is left to ask, OrdenPara shows the form, posts
 * the order and goes to its page. Bike shops start from the owner in QueBici, the others from the
 * plate in ElegirVehiculo.
 */
import { SimpleGrid, TextInput } from '@mantine/core';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Orden, ResumenOrden } from '#servidor/lib/oficios/ordenes/ficha.ts';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { ESTADOS_EN_TALLER, menosKm, nombreVehiculo } from '#shared/vehiculos.ts';
import { seLlama } from '@/clientes/datos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { confirmar, type Pregunta } from '@/nucleo/componentes/preguntar.ts';
import { formatearKm } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { cambiarVehiculo } from '@/oficios/vehiculos/cambiar.ts';
import { comoCliente } from '@/oficios/vehiculos/dueno.ts';
import { ElegirVehiculo, etiquetaDe } from '@/oficios/vehiculos/ElegirVehiculo.tsx';
import { PedirTamano, useFaltaTamano } from '@/oficios/vehiculos/PedirTamano.tsx';
import { CamposCliente, NADIE, type Persona } from '@/ventas/papeles/CamposCliente.tsx';
import { type Borrador, VACIO } from './formulario/borrador.ts';
import { FormularioOrden } from './formulario/Formulario.tsx';

interface Props {
  /** It is asked for when it isn't known. */
  vehiculo?: Vehiculo;
  /** What was looked for among the orders. */
  buscado?: string;
  /** Who brings it. */
  de?: Persona;
  inicial?: Partial<Borrador>;
  alCrear?(): unknown;
  alCerrar(): void;
}

/** First whose it is, then what it needs. It ends in the order's record. */
export function NuevaOrden(props: Props) {
  const { tiene } = useSesion();
  const { alCerrar } = props;
  const faltaTamano = useFaltaTamano();
  // A vehicle that is no longer active starts as undefined, so the picker opens, while
  // props.vehiculo stays at hand for the subtitle that explains why. The prop is read on the first
  // render alone: from then on the state decides.
  const [vehiculo, elegir] = useState(props.vehiculo?.activo ? props.vehiculo : undefined);
  // The setter is called with nothing but undefined: once the question of the owner is answered,
  // it stays answered while this is open.
  const [loTrae, dejarDePreguntar] = useState(props.de);
  // Asked before the owner, and checked again on each render: the vehicle that comes back replaces
  // the one in state, and the questions below then work with it.
  if (vehiculo && faltaTamano(vehiculo)) {
    return <PedirTamano vehiculo={vehiculo} alResponder={elegir} alCerrar={alCerrar} />;
  }
  // Both change together. If the vehicle stays in its owner's name, esDe is still false for
  // whoever brought it, so without clearing loTrae the same dialog would come back after every
  // answer.
  const saberDeQuienEs = (suyo: Vehiculo) => {
    elegir(suyo);
    dejarDePreguntar(undefined);
  };
  if (vehiculo && loTrae && !esDe(vehiculo, loTrae)) {
    return (
      <DeQuienEs
        vehiculo={vehiculo}
        loTrae={loTrae}
        seCambioDespues={vehiculo.id === props.vehiculo?.id}
        alResponder={saberDeQuienEs}
        alCerrar={alCerrar}
      />
    );
  }
  // The vehicle from the state goes after the spread, so it wins over the one in the props, which
  // may be missing or inactive.
  if (vehiculo) return <OrdenPara {...props} vehiculo={vehiculo} />;
  // QueBici settles bike and owner together, so it answers through saberDeQuienEs. ElegirVehiculo
  // answers with the vehicle alone, and the check against loTrae still follows.
  return tiene('taller_bicis') ? (
    <QueBici conocido={props.de ?? NADIE} alElegir={saberDeQuienEs} alCerrar={alCerrar} />
  ) : (
    <Dialogo
      titulo="Nueva orden"
      subtitulo={
        props.vehiculo
          ? `${etiquetaDe(props.vehiculo)} se dio de baja. Agregalo de nuevo, o elegí otro.`
          : 'Empezá por la patente.'
      }
      alCerrar={alCerrar}
    >
      <ElegirVehiculo de={props.de} buscado={props.buscado} alElegir={elegir} />
    </Dialogo>
  );
}

/**
 * An id settles it whatever the names say: person 7 owns a vehicle whose clienteId is 7. Someone
 * without an id, as an appointment may have, can be compared by name alone.
 */
const esDe = ({ clienteId, cliente }: Vehiculo, { id, nombre }: Persona) =>
  id === undefined ? seLlama(nombre)(cliente) : id === clienteId;

interface PropsDueno {
  vehiculo: Vehiculo;
  loTrae: Persona;
  /** It was theirs when they booked it. */
  seCambioDespues: boolean;
  /**
   * Gets the vehicle to go on with: the same object if it stays with its owner, or the one that
   * comes out of the change.
   */
  alResponder(vehiculo: Vehiculo): void;
  alCerrar(): void;
}

/** An order is its owner's, and so is what is owed for it. */
function DeQuienEs({ vehiculo, loTrae, seCambioDespues, alResponder, alCerrar }: PropsDueno) {
  const puedePasar = useSesion().puede('clientes', 'editar');
  // A copy that can be edited. The subtitle and the condition that shows the fields go on reading
  // loTrae, so the fields don't vanish if persona gets an id while saving.
  const [persona, setPersona] = useState(loTrae);
  // Passing it on is the first choice for those who may do it, unless it was the booked vehicle
  // itself that has another owner now: then staying as it is comes first. Whoever may not edit
  // customers starts with false and is offered nothing else.
  const [pasa, setPasa] = useState(puedePasar && !seCambioDespues);
  // The customer is settled first, since the vehicle needs that id. If comoCliente fails, the
  // vehicle is not touched.
  const pasarlo = useAccion(
    async (api) =>
      cambiarVehiculo(api, vehiculo.id, { clienteId: await comoCliente(api, persona, setPersona) }),
    {
      aviso: `El ${etiquetaDe(vehiculo)} ahora es de ${persona.nombre}`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alResponder,
    },
  );
  return (
    <Dialogo
      titulo="¿De quién es ahora?"
      subtitulo={`El ${etiquetaDe(vehiculo)} está a nombre de ${vehiculo.cliente}, y el turno es de ${loTrae.nombre}.`}
      ancho={34}
      alCerrar={alCerrar}
      enviar={{
        ...pasarlo,
        texto: 'Seguir',
        // It has to follow the spread, which brings a hacer of its own. Leaving the vehicle where
        // it is asks nothing of the service: the dialog answers at once with what it was given.
        hacer: () => (pasa ? pasarlo.hacer() : alResponder(vehiculo)),
      }}
    >
      <Eleccion
        titulo="Lo que se le haga se le cobra a"
        ayuda={puedePasar ? undefined : 'Lo pasa a otro nombre quien maneja los clientes.'}
        opciones={[
          ...(puedePasar
            ? [{ valor: true, titulo: persona.nombre, detalle: 'El vehículo pasa a su nombre' }]
            : []),
          { valor: false, titulo: vehiculo.cliente, detalle: 'Sigue a su nombre' },
        ]}
        valor={pasa}
        alCambiar={setPasa}
      />
      {/* An appointment may have only a first name, or that of two customers. */}
      {pasa && loTrae.id === undefined && (
        <SimpleGrid cols={2} spacing="sm">
          <CamposCliente conFicha valor={persona} alCambiar={setPersona} />
        </SimpleGrid>
      )}
    </Dialogo>
  );
}

function OrdenPara({ vehiculo, inicial, alCrear, alCerrar }: Props & { vehiculo: Vehiculo }) {
  const [, ir] = useLocation();
  const { data: abiertas, isFetching } = useConsulta<ResumenOrden[]>('/ordenes', { estado: 'abiertas' });
  // Looked up once, before anything is typed: the service would refuse a second order only at the end.
  const [suya, setSuya] = useState<ResumenOrden | null>();
  const { id: vehiculoId, km } = vehiculo;
  // Just the first line without a price is filled in; any other keeps what it came with. With no
  // such line the path below is null, as there is no price to look up.
  const servicio = inicial?.renglones?.find((r) => r.precioCentavos === null);
  const precio = useConsulta<{ precioCentavos: number }>(
    servicio ? `/vehiculos/${vehiculoId}/precio/${servicio.varianteId}` : null,
  );
  useAntesDeMandar(suya === undefined || precio.isLoading, { trae: true });
  // Three values: undefined is not looked up yet, null is none found, and an order is the one
  // already in the workshop. Setting state while rendering is fine here because what is set is
  // never undefined, so this branch is not entered again.
  if (suya === undefined) {
    // It waits for the request to end even when a list is already there, as one kept from before
    // may lack an order opened a moment ago. If no list came, the result is null and the form goes
    // on.
    if (!isFetching) {
      const enTaller = (o: ResumenOrden) => ESTADOS_EN_TALLER.some((estado) => estado === o.estado);
      setSuya(abiertas?.find((o) => o.vehiculoId === vehiculoId && enTaller(o)) ?? null);
    }
    return null;
  }
  if (suya) {
    // Going to the order comes last, so it also wins over a caller whose alCerrar moves to another
    // page.
    const abrirla = () => {
      alCerrar();
      ir(`/ordenes/${suya.id}`);
    };
    return (
      <Dialogo
        titulo={`Ya tiene la orden N.º ${suya.numero} en el taller`}
        subtitulo={etiquetaDe(vehiculo)}
        alCerrar={alCerrar}
        enviar={{ texto: 'Abrir la orden', hacer: abrirla }}
      >
        Sumale lo que haga falta a esa orden.
      </Dialogo>
    );
  }
  // FormularioOrden copies inicial on its first render and doesn't look at it again, so a price
  // that arrived later would never reach the line. If none came, spreading undefined adds nothing
  // and the price stays null.
  if (precio.isLoading) return null;
  return (
    <FormularioOrden
      titulo="Nueva orden"
      para={{ ...vehiculo, vehiculoId, vehiculo: nombreVehiculo(vehiculo) }}
      kmAnteriores={km}
      inicial={{
        ...VACIO,
        ...inicial,
        renglones: (inicial?.renglones ?? []).map((r) => (r === servicio ? { ...r, ...precio.data } : r)),
      }}
      guardar={async (api, datos) => {
        // The question is put only when menosKm holds; otherwise the && stops there. The order is
        // posted after either answer, and the flag carries that answer to the service.
        const kmCorregidos = menosKm(datos.km, km) && (await confirmar(menosQueAntes(km)));
        return api.post<Orden>('/ordenes', { ...datos, vehiculoId, kmCorregidos });
      }}
      alGuardar={({ id }) => {
        // Whoever opened this hears of the new order before the dialog goes away. What alCrear
        // returns is not awaited.
        alCrear?.();
        alCerrar();
        ir(`/ordenes/${id}`);
      }}
      alCerrar={alCerrar}
    />
  );
}

interface PropsBici {
  conocido: Persona;
  alElegir(bici: Vehiculo): void;
  alCerrar(): void;
}

const menosQueAntes = (km: number | null): Pregunta => ({
  titulo: '¿Los kilómetros están bien?',
  texto: `La última vez se anotaron ${formatearKm(km ?? 0)}. Si eso estaba mal, quedan los de hoy.`,
  boton: 'Están bien',
});

function QueBici({ conocido, alElegir, alCerrar }: PropsBici) {
  // It starts from whoever is known and is edited here. The bikes below are looked up by its id,
  // so someone without one gets just the field to describe the bike.
  const [dueno, setDueno] = useState(conocido);
  const suyas =
    useConsulta<{ descripcion: string }[]>(dueno.id ? `/bicis/taller/cliente/${dueno.id}` : null).data ?? [];
  // Undefined means nobody has chosen yet, null means another bike, and a text is the description
  // of a known one.
  const [elegida, elegir] = useState<string | null>();
  const [otra, setOtra] = useState('');
  // With «Roja» and «Negra» on record, undefined gives «Roja», «Negra» gives itself, and null
  // gives null, so what was typed is sent. A choice left over from another owner is not found and
  // falls back to the first. An owner with no bikes ends in null as well.
  const conocida =
    elegida === null
      ? null
      : ((suyas.find((b) => b.descripcion === elegida) ?? suyas[0])?.descripcion ?? null);
  // The owner is settled before the bike is sent, as it travels with that id. The bike that comes
  // back goes to alElegir, which closes the question of the owner too.
  const seguir = useAccion(
    async (api) =>
      api.post<Vehiculo>('/bicis/taller/bici', {
        clienteId: await comoCliente(api, dueno, setDueno),
        descripcion: conocida ?? otra,
      }),
    { enFormulario: true, alTerminar: alElegir },
  );
  return (
    <Dialogo
      titulo="Nueva orden"
      subtitulo="¿De quién es la bici?"
      ancho={34}
      alCerrar={alCerrar}
      enviar={{ texto: 'Seguir', ...seguir }}
    >
      <SimpleGrid cols={2} spacing="sm">
        <CamposCliente conFicha valor={dueno} alCambiar={setDueno} />
      </SimpleGrid>
      {suyas.length > 0 && (
        <Eleccion<string | null>
          titulo="Cuál trae"
          opciones={[
            ...suyas.map(({ descripcion }) => ({ valor: descripcion, titulo: descripcion })),
            { valor: null, titulo: 'Otra bici' },
          ]}
          valor={conocida}
          alCambiar={elegir}
        />
      )}
      {/* It stays when their bikes arrive: the cursor may be in it by then. */}
      <TextInput
        label={conocida === null ? 'Cómo es la bici' : 'Si es otra, cómo es'}
        required={conocida === null}
        // Whoever brings another bike than last time is asked, also where theirs were known at once.
        data-ofrece
        placeholder="Rodado 29 negra y roja"
        maxLength={80}
        value={conocida === null ? otra : ''}
        onChange={({ currentTarget: { value } }) => {
          // Typing moves the choice to another bike, and emptying the field goes back to
          // undefined, so the first known one is chosen again. While a known bike is chosen the
          // field looks empty, though otra keeps its text and shows it again under «Otra bici».
          setOtra(value);
          elegir(value ? null : undefined);
        }}
      />
    </Dialogo>
  );
}
