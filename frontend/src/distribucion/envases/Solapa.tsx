/*
 * Shows a customer's containers, one figure for each kind and the list of movements below, and
 * lets the user note a return, a handover or a correction. One query brings both balances and
 * movements. The balances are also passed to Anotar, which shows them beside each field and uses
 * them to decide which containers to offer. Anotar collects the amounts by container id and posts
 * them together as one note.
 */
import { Group, NativeSelect, TextInput } from '@mantine/core';
import { IconBottle } from '@tabler/icons-react';
import { useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Envase, MovimientoEnvase, SaldoEnvase } from '#servidor/lib/distribucion/envases.ts';
import { NOMBRE_MOVIMIENTO_ENVASE, TOPE_DE_LISTA } from '#shared/distribuidora.ts';
import { formatearNumero } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad } from '@/nucleo/componentes/Campos.tsx';
import { Cifra } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * The values are sent as they are. Only ajuste lets the amount fields take negative numbers; for
 * the other two the direction lies in the type and not in the sign.
 */
const TIPOS = [
  { value: 'devuelve', label: 'Devolvió envases' },
  { value: 'entrega', label: 'Se llevó envases' },
  { value: 'ajuste', label: 'Corregir: suma, o resta con el signo menos' },
];

/** The containers that a customer holds, and how they came to. */
export default function EnvasesDelCliente({ cliente }: { cliente: Cliente }) {
  // Permission to edit either customers or the till is enough to note containers.
  const { puede } = useSesion();
  const consulta = useConsulta<{ saldo: SaldoEnvase[]; movimientos: MovimientoEnvase[] }>(
    `/envases/cliente/${cliente.id}`,
  );
  const [anotando, setAnotando] = useState(false);
  // The balances default to an empty list so that the figures and the form can use them before the
  // answer arrives. The movements stay undefined instead, which keeps "not loaded" apart from
  // "none" for the list.
  const { saldo = [], movimientos } = consulta.data ?? {};
  return (
    <>
      {saldo.length > 0 && (
        <Columnas minimo={9}>
          {saldo.map((s) => (
            <Cifra key={s.envaseId} titulo={s.nombre} detalle={s.saldo < 0 && 'Devolvió de más'}>
              {formatearNumero(s.saldo)}
            </Cifra>
          ))}
        </Columnas>
      )}
      {(puede('clientes', 'editar') || puede('caja', 'editar')) && (
        <Group>
          <Boton icono={IconBottle} tecla="F7" onClick={() => setAnotando(true)}>
            Anotar envases
          </Boton>
        </Group>
      )}
      <Lista
        nombre="Movimientos de envases"
        consulta={consulta}
        filas={movimientos}
        clave={(m) => m.id}
        columnas={COLUMNAS}
        pie={
          movimientos?.length === TOPE_DE_LISTA.envases && `Se muestran los últimos ${TOPE_DE_LISTA.envases}.`
        }
        vacio={
          <Vacio
            icono={IconBottle}
            titulo="Todavía no se llevó envases"
            texto="Se suman solos cuando compra algo que lleva envase."
          />
        }
      />
      {anotando && <Anotar cliente={cliente} saldo={saldo} alCerrar={() => setAnotando(false)} />}
    </>
  );
}

/**
 * The table's footer about showing the latest ones depends on the row count being exactly
 * TOPE_DE_LISTA.envases, not on these columns.
 */
const COLUMNAS: Columna<MovimientoEnvase>[] = [
  { titulo: 'Cuándo', ancho: 9.5, celda: (m) => cuando(m.fecha) },
  {
    titulo: 'Qué pasó',
    // The second line prefers the note and falls back to the user when there is none. The number
    // is added only for movements that come from a sale.
    celda: (m) => (
      <Doble detalle={m.detalle ?? m.usuario}>
        {NOMBRE_MOVIMIENTO_ENVASE[m.tipo]}
        {m.ventaNumero !== null && ` N.º ${m.ventaNumero}`}
      </Doble>
    ),
  },
  { titulo: 'Envase', minimo: 9, celda: (m) => m.envase },
  {
    titulo: 'Cuántos',
    ancho: 5.5,
    numero: true,
    // Adds the plus sign by hand, so 3 reads "+3"; zero and negative amounts go as the formatter
    // gives them.
    celda: (m) => `${m.cantidad > 0 ? '+' : ''}${formatearNumero(m.cantidad)}`,
  },
];

/**
 * A form with one amount field per container. Retired containers are offered too while the
 * customer's balance for them is not zero, so that they can still be returned or corrected. The
 * first field takes the focus.
 */
function Anotar({
  cliente,
  saldo,
  alCerrar,
}: {
  cliente: Cliente;
  saldo: readonly SaldoEnvase[];
  alCerrar(): void;
}) {
  const consulta = useConsulta<Envase[]>('/envases', { todos: true });
  // The amounts are a record by container id that starts empty. Each field replaces the whole
  // record with a copy that has its own entry changed, so the amounts of the others survive.
  const f = useFormulario({
    tipo: 'devuelve',
    detalle: '',
    cuantos: {} as Readonly<Record<number, number | null>>,
  });
  const { tipo, detalle, cuantos } = f.datos;
  // Only containers whose field was touched appear here, and a field cleared again stays with
  // null: { 3: 2, 5: null } gives two items. Object.entries turns the ids into text. The first
  // field is required only while no item has an amount other than zero, so filling in any one of
  // the fields is enough.
  const items = Object.entries(cuantos).map(([envaseId, cantidad]) => ({ envaseId, cantidad }));
  const anotar = useAccion((api) => api.post(`/envases/cliente/${cliente.id}`, { tipo, items, detalle }), {
    aviso: 'Envases anotados',
    deshacer: true,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  // A customer without a row for a container holds 0 of it. A negative balance is not zero, so it
  // also keeps a retired container on offer.
  const tiene = (id: number) => saldo.find((s) => s.envaseId === id)?.saldo ?? 0;
  return (
    <Dialogo
      titulo={`Envases de ${cliente.nombre}`}
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Anotar', ...anotar }}
    >
      <NativeSelect label="Qué pasó" data={TIPOS} {...f.texto('tipo')} />
      <Cargado consulta={consulta}>
        {(envases) =>
          envases.length === 0 ? (
            <Vacio
              icono={IconBottle}
              titulo="Todavía no hay envases"
              texto="Agregalos en Configuración, Envases."
            />
          ) : (
            <Columnas minimo={9}>
              {envases
                .filter((e) => e.activo || tiene(e.id) !== 0)
                .map(({ id, nombre }, lugar) => (
                  <CampoCantidad
                    key={id}
                    label={nombre}
                    autoFocus={lugar === 0}
                    required={lugar === 0 && !items.some((i) => i.cantidad)}
                    description={`Tiene ${formatearNumero(tiene(id))}`}
                    negativos={tipo === 'ajuste'}
                    valor={cuantos[id] ?? null}
                    alCambiar={(cantidad) => f.cambiar({ cuantos: { ...cuantos, [id]: cantidad } })}
                  />
                ))}
            </Columnas>
          )
        }
      </Cargado>
      <TextInput label="Nota" placeholder="Si querés" maxLength={200} {...f.texto('detalle')} />
    </Dialogo>
  );
}
