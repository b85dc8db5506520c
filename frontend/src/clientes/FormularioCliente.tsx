/*
 * Creates a customer or changes one with the same form. `datosDe` turns the record, or its
 * absence, into form values; `useFormulario` holds them, and `Condiciones` and `Visitas` bind
 * their fields to that same form object. Saving posts all the data of a new customer, but patches
 * an existing one with `f.cambios` alone. Which fields appear depends on the functions of the
 * business and on what the session may do.
 */
import { Checkbox, Chip, Group, Input, NativeSelect, Textarea, TextInput } from '@mantine/core';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { CONDICIONES_RECEPTOR } from '#shared/arca.ts';
import { formatearDia } from '#shared/formato.ts';
import { CON_CUENTA } from '#shared/funciones/grupos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConfigSiVende } from '@/nucleo/comercio.ts';
import { CampoDinero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { comoOpciones, type Formulario, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { DIAS_DE_VISITA } from './datos.ts';
import { puedeCuenta } from './direccion.ts';

interface Props {
  /** The one to change, which asks for `puedeFicha(sesion, 'editar')`. Without it, a new one. */
  cliente?: Cliente;
  /** What was already typed of a new one's name. */
  nombre?: string;
  /** It was opened to change the credit limit. */
  enElTope?: boolean;
  /** Called before `alCerrar`. */
  alGuardar?(cliente: Cliente): void;
  alCerrar(): void;
}

/**
 * Taken from what `datosDe` returns, so a field added there is at once known to each section of
 * the form.
 */
type Datos = ReturnType<typeof datosDe>;

export function FormularioCliente({ cliente, nombre = '', enElTope, alGuardar, alCerrar }: Props) {
  const sesion = useSesion();
  // The name comes last so that it replaces the one from `datosDe`, which is empty for a new
  // customer. `nombre` counts only when there is no record, or when the record has no name.
  const f = useFormulario(() => ({ ...datosDe(cliente), nombre: cliente?.nombre ?? nombre }), cliente);
  const guardar = useAccion(
    (api) =>
      cliente
        ? api.patch<Cliente>(`/clientes/${cliente.id}`, f.cambios)
        : api.post<Cliente>('/clientes', f.datos),
    {
      aviso: (guardado) => (cliente ? 'Datos guardados' : `Agregaste a ${guardado.nombre} a tus clientes`),
      deshacer: true,
      enFormulario: true,
      alTerminar(guardado) {
        // Passes on what the service answered rather than the form's data, so the caller gets the
        // id of a customer just created and can go to their record.
        alGuardar?.(guardado);
        alCerrar();
      },
    },
  );

  // Leaving a field out of the panel doesn't take it out of the form: its starting value stays in
  // `f.datos`, and a new customer is posted with it. The name is the one field marked as required.
  return (
    <Panel
      titulo={cliente ? `Datos de ${cliente.nombre}` : 'Nuevo cliente'}
      subtitulo={!cliente && 'Con el nombre alcanza. Lo demás lo podés completar después.'}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <TextInput label="Nombre y apellido" required {...f.texto('nombre')} />
      <Columnas>
        <TextInput
          label="Teléfono"
          description="Con código de área, para WhatsApp."
          inputMode="tel"
          maxLength={40}
          {...f.texto('telefono')}
        />
        <TextInput label="Documento" description="DNI o CUIT." maxLength={20} {...f.texto('documento')} />
      </Columnas>
      <TextInput label="Dirección" maxLength={120} {...f.texto('direccion')} />
      <Condiciones f={f} enElTope={enElTope} />
      {sesion.tiene('clientes_frecuentes') && (
        <Checkbox label="Es cliente frecuente" {...f.marca('frecuente')} />
      )}
      {sesion.tiene('pedidos') && sesion.tiene('factura_electronica') && (
        <Checkbox
          label="Facturarle siempre sus pedidos"
          description="Al entregarlos o al cerrar la carga. Hace falta su documento."
          {...f.marca('facturaSiempre')}
        />
      )}
      {sesion.tiene('reparto', 'preventistas') && <Visitas f={f} />}
      <Textarea label="Notas" rows={2} maxLength={400} {...f.texto('notas')} />
    </Panel>
  );
}

/** What each kind of business keeps of a customer. */
function Condiciones({ f, enElTope }: { f: Formulario<Datos>; enElTope?: boolean }) {
  const sesion = useSesion();
  // Called from here on without `sesion.` in front, so it must not depend on `this`.
  const { tiene } = sesion;
  // The main list isn't among the choices; the empty one reads 'Precio normal' instead. Without a
  // config, or with no list besides the main one, this is empty and the field is left out.
  const listas = useConfigSiVende()?.listas.filter((lista) => !lista.principal) ?? [];
  // Governs the limit, the fixed discount and the price list. Someone who may edit the record but
  // not the account gets the form without these three.
  const decide = puedeCuenta(sesion, 'editar');
  // `data-autofocus` is the mark that Mantine's focus trap looks for on opening, so with
  // `enElTope` the cursor can start in the limit instead of the name.
  return (
    <Columnas>
      {decide && tiene(...CON_CUENTA) && (
        <CampoDinero
          label="Tope"
          data-autofocus={enElTope}
          description="Lo máximo que puede deber. Vacío: sin tope."
          {...f.campo('topeCentavos')}
        />
      )}
      {tiene('clientes_frecuentes') && (
        <TextInput
          label="Cumpleaños"
          description="25/03, o con el año: 25/03/1990."
          {...f.texto('nacimiento')}
        />
      )}
      {decide && tiene('clientes_frecuentes') && (
        <CampoPorcentaje label="Descuento fijo" decimales={1} {...f.campo('descuentoPorcentaje')} />
      )}
      {tiene('variantes') && <TextInput label="Talle" maxLength={20} {...f.texto('talle')} />}
      {decide && listas.length > 0 && (
        <NativeSelect
          label="Lista de precios"
          data={comoOpciones(listas, 'Precio normal')}
          {...f.texto('listaId')}
        />
      )}
      {tiene('factura_electronica') && (
        <NativeSelect
          label="Frente al IVA"
          data={comoOpciones(CONDICIONES_RECEPTOR, 'Sin indicar')}
          {...f.texto('condicionIva')}
        />
      )}
      <TextInput label="N.º de cliente" placeholder="Se pone solo" maxLength={20} {...f.texto('codigo')} />
    </Columnas>
  );
}

/**
 * Who visits the customer and on which days. A day is kept as its position in `DIAS_DE_VISITA`
 * counted from 1, so the first chip is '1' and the third is '3'. Reordering that array would
 * change the meaning of the days already saved.
 */
function Visitas({ f }: { f: Formulario<Datos> }) {
  // Without a config there are no sellers to offer.
  const personas = useConfigSiVende()?.vendedores ?? [];
  return (
    <>
      <Columnas>
        <TextInput label="Zona" maxLength={60} {...f.texto('zona')} />
        <NativeSelect
          label="Preventista"
          data={comoOpciones(personas, 'Nadie')}
          {...f.texto('preventistaId')}
        />
      </Columnas>
      <Input.Wrapper label="Días de visita" labelElement="div">
        <Chip.Group multiple value={f.datos.diasVisita} onChange={f.campo('diasVisita').alCambiar}>
          <Group gap="0.375rem" role="group" aria-label="Días de visita">
            {DIAS_DE_VISITA.map((dia, i) => (
              <Chip key={dia} value={String(i + 1)}>
                {dia}
              </Chip>
            ))}
          </Group>
        </Chip.Group>
      </Input.Wrapper>
    </>
  );
}

/**
 * Gives the controls the kinds of value they work with. Texts are never null, and ids and days
 * become strings because selects and chips compare strings: visit days [1, 4] become ['1', '4'].
 * The limit and the discount keep null, which tells an empty field from a 0.
 */
function datosDe(cliente: Cliente | undefined) {
  // In the fields wrapped in `String`, `?? ''` has to act before the conversion. `String(null)`
  // would be the text 'null', which is no empty choice.
  return {
    nombre: cliente?.nombre ?? '',
    codigo: cliente?.codigo ?? '',
    telefono: cliente?.telefono ?? '',
    documento: cliente?.documento ?? '',
    direccion: cliente?.direccion ?? '',
    notas: cliente?.notas ?? '',
    topeCentavos: cliente?.topeCentavos ?? null,
    nacimiento: formatearDia(cliente?.nacimiento ?? ''),
    descuentoPorcentaje: cliente?.descuentoPorcentaje ?? null,
    frecuente: cliente?.frecuente ?? false,
    talle: cliente?.talle ?? '',
    condicionIva: String(cliente?.condicionIva ?? ''),
    listaId: String(cliente?.listaId ?? ''),
    facturaSiempre: cliente?.facturaSiempre ?? false,
    zona: cliente?.zona ?? '',
    preventistaId: String(cliente?.preventistaId ?? ''),
    diasVisita: cliente?.diasVisita.map(String) ?? [],
  };
}
