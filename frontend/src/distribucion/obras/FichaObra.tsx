/*
 * Shows a work, meaning a sale delivered in parts, with its progress, materials and delivery
 * notes, and records new deliveries. FichaObra reads the work and Detalle draws it, holding two
 * pieces of state: whether the delivery form is open and which delivery note is being viewed.
 * Entrega posts the amounts, then closes itself and passes the new note's id up, so the note opens
 * right after. Cancelling what is left is not done here but in the selling screen, with the id of
 * the sale.
 */
import { Group, Progress, Text } from '@mantine/core';
import { IconChecks, IconTruckDelivery } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Obra, ResumenObra } from '#servidor/lib/distribucion/obras.ts';
import type { Remito } from '#servidor/lib/distribucion/remitos.ts';
import { NOMBRE_ESTADO_OBRA } from '#shared/obras.ts';
import { direccionCliente } from '@/clientes/direccion.ts';
import { direccionVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { ANCHO_FICHA, Ficha, Leida } from '@/nucleo/componentes/Ficha.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { Tabla } from '@/nucleo/componentes/Tabla.tsx';
import { cantidadEnColumna, formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { EnlaceVenta } from '@/ventas/papeles/enFicha.tsx';
import type { PropsFicha } from '@/ventas/papeles/Papeles.tsx';
import { type Cantidades, Partes } from '@/ventas/papeles/Partes.tsx';
import { CamposRemito, Remitos, VerRemito } from './Remitos.tsx';

/**
 * Number turns the text key into the id for the path. Detalle is drawn from the callback of Leida
 * and receives a work that has been read.
 */
export function FichaObra({ clave, alCerrar }: PropsFicha) {
  return (
    <Leida consulta={useConsulta<Obra>(`/obras/${Number(clave)}`)} titulo="Obra" alCerrar={alCerrar}>
      {(obra) => <Detalle obra={obra} alCerrar={alCerrar} />}
    </Leida>
  );
}

/** Never 100 % while something is left. */
export function Avance({ obra }: { obra: ResumenObra }) {
  // Rounds down, so 0.996 shows 99 and not 100. The small addition makes up for binary fractions:
  // 0.29 * 100 comes out just under 29 and would otherwise show 28. Green is kept for exactly 100.
  const porcentaje = Math.floor(obra.avance * 100 + 1e-9);
  return (
    <Group gap="xs" wrap="nowrap">
      <Progress
        flex={1}
        value={porcentaje}
        color={porcentaje === 100 ? 'green' : undefined}
        aria-label="Entregado"
      />
      <Text span size="sm" w="2.75rem" className="cifra" ta="right">
        {porcentaje} %
      </Text>
    </Group>
  );
}

/**
 * Delivering and cancelling need an open work and the permission to edit sales. Progress,
 * materials and notes are shown in any state.
 */
function Detalle({ obra, alCerrar }: { obra: Obra; alCerrar(): void }) {
  const sesion = useSesion();
  const [, ir] = useLocation();
  const [entregando, setEntregando] = useState(false);
  // Set from two places, a click in the list of delivery notes and the end of a new delivery, so
  // both open the same view. Null means that none is open.
  const [remitoId, verRemito] = useState<number | null>(null);
  const { clienteId, cliente } = obra;
  return (
    <Ficha
      titulo={obra.nombre}
      estado={NOMBRE_ESTADO_OBRA[obra.estado]}
      detalle={obra.direccion}
      alCerrar={alCerrar}
      acciones={
        obra.estado === 'abierta' &&
        sesion.puede('ventas', 'editar') && (
          <Boton tecla="F6" onClick={() => ir(direccionVender('cancelacion', obra.ventaId))}>
            Cancelar lo que falta
          </Boton>
        )
      }
      principal={
        obra.estado === 'abierta' &&
        sesion.puede('ventas', 'editar') && (
          <Boton variant="filled" icono={IconTruckDelivery} tecla="F4" onClick={() => setEntregando(true)}>
            Hacer una entrega
          </Boton>
        )
      }
    >
      <Avance obra={obra} />
      <Tabla
        nombre="Materiales"
        filas={obra.items}
        columnas={[
          {
            titulo: 'Material',
            // Cancelled amounts appear under the name only when there are some, which explains why
            // sold minus delivered may not equal what is left.
            celda: (i) => (
              <Doble detalle={i.cancelada > 0 && `Se cancelaron ${formatearCantidad(i.cancelada, i.unidad)}`}>
                {i.nombre}
              </Doble>
            ),
          },
          { titulo: 'Vendido', numero: true, celda: (i) => cantidadEnColumna(i.cantidad, i.unidad) },
          { titulo: 'Entregado', numero: true, celda: (i) => cantidadEnColumna(i.entregada, i.unidad) },
          {
            titulo: 'Falta',
            numero: true,
            // What is left stands out in bold, and a material with nothing pending says so in
            // words instead of showing a zero.
            celda: (i) => (i.falta > 0 ? <b>{cantidadEnColumna(i.falta, i.unidad)}</b> : 'Nada'),
          },
        ]}
      />
      <Remitos remitos={obra.remitos} alAbrir={verRemito} />
      <div>
        <Dato titulo="Cliente">
          {cliente && (
            <Enlace a={clienteId !== null && direccionCliente(sesion, clienteId)}>{cliente}</Enlace>
          )}
        </Dato>
        <Dato titulo="Se cobró en">
          <EnlaceVenta numero={obra.ventaNumero} />
        </Dato>
        <Dato titulo="Total">
          <Dinero centavos={obra.totalCentavos} />
        </Dato>
      </div>
      {entregando && <Entrega obra={obra} alEntregar={verRemito} alCerrar={() => setEntregando(false)} />}
      {remitoId !== null && (
        <VerRemito id={remitoId} clienteId={clienteId} alCerrar={() => verRemito(null)} />
      )}
    </Ficha>
  );
}

/**
 * The amounts are kept apart from the form, because Partes edits them as a record by item id while
 * the remaining fields belong to the delivery note. The two are joined only when posting.
 */
function Entrega({
  obra,
  alEntregar,
  alCerrar,
}: {
  obra: Obra;
  /**
   * Receives the id of the delivery note just made, once the form has asked to be closed.
   */
  alEntregar(remitoId: number): void;
  alCerrar(): void;
}) {
  // Materials with nothing left are not offered, and the amount pending is also the maximum for
  // each field.
  const pendientes = obra.items.filter((item) => item.falta > 0);
  // Starts empty, so nothing is delivered by default. The F4 button replaces the whole record with
  // the pending amounts: items 4 and 7 with 10 and 2.5 left give { 4: 10, 7: 2.5 }, discarding
  // what had been typed.
  const [cantidades, setCantidades] = useState<Cantidades>({});
  // Proposes the address of the work, or a blank one if it has none, and it can be changed for
  // this delivery alone.
  const f = useFormulario({ recibe: '', direccion: obra.direccion ?? '', notas: '' });
  const entregar = useAccion(
    (api) => {
      // Each pending material is listed, including those not filled in, whose cantidad is then
      // undefined. The ids come from the work's items and not from the products.
      const items = pendientes.map(({ id }) => ({ obraItemId: id, cantidad: cantidades[id] }));
      return api.post<{ remito: Remito }>(`/obras/${obra.id}/entregas`, { items, ...f.datos });
    },
    {
      // The number is known only from the answer, so the notice is a function here instead of a
      // fixed text.
      aviso: ({ remito }) => `Remito N.º ${remito.numero} hecho`,
      deshacer: true,
      enFormulario: true,
      // Closes the form before opening the note, so the two are not left on top of each other. The
      // id is kept in Detalle, which stays mounted when this form goes away.
      alTerminar({ remito }) {
        alCerrar();
        alEntregar(remito.id);
      },
    },
  );
  return (
    <Panel
      titulo={`Entrega de ${obra.nombre}`}
      subtitulo="Escribí cuánto se lleva de cada cosa. Sale del stock ahora."
      ancho={ANCHO_FICHA}
      alCerrar={alCerrar}
      enviar={{ texto: 'Entregar', ...entregar }}
      pie={
        <Boton
          icono={IconChecks}
          tecla="F4"
          mr="auto"
          onClick={() => setCantidades(Object.fromEntries(pendientes.map((i) => [i.id, i.falta])))}
        >
          Todo lo que falta
        </Boton>
      }
    >
      <Partes
        titulo="Se entrega"
        partes={pendientes.map((i) => ({
          ...i,
          detalle: `Falta entregar ${formatearCantidad(i.falta, i.unidad)}`,
          maximo: i.falta,
          siNo: 0,
        }))}
        valor={cantidades}
        alCambiar={setCantidades}
        alTerminar={() => document.querySelector<HTMLElement>('[name=recibe]')?.focus()}
      />
      <CamposRemito f={f} />
    </Panel>
  );
}
