/*
 * Proposes new sale prices after a change of costs and lets the user accept, edit or refuse each
 * one. `proponer` turns the products to look at into rows, the dialog edits them through the
 * caller's `alCambiar`, and `aceptados` picks what is to be sent. The rows belong to the caller,
 * and changes are passed as functions of the previous list, so quick edits in a row don't
 * overwrite each other.
 */
import { Checkbox, Table, Text } from '@mantine/core';
import { memo, useCallback } from 'react';
import type { PrecioARevisar } from '#servidor/lib/compras/sugerido.ts';
import { subaDelCosto } from '#shared/compras.ts';
import { formatearDinero } from '#shared/formato.ts';
import { cambiaDeMas } from '#shared/redondeos.ts';
import { CambianDeMas } from '@/catalogo/CambianDeMas.tsx';
import { tipoAPerdida } from '@/catalogo/productos/ganancia.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo, type Enviar } from '@/nucleo/componentes/Dialogo.tsx';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useDibujado } from './dibujado.ts';

/**
 * A marked row has a price. Each way of editing keeps to this: emptying the price unmarks the row,
 * its box is disabled while there is none, and `marcarTodos` skips it. Code that sets `cambia`
 * must do the same, or `aceptados` would return a null price.
 */
interface PrecioNuevo extends PrecioARevisar {
  cambia: boolean;
  precioCentavos: number | null;
}

export type PreciosNuevos = readonly PrecioNuevo[];

/**
 * A price follows a cost that rose. Lowering one is the shopkeeper's call, and nobody expects what got dearer to sell for
 * less, also where a raise came ahead of it.
 */
export const proponer = (aRevisar: readonly PrecioARevisar[]): PreciosNuevos =>
  aRevisar.map((p) => {
    const { precioActualCentavos: actual, precioSugeridoCentavos: sugerido } = p;
    // Cost from 100 to 120, price 200, suggested 240: 240, marked. If the price is already 250, it
    // stays at 250, unmarked. If the cost falls to 80 and 160 is suggested, the field offers 160,
    // but the row waits for somebody to mark it.
    const subeElCosto = p.costoNuevoCentavos > p.costoAnteriorCentavos;
    return {
      ...p,
      cambia: subeElCosto && sugerido > actual,
      precioCentavos: (subeElCosto ? Math.max(sugerido, actual) : sugerido) || null,
    };
  });

export const aceptados = (precios: PreciosNuevos) =>
  precios.filter((p) => p.cambia).map(({ productoId, precioCentavos }) => ({ productoId, precioCentavos }));

interface Props {
  precios: PreciosNuevos;
  alCambiar(cambio: (antes: PreciosNuevos) => PreciosNuevos): void;
  enviar: Enviar;
  alCerrar(): void;
}

export function RevisarPrecios({ precios, alCambiar, enviar, alCerrar }: Props) {
  const { decir } = useSesion();
  const conPrecio = precios.filter((p) => p.precioCentavos !== null);
  // `every` is true for an empty list, hence the check of the length.
  const todos = conPrecio.length > 0 && conPrecio.every((p) => p.cambia);
  // Counts by the suggested prices, not the typed ones, so the notice stays the same while
  // somebody edits.
  const cambianDeMas = precios.filter((p) =>
    cambiaDeMas(p.precioActualCentavos, p.precioSugeridoCentavos, subaDelCosto(p)),
  ).length;
  const marcarTodos = () =>
    alCambiar((antes) => antes.map((p) => ({ ...p, cambia: !todos && p.precioCentavos !== null })));
  // Keeps its identity as long as the caller's `alCambiar` does, and returns the other rows as the
  // same objects. The `memo` of `Fila` needs both to redraw only the row that changed.
  const cambiarUno = useCallback<PropsFila['alCambiar']>(
    (id, cambios) => alCambiar((antes) => antes.map((p) => (p.productoId === id ? { ...p, ...cambios } : p))),
    [alCambiar],
  );
  return (
    <Dialogo
      titulo="Cambiaron los costos: revisá los precios"
      subtitulo="El precio sugerido mantiene tu ganancia. Los que no marques quedan como están."
      ancho={52}
      pie={
        <Boton mr="auto" tecla="F6" onClick={marcarTodos}>
          {todos ? 'No cambiar ninguno' : 'Cambiar todos'}
        </Boton>
      }
      enviar={enviar}
      alCerrar={alCerrar}
    >
      <CambianDeMas cuantos={cambianDeMas} que="su costo" />
      <Table layout="fixed" verticalSpacing="0.375rem" aria-label="Precios">
        <Table.Thead>
          <Table.Tr>
            <Table.Th>{decir('{Producto}')}</Table.Th>
            <Table.Th w="8rem" ta="right">
              Precio de hoy
            </Table.Th>
            <Table.Th w="10rem" ta="right">
              Precio nuevo
            </Table.Th>
            <Table.Th w="5.5rem">Cambiar</Table.Th>
          </Table.Tr>
        </Table.Thead>
        <Table.Tbody>
          {precios.map((precio, posicion) => (
            <Fila key={precio.productoId} precio={precio} posicion={posicion} alCambiar={cambiarUno} />
          ))}
        </Table.Tbody>
      </Table>
    </Dialogo>
  );
}

interface PropsFila {
  precio: PrecioNuevo;
  posicion: number;
  alCambiar(productoId: number, cambios: Partial<PrecioNuevo>): void;
}

const Fila = memo(function Fila({ posicion, ...props }: PropsFila) {
  const { dibujado, ref } = useDibujado(posicion);
  // The height holds the row's place while it shows only a name; shorter rows would bring more of
  // them near the view at once, and their fields with them.
  return (
    <Table.Tr ref={ref} h="3.0625rem">
      {dibujado ? <Celdas {...props} /> : <td colSpan={4}>{props.precio.nombre}</td>}
    </Table.Tr>
  );
});

/**
 * Typing a price also marks the row. The box can be cleared afterwards, and the typed price stays
 * in its field.
 */
function Celdas({ precio, alCambiar }: Omit<PropsFila, 'posicion'>) {
  const {
    productoId,
    nombre,
    costoAnteriorCentavos: antes,
    costoNuevoCentavos: costo,
    precioActualCentavos,
    cambia,
  } = precio;
  // What the product will sell for after saving: the new price if marked, today's if not.
  const queda = cambia ? (precio.precioCentavos ?? 0) : precioActualCentavos;
  // With a cost of 120, a price of 110 is a loss and one of 120 isn't. `tipoAPerdida` is consulted
  // only when this price covers the cost.
  const aPerdida = queda < costo ? 'lo vendés a pérdida' : tipoAPerdida(precio.menorPorTipo, costo);
  const detalle = (
    <>
      Costo: {antes > 0 && `de ${formatearDinero(antes)} a `}
      {formatearDinero(costo)}
      {aPerdida && (
        <Text span inherit c="red">
          {` · ${aPerdida}`}
        </Text>
      )}
    </>
  );
  return (
    <>
      <Table.Td>
        <Doble detalle={detalle}>{nombre}</Doble>
      </Table.Td>
      <Table.Td ta="right">
        <Dinero centavos={precioActualCentavos} td={cambia ? 'line-through' : undefined} />
      </Table.Td>
      <Table.Td>
        <CampoDinero
          aria-label={`Precio nuevo de ${nombre}`}
          valor={precio.precioCentavos}
          alCambiar={(precioCentavos) =>
            alCambiar(productoId, { precioCentavos, cambia: precioCentavos !== null })
          }
        />
      </Table.Td>
      <Table.Td>
        <Checkbox
          aria-label={`Cambiar el precio de ${nombre}`}
          checked={cambia}
          disabled={precio.precioCentavos === null}
          onChange={({ currentTarget }) => alCambiar(productoId, { cambia: currentTarget.checked })}
        />
      </Table.Td>
    </>
  );
}
