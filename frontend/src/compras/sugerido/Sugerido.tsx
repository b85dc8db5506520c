/*
 * Lists what reached its minimum stock and makes an order of it for each supplier. `useLineas`
 * lays the user's decisions over the server's suggestions, `armarPedidos` groups the resulting
 * lines, and the button and footer work from those groups. The quantity cell, the marks and the
 * dialog all change lines through `decidir`, so the orders are regrouped at once. The supplier
 * filter goes to the server, while the search text only narrows the rows on screen.
 */
import { Alert, Text } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { useLocation } from 'wouter';
import type { Compra, ResumenCompra } from '#servidor/lib/compras/ficha.ts';
import type { Proveedor } from '#servidor/lib/compras/proveedores.ts';
import type { Faltante } from '#servidor/lib/compras/sugerido.ts';
import { totalComprado } from '#shared/compras.ts';
import { formatearDinero } from '#shared/formato.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { FiltroProveedor, useProveedores } from '@/compras/proveedores/ElegirProveedor.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad, todoLegible } from '@/nucleo/componentes/Campos.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { cantidadEnColumna, formatearCantidad, formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Decidir } from './Decidir.tsx';
import { armarPedidos, conDecision, type Decision, type Linea } from './pedidos.ts';

/** What is short, and in one step an order of it for each supplier. */
export function Sugerido() {
  const { puede, decir } = useSesion();
  const pide = puede('proveedores', 'editar');
  const [, ir] = useLocation();
  const [proveedorId, setProveedorId] = useState<number | null>(null);
  const [buscado, buscar] = useState('');
  // The line as it was when opened. That is enough for the dialog, since `decidir` needs only its
  // `varianteId` to store the outcome.
  const [abierta, abrir] = useState<Linea | null>(null);
  const consulta = useConsulta<Faltante[]>('/compras/sugerido', { proveedorId });
  const proveedores = useProveedores();
  const { lineas, decidir, nombreDe } = useLineas(consulta.data, proveedores.data);
  // Made from all of `lineas`, not from the rows left by the search, so typing a search changes
  // neither what is ordered nor the total in the footer.
  const pedidos = useMemo(() => armarPedidos(lineas ?? []), [lineas]);
  const renglones = pedidos.flatMap((p) => p.renglones);

  const armar = useAccion(
    async (api) => {
      const hechos: Compra[] = [];
      // One at a time, so a refusal ends the loop with the earlier orders saved and the later ones
      // still marked. It goes through the `pedidos` of the render that started it, so unmarking
      // along the way doesn't change what is left to send.
      for (const pedido of pedidos) {
        hechos.push(await api.post<Compra>('/compras/pedidos', pedido));
        // Should a later one be refused, trying again doesn't order these twice.
        decidir(pedido.renglones, { marcado: false });
      }
      return hechos;
    },
    {
      aviso: ({ length }) => (length === 1 ? 'Pedido guardado' : `${length} pedidos guardados`),
      deshacer: true,
      // Two are enough to tell one order from several: a single one is opened, more lead to the
      // list of purchases.
      alTerminar: ([unico, otro]) => ir(unico && !otro ? `/compras/${unico.id}` : '/compras'),
    },
  );

  const columnas: (Columna<Linea> | false)[] = [
    {
      titulo: decir('{Producto}'),
      minimo: 10,
      celda: (l) => <Doble detalle={<Ofertas linea={l} />}>{l.nombre}</Doble>,
    },
    {
      titulo: 'Proveedor',
      ancho: 11,
      celda: (l) => <Doble detalle={`a ${formatearDinero(l.costoCentavos)}`}>{nombreDe(l.pedirA)}</Doble>,
    },
    {
      titulo: 'Stock',
      ancho: 5.5,
      numero: true,
      celda: (l) => (
        <Doble detalle={`mín. ${formatearCantidad(l.stockMinimo)}`}>
          {cantidadEnColumna(l.stock, l.unidad)}
        </Doble>
      ),
    },
    { titulo: 'Vendido', ancho: 5.5, numero: true, celda: (l) => cantidadEnColumna(l.vendido, l.unidad) },
    {
      titulo: 'Pedir',
      ancho: 7,
      numero: true,
      // A changed quantity also marks the line, so typing in an unmarked row brings it back into
      // the order.
      celda: (l) => (
        <CampoCantidad
          size="xs"
          aria-label={`Pedir de ${l.nombre}`}
          readOnly={!pide}
          unidad={l.unidad}
          valor={l.cantidad}
          alCambiar={(cantidad) => decidir([l], { cantidad, marcado: true })}
        />
      ),
    },
  ];

  return (
    <Pagina
      titulo="Pedido sugerido"
      subtitulo="Lo que llegó a su stock mínimo, según lo vendido en los últimos 28 días."
      volver="/compras"
      porGuardar
      acciones={
        pide && (
          <Boton
            variant="filled"
            tecla="F4"
            disabled={pedidos.length === 0}
            loading={armar.ocupada}
            onClick={() => todoLegible(document.body) && armar.hacer()}
          >
            {pedidos.length > 1 ? `Armar ${pedidos.length} pedidos` : 'Armar el pedido'}
          </Boton>
        )
      }
    >
      <YaPedido proveedorId={proveedorId} />
      <Lista<Linea>
        nombre="Lo que falta"
        consulta={proveedores.data ? consulta : proveedores}
        filas={buscado ? lineas?.filter((l) => coincide(buscado, l.nombre)) : lineas}
        filtro={`${proveedorId} ${buscado}`}
        clave={(l) => l.varianteId}
        columnas={columnas}
        {...(pide && {
          alAbrir: abrir,
          seleccion: { marcada: (l) => l.marcado, marcar: (cuales, marcado) => decidir(cuales, { marcado }) },
        })}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={buscar} ayuda="Buscar por nombre" />
            <FiltroProveedor valor={proveedorId} alCambiar={setProveedorId} />
          </>
        }
        pie={
          <>
            <span>{pide && 'Enter cambia la cantidad o el proveedor · Ins marca y desmarca'}</span>
            <span>
              {cuantosProductos(renglones.length)} por {formatearDinero(totalComprado(renglones))}
            </span>
          </>
        }
        vacio={
          buscado ? (
            <Vacio
              icono={IconSearch}
              titulo={`Nada con «${buscado}» llegó a su stock mínimo`}
              texto="Para pedirlo igual, agregalo en «Nuevo pedido», en Compras."
            />
          ) : (
            <Vacio
              titulo="Nada llegó a su stock mínimo"
              texto={decir(
                'Acá aparece cada {producto} que llega a su stock mínimo. El mínimo se pone en su ficha.',
              )}
            />
          )
        }
      />
      {abierta && (
        <Decidir
          linea={abierta}
          alDecidir={(decision) => {
            decidir([abierta], decision);
            abrir(null);
          }}
          alCerrar={() => abrir(null)}
        />
      )}
    </Pagina>
  );
}

/** Everything is ordered as suggested from its usual supplier, until somebody decides otherwise. */
function useLineas(
  faltantes: readonly Faltante[] | undefined,
  proveedores: readonly Proveedor[] | undefined,
) {
  // Gives the names and doubles as the test of whether a supplier still exists.
  const nombres = useMemo(() => new Map(proveedores?.map((p) => [p.id, p.nombre])), [proveedores]);
  // Holds only what somebody decided, by variant and apart from the suggestions, so the decisions
  // survive a new answer from the server or a change of the supplier filter.
  const [decididas, setDecididas] = useState<ReadonlyMap<number, Partial<Decision>>>(new Map());
  // Undefined until both lists are there. Without waiting for the suppliers, every usual supplier
  // would pass for a deleted one.
  const lineas = useMemo(
    () =>
      proveedores &&
      faltantes?.map((f) => {
        // A deleted supplier stays on its products, and takes no orders.
        const pedirA = f.proveedorId !== null && nombres.has(f.proveedorId) ? f.proveedorId : null;
        // The decision is spread last and wins field by field: with 12 suggested, `{ cantidad: 5
        // }` gives 5 from the usual supplier, and `{ marcado: false }` leaves quantity and
        // supplier as suggested.
        return conDecision(f, {
          marcado: true,
          cantidad: f.sugerida,
          pedirA,
          ...decididas.get(f.varianteId),
        });
      }),
    [faltantes, proveedores, nombres, decididas],
  );
  return {
    lineas,
    // An id that isn't among the suppliers reads the same as null.
    nombreDe: (id: number | null) => (id !== null && nombres.get(id)) || 'Sin proveedor',
    decidir: (cuales: readonly { varianteId: number }[], decision: Partial<Decision>) =>
      setDecididas((antes) => {
        // Starts from `antes`, so several calls in a row, as when orders are sent, add up instead
        // of overwriting each other. It has to be a new map: with the same one React would see no
        // change and `lineas` wouldn't be worked out again.
        const nuevas = new Map(antes);
        // Merged with what was decided before, so marking a line doesn't lose the quantity typed
        // into it.
        for (const { varianteId } of cuales)
          nuevas.set(varianteId, { ...antes.get(varianteId), ...decision });
        return nuevas;
      }),
  };
}

/**
 * Compares the line's cost with the first offer, so it relies on `opciones` coming with the
 * cheapest first.
 */
function Ofertas({ linea: { opciones = [], pedirA, costoCentavos } }: { linea: Linea }) {
  const mejor = opciones[0];
  if (!mejor) return null;
  // Already ordered from the first offer. If that is the only one there is nothing to compare, and
  // false draws nothing.
  if (mejor.proveedorId === pedirA) return opciones.length > 1 && `El más barato de ${opciones.length}`;
  // At a cost of 1000, a first offer of 900 is announced in green as cheaper; one of 1000 is only
  // mentioned as another option.
  return (
    <Text span inherit c={mejor.costoCentavos < costoCentavos ? 'green' : undefined}>
      {mejor.costoCentavos < costoCentavos ? 'Más barato' : 'También'}: {formatearDinero(mejor.costoCentavos)}{' '}
      en {mejor.proveedor}
    </Text>
  );
}

/**
 * Counts under the same supplier filter as the list. No answer yet and a count of 0 both draw
 * nothing, so the notice appears only once there is an order to tell of.
 */
function YaPedido({ proveedorId }: { proveedorId: number | null }) {
  const cuantos = useConsulta<ResumenCompra[]>('/compras', { estado: 'pedida', proveedorId }).data?.length;
  if (!cuantos) return null;
  return (
    <Alert color="orange" p="xs">
      Tenés {formatearCuantos(cuantos, 'pedido')} sin recibir: lo que ya pediste sigue en esta lista hasta que
      llega.
    </Alert>
  );
}
