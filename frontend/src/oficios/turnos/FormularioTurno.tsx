/*
 * The form that gives a new appointment or changes an existing one. All its parts write to a
 * single form state: the customer, a pet or a vehicle depending on the shop, the service and its
 * price. These pull on each other, since a vehicle brings its owner, another customer drops the
 * pet or vehicle on record, and another service drops the price. Saving flattens the customer into
 * the appointment's own fields, and a change is laid over a fresh reading.
 */
import { Group, SimpleGrid, TextInput } from '@mantine/core';
import { useEffect, useEffectEvent, useState } from 'react';
import type { Mascota } from '#servidor/lib/oficios/mascotas/mascotas.ts';
import type { ServicioOfrecido } from '#servidor/lib/oficios/servicios.ts';
import type { Turno } from '#servidor/lib/oficios/turnos.ts';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { aPesos, dentroDe, enMayuscula, formatearNumero, normalizarBusqueda } from '#shared/formato.ts';
import { seLlama } from '@/clientes/datos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { coincide } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoConSugerencias } from '@/nucleo/componentes/CampoConSugerencias.tsx';
import { CampoDinero, CampoFecha, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Elegir, type Opcion } from '@/nucleo/componentes/Elegir.tsx';
import { leerHora } from '@/nucleo/componentes/escritura.ts';
import { type Formulario, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { nombreAmable } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { useMascotasDe } from '@/oficios/mascotas/datos.ts';
import { FormularioMascota } from '@/oficios/mascotas/FormularioMascota.tsx';
import { ElegirVehiculo, etiquetaDe } from '@/oficios/vehiculos/ElegirVehiculo.tsx';
import { PedirTamano, useFaltaTamano } from '@/oficios/vehiculos/PedirTamano.tsx';
import { CamposCliente, NADIE, type Persona } from '@/ventas/papeles/CamposCliente.tsx';
import { NuevoServicio } from './Servicios.tsx';
import { decirDia, esPeluqueria } from './textos.ts';

interface Props {
  /** None for a new one. */
  turno?: Turno;
  /** What is known already of a new one. */
  dia?: string;
  /**
   * Fills in the vehicle, its label and its owner from the start. It counts only without turno.
   */
  vehiculo?: Vehiculo;
  alGuardar?(turno: Turno): void;
  alCerrar(): void;
}

interface Datos
  extends Pick<
    Turno,
    'hora' | 'mascotaId' | 'mascota' | 'vehiculoId' | 'productoId' | 'servicio' | 'notas' | 'atiende'
  > {
  fecha: string | null;
  duracionMin: number | null;
  /** null: the service's own, for that vehicle. */
  precioCentavos: number | null;
  /**
   * Held as one value for CamposCliente; guardar splits it into clienteId, cliente and telefono.
   */
  persona: Persona;
}

/**
 * The three go together: mascota is the name or label shown for either id, so clearing an id alone
 * would leave the text of something no longer linked.
 */
const NADA_QUE_TRAER = { mascotaId: null, mascota: null, vehiculoId: null };
const SIN_SERVICIO = { productoId: null, servicio: '', precioCentavos: null };

const conVehiculo = (v: Vehiculo): Partial<Datos> => ({
  vehiculoId: v.id,
  mascota: etiquetaDe(v),
  persona: { id: v.clienteId, nombre: v.cliente, telefono: v.telefono },
});

/**
 * A price that wasn't agreed becomes null, so the field shows the service's own as a placeholder
 * and not as a typed amount. The spread also carries the appointment's other fields, beyond those
 * that Datos names.
 */
const escritoDe = (turno: Turno): Datos => ({
  ...turno,
  precioCentavos: turno.precioAcordado ? turno.precioCentavos : null,
  persona: personaDe(turno),
});

/**
 * The record's null id becomes undefined, which is how the form tells a customer without a record.
 */
export const personaDe = ({ clienteId, cliente, telefono }: Turno): Persona => ({
  id: clienteId ?? undefined,
  nombre: cliente,
  telefono,
});

export function FormularioTurno({ turno, dia = dentroDe(0), vehiculo, alGuardar, alCerrar }: Props) {
  // The order of the spreads matters: the vehicle comes last so that its id, label and owner
  // replace the empty values above.
  const f = useFormulario<Datos>(
    turno
      ? escritoDe(turno)
      : {
          fecha: dia,
          hora: '',
          duracionMin: 60,
          persona: NADIE,
          notas: '',
          atiende: '',
          ...NADA_QUE_TRAER,
          ...SIN_SERVICIO,
          ...(vehiculo && conVehiculo(vehiculo)),
        },
    turno,
  );
  const guardar = useAccion(
    async (api) => {
      const camino = `/turnos/${turno?.id}`;
      // An edit starts from what is stored now and lays only f.cambios over it. If someone else
      // changed the notes while this form was changing the hour, both changes are kept. A new
      // appointment sends the whole form.
      const { persona, hora, vehiculoId, ...datos } = turno
        ? { ...escritoDe(await api.get<Turno>(camino)), ...f.cambios }
        : f.datos;
      // The fields below must follow the spread, because an edited appointment still carries its
      // old clienteId, cliente and telefono in datos. The hour is read here again since the form
      // can be sent without the field losing focus.
      const cuerpo = {
        ...datos,
        hora: leerHora(hora),
        clienteId: persona.id ?? null,
        cliente: persona.nombre,
        telefono: persona.telefono,
        // With this field, even empty, an appointment without a service is a workshop's inspection.
        vehiculoId: esPeluqueria() ? undefined : vehiculoId,
      };
      return turno ? api.put<Turno>(camino, cuerpo) : api.post<Turno>('/turnos', cuerpo);
    },
    {
      aviso: ({ fecha, hora }) => `Turno para el ${decirDia(fecha)} a las ${hora}`,
      deshacer: true,
      enFormulario: true,
      // The form closes first and the caller then gets the appointment as the server returned it,
      // not as it was typed.
      alTerminar(guardado) {
        alCerrar();
        alGuardar?.(guardado);
      },
    },
  );
  const { fecha, hora } = f.datos;
  return (
    <Dialogo
      titulo={turno ? 'Cambiar el turno' : 'Nuevo turno'}
      ancho={44}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      {esPeluqueria() ? <ConMascota f={f} nuevo={!turno} /> : <ConVehiculo f={f} nuevo={!turno} />}
      <SimpleGrid cols={3} spacing="sm">
        <CampoFecha
          porVenir
          label="Día"
          required
          description={fecha && enMayuscula(decirDia(fecha))}
          data-autofocus={turno || vehiculo ? true : undefined}
          {...f.campo('fecha')}
        />
        <TextInput
          label="Hora"
          required
          placeholder="10:30"
          inputMode="numeric"
          maxLength={5}
          {...f.texto('hora')}
          onBlur={() => f.cambiar({ hora: leerHora(hora) })}
        />
        <CampoNumero label="Cuánto dura" sufijo="min" {...f.campo('duracionMin')} />
        <Servicio f={f} />
        <TextInput label="Quién atiende" maxLength={60} {...f.texto('atiende')} />
      </SimpleGrid>
      <TextInput label="Notas" maxLength={300} {...f.texto('notas')} />
    </Dialogo>
  );
}

interface Parte {
  f: Formulario<Datos>;
}

/** A pet or a vehicle of record doesn't pass to another customer. */
function Cliente({ f }: Parte) {
  // Only another id clears the pet or vehicle, and only if one of the two is on record. Going from
  // customer 7 to 9 with mascotaId 3 clears all three fields, while a name typed without a record
  // stays, as it does when only the telephone changes.
  return (
    <CamposCliente
      conNombreDePila
      valor={f.datos.persona}
      alCambiar={(persona) =>
        f.cambiar((d) => ({
          persona,
          ...(persona.id !== d.persona.id && (d.mascotaId ?? d.vehiculoId) !== null && NADA_QUE_TRAER),
        }))
      }
    />
  );
}

function ConMascota({ f, nuevo }: Parte & { nuevo: boolean }) {
  const { tiene, puede } = useSesion();
  const { id } = f.datos.persona;
  // Choosing among a customer's pets needs a customer on record, the pets module and access to
  // customers. Otherwise the pet is a plain text.
  const conFicha = id !== undefined && tiene('mascotas') && puede('clientes');
  return (
    <>
      <SimpleGrid cols={3} spacing="sm">
        <Cliente f={f} />
        {!conFicha && <TextInput label="Mascota" data-ofrece maxLength={40} {...f.texto('mascota')} />}
      </SimpleGrid>
      {conFicha && <UnaDeLasSuyas f={f} nuevo={nuevo} cliente={{ id, nombre: f.datos.persona.nombre }} />}
    </>
  );
}

/** Their only pet is taken without being asked for. Of several, or of another one, the name is typed. */
function UnaDeLasSuyas({
  f,
  nuevo,
  cliente,
}: Parte & { nuevo: boolean; cliente: { id: number; nombre: string } }) {
  const { puede } = useSesion();
  const { data: suyas, isLoading } = useMascotasDe(cliente.id);
  useAntesDeMandar(isLoading, { trae: true });
  const [agregando, setAgregando] = useState(false);
  const { mascota, mascotaId } = f.datos;
  const elegir = ({ id, nombre }: Mascota) => f.cambiar({ mascotaId: id, mascota: nombre });
  // Only for a new appointment that has no name yet, so a pet already typed or stored isn't
  // replaced when the list arrives.
  useLoUnico(suyas, (unica) => nuevo && !mascota && elegir(unica));
  if (!suyas) return null;
  return (
    <Group align="end" gap="xs">
      <CampoConSugerencias
        label="Mascota"
        data-ofrece={nuevo || undefined}
        flex={1}
        maxLength={40}
        placeholder={suyas.map((m) => nombreAmable(m.nombre)).join(', ')}
        sugerencias={suyas.map((m) => m.nombre)}
        value={mascota ?? ''}
        // The only one came by itself, and another name takes its place.
        onFocus={({ currentTarget }) => currentTarget.select()}
        onChange={({ currentTarget: { value } }) => {
          // A typed name that matches one of theirs links its record; any other text sets the id
          // to null again. Without that, correcting the name would leave the earlier pet linked
          // under a different name.
          const esa = suyas.find((m) => seLlama(value)(m.nombre));
          f.cambiar({ mascotaId: esa?.id ?? null, mascota: value });
        }}
      />
      {puede('clientes', 'editar') && <Boton onClick={() => setAgregando(true)}>Nueva mascota</Boton>}
      {agregando && (
        <FormularioMascota
          de={cliente}
          nombre={mascotaId === null ? (mascota ?? '') : ''}
          alGuardar={elegir}
          alCerrar={() => setAgregando(false)}
        />
      )}
    </Group>
  );
}

/** What a customer has only one of comes with them, and stays away once it was taken out. */
function useLoUnico<T extends { id: number }>(suyos: readonly T[] | undefined, elegir: (uno: T) => unknown) {
  // None or several count as nothing to choose, as does a list that hasn't arrived.
  const unico = suyos?.length === 1 ? suyos[0] : undefined;
  // The event sees the form as it is when it runs, while the effect depends on the id alone.
  // Taking out pet 3 therefore doesn't bring it back: the id is still 3 and the effect doesn't run
  // again.
  const alLlegar = useEffectEvent(() => unico && elegir(unico));
  // biome-ignore lint/correctness/useExhaustiveDependencies: another customer's is the reason.
  useEffect(() => void alLlegar(), [unico?.id]);
}

function ConVehiculo({ f, nuevo }: Parte & { nuevo: boolean }) {
  const { elige } = useSesion();
  const faltaTamano = useFaltaTamano();
  const [sinTamano, setSinTamano] = useState<Vehiculo>();
  // Writes the vehicle without asking for its size. elegir does the asking and calls this once
  // there is nothing left to ask.
  const poner = (vehiculo: Vehiculo) => {
    // A telephone that its owner gave for this once stays.
    const suyo = ({ persona }: Datos) => (persona.id === vehiculo.clienteId ? { persona } : {});
    // suyo comes last so that the customer already in the form wins over the one conVehiculo makes
    // from the record. For another owner it is empty, and the record's owner takes their place.
    f.cambiar((d) => ({ ...conVehiculo(vehiculo), ...suyo(d) }));
  };
  // A vehicle without the size it needs waits in sinTamano and the form stays as it was. The
  // answer to PedirTamano comes back through here, is checked again, and then clears the question
  // and fills the form. Closing the question drops the choice.
  const elegir = (vehiculo: Vehiculo) => {
    const falta = faltaTamano(vehiculo);
    setSinTamano(falta ? vehiculo : undefined);
    if (!falta) poner(vehiculo);
  };
  const { persona, vehiculoId } = f.datos;
  // An existing appointment gets no path to query, so its vehicle is never filled in from the
  // customer's list.
  const clienteId = nuevo && elige('vehiculos') ? persona.id : undefined;
  const { data: suyos, isLoading } = useConsulta<Vehiculo[]>(clienteId ? '/vehiculos' : null, { clienteId });
  useAntesDeMandar(isLoading, { trae: true });
  // Its order asks how big it is: a question that nobody expects here would take what is being typed.
  useLoUnico(suyos, (unico) => vehiculoId === null && poner(unico));
  return (
    <SimpleGrid cols={3} spacing="sm">
      {elige('vehiculos') && (
        <ElegirVehiculo
          elegido={f.datos.mascota ?? undefined}
          alElegir={elegir}
          alQuitar={() => f.cambiar(NADA_QUE_TRAER)}
          rightSection={null}
        />
      )}
      <Cliente f={f} />
      {sinTamano && (
        <PedirTamano vehiculo={sinTamano} alResponder={elegir} alCerrar={() => setSinTamano(undefined)} />
      )}
    </SimpleGrid>
  );
}

function Servicio({ f }: Parte) {
  const { tiene } = useSesion();
  const { productoId, servicio, vehiculoId, precioCentavos } = f.datos;
  const consulta = useConsulta<ServicioOfrecido[]>('/turnos/servicios');
  const servicios = consulta.data ?? [];
  const [buscado, setBuscado] = useState('');
  const [nuevo, setNuevo] = useState<string>();
  const elegido = servicios.find((s) => s.productoId === productoId);
  // The price depends on the vehicle only if there is one on record, the service has a variant and
  // the shop has work orders.
  const porTamano = vehiculoId && elegido?.varianteId && tiene('ordenes_trabajo');
  // Until the price for that vehicle arrives, or when none is asked for, the service's listed one
  // stands in. It is only the placeholder: the form's price stays null unless someone types one.
  const suyo =
    useConsulta<{ precioCentavos: number }>(
      porTamano ? `/vehiculos/${vehiculoId}/precio/${elegido.varianteId}` : null,
    ).data ?? elegido;
  // Starts from SIN_SERVICIO so that nothing of the previous service stays, above all a price
  // typed for it. Called with an empty object it takes the service out.
  const poner = (cambios: Partial<Datos>) => {
    setBuscado('');
    f.cambiar({ ...SIN_SERVICIO, ...cambios });
  };
  const elegir = (s: ServicioOfrecido) => poner({ productoId: s.productoId, servicio: s.nombre });

  const escrito = enMayuscula(buscado.trim());
  const opciones: Opcion[] = servicios
    .filter((s) => coincide(buscado, s.nombre))
    .map((s) => ({
      clave: String(s.productoId),
      titulo: s.nombre,
      cifra: <Dinero centavos={s.precioCentavos} />,
      elegir: () => elegir(s),
    }));
  // Offers to add what was typed only if no service has that name once both are normalised. A
  // partial match still offers it: with "Baño completo" on the list, typing "Baño" shows both.
  if (escrito && !servicios.some((s) => normalizarBusqueda(s.nombre) === normalizarBusqueda(escrito))) {
    const soloHoy: Opcion = {
      clave: 'escrito',
      titulo: escrito,
      detalle: 'Sólo para este turno',
      nueva: 'otra',
      // There is no product to take a price from, so it starts at 0 and not at null, which would
      // mean the service's own.
      elegir: () => poner({ servicio: escrito, precioCentavos: 0 }),
    };
    // A pet groomer's appointment doesn't take a one-off service; there the typed name can only
    // become a new service.
    if (!esPeluqueria()) opciones.push(soloHoy);
    opciones.push({
      clave: 'nuevo',
      titulo: `Agregar «${escrito}»`,
      detalle: 'Servicio nuevo',
      nueva: 'otra',
      // Opens the form for a service with this name. What it answers goes through elegir, like one
      // picked from the list.
      elegir: () => setNuevo(escrito),
    });
  }
  return (
    <>
      <Elegir
        label="Servicio"
        required={esPeluqueria()}
        placeholder={esPeluqueria() ? 'Baño, corte…' : 'Revisión'}
        buscado={buscado}
        alBuscar={setBuscado}
        opciones={opciones}
        atrasadas={consulta.isPending}
        falla={consulta.error}
        elegido={servicio || undefined}
        alQuitar={() => poner({})}
        rightSection={null}
      />
      <CampoDinero
        label="Precio"
        placeholder={suyo && formatearNumero(aPesos(suyo.precioCentavos))}
        valor={precioCentavos}
        alCambiar={f.campo('precioCentavos').alCambiar}
      />
      {nuevo && <NuevoServicio nombre={nuevo} alResponder={elegir} alCerrar={() => setNuevo(undefined)} />}
    </>
  );
}
