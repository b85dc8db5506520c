/*
 * Edits the lines of a paper with the keyboard or a scanner. An article chosen in the search box
 * becomes a line through `conRenglon`, and its row takes the focus to the quantity; Enter there
 * goes back to the search box. The lines belong to the parent: every change goes up as a function
 * over the latest ones. Only `agregado`, the article that last asked for the focus, is kept here.
 * Prices and totals are worked out by the helpers of `renglones.ts` as each row is drawn.
 */
import { Text } from '@mantine/core';
import { IconBarcode } from '@tabler/icons-react';
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import type { Articulo } from '@/catalogo/articulos.ts';
import { ElegirArticulo } from '@/catalogo/ElegirProducto.tsx';
import { QuitarFila, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad, CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { seFueAOtroCampo } from '@/nucleo/teclado/enLectura.ts';
import clases from './EditorRenglones.module.css';
import { conRenglon, precioDe, type Renglon, renglonDe, totalDe } from './renglones.ts';

/**
 * Decides what a row lets one write. With `libres` false, an article at 50000 cents in the
 * catalogue shows its price as plain text, and one at 0 gets a field for it.
 */
export interface Precios {
  listaId: number | null;
  /** Any price and any discount. Otherwise only the price of what has none in the catalogue. */
  libres: boolean;
}

interface Props {
  renglones: readonly Renglon[];
  /** From the lines as they are by then: two scans may land before the screen is drawn again. */
  alCambiar(cambio: (antes: readonly Renglon[]) => readonly Renglon[]): void;
  /** Without it, everything goes at its catalogue price. */
  precios?: Precios;
  /** In place of the warning about its stock. */
  bajoElNombre?(renglon: Renglon): ReactNode;
  /** The paper is on its way as it is: what is scanned now is for the screen underneath. */
  guardando?: boolean;
  /** What this paper asks of an article that is loaded from here. */
  avisoAlCargar?: string | undefined;
}

/** Scan or search, say how many, Enter, and on to the next. Enter in the empty search box leaves for the rest of the form. */
export function EditorRenglones(props: Props) {
  const { renglones, alCambiar, precios, bajoElNombre, guardando, avisoAlCargar } = props;
  const { decir } = useSesion();
  const buscador = useRef<HTMLInputElement>(null);
  // Not the list of what was added, but the one article whose row should take the focus.
  const [agregado, setAgregado] = useState<Articulo | null>(null);
  const buscar = () => buscador.current?.focus();
  useAtajos({ 'Ctrl+F': buscar });

  function agregar(articulo: Articulo, cuantos?: number): void {
    alCambiar((antes) => conRenglon(antes, renglonDe(articulo, cuantos)));
    // When a quantity came with the article there is nothing left to type, so the focus stays
    // where it is. The same goes if `seFueAOtroCampo` says that the person has moved on to another
    // field.
    if (!cuantos && !seFueAOtroCampo()) setAgregado(articulo);
  }

  function alPulsar(evento: KeyboardEvent): void {
    const { key, ctrlKey, target, currentTarget, defaultPrevented } = evento;
    // React also passes up events from dialogs drawn through a portal, although their fields are
    // elsewhere in the page. `contains` leaves those out.
    const enUnCampo = target instanceof HTMLInputElement && currentTarget.contains(target);
    // Enter in the search box keeps its own meaning, Ctrl+Enter is left for others, and
    // `defaultPrevented` means that a field has already used the key.
    if (key !== 'Enter' || ctrlKey || defaultPrevented || !enUnCampo || target === buscador.current) return;
    // Otherwise the browser could submit the surrounding form on Enter in a quantity.
    evento.preventDefault();
    buscar();
  }

  // One article may be on two lines, so the first match is taken and rows are compared with it by
  // identity: two rows never compete for the focus.
  const ultimo = renglones.find((r) => r.varianteId === agregado?.variante.id);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the Enter of the fields inside.
    <div className={clases.editor} data-precios={precios && true} onKeyDown={alPulsar}>
      <ElegirArticulo
        ref={buscador}
        className={clases.buscador}
        conCantidad
        conLector={!guardando}
        label={decir('{Productos}')}
        required={renglones.length === 0}
        placeholder="Pasá el lector o buscá por nombre"
        alElegir={agregar}
        avisoAlCargar={avisoAlCargar}
      />
      {renglones.length === 0 ? (
        <Vacio icono={IconBarcode} color="gray" titulo="Todavía no agregaste nada" />
      ) : (
        <>
          <Titulos precios={precios} />
          <ul className={clases.renglones} aria-label="Renglones">
            {renglones.map((renglon, lugar) => (
              <Fila
                // biome-ignore lint/suspicious/noArrayIndexKey: a sale may bring one article on two lines.
                key={`${lugar} ${renglon.varianteId}`}
                renglon={renglon}
                precios={precios}
                bajoElNombre={bajoElNombre}
                recienAgregado={renglon === ultimo ? agregado : null}
                alCambiar={(cambios) =>
                  alCambiar((antes) => antes.map((r, i) => (i === lugar ? { ...r, ...cambios } : r)))
                }
                alQuitar={() => {
                  // A row's key includes its position, so removing one mounts those below it
                  // afresh. With articles 5 and 8, and 8 added last, removing 5 turns the key "1
                  // 8" into "0 8"; the new row would take the focus to its quantity if `agregado`
                  // were still set.
                  setAgregado(null);
                  // `toSpliced` gives a new array and leaves the previous one as it was, which a
                  // state update relies on.
                  alCambiar((antes) => antes.toSpliced(lugar, 1));
                  buscar();
                }}
              />
            ))}
          </ul>
          <Text size="xs" c="dimmed" mt="xs">
            Cuando esté todo, <Tecla>Enter</Tecla> en el buscador vacío sigue con lo demás.
          </Text>
        </>
      )}
    </div>
  );
}

/**
 * The columns appear under the same conditions as the cells in `Fila`: change one and the other
 * must follow, or the titles no longer line up. Screen readers skip them, as the fields name
 * themselves.
 */
function Titulos({ precios }: Pick<Props, 'precios'>) {
  return (
    <div className={clases.titulos} aria-hidden>
      <span className={clases.nombre}>Qué lleva</span>
      <span className={clases.cantidad}>Cantidad</span>
      {precios && <span className={clases.dinero}>Precio</span>}
      {precios?.libres && <span className={clases.dinero}>Descuento</span>}
      <span className={clases.dinero}>Importe</span>
      <span className={clases.quitar} />
    </div>
  );
}

interface PropsFila extends Pick<Props, 'precios' | 'bajoElNombre'> {
  renglon: Renglon;
  /** Each new one brings the focus to its quantity. */
  recienAgregado: Articulo | null;
  /**
   * Takes only the fields that change; the parent merges them into the line at this position.
   */
  alCambiar(cambios: Partial<Renglon>): void;
  alQuitar(): void;
}

function Fila({ renglon, precios, bajoElNombre, recienAgregado, alCambiar, alQuitar }: PropsFila) {
  const { nombre, cantidad, unidad, stock, catalogoCentavos } = renglon;
  const campoCantidad = useRef<HTMLInputElement>(null);
  // Runs before the screen is painted, so that typing right after a scan lands in the quantity.
  // Selecting the content makes the first digit replace the quantity that was there.
  useLayoutEffect(() => {
    if (!recienAgregado) return;
    campoCantidad.current?.focus();
    campoCantidad.current?.select();
  }, [recienAgregado]);

  const precio = precioDe(renglon, precios?.listaId);
  // A warning only: it doesn't stop the line. With 3 in stock, a quantity of 3 says nothing and 4
  // gives "Hay sólo 3"; at 0 or below it says that there is none. An empty quantity counts as 0,
  // and an article without a known stock never warns.
  const falta = stock !== undefined && (cantidad ?? 0) > stock && (
    <Text span inherit c="orange">
      {stock > 0 ? `Hay sólo ${formatearCantidad(stock, unidad)}` : 'No hay stock'}
    </Text>
  );
  // A written price goes to `escritoCentavos`, apart from the catalogue's. A discount of 0 is
  // shown as an empty field.
  return (
    <li className={clases.renglon}>
      <div className={clases.nombre}>
        <Doble detalle={bajoElNombre ? bajoElNombre(renglon) : falta}>{nombre}</Doble>
      </div>
      <CampoCantidad
        ref={campoCantidad}
        className={clases.cantidad}
        aria-label={`Cantidad de ${nombre}`}
        unidad={unidad}
        valor={cantidad}
        alCambiar={(nueva) => alCambiar({ cantidad: nueva })}
      />
      {precios &&
        (precios.libres || catalogoCentavos === 0 ? (
          <CampoDinero
            className={clases.dinero}
            leftSectionWidth="1.375rem"
            aria-label={`Precio de ${nombre}`}
            valor={precio}
            alCambiar={(escritoCentavos) => alCambiar({ escritoCentavos })}
          />
        ) : (
          <span className={clases.dinero}>
            <Dinero centavos={precio ?? 0} />
          </span>
        ))}
      {precios?.libres && (
        <CampoDinero
          className={clases.dinero}
          leftSectionWidth="1.375rem"
          aria-label={`Descuento de ${nombre}`}
          valor={renglon.descuentoCentavos || null}
          alCambiar={(descuentoCentavos) => alCambiar({ descuentoCentavos })}
        />
      )}
      <b className={clases.dinero}>
        <Dinero centavos={totalDe(renglon, precios?.listaId)} />
      </b>
      <QuitarFila className={clases.quitar} titulo={`Quitar ${nombre}`} onClick={alQuitar} />
    </li>
  );
}
