/*
 * Shows an interested person's record and the two ways to change it: the full form, and a short
 * dialog to note how things stand after a contact. `FichaInteresado` reads the record and hands it
 * to `Detalle`, which remembers which of the two is open. The full form also serves for new
 * people, creating with everything and updating with just the changes. State and next call go
 * together: the short dialog keeps a date only while the state is an open one.
 */
import { Checkbox, NativeSelect, TextInput } from '@mantine/core';
import { IconPhone } from '@tabler/icons-react';
import { useState } from 'react';
import type { Interesado } from '#servidor/lib/rodados/interesados.ts';
import {
  ESTADOS_INTERESADO_ABIERTOS,
  NOMBRE_ESTADO_INTERESADO,
  type OrigenInteresado,
  TIPOS_BUSCADOS,
  textoBusca,
} from '#shared/agencia.ts';
import { dentroDe, enMayuscula } from '#shared/formato.ts';
import { formatearMoneda } from '#shared/rodados.ts';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoCelular, CampoDinero, CampoFecha, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo, Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { ANCHO_FICHA, BotonCambiar, Ficha, Fila, Filas, Leida, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { opcionesDe, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { elige, puede, useSesion } from '@/nucleo/sesion/sesion.ts';
import { diaONada, Nota, Parte } from '@/rodados/comun.tsx';
import { CampoMoneda, Equivalente } from '@/rodados/dolar.tsx';
import { OPCIONES_DE_TIPO } from '@/rodados/vehiculo.tsx';
import { CampoNotas } from '@/ventas/papeles/Campos.tsx';

/**
 * Typed as a full `Record`, so a new origin without a name here fails to compile. It also supplies
 * the options of the form's select.
 */
const NOMBRE_ORIGEN: Readonly<Record<OrigenInteresado, string>> = {
  whatsapp: 'WhatsApp',
  instagram: 'Instagram',
  marketplace: 'Marketplace',
  local: 'Vino al local',
  recomendado: 'Recomendado',
  otro: 'Otro',
};

/**
 * The child is a function because `Detalle` needs the record itself; it therefore never has to
 * deal with a missing one.
 */
export function FichaInteresado({ id, alCerrar }: { id: number; alCerrar(): void }) {
  return (
    <Leida consulta={useConsulta<Interesado>(`/interesados/${id}`)} titulo="Interesado" alCerrar={alCerrar}>
      {(interesado) => <Detalle interesado={interesado} alCerrar={alCerrar} />}
    </Leida>
  );
}

function Detalle({ interesado, alCerrar }: { interesado: Interesado; alCerrar(): void }) {
  // A budget of null or 0 is treated as none. When there is one, the equivalent appears only if
  // some matching unit is priced in another currency: a budget in dollars with every match in
  // dollars needs no conversion.
  const { nombre, estado, telefono, presupuestoCentavos, moneda, coincidencias } = interesado;
  const { abre } = useSesion();
  // One value for both dialogs, so they can't be open together; null is neither.
  const [abierto, abrir] = useState<'datos' | 'contacto' | null>(null);
  // Hides both the button for the data and the one for the contact.
  const edita = puede('interesados', 'editar');
  return (
    <Ficha
      titulo={nombre}
      estado={NOMBRE_ESTADO_INTERESADO[estado]}
      detalle={telefono}
      alCerrar={alCerrar}
      acciones={edita && <BotonCambiar onClick={() => abrir('datos')} />}
      principal={
        edita && (
          <Boton variant="filled" icono={IconPhone} tecla="F4" onClick={() => abrir('contacto')}>
            Anotar cómo sigue
          </Boton>
        )
      }
    >
      <div>
        <Dato fuerte titulo="Busca">
          {enMayuscula(textoBusca(interesado))}
        </Dato>
        <Dato titulo="Presupuesto">
          {presupuestoCentavos ? formatearMoneda(presupuestoCentavos, moneda) : null}
        </Dato>
        <Dato titulo="Entrega un usado">{interesado.entregaUsado && (interesado.usado ?? 'Sí')}</Dato>
        <Dato titulo="Llamar el">{diaONada(interesado.proximoContacto)}</Dato>
        <Dato titulo="Llegó por">{NOMBRE_ORIGEN[interesado.origen]}</Dato>
        <Dato titulo="Se anotó">{cuando(interesado.creado)}</Dato>
      </div>
      <Notas>{interesado.notas}</Notas>
      <Filas titulo="Unidades que le sirven">
        {coincidencias.map((c) => (
          <Fila
            key={c.unidadId}
            titulo={<Enlace a={abre('unidades') && `/unidades/${c.unidadId}`}>{c.nombre}</Enlace>}
            centavos={c.precioCentavos}
            moneda={c.moneda}
          />
        ))}
      </Filas>
      {coincidencias.length === 0 && ESTADOS_INTERESADO_ABIERTOS.includes(estado) && (
        <Nota>Por ahora ninguna unidad disponible le sirve.</Nota>
      )}
      {Boolean(presupuestoCentavos) && coincidencias.some((c) => c.moneda !== moneda) && (
        <Equivalente
          titulo="Su presupuesto equivale a"
          centavos={presupuestoCentavos}
          de={moneda}
          a={moneda === 'USD' ? 'ARS' : 'USD'}
        />
      )}
      {abierto === 'datos' && <FormularioInteresado interesado={interesado} alCerrar={() => abrir(null)} />}
      {abierto === 'contacto' && <ComoSigue interesado={interesado} alCerrar={() => abrir(null)} />}
    </Ficha>
  );
}

/**
 * Changes state, next call and notes, and leaves the rest of the record out of the request.
 */
function ComoSigue({ interesado, alCerrar }: { interesado: Interesado; alCerrar(): void }) {
  const { id, nombre, estado, notas } = interesado;
  // Proposes what usually follows from a contact: someone 'nuevo' moves to 'contacto', any other
  // state stays, and the next call is set seven days from today whatever date was stored.
  const f = useFormulario<Pick<Interesado, 'estado' | 'proximoContacto' | 'notas'>>(
    {
      estado: estado === 'nuevo' ? 'contacto' : estado,
      proximoContacto: dentroDe(7),
      notas,
    },
    interesado,
  );
  // Looks at the state chosen in the form, not the stored one, so the date field goes away as soon
  // as a closed state is picked.
  const sigue = ESTADOS_INTERESADO_ABIERTOS.includes(f.datos.estado);
  // The proposed state is not a change made by hand, so it may be absent from `cambios`: for
  // someone 'nuevo' it is then taken from `datos`, and 'contacto' is sent. For any other state
  // left alone, undefined is sent. The date always goes, as null once the state is closed, so that
  // no call stays pending for someone no longer followed.
  const guardar = useAccion(
    (api) =>
      api.put(`/interesados/${id}`, {
        estado: f.cambios.estado ?? (estado === 'nuevo' ? f.datos.estado : undefined),
        proximoContacto: sigue ? f.datos.proximoContacto : null,
        notas: f.cambios.notas,
      }),
    {
      aviso: 'Anotado',
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  return (
    <Dialogo
      titulo="Cómo sigue"
      subtitulo={nombre}
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <Columnas>
        <NativeSelect label="Estado" data={opcionesDe(NOMBRE_ESTADO_INTERESADO)} {...f.texto('estado')} />
        {sigue && <CampoFecha porVenir label="Volver a llamar el" {...f.campo('proximoContacto')} />}
      </Columnas>
      <CampoNotas maxLength={400} {...f.texto('notas')} />
    </Dialogo>
  );
}

/**
 * What the form may write. The fields taken out are not edited here: the id, the two timestamps
 * and the matching units.
 */
type Datos = Omit<Interesado, 'id' | 'creado' | 'actualizado' | 'coincidencias'>;

/**
 * A function rather than a constant, so that the first call is set for the day after the form is
 * opened, not after the module was loaded.
 */
const nuevo = (): Datos => ({
  nombre: '',
  telefono: null,
  clienteId: null,
  tipo: null,
  marca: null,
  modelo: null,
  anioDesde: null,
  presupuestoCentavos: null,
  moneda: 'ARS',
  entregaUsado: false,
  usado: null,
  origen: 'local',
  estado: 'nuevo',
  proximoContacto: dentroDe(1),
  notas: null,
});

/**
 * Keeps the order and labels of the shared vehicle types, but offers only those that are keys of
 * `TIPOS_BUSCADOS`.
 */
const TIPOS = [
  { value: '', label: 'Cualquiera' },
  ...OPCIONES_DE_TIPO.filter(({ value }) => value in TIPOS_BUSCADOS),
];

interface PropsFormulario {
  /**
   * Its presence decides between updating and creating.
   */
  interesado?: Interesado;
  /**
   * Gets the record as the service returned it, so a caller has the id of someone just created.
   */
  alGuardar?(interesado: Interesado): void;
  alCerrar(): void;
}

/**
 * Name, customer and telephone change together through `esOtro`, whose argument is spread last and
 * so wins over the values it clears. Picking a customer with a telephone replaces the one typed;
 * picking one without keeps it if no customer was linked before. Retyping the name unlinks the
 * customer and drops the telephone that came with them.
 */
export function FormularioInteresado({ interesado, alGuardar, alCerrar }: PropsFormulario) {
  const f = useFormulario<Datos>(interesado ?? nuevo, interesado);
  const { nombre, clienteId, moneda, entregaUsado } = f.datos;
  // An update sends only the changes, except that a changed budget takes its currency along.
  // Raising 10000000 to 12000000 with the currency left in USD sends both the amount and 'USD'.
  // `cambios` is spread after it and has the last word.
  const guardar = useAccion(
    (api) =>
      interesado
        ? api.put<Interesado>(`/interesados/${interesado.id}`, {
            // An amount means what it was typed in.
            ...('presupuestoCentavos' in f.cambios && { moneda }),
            ...f.cambios,
          })
        : api.post<Interesado>('/interesados', f.datos),
    {
      aviso: 'Interesado guardado',
      deshacer: true,
      enFormulario: true,
      // Closes first and reports afterwards, so whatever `alGuardar` opens or shows is not undone
      // by the closing.
      alTerminar(guardado) {
        alCerrar();
        alGuardar?.(guardado);
      },
    },
  );
  /** A telephone beside a customer is theirs, and leaves with them. */
  const esOtro = (quien: Partial<Datos>) =>
    f.cambiar((antes) => ({
      clienteId: null,
      telefono: antes.clienteId === null ? antes.telefono : null,
      ...quien,
    }));
  // The customer picker can show `nombre` as the customer's name because editing the name by hand
  // clears `clienteId`, which empties the picker.
  return (
    <Panel
      titulo={interesado?.nombre ?? 'Nuevo interesado'}
      ancho={ANCHO_FICHA}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <Columnas minimo={13}>
        <TextInput
          label="Nombre"
          required
          maxLength={80}
          value={f.datos.nombre}
          onChange={({ currentTarget: { value } }) => esOtro({ nombre: value })}
        />
        <CampoCelular maxLength={30} {...f.texto('telefono')} />
        {elige('clientes') && (
          <ElegirCliente
            label="Si ya es cliente"
            placeholder="Buscalo"
            valor={clienteId ? { nombre } : null}
            alCambiar={(c) =>
              esOtro(
                c ? { clienteId: c.id, nombre: c.nombre, ...(c.telefono && { telefono: c.telefono }) } : {},
              )
            }
            alAnotar={(nombre) => esOtro({ nombre })}
          />
        )}
      </Columnas>
      <Parte titulo="Qué busca" />
      <Columnas minimo={13}>
        <TextInput label="Marca" maxLength={40} {...f.texto('marca')} />
        <TextInput label="Modelo" maxLength={60} {...f.texto('modelo')} />
        <NativeSelect label="Tipo" data={TIPOS} {...f.texto('tipo')} />
        <CampoNumero label="Desde el año" maxLength={4} {...f.campo('anioDesde')} />
        <CampoDinero label="Presupuesto" moneda={moneda} {...f.campo('presupuestoCentavos')} />
        <CampoMoneda {...f.campo('moneda')} />
      </Columnas>
      <Checkbox label="Entrega un usado en parte de pago" {...f.marca('entregaUsado')} />
      {entregaUsado && <TextInput label="Qué usado" maxLength={120} {...f.texto('usado')} />}
      <Parte titulo="Cómo sigue" />
      <Columnas minimo={13}>
        <NativeSelect label="Llegó por" data={opcionesDe(NOMBRE_ORIGEN)} {...f.texto('origen')} />
        <NativeSelect label="Estado" data={opcionesDe(NOMBRE_ESTADO_INTERESADO)} {...f.texto('estado')} />
        <CampoFecha porVenir label="Llamar el" {...f.campo('proximoContacto')} />
      </Columnas>
      <CampoNotas maxLength={400} {...f.texto('notas')} />
    </Panel>
  );
}
