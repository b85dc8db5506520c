/*
 * Draws the lines of the sale in progress, the breakdown of its sums and the tools that act on the
 * current line. The draft in `venta` says whether there are lines and which one is current, while
 * the rows themselves come from `sumas`, matched by `clave`. Clicks and keys change nothing in
 * place: they hand a function of the draft to `editar`, or call an action of the mostrador. Scans
 * still waiting are read from the queue's own cells, so they show with or without lines.
 */
import { Group, Text } from '@mantine/core';
import { memo, useLayoutEffect, useRef } from 'react';
import { formatearDinero, juntar } from '#shared/formato.ts';
import { sufijoUnidad } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Imagen } from '@/nucleo/componentes/Imagen.tsx';
import { formatearCantidad, formatearCuantos } from '@/nucleo/formato.ts';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { Importes } from '@/ventas/Importes.tsx';
import { type Borrador, type Renglon, reglaDelRenglon, sumarAlActual, vuelve } from './cuentas/borrador.ts';
import { descuentoDe, precioDe, type Sumas, totalDelRenglon } from './cuentas/sumas.ts';
import { desgloseDe } from './cuentas/textos.ts';
import { cambiarActual, quitarRenglonActual } from './mostrador/acciones.tsx';
import { editar, pregunta, tareas } from './mostrador/cola.ts';
import clases from './Renglones.module.css';
import { SinRenglones } from './SinRenglones.tsx';

export function Renglones({ venta, sumas }: { venta: Borrador; sumas: Sumas }) {
  const { renglones, actual } = venta;
  // Counts pieces for the footer. What comes back counts nothing, whole units count by their
  // quantity, and anything weighed or measured counts as one. So 3 units, 0.35 of a kilo and one
  // returned unit give 3 + 1 + 0 = 4.
  const piezas = sumarPor(renglones, (r) =>
    vuelve(r) ? 0 : r.unidad === 'u' && Number.isInteger(r.cantidad) ? r.cantidad : 1,
  );
  const ventana = useRef<HTMLDivElement>(null);
  // Without a dependency list this runs after each render, before the browser paints, so the
  // current line stays in sight when it moves or the table grows. `nearest` scrolls nothing if the
  // row is already visible. With no lines the ref is null and nothing happens.
  useLayoutEffect(() => {
    ventana.current?.querySelector('[aria-current=true]')?.scrollIntoView({ block: 'nearest' });
  });
  return (
    <section className={`tarjeta ${clases.tarjeta}`} aria-label="Venta">
      {renglones.length === 0 ? (
        <SinRenglones />
      ) : (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be within the keyboard's reach.
        <div ref={ventana} className={clases.ventana} tabIndex={0}>
          <table aria-label="Renglones">
            <tbody>
              {sumas.renglones.map((renglon) => (
                <Fila key={renglon.clave} renglon={renglon} actual={renglon.clave === actual} />
              ))}
            </tbody>
          </table>
        </div>
      )}
      <Pendientes />
      <div className={clases.desglose}>
        <Importes cuentas={desgloseDe(sumas)} />
      </div>
      {renglones.length > 0 && (
        <Group gap={0} wrap="nowrap" className={clases.herramientas}>
          <Text size="sm" c="dimmed" flex={1} truncate>
            {piezas > 0 && cuantosProductos(piezas)}
          </Text>
          <Herramientas />
        </Group>
      )}
    </section>
  );
}

/**
 * The memo compares `renglon` by reference, so a row is skipped only where its line is still the
 * same object. A double click fires the click handler first, so this line is asked to be the
 * current one before `cambiarActual` acts.
 */
const Fila = memo(({ renglon, actual }: { renglon: Renglon; actual: boolean }) => {
  // `stock` is undefined where none is kept, and then there is no warning. With 3 on the line, a
  // stock of 2 shows the 2, while 0 or less says that there is none. The quantity is stored
  // positive and gets its minus sign just for display.
  const { clave, nombre, cantidad, unidad, foto, stock } = renglon;
  return (
    <tr
      aria-current={actual}
      data-vuelve={vuelve(renglon) || undefined}
      onClick={() => editar((b) => ({ ...b, actual: clave }))}
      onDoubleClick={cambiarActual}
    >
      <td className={`cifra ${clases.cantidad}`}>
        {formatearCantidad(vuelve(renglon) ? -cantidad : cantidad, unidad)}
      </td>
      <td className={clases.articulo}>
        {tiene('foto_en_caja') && <Imagen src={foto} alt="" />}
        <div>{nombre}</div>
        <small>
          {detalleDe(renglon)}
          {stock !== undefined && cantidad > stock && (
            <Text span inherit c="orange">
              {stock > 0 ? ` · En stock figura ${formatearCantidad(stock, unidad)}` : ' · Figura sin stock'}
            </Text>
          )}
        </small>
      </td>
      <td className={clases.importe}>
        <Dinero centavos={totalDelRenglon(renglon)} />
      </td>
    </tr>
  );
});

/**
 * Builds the small print under the name. A part that doesn't apply is passed as false or
 * undefined.
 */
function detalleDe(renglon: Renglon): string {
  const { unidad, listaCentavos, origen } = renglon;
  const precio = precioDe(renglon);
  const descuento = descuentoDe(renglon);
  // The list price is shown beside the one charged just when they differ and it isn't zero: 80,000
  // against a list of 100,000 shows both, but an article without a price of its own shows what was
  // typed and no list.
  return juntar(
    reglaDelRenglon(renglon).detalle,
    origen?.tipo === 'sinTicket' && 'Vuelve sin ticket',
    origen?.tipo === 'ticket' &&
      `${origen.sinEntregar ? 'Sin entregar' : 'Vuelve'} de la venta N.º ${origen.ventaNumero}`,
    origen?.tipo === 'ticket' && origen.perdida,
    `${formatearDinero(precio)} ${unidad === 'u' ? 'c/u' : `por${sufijoUnidad(unidad)}`}`,
    precio !== listaCentavos && listaCentavos > 0 && `Lista: ${formatearDinero(listaCentavos)}`,
    descuento > 0 && `${formatearDinero(descuento)} de descuento`,
  );
}

/** Seen only when they take a while, or wait behind a question. */
function Pendientes() {
  // The first task is the one being done. While a question is open it is left out of the count, so
  // two scans in the queue read as 2, or as 1 behind a question. `enCurso` is undefined when the
  // queue is empty, hence the `t?.tipo`.
  const [enCurso, ...siguen] = useCelda(tareas);
  const preguntando = useCelda(pregunta).dialogo !== undefined;
  const { length } = [...(preguntando ? [] : [enCurso]), ...siguen].filter((t) => t?.tipo === 'entrada');
  // The status region stays mounted when it has nothing to say, since screen readers announce
  // changes inside a live region that already exists.
  return (
    <div role="status" className={clases.pendientes}>
      {length > 0 && <span>{formatearCuantos(length, 'lectura')} en camino</span>}
    </div>
  );
}

const CHICO = {
  size: 'compact-sm',
  variant: 'subtle',
  color: 'gray',
  h: '1.875rem',
  px: '0.375rem',
  miw: '1.625rem',
} as const;

/**
 * Gives back a handler, and the step is worked out on the draft that `editar` passes in, not on
 * one captured here. At a limit `sumarAlActual` returns the same draft: one fewer of 1 stays at 1,
 * and doesn't remove the line.
 */
const sumarle = (paso: 1 | -1) => () => editar((b) => sumarAlActual(b, paso));

/** What they do to the current line waits for the scans before it, so they work before the first line is there. */
export const TECLAS_DEL_RENGLON = {
  '-': sumarle(-1),
  '+': sumarle(1),
  F2: cambiarActual,
  Delete: quitarRenglonActual,
} as const;

/**
 * It takes no props, so a change in the lines doesn't draw it again. Minus and plus are registered
 * here as shortcuts; F2 and Delete go to their buttons as `tecla`.
 */
const Herramientas = memo(() => {
  const { '-': restar, '+': sumar } = TECLAS_DEL_RENGLON;
  useAtajos({ '-': restar, '+': sumar });
  return (
    <>
      <Boton {...CHICO} fz="lg" aria-label="Uno menos" aria-keyshortcuts="-" onClick={restar}>
        −
      </Boton>
      <Boton {...CHICO} fz="lg" aria-label="Uno más" aria-keyshortcuts="Plus" onClick={sumar}>
        +
      </Boton>
      <Boton {...CHICO} tecla="F2" onClick={cambiarActual}>
        Cantidad o precio
      </Boton>
      <Boton {...CHICO} tecla="Delete" onClick={quitarRenglonActual}>
        Quitar
      </Boton>
    </>
  );
});
