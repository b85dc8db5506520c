/*
 * Shows what each seller sold in the period and, below it, everyone's commission and monthly
 * target. The two cards have queries of their own: that of `Resultados` depends on `dias`, that of
 * `Metas` doesn't. Choosing a row in `Metas` mounts `FormularioMeta`, which reads the list again
 * when saving and sends the whole record with the user's changes on top.
 */
import { Text } from '@mantine/core';
import { useState } from 'react';
import type { Meta, Vendedor } from '#servidor/lib/reportes/vendedores.ts';
import { formatearDinero, formatearNumero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoDinero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Avance } from '@/nucleo/componentes/graficos/Barras.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos, formatearPrecio, porcentajeEnColumna } from '@/nucleo/formato.ts';
import { tiene, useSesion } from '@/nucleo/sesion/sesion.ts';
import { columnaDeDinero, SinVentas } from './partes.tsx';
import { type Dias, instantesDe } from './periodo.ts';

export function Vendedores({ dias }: { dias: Dias }) {
  return (
    <>
      <Resultados dias={dias} />
      <Metas />
    </>
  );
}

const COLUMNAS: readonly Columna<Vendedor>[] = [
  {
    titulo: 'Quién',
    minimo: 11,
    // Someone who no longer works here keeps their row, with a note, because what they sold is
    // still part of the totals below.
    celda: (v) => (
      <Doble detalle={`${formatearCuantos(v.ventas, 'venta')}${v.activo ? '' : ' · ya no trabaja acá'}`}>
        {v.nombre}
      </Doble>
    ),
  },
  { ...columnaDeDinero('Vendido', 'vendidoCentavos'), ancho: 10.5, prescindible: true },
  { ...columnaDeDinero('Devoluciones', 'devolucionesCentavos'), ancho: 9, prescindible: true },
  { titulo: 'Neto', ancho: 10.5, numero: true, celda: (v) => <Dinero centavos={v.netoCentavos} fw={600} /> },
  {
    titulo: 'Comisión',
    ancho: 9,
    numero: true,
    // A commission of 0 % leaves the cell empty instead of showing an amount of zero.
    celda: (v) =>
      v.comisionPorcentaje > 0 && (
        <Doble detalle={porcentajeEnColumna(v.comisionPorcentaje)}>
          {formatearDinero(v.comisionCentavos)}
        </Doble>
      ),
  },
  {
    titulo: 'Objetivo del mes',
    ancho: 11,
    // A target of 0 means there is none, so no progress is drawn. `Avance` takes its figures from
    // the seller's own fields, through the spread.
    celda: (v) =>
      v.objetivoCentavos > 0 && (
        <Doble detalle={`de ${formatearPrecio(v.objetivoCentavos)}`}>
          <Avance {...v} />
        </Doble>
      ),
  },
  { ...columnaDeDinero('Ticket promedio', 'ticketPromedioCentavos'), ancho: 8.5, prescindible: true },
  {
    titulo: 'Unidades',
    ancho: 6.5,
    numero: true,
    prescindible: true,
    celda: (v) => formatearNumero(v.unidades),
  },
];

function Resultados({ dias }: { dias: Dias }) {
  const consulta = useConsulta<Vendedor[]>('/reportes/vendedores', instantesDe(dias));
  const vendedores = consulta.data;
  // Looks for movement and not just for rows, since sellers can come with everything at zero. A
  // period with nothing but returns counts as well, as their amount isn't 0. Before the data
  // arrives this is undefined, like `vendedores`.
  const huboVentas = vendedores?.some((v) => v.ventas > 0 || v.devolucionesCentavos !== 0);
  // `filas` has three cases: undefined while there is no data, an empty list when nobody sold or
  // took anything back, so that `vacio` can show, and the sellers otherwise. The footer adds up
  // those same rows, and a negative net subtracts: 100000 and -20000 give 80000.
  return (
    <Tarjeta
      titulo={`Lo que vendió cada uno${tiene('operaciones_unidades') ? ' en la caja, sin las unidades' : ''}`}
      ayuda="Sin recargos. Una devolución le resta a quien había vendido. El objetivo es el de un mes entero, sea cual sea el período."
    >
      <Lista
        nombre="Vendedores"
        altoMaximo={36}
        consulta={consulta}
        filas={vendedores && (huboVentas ? vendedores : [])}
        clave={(v) => v.usuarioId}
        columnas={COLUMNAS}
        vacio={<SinVentas />}
        pie={
          vendedores &&
          huboVentas && (
            <span>
              Neto <Dinero centavos={sumarPor(vendedores, (v) => v.netoCentavos)} fw={600} /> · Comisiones{' '}
              <Dinero centavos={sumarPor(vendedores, (v) => v.comisionCentavos)} fw={600} />
            </span>
          )
        }
      />
    </Tarjeta>
  );
}

function Metas() {
  const edita = useSesion().puede('usuarios', 'editar');
  const consulta = useConsulta<Meta[]>('/reportes/vendedores/metas');
  // Keeps the row as it was when opened, mainly for its id: the form gets the row with that id
  // from the latest data, and this copy only if it is no longer there.
  const [abierta, abrir] = useState<Meta>();
  const ninguno = (palabra: string) => (
    <Text span inherit c="dimmed">
      {palabra}
    </Text>
  );
  // Without the right to edit users `alAbrir` is undefined, so no row opens and the form is never
  // mounted.
  return (
    <Tarjeta
      titulo="Comisiones y objetivos"
      ayuda={`${edita ? 'Elegí a alguien para cambiar los suyos.' : 'Los cambia quien administra los usuarios.'} Cada uno ve en Inicio cómo va su mes.`}
    >
      <Lista
        nombre="Comisiones y objetivos"
        altoMaximo={36}
        consulta={consulta}
        filas={consulta.data}
        clave={(m) => m.usuarioId}
        alAbrir={edita ? abrir : undefined}
        vacio={null}
        columnas={[
          { titulo: 'Quién', celda: (m) => m.nombre },
          {
            titulo: 'Comisión',
            ancho: 8,
            numero: true,
            // Zero and no value read the same here, as no commission; the target in the next
            // column follows the same rule.
            celda: (m) =>
              m.comisionPorcentaje ? porcentajeEnColumna(m.comisionPorcentaje) : ninguno('Ninguna'),
          },
          {
            titulo: 'Objetivo del mes',
            ancho: 11,
            numero: true,
            celda: (m) => (m.objetivoCentavos ? formatearDinero(m.objetivoCentavos) : ninguno('Ninguno')),
          },
        ]}
      />
      {abierta && (
        <FormularioMeta
          meta={consulta.data?.find((m) => m.usuarioId === abierta.usuarioId) ?? abierta}
          alCerrar={() => abrir(undefined)}
        />
      )}
    </Tarjeta>
  );
}

function FormularioMeta({ meta, alCerrar }: { meta: Meta; alCerrar(): void }) {
  // A stored 0 becomes null so that the field starts empty, which is how the form says there is no
  // commission or target.
  const f = useFormulario(
    {
      comisionPorcentaje: meta.comisionPorcentaje || null,
      objetivoCentavos: meta.objetivoCentavos || null,
    },
    meta,
  );
  const guardar = useAccion(
    async (api) => {
      // The PUT carries the whole record, so it starts from what is stored now and not from what
      // the form opened with. If the target went from 400000 to 500000 meanwhile and only the
      // commission is changed here, 500000 is sent, and the other change isn't undone.
      const metas = await api.get<Meta[]>('/reportes/vendedores/metas');
      // If the person is no longer in the list, the record that the form opened with is used.
      const actual = metas.find((m) => m.usuarioId === meta.usuarioId) ?? meta;
      // The order of the spreads matters: the form's changes come last, so they win over the
      // stored values.
      return api.put(`/reportes/vendedores/metas/${meta.usuarioId}`, { ...actual, ...f.cambios });
    },
    {
      aviso: 'Comisión y objetivo guardados',
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  // `guardar` is spread into the button, which puts the action and its state in the dialog. The
  // dialog closes through `alTerminar`.
  return (
    <Dialogo titulo={meta.nombre} alCerrar={alCerrar} enviar={{ texto: 'Guardar', ...guardar }}>
      <CampoPorcentaje
        label="Comisión"
        description="Sobre su neto. Vale también para los meses que ya pasaron."
        decimales={2}
        {...f.campo('comisionPorcentaje')}
      />
      <CampoDinero
        label="Objetivo del mes"
        description="Vacío, no tiene objetivo."
        {...f.campo('objetivoCentavos')}
      />
    </Dialogo>
  );
}
