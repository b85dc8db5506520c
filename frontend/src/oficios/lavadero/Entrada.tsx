/*
 * Registers a car's arrival at the wash: size, services, owner, washer and notes, with the price
 * worked out as they are chosen. The outer component loads the car's history, the services and the
 * queue, and mounts the form when all are there. The form holds every choice in one state and
 * derives from it, on each render, the quoted services that feed the checkboxes, the total and the
 * request. After saving, it can go on to collect or to print a ticket.
 */
import { Alert, Checkbox, Group, SimpleGrid, Stack, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Abono } from '#servidor/lib/oficios/abonos.ts';
import type { FilaLavadero, Lavado, ServicioLavadero } from '#servidor/lib/oficios/lavadero/fila.ts';
import type { DatosPatente } from '#servidor/lib/oficios/lavadero/patente.ts';
import { juntar } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { mostrarPatente, nombreVehiculo, type Tamano } from '#shared/vehiculos.ts';
import { CargarProducto } from '@/catalogo/CargarProducto.tsx';
import { quienSeLlama } from '@/clientes/datos.ts';
import { abrirEnVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { CampoCelular } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { SinDatos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { BotonImprimir } from '@/nucleo/impresion/botones.tsx';
import { imprimirComprobante } from '@/nucleo/impresion/Entregar.tsx';
import { decir, useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { CampoPersona } from '@/oficios/CampoPersona.tsx';
import { TAMANOS } from '@/oficios/vehiculos/textos.ts';
import { CamposCliente, NADIE } from '@/ventas/papeles/CamposCliente.tsx';
import { type Cotizado, cotizar, precioPara } from './cotizar.ts';
import clases from './Entrada.module.css';
import { ticketDeEntrada } from './papel.tsx';

/**
 * alEntrar runs just after a successful entry, while alCerrar also runs when the user gives up.
 */
interface Props {
  patente: string;
  alEntrar?(): void;
  alCerrar(): void;
}

/** A car comes in. For one that is known, what it had the last time is chosen already. */
export function Entrada(props: Props) {
  // The plate is encoded because it becomes a piece of the path, where a space or a slash would
  // change the address.
  const auto = useConsulta<DatosPatente>(`/lavadero/patente/${encodeURIComponent(props.patente)}`);
  const servicios = useConsulta<ServicioLavadero[]>('/lavadero/servicios');
  const fila = useConsulta<FilaLavadero>('/lavadero');
  // What an earlier visit left in memory would offer a wash that is spent, or show yesterday's prices.
  const [alDia, setAlDia] = useState(false);
  // Set during render, and only ever from false to true. It waits for the first fetches to end,
  // and later ones do not turn it back: if they did, the form would unmount and lose what was
  // typed. The queue is not waited for in this way; having its data is enough.
  if (!alDia && !auto.isFetching && !servicios.isFetching) setAlDia(true);
  // The form takes its initial values on mounting, so it must not be mounted before all three
  // answers exist.
  if (alDia && auto.data && servicios.data && fila.data) {
    return <Formulario {...props} auto={auto.data} servicios={servicios.data} fila={fila.data} />;
  }
  // Until then the dialog already shows the plate. If the services or the queue failed, that error
  // is the one shown; otherwise it follows the car's own query.
  return (
    <Dialogo titulo={mostrarPatente(props.patente)} ancho={ANCHO} alCerrar={props.alCerrar}>
      <SinDatos consulta={[servicios, fila].find((c) => c.error) ?? auto} />
    </Dialogo>
  );
}

/**
 * Shared by the waiting dialog and the form, so the window does not change width when the data
 * arrives.
 */
const ANCHO = 54;

/**
 * What to do once the car is in. It does not alter what is saved.
 */
type Despues = 'cobrar' | 'imprimir' | 'nada';

/**
 * Holds the entry while it is being filled in. The car, its customer and its loyalty count come
 * from the server and are not edited here; fields are offered just for what is missing, such as
 * the colour of a known car that has none on record.
 */
function Formulario(
  props: Props & { auto: DatosPatente; servicios: ServicioLavadero[]; fila: FilaLavadero },
) {
  const { patente, auto, fila, alEntrar, alCerrar } = props;
  const { vehiculo, cliente, fidelidad } = auto;
  const { tiene, puede } = useSesion();
  // Their order, and so their keys, must not change under the hand.
  const [servicios, setServicios] = useState(props.servicios);
  // The chosen services are kept as the very objects of the list in state, and they are compared
  // by identity from here on. The subscription and the free wash start as accepted, and have an
  // effect just when the car is entitled to them.
  const f = useFormulario({
    tamano: vehiculo?.tamano ?? null,
    elegidos: servicios.filter((s) => s.productoId === auto.ultimoServicio),
    conAbono: true,
    conGratis: true,
    dueno: NADIE,
    marca: '',
    modelo: '',
    color: '',
    lavador: '',
    notas: '',
  });
  // The list in state is frozen at mounting, so a shop that starts with no services would never
  // see the first one it loads from here. When the empty list gets its first content, it is
  // adopted and chosen. The state is set during render, and the condition no longer holds on the
  // next pass, so it does not loop.
  if (servicios.length === 0 && props.servicios.length > 0) {
    // The first one was loaded for this car.
    setServicios(props.servicios);
    f.cambiar({ elegidos: props.servicios });
  }
  // These four are turned into other fields before sending. Everything left in datos goes to the
  // server as it is, so a field added to the form joins the request unless it is taken out here.
  const { elegidos, conAbono, conGratis, dueno, ...datos } = f.datos;
  const { tamano } = datos;
  // A passing customer counts as unknown, so the owner's fields are offered again and the entry
  // can still be put in someone's name.
  const conocido = cliente && !cliente.dePaso ? cliente : null;
  const [suyos, setSuyos] = useState<Abono[]>([]);
  // A known customer's subscriptions came with the plate. For an owner typed in the form they are
  // fetched, and filtered by the current id: if the name changes from one customer to another, the
  // first one's subscriptions stop applying at once, even before new ones load.
  const abonos = conocido ? auto.abonos : suyos.filter((a) => a.clienteId === dueno.id);
  // Compared with true because a car may have no loyalty record at all, which gives undefined.
  const leToca = tiene('lavado_gratis') && fidelidad?.tocaGratis === true;
  // Recalculated on each render, so changing the size or unticking a benefit moves the total
  // immediately. An unticked or unavailable benefit is passed as an empty list or null, and the
  // quoting needs no knowledge of features or checkboxes.
  const cotizados = cotizar(elegidos, {
    tamano,
    abonos: conAbono && tiene('abonos_lavado') ? abonos : [],
    gratis: leToca && conGratis ? fila.config.gratis : null,
  });
  // Called when the owner's field recognises a customer. It loads that customer's subscriptions
  // into state and answers whether there are any. With no customer, or without the feature, it
  // answers false and asks the server nothing.
  async function usarSusAbonos(suyo?: Cliente): Promise<boolean> {
    if (!suyo || !tiene('abonos_lavado')) return false;
    const abonos = await api.get<Abono[]>('/vehiculos/abonos', { clienteId: suyo.id });
    setSuyos(abonos);
    return abonos.length > 0;
  }
  // Works from the latest form state, so two quick key presses both count. Removal is by identity,
  // which holds because the list in state keeps its objects. A service added again goes to the
  // end: with A and B chosen, pressing A twice leaves B, A.
  const alternar = (servicio: ServicioLavadero) =>
    f.cambiar((d) => ({
      elegidos: d.elegidos.includes(servicio)
        ? d.elegidos.filter((s) => s !== servicio)
        : [...d.elegidos, servicio],
    }));

  // Sends what was chosen and not what it costs: each service goes by its variant, with the
  // subscription that pays for it if there is one. The free wash is flagged when some quoted
  // service took it. The second argument is ignored here, and is read again in alTerminar to
  // decide what follows.
  const entrar = useAccion(
    async (api, _: Despues) =>
      api.post<Lavado>('/lavadero/entrada', {
        ...datos,
        // Whoever sends it from the name itself means the same customer.
        clienteId: dueno.id ?? (await quienSeLlama(dueno.nombre))?.id,
        nombre: dueno.nombre,
        telefono: dueno.telefono,
        patente,
        servicios: cotizados.map(({ servicio, abono }) => ({
          varianteId: servicio.varianteId,
          abonoId: abono?.id,
        })),
        gratis: cotizados.some((p) => p.gratis),
      }),
    {
      aviso: `Entró el ${mostrarPatente(patente)}`,
      enFormulario: true,
      // The dialog closes first, so the till or the ticket does not open behind it. By now the
      // entry is saved, and a failed print is reported on its own without undoing anything.
      alTerminar(lavado, despues) {
        alCerrar();
        alEntrar?.();
        if (despues === 'cobrar') abrirEnVender('lavado', lavado.id);
        if (despues === 'imprimir') imprimirComprobante(ticketDeEntrada(lavado)).catch(avisarFalla);
      },
    },
  );

  // The main button enters the car and does nothing else. Paying on the spot is offered if the
  // shop collects on arrival and the user may sell. The size buttons cancel the mouse press, which
  // keeps the focus in the field being typed. The warning that the car is already queued is hidden
  // while the entry is being sent.
  return (
    <Dialogo
      titulo={juntar(mostrarPatente(patente), vehiculo && nombreVehiculo(vehiculo), vehiculo?.color)}
      subtitulo={
        vehiculo
          ? juntar(conocido?.nombre ?? 'Ya vino antes', conocido?.telefono)
          : 'Es la primera vez que viene'
      }
      ancho={ANCHO}
      alCerrar={alCerrar}
      enviar={{ ...entrar, texto: 'Entra', hacer: () => entrar.hacer('nada') }}
      pie={
        <>
          <Text component="output" aria-label="Total" mr="auto" fz="1.5rem" fw={700} lh={1.2}>
            <Dinero centavos={sumarPor(cotizados, (p) => p.centavos)} />
          </Text>
          <BotonImprimir onClick={() => entrar.hacer('imprimir')}>Con ticket</BotonImprimir>
          {fila.config.cobro === 'entrar' && puede('ventas') && (
            <Boton tecla="F4" onClick={() => entrar.hacer('cobrar')}>
              Entra y paga
            </Boton>
          )}
        </>
      }
    >
      {auto.enFila !== null && !entrar.ocupada && (
        <Alert color="orange" p="xs">
          Este auto ya está en la fila, con el N.º {auto.enFila}.
        </Alert>
      )}
      <div className={clases.partes}>
        <Stack gap="xs">
          {tiene('precios_tamano') && (
            <Group
              gap="0.375rem"
              grow
              preventGrowOverflow={false}
              wrap="nowrap"
              role="group"
              aria-label="Tamaño"
              onMouseDown={(evento) => evento.preventDefault()}
            >
              {TAMANOS.map(({ valor, titulo, tecla }) => (
                <Boton
                  key={valor}
                  px="0.25rem"
                  tecla={tecla}
                  variant={valor === tamano ? 'filled' : 'default'}
                  aria-pressed={valor === tamano}
                  onClick={() => f.cambiar({ tamano: valor })}
                >
                  {titulo}
                </Boton>
              ))}
            </Group>
          )}
          <Servicios
            servicios={servicios}
            cotizados={cotizados}
            tamano={tamano}
            ultimo={auto.ultimoServicio}
            alternar={alternar}
          />
        </Stack>
        <Stack gap="xs">
          {leToca && <Checkbox label="Le toca el lavado gratis" fw={600} {...f.marca('conGratis')} />}
          {tiene('lavado_gratis') && fidelidad && !leToca && (
            <Text size="sm" c="dimmed">
              Lleva {fidelidad.lavados} de {fidelidad.cada} para el lavado gratis.
            </Text>
          )}
          {tiene('abonos_lavado') && abonos.length > 0 && (
            <Checkbox
              label="Usar su abono"
              description={abonos
                .map((a) => `${a.nombre}: ${a.quedan === 1 ? 'queda 1' : `quedan ${a.quedan}`}`)
                .join('. ')}
              {...f.marca('conAbono')}
            />
          )}
          <SimpleGrid cols={2} spacing="xs">
            {!conocido && (
              <CamposCliente conFicha opcional="de paso" {...f.campo('dueno')} alReconocer={usarSusAbonos} />
            )}
            {conocido && !conocido.telefono && (
              <CampoCelular
                maxLength={30}
                value={dueno.telefono ?? ''}
                onChange={({ currentTarget: { value } }) =>
                  f.cambiar({ dueno: { ...dueno, telefono: value } })
                }
              />
            )}
            {!vehiculo?.marca && <TextInput label="Marca" maxLength={40} {...f.texto('marca')} />}
            {!vehiculo?.modelo && <TextInput label="Modelo" maxLength={60} {...f.texto('modelo')} />}
            {!vehiculo?.color && <TextInput label="Color" maxLength={30} {...f.texto('color')} />}
            <CampoPersona label="Lavador" personas={fila.lavadores} {...f.campo('lavador')} />
          </SimpleGrid>
          <TextInput label="Notas" maxLength={300} {...f.texto('notas')} />
        </Stack>
      </div>
    </Dialogo>
  );
}

interface PropsServicios {
  /**
   * Must hold the same objects as the chosen services, since the two are matched by identity.
   */
  servicios: readonly ServicioLavadero[];
  /**
   * Only the chosen services are in here; being absent means being unticked.
   */
  cotizados: readonly Cotizado[];
  /**
   * Null until a size is known or picked; precioPara has to cope with it.
   */
  tamano: Tamano | null;
  /** The product that it had the last time. */
  ultimo: number | null;
  alternar(servicio: ServicioLavadero): void;
}

/** The first nine go by their digit. */
function Servicios({ servicios, cotizados, tamano, ultimo, alternar }: PropsServicios) {
  const { puede } = useSesion();
  const [cargando, setCargando] = useState(false);
  // Loading the product and closing the dialog end the same way. The new service then arrives
  // through the refreshed list, not through this callback.
  const dejar = () => setCargando(false);
  // Positions count from zero and digits from one, so the third service answers to 3 and the tenth
  // has no key. The digits follow the order on screen, which is why that order is kept still while
  // the form is open.
  useAtajos(Object.fromEntries(servicios.slice(0, 9).map((s, lugar) => [lugar + 1, () => alternar(s)])));
  return (
    <fieldset className={clases.servicios} aria-label="Servicios">
      {servicios.map((servicio, lugar) => {
        // Does two jobs: its presence ticks the box, and its price and benefit are shown. Without
        // it the row shows the list price for the chosen size.
        const cotizado = cotizados.find((p) => p.servicio === servicio);
        // The service from the last visit takes the focus. The attribute is undefined and not
        // false for the others because React would write a false data attribute out as text, and
        // it would then be present on every box.
        return (
          <Checkbox
            key={servicio.productoId}
            className={clases.servicio}
            checked={cotizado !== undefined}
            onChange={() => alternar(servicio)}
            data-autofocus={servicio.productoId === ultimo || undefined}
            label={
              <>
                <span>{servicio.nombre}</span>
                {(cotizado?.abono || cotizado?.gratis) && (
                  <Text span inherit c="green" fw={600}>
                    {cotizado.abono ? 'Abono' : 'Gratis'}
                  </Text>
                )}
                <Dinero centavos={cotizado?.centavos ?? precioPara(servicio, tamano)} />
                <span>{lugar < 9 && <Tecla>{String(lugar + 1)}</Tecla>}</span>
              </>
            }
          />
        );
      })}
      {servicios.length === 0 && (
        <Vacio
          titulo="Todavía no hay servicios"
          texto={decir('Cargá cada lavado como un {producto} que no lleva stock.')}
        >
          {puede('productos', 'editar') && (
            <Boton data-autofocus variant="filled" tecla="F2" onClick={() => setCargando(true)}>
              Cargar el primero
            </Boton>
          )}
        </Vacio>
      )}
      {cargando && (
        <CargarProducto
          inicial={{ controlaStock: false }}
          desde={{ aviso: 'Con el nombre y el precio alcanza.', alCargar: dejar, alCerrar: dejar }}
        />
      )}
    </fieldset>
  );
}
