import { SimpleGrid, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { ServicioOfrecido } from '#servidor/lib/oficios/servicios.ts';
import type { Turno } from '#servidor/lib/oficios/turnos.ts';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { aPesos, dentroDe, enMayuscula, formatearNumero, normalizarBusqueda } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { coincide } from '@/nucleo/componentes/Barra.tsx';
import { CampoDinero, CampoFecha, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Elegir, type Opcion } from '@/nucleo/componentes/Elegir.tsx';
import { leerHora } from '@/nucleo/componentes/escritura.ts';
import { type Formulario, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { ElegirMascota } from '@/oficios/mascotas/ElegirMascota.tsx';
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
  persona: Persona;
}

const NADA_QUE_TRAER = { mascotaId: null, mascota: null, vehiculoId: null };
const SIN_SERVICIO = { productoId: null, servicio: '', precioCentavos: null };

const conVehiculo = (v: Vehiculo): Partial<Datos> => ({
  vehiculoId: v.id,
  mascota: etiquetaDe(v),
  persona: { id: v.clienteId, nombre: v.cliente, telefono: v.telefono },
});

const escritoDe = (turno: Turno): Datos => ({
  ...turno,
  precioCentavos: turno.precioAcordado ? turno.precioCentavos : null,
  persona: personaDe(turno),
});

export const personaDe = ({ clienteId, cliente, telefono }: Turno): Persona => ({
  id: clienteId ?? undefined,
  nombre: cliente,
  telefono,
});

export function FormularioTurno({ turno, dia = dentroDe(0), vehiculo, alGuardar, alCerrar }: Props) {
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
      const { persona, hora, vehiculoId, ...datos } = turno
        ? { ...escritoDe(await api.get<Turno>(camino)), ...f.cambios }
        : f.datos;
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
      {esPeluqueria() ? <ConMascota f={f} nuevo={!turno} /> : <ConVehiculo f={f} />}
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
  const { persona, mascotaId, mascota } = f.datos;
  const { id } = persona;
  const conFicha = id !== undefined && tiene('mascotas') && puede('clientes');
  return (
    <>
      <SimpleGrid cols={3} spacing="sm">
        <Cliente f={f} />
        {!conFicha && <TextInput label="Mascota" data-ofrece maxLength={40} {...f.texto('mascota')} />}
      </SimpleGrid>
      {conFicha && (
        <ElegirMascota
          titulo="Mascota"
          laUnica={nuevo}
          cliente={{ id, nombre: persona.nombre }}
          valor={mascotaId === null ? null : { id: mascotaId, nombre: mascota ?? '' }}
          alCambiar={(elegida) =>
            f.cambiar({ mascotaId: elegida?.id ?? null, mascota: elegida?.nombre ?? null })
          }
        />
      )}
    </>
  );
}

function ConVehiculo({ f }: Parte) {
  const { elige } = useSesion();
  const faltaTamano = useFaltaTamano();
  const [sinTamano, setSinTamano] = useState<Vehiculo>();
  const elegir = (vehiculo: Vehiculo) => {
    const falta = faltaTamano(vehiculo);
    setSinTamano(falta ? vehiculo : undefined);
    if (!falta) f.cambiar(conVehiculo(vehiculo));
  };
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
  const porTamano = vehiculoId && elegido?.varianteId && tiene('ordenes_trabajo');
  const suyo =
    useConsulta<{ precioCentavos: number }>(
      porTamano ? `/vehiculos/${vehiculoId}/precio/${elegido.varianteId}` : null,
    ).data ?? elegido;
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
  if (escrito && !servicios.some((s) => normalizarBusqueda(s.nombre) === normalizarBusqueda(escrito))) {
    const soloHoy: Opcion = {
      clave: 'escrito',
      titulo: escrito,
      detalle: 'Sólo para este turno',
      nueva: 'otra',
      elegir: () => poner({ servicio: escrito, precioCentavos: 0 }),
    };
    if (!esPeluqueria()) opciones.push(soloHoy);
    opciones.push({
      clave: 'nuevo',
      titulo: `Agregar «${escrito}»`,
      detalle: 'Servicio nuevo',
      nueva: 'otra',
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
