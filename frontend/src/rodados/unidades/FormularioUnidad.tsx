/*
 * Creates or edits a unit in one panel backed by two forms, one for the unit and one for its
 * papers. The fields are nearly the same in both cases, but saving differs: an existing unit sends
 * what changed, a new one sends everything. papelesEscritos flattens the papers into fields on the
 * way in and comoPapeles rebuilds them on the way out, so a new kind of dated paper has to go
 * through both. The sections get the form they write to and keep no state of their own.
 */
import { Checkbox, Group, NativeSelect, TextInput } from '@mantine/core';
import type { UnidadCompleta } from '#servidor/lib/rodados/unidades/ficha.ts';
import { formatearDia } from '#shared/formato.ts';
import {
  DIAS_DE_VERIFICACION,
  NOMBRE_CONDICION,
  NOMBRE_INFORME,
  NOMBRE_ORIGEN,
  nombreUnidad,
  PAPELES_SUELTOS,
  type Papeles,
  sumarDiasHabiles,
} from '#shared/rodados.ts';
import { CampoProveedor } from '@/catalogo/CamposCatalogo.tsx';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoDinero, CampoFecha, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { ANCHO_FICHA } from '@/nucleo/componentes/Ficha.tsx';
import { type Formulario, opcionesDe, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { elige, tiene } from '@/nucleo/sesion/sesion.ts';
import { hoy, Nota, Parte, veCostos } from '@/rodados/comun.tsx';
import { CampoMoneda } from '@/rodados/dolar.tsx';
import { CamposVehiculo, type Vehiculo, vehiculoDe } from '@/rodados/vehiculo.tsx';
import { CampoNotas } from '@/ventas/papeles/Campos.tsx';

/**
 * The form adds an empty choice of its own to these, so a unit may have no transmission stated.
 */
export const NOMBRE_TRANSMISION = { manual: 'Manual', automatica: 'Automática' };

/** Whom it came from, as each origin calls them. */
export const DE_QUIEN = {
  compra: 'Se la compraste a',
  toma: 'La entregó',
  consignacion: 'Su dueño',
  fabrica: 'Fábrica o distribuidor',
};

interface Props {
  /** None for a new one. */
  unidad?: UnidadCompleta;
  /** What is known already of a new one. */
  inicial?: Partial<Vehiculo>;
  alGuardar?(unidad: UnidadCompleta): void;
  alCerrar(): void;
}

export function FormularioUnidad({ unidad, inicial, alGuardar, alCerrar }: Props) {
  // What is known already is spread last, so it wins over the defaults of a new unit.
  const f = useFormulario(() => ({ ...datosDe(unidad), ...inicial }), unidad);
  const p = useFormulario(() => papelesEscritos(unidad?.papeles ?? {}), unidad);
  const guardar = useAccion(
    (api) => {
      const papeles = comoPapeles(p.datos);
      if (unidad) {
        // Papers go whole or not at all: one changed field sends the full object, with the papers
        // that stayed as they were.
        const otrosPapeles = Object.keys(p.cambios).length > 0 && { papeles };
        // An amount means what it was typed in.
        const enSuMoneda = Object.keys(f.cambios).some((c) => c.endsWith('Centavos')) && {
          moneda: f.datos.moneda,
        };
        // On a unit in ARS, a new price alone sends precioCentavos and moneda, even though the
        // currency was not touched; a new number of doors alone sends just puertas.
        return api.put<UnidadCompleta>(`/unidades/${unidad.id}`, {
          ...f.cambios,
          ...enSuMoneda,
          ...otrosPapeles,
        });
      }
      // Either 'disponible' or false when the box is unticked. Only creating sends a state from
      // here; an edit returns above without one.
      const estado = f.datos.aLaVenta && 'disponible';
      return api.post<UnidadCompleta>('/unidades', { ...f.datos, estado, papeles });
    },
    {
      aviso: 'Unidad guardada',
      deshacer: true,
      enFormulario: true,
      alTerminar(guardada) {
        // The panel closes before the caller hears of the saved unit, so a caller that navigates
        // then does it with the form already dismissed.
        alCerrar();
        alGuardar?.(guardada);
      },
    },
  );
  // Changing the condition keeps the origin in step within the same update: going to 0km turns
  // 'compra' into 'fabrica', going back to used turns 'fabrica' into 'compra', and 'toma' or
  // 'consignacion' stay as they were. Splitting it in two updates would leave a moment with a pair
  // that doesn't match.
  return (
    <Panel
      titulo={unidad ? nombreUnidad(unidad) : 'Nueva unidad'}
      subtitulo={!unidad && 'Las fotos se agregan después de guardarla.'}
      ancho={ANCHO_FICHA}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <CamposVehiculo {...f} conDominio={f.datos.condicion === 'usada'}>
        <NativeSelect
          label="Condición"
          data={opcionesDe(NOMBRE_CONDICION)}
          value={f.datos.condicion}
          onChange={({ currentTarget: { value } }) =>
            f.cambiar(({ origen }) =>
              value === '0km'
                ? { condicion: '0km', origen: origen === 'compra' ? 'fabrica' : origen }
                : { condicion: 'usada', origen: origen === 'fabrica' ? 'compra' : origen },
            )
          }
        />
        <TextInput label="Combustible" maxLength={20} {...f.texto('combustible')} />
        <NativeSelect
          label="Caja"
          data={opcionesDe({ '': 'Sin indicar', ...NOMBRE_TRANSMISION })}
          {...f.texto('transmision')}
        />
        <CampoNumero label="Puertas" {...f.campo('puertas')} />
        <CampoNumero label="Cilindrada" sufijo="cc" {...f.campo('cilindrada')} />
      </CamposVehiculo>
      <Precios f={f} unidad={unidad} />
      <ComoEntro {...f} />
      <CamposPapeles {...p} />
      <CampoNotas maxLength={1000} {...f.texto('notas')} />
    </Panel>
  );
}

type Datos = ReturnType<typeof datosDe>;

/**
 * Gives every field a value, with or without a unit. A price or cost of zero becomes null and so
 * starts as an empty field, while a minimum price of zero is kept. Today is the day of entry only
 * for a new unit; a stored one without a date stays null. aLaVenta starts ticked for a new unit
 * and is false for an existing one, where its box isn't shown.
 */
function datosDe(u?: UnidadCompleta) {
  return {
    ...vehiculoDe(u),
    condicion: u?.condicion ?? 'usada',
    combustible: u?.combustible ?? null,
    transmision: u?.transmision ?? null,
    puertas: u?.puertas ?? null,
    cilindrada: u?.cilindrada ?? null,
    moneda: u?.moneda ?? 'ARS',
    precioCentavos: u?.precioCentavos || null,
    costoCentavos: u?.costoCentavos || null,
    precioMinimoCentavos: u?.precioMinimoCentavos ?? null,
    aLaVenta: Boolean(!u),
    origen: u?.origen ?? 'compra',
    origenClienteId: u?.origenClienteId ?? null,
    origenProveedorId: u?.origenProveedorId ?? null,
    origenNombre: u?.origenNombre ?? null,
    origenDocumento: u?.origenDocumento ?? null,
    ingreso: (u?.ingreso ?? hoy()) || null,
    notas: u?.notas ?? null,
  };
}

/**
 * The amounts are labelled with the currency chosen in the form, not the stored one, so switching
 * it changes what the same numbers mean. The warning compares the two and goes away if the stored
 * currency is chosen again. A fixed commission is an amount as well, hence its own reminder; it is
 * not edited in this panel.
 */
function Precios({ f, unidad }: { f: Formulario<Datos>; unidad?: UnidadCompleta }) {
  const { moneda, origen } = f.datos;
  return (
    <>
      <Parte titulo="Precio" />
      <Columnas minimo={9.5}>
        <CampoMoneda {...f.campo('moneda')} />
        <CampoDinero label="Precio de venta" moneda={moneda} {...f.campo('precioCentavos')} />
        {veCostos() && (
          <>
            <CampoDinero
              label="Lo que pagaste"
              description={origen === 'consignacion' && 'Se completa al pagarle al dueño.'}
              moneda={moneda}
              {...f.campo('costoCentavos')}
            />
            <CampoDinero
              label="Precio mínimo"
              description="Un vendedor no baja de acá."
              moneda={moneda}
              {...f.campo('precioMinimoCentavos')}
            />
          </>
        )}
      </Columnas>
      {unidad && unidad.moneda !== moneda && (
        <Nota color="orange">
          Al cambiar la moneda los importes no se convierten: escribilos de nuevo.
          {unidad.consignacion?.comisionTipo === 'fija' && ' También la comisión, en «Consignación».'}
        </Nota>
      )}
      {!unidad && <Checkbox label="Ponerla a la venta ya, si tiene precio" {...f.marca('aLaVenta')} />}
    </>
  );
}

function ComoEntro(f: Formulario<Datos>) {
  const { origen, origenClienteId, origenNombre } = f.datos;
  // 'consignacion' stays on the list when it is the current origin, even if the session lacks the
  // module. Without that, the select would have no option for the value it holds.
  const origenes = opcionesDe(NOMBRE_ORIGEN).filter(
    ({ value }) => value !== 'consignacion' || value === origen || tiene('consignaciones'),
  );
  // Choosing a client copies its name and document over what was typed. Clearing the choice
  // removes only the link and leaves both texts, and noting down a name that is no client drops
  // the link but keeps the document. A linked unit without a stored name shows 'Un cliente', so
  // the link is still visible.
  return (
    <>
      <Parte titulo="Cómo entró" />
      <Columnas minimo={13}>
        <NativeSelect label="Origen" data={origenes} {...f.texto('origen')} />
        <TextInput label={DE_QUIEN[origen]} maxLength={80} {...f.texto('origenNombre')} />
        <TextInput label="DNI o CUIT" maxLength={20} {...f.texto('origenDocumento')} />
        <CampoFecha label="Ingresó el" {...f.campo('ingreso')} />
        {origen !== 'fabrica' && elige('clientes') && (
          <ElegirCliente
            label="Si es un cliente"
            placeholder="Buscalo"
            valor={origenClienteId ? { nombre: origenNombre ?? 'Un cliente' } : null}
            alCambiar={(c) =>
              f.cambiar(
                c
                  ? { origenClienteId: c.id, origenNombre: c.nombre, origenDocumento: c.documento }
                  : { origenClienteId: null },
              )
            }
            alAnotar={(nombre) => f.cambiar({ origenClienteId: null, origenNombre: nombre })}
          />
        )}
        {(origen === 'fabrica' || origen === 'compra') && elige('proveedores') && (
          <CampoProveedor ninguno="Ninguno" {...f.campo('origenProveedorId')} />
        )}
      </Columnas>
    </>
  );
}

type PapelesEscritos = ReturnType<typeof papelesEscritos>;

/**
 * Also takes an empty object, as a new unit has no papers. The result defaults to 'limpio' even
 * when there is no report; the date is what tells whether there is one, and the fields about the
 * result stay disabled until it is filled in.
 */
function papelesEscritos({ informeDominio, verificacion, llaves, ...sueltos }: Papeles) {
  return {
    informe: informeDominio?.fecha ?? null,
    resultado: informeDominio?.resultado ?? 'limpio',
    detalle: informeDominio?.detalle ?? null,
    verificada: verificacion?.fecha ?? null,
    vence: verificacion?.vence ?? null,
    llaves: llaves ?? null,
    sueltos,
  };
}

/**
 * The inverse of papelesEscritos. A paper that wasn't entered goes out as an object with a null
 * fecha, not as a missing key.
 */
function comoPapeles({ informe, resultado, detalle, verificada, vence, llaves, sueltos }: PapelesEscritos) {
  return {
    ...sueltos,
    informeDominio: { fecha: informe, resultado, detalle },
    verificacion: { fecha: verificada, vence },
    llaves,
  };
}

function CamposPapeles(p: Formulario<PapelesEscritos>) {
  const { informe, verificada, sueltos } = p.datos;
  // A new verification date clears the expiry, which belonged to the old one. The placeholder then
  // shows the day that DIAS_DE_VERIFICACION working days lead to, but it is only a hint: vence
  // stays null unless someone types it. The loose papers live in a single object, so each box
  // copies the others before setting its own.
  return (
    <>
      <Parte titulo="Papeles" />
      <Group gap="0.5rem 1.25rem">
        {PAPELES_SUELTOS.map(({ id, nombre }) => (
          <Checkbox
            key={id}
            label={nombre}
            checked={sueltos[id] === true}
            onChange={({ currentTarget }) =>
              p.cambiar({ sueltos: { ...sueltos, [id]: currentTarget.checked } })
            }
          />
        ))}
      </Group>
      <Columnas minimo={13}>
        <CampoFecha
          label="Verificación policial"
          valor={verificada}
          alCambiar={(dia) => p.cambiar({ verificada: dia, vence: null })}
        />
        <CampoFecha
          porVenir
          label="La verificación vence"
          disabled={!verificada}
          placeholder={verificada ? formatearDia(sumarDiasHabiles(verificada, DIAS_DE_VERIFICACION)) : ''}
          {...p.campo('vence')}
        />
        <CampoNumero label="Llaves" maxLength={1} {...p.campo('llaves')} />
        <CampoFecha label="Informe de dominio" {...p.campo('informe')} />
        <NativeSelect
          label="Qué dio el informe"
          disabled={!informe}
          data={opcionesDe(NOMBRE_INFORME)}
          {...p.texto('resultado')}
        />
        <TextInput label="Detalle del informe" disabled={!informe} maxLength={200} {...p.texto('detalle')} />
      </Columnas>
    </>
  );
}
