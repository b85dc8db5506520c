/*
 * Draws a clearance by age: the tiers of days and discount that can be edited, and a table of the
 * prices that would result. Tramos keeps no state of its own: an edit builds a new list, hands it
 * to alCambiar and is seen once it returns through valor. The server's preview feeds both parts:
 * Tramos takes its bare data for the count beside each tier, while Ejemplos takes the whole query,
 * which it passes on to the list.
 */
import { Group, Stack, Text } from '@mantine/core';
import { IconPlus, IconTagOff } from '@tabler/icons-react';
import type { VistaLiquidacion } from '#servidor/lib/catalogo/liquidacion.ts';
import { MAXIMO_TRAMOS } from '#shared/liquidacion.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import type { Consulta } from '@/nucleo/api/consultas.ts';
import { Boton, QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { porcentajeEnColumna } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CampoDescuento } from './CampoDescuento.tsx';
import { Rebajado } from './Elegidos.tsx';
import { otroTramo, type TramoEscrito } from './tramos.ts';

interface Props {
  valor: readonly TramoEscrito[];
  alCambiar(tramos: readonly TramoEscrito[]): void;
  /**
   * Undefined while there is no preview; the rows then show "…" in place of a count.
   */
  vista: VistaLiquidacion | undefined;
}

export function Tramos({ valor: tramos, alCambiar, vista }: Props) {
  // Finds the row by object identity, so tramo must come from the current list: a copy with the
  // same clave would change nothing. The changed row becomes a new object and the others stay as
  // they are. Typing 60 over { clave: 0, dias: 90, porcentaje: 20 } gives { clave: 0, dias: 60,
  // porcentaje: 20 }, and the unchanged clave keeps the same field mounted under the cursor.
  const cambiar = (tramo: TramoEscrito, cambios: Partial<TramoEscrito>) =>
    alCambiar(tramos.map((t) => (t === tramo ? { ...t, ...cambios } : t)));
  // The last row can't be removed, so this editor never hands out an empty list, and the button
  // for another tier goes away at MAXIMO_TRAMOS.
  return (
    <Stack gap="0.375rem">
      <Text size="sm" fw={500}>
        Si entró hace… baja un…
      </Text>
      {tramos.map((tramo, i) => {
        // Matched by days and not by position, because the preview may answer for earlier values.
        // After 90 becomes 60, a preview that knows no tier of 60 gives undefined, and the row
        // shows "…" instead of the count for 90.
        const cuantos = vista?.tramos.find((t) => t.dias === tramo.dias)?.cantidad;
        return (
          <Group key={tramo.clave} gap="0.375rem" wrap="nowrap" align="start">
            <CampoNumero
              aria-label={`Días del tramo ${i + 1}`}
              sufijo="días"
              error={tramo.dias === null}
              valor={tramo.dias}
              alCambiar={(dias) => cambiar(tramo, { dias })}
            />
            <CampoDescuento
              aria-label={`Descuento del tramo ${i + 1}`}
              description={cuantos === undefined ? '…' : cuantosProductos(cuantos)}
              valor={tramo.porcentaje}
              alCambiar={(porcentaje) => cambiar(tramo, { porcentaje })}
            />
            <QuitarFila
              size="input-sm"
              titulo={`Quitar el tramo ${i + 1}`}
              disabled={tramos.length === 1}
              onClick={() => alCambiar(tramos.filter((t) => t !== tramo))}
            />
          </Group>
        );
      })}
      {tramos.length < MAXIMO_TRAMOS && (
        <Boton
          size="xs"
          variant="light"
          icono={IconPlus}
          onClick={() => alCambiar([...tramos, otroTramo(tramos)])}
        >
          Otro tramo
        </Boton>
      )}
    </Stack>
  );
}

/** The preview: the oldest of what would go down. */
export function Ejemplos({ vista }: { vista: Consulta<VistaLiquidacion> }) {
  const { decir } = useSesion();
  // Before the data arrives the counts fall back to 0, so the texts below can be built, while
  // ejemplos stays undefined rather than passing for an empty result.
  const { ejemplos, cantidad = 0, enOtra = 0 } = vista.data ?? {};
  // False when enOtra is 0: React then draws nothing in the foot, and the || in the empty state
  // falls through to the general advice. When nothing goes down because the goods are in another
  // clearance, this sentence takes the place of that advice.
  const ocupados =
    enOtra > 0 &&
    `${cuantosProductos(enOtra)} más ya ${enOtra === 1 ? 'está' : 'están'} en otra liquidación.`;
  return (
    <Lista
      nombre="Cómo quedan los precios"
      consulta={vista}
      filas={ejemplos}
      clave={(e) => e.id}
      columnas={[
        {
          titulo: decir('{Producto}'),
          celda: (e) => <Doble detalle={`Entró hace ${e.dias} días`}>{e.nombre}</Doble>,
        },
        { titulo: 'Descuento', ancho: 6, numero: true, celda: (e) => porcentajeEnColumna(e.porcentaje) },
        { titulo: 'Queda a', ancho: 8.5, numero: true, celda: (e) => <Rebajado {...e} /> },
      ]}
      pie={
        <>
          <span>
            <b>{`${cantidad === 1 ? 'Baja' : 'Bajan'} ${cuantosProductos(cantidad)}`}</b>
            {ejemplos && ejemplos.length < cantidad && `: acá ves los ${ejemplos.length} más viejos`}
          </span>
          {ocupados}
        </>
      }
      vacio={
        <Vacio
          icono={IconTagOff}
          titulo="Con esos días no entra nada"
          texto={
            ocupados ||
            decir(
              'Cuentan los días desde que entró mercadería de cada {producto} con stock. Probá con menos días, o elegilos a mano.',
            )
          }
        />
      }
    />
  );
}
