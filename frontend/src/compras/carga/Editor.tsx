/*
 * Draws the lines of a draft held in a cell and makes sure that they are complete before the
 * caller's next step. Edits of the lines go through `hacer`, which takes the current draft, has a
 * new list built from it and stores that; the screen then redraws from `useCelda`. Adding or
 * repeating a line also gives a `Foco`, which goes down to that row and puts the cursor in one of
 * its fields. Enter walks through the stops of a row and back to the search box, where one more
 * Enter runs `seguir`, the same check as the button's.
 */
import { Alert, Group, Text } from '@mantine/core';
import { IconBarcode, IconCopyPlus, IconTrash } from '@tabler/icons-react';
import { type KeyboardEvent, memo, type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useLocation } from 'wouter';
import { formatearDinero, juntar } from '#shared/formato.ts';
import type { Articulo } from '@/catalogo/articulos.ts';
import { ElegirArticulo, preguntarTalle } from '@/catalogo/ElegirProducto.tsx';
import { leerFicha } from '@/catalogo/leer.ts';
import { ElegirProveedor, useProveedores } from '@/compras/proveedores/ElegirProveedor.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Celda, useCelda } from '@/nucleo/celda.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton, BotonIcono, QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad, CampoDinero, CampoFecha, todoLegible } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { confirmar } from '@/nucleo/componentes/preguntar.ts';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { pulsarTrasLeer, seFueAOtroCampo } from '@/nucleo/teclado/enLectura.ts';
import { type Borrador, cambiar, VACIO } from './borrador.ts';
import { useDibujado } from './dibujado.ts';
import clases from './Editor.module.css';
import {
  AL_CARGAR,
  cambiado,
  conArticulo,
  queLeFalta,
  type Renglon,
  repetido,
  totalDe,
} from './renglones.ts';

/**
 * `campo` has the labels of `queLeFalta`, so the field that it reports as missing can be passed on
 * as it is.
 */
interface Foco {
  clave: number;
  /** The quantity, unless said. */
  campo?: ReturnType<typeof queLeFalta>;
}

interface Props {
  titulo: string;
  borrador: Celda<Borrador>;
  conVencimiento?: boolean;
  /** Beside the title. */
  acciones?: ReactNode;
  /** All lines are filled in. */
  alSeguir(): void;
  /** The steps that follow, over the lines. */
  children: ReactNode;
}

/** The lines of a purchase or an order. Scan or search, then quantity, Enter, cost, Enter, and on to the next. */
export function Editor({ titulo, borrador, conVencimiento = false, acciones, alSeguir, children }: Props) {
  const { decir } = useSesion();
  const { renglones, proveedorId, pedido, enDuda } = useCelda(borrador);
  const proveedor = useProveedores().data?.find(({ id }) => id === proveedorId);
  const marco = useRef<HTMLDivElement>(null);
  const buscador = useRef<HTMLInputElement>(null);
  // A new object each time, so that scanning the same article again brings the focus back to it.
  const [ultimo, setUltimo] = useState<Foco | null>(null);
  useAtajos({ 'Ctrl+F': () => buscador.current?.focus() });

  // The same for every drawing: typing in one of 500 lines must not draw the others.
  const hacer = useMemo(() => {
    // The lines are stored in any case; only the move of the focus depends on `seFueAOtroCampo`.
    const poner = (resultado: ReturnType<typeof conArticulo>, campo?: Foco['campo']) => {
      cambiar(borrador, () => ({ renglones: resultado.renglones }));
      if (!seFueAOtroCampo()) setUltimo({ clave: resultado.clave, campo });
    };
    // Each method takes the lines from the cell when it is called. This object is built once per
    // cell, so a list captured from the drawing would be stale by the second scan, and storing it
    // would lose the first.
    return {
      // With a quantity already given, the cost is the next thing to type: `cuantos` 6 adds 6 and
      // goes to the cost. Without it, `renglonDe` counts 1 and the focus goes to the quantity, to
      // be corrected there.
      agregar: (articulo: Articulo, cuantos?: number) =>
        poner(
          conArticulo(borrador.leer().renglones, renglonDe(articulo, cuantos)),
          cuantos ? 'Costo' : undefined,
        ),
      repetir: (clave: number) => poner(repetido(borrador.leer().renglones, clave)),
      // A cost may reach other lines too: `cambiado` carries it down to later lines of the same
      // product that still had the same cost.
      cambiar: (clave: number, cambios: Partial<Renglon>) =>
        cambiar(borrador, (b) => ({ renglones: cambiado(b.renglones, clave, cambios) })),
      // The button that was pressed goes away with its row, so the focus needs a new place.
      quitar(clave: number) {
        cambiar(borrador, (b) => ({ renglones: b.renglones.filter((r) => r.clave !== clave) }));
        buscador.current?.focus();
      },
    };
  }, [borrador]);

  // Lines with a null or zero quantity are left out: for goods that didn't arrive, nobody has to
  // say the size.
  const sinTalle = renglones.filter((r) => r.faltaTalle && r.cantidad);
  // Asks for the sizes one by one and stores each answer at once. If the second of three questions
  // is dismissed, the first answer stays, `alSeguir` isn't called, and the next try asks only for
  // the two that remain.
  const decirTalles = useAccion(async () => {
    for (const { clave, productoId = 0 } of sinTalle) {
      const elegido = await preguntarTalle(await leerFicha(productoId));
      if (!elegido) return;
      const { nombre, variante } = elegido;
      hacer.cambiar(clave, { varianteId: variante.id, nombre, faltaTalle: false });
    }
    alSeguir();
  });

  function seguir(): void {
    if (renglones.length === 0 || !todoLegible(marco.current)) return;
    const incompleto = renglones.find(queLeFalta);
    if (!incompleto) {
      if (sinTalle.length > 0) decirTalles.hacer();
      else alSeguir();
      return;
    }
    // A line with quantity 3 and a null cost gives 'Costo': the same word picks the field to focus
    // and goes into the message.
    const campo = queLeFalta(incompleto);
    setUltimo({ clave: incompleto.clave, campo });
    avisar(`Falta completar: ${campo} de ${incompleto.nombre}.`, { falla: true });
  }

  // Hears Enter as it bubbles up from the fields. If the default was already prevented, a field
  // has used that Enter for itself, and moving on as well would make one key do two things.
  function alPulsar(evento: KeyboardEvent): void {
    const { key, target, currentTarget, defaultPrevented } = evento;
    // React events also bubble out of portals, so Enter in a dialog opened from inside the frame
    // could arrive here though its input stands elsewhere in the page; `contains` leaves it out.
    // Buttons keep their own Enter because they aren't inputs.
    const enUnCampo = target instanceof HTMLInputElement && currentTarget.contains(target);
    if (key !== 'Enter' || defaultPrevented || !enUnCampo) return;
    evento.preventDefault();
    // In the search box, an Enter that is still unused means going on. Elsewhere it goes to the
    // next stop, or to the search box from the last one and from fields outside a row, such as the
    // supplier's.
    if (target === buscador.current) seguir();
    else (proximoCampo(target) ?? buscador.current)?.focus();
  }

  // One line with an expiry day shows the column for all rows, so a day already in the draft can't
  // be hidden.
  const conDia = conVencimiento || renglones.some((r) => r.vencimiento);
  return (
    <Pagina
      titulo={titulo}
      volver="/compras"
      acciones={
        <>
          {acciones}
          {(renglones.length > 0 || pedido) && <Descartar borrador={borrador} />}
        </>
      }
    >
      {enDuda && (
        <Alert color="orange" p="xs">
          <b>Puede que ya se haya guardado:</b> no llegó la respuesta. Antes de guardar de nuevo,{' '}
          <Enlace a="/compras">mirá la lista</Enlace>.
        </Alert>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it hears the Enter of the fields inside. */}
      <div ref={marco} className={clases.editor} onKeyDown={alPulsar}>
        <Group gap="xs" align="end">
          <ElegirProveedor
            flex="1 1 12rem"
            valor={proveedorId}
            alCambiar={(id) => cambiar(borrador, () => ({ proveedorId: id }))}
            seguirEn={() => buscador.current}
          />
          <Group gap="0.25rem" wrap="nowrap" align="end" flex="2 1 16rem">
            <ElegirArticulo
              ref={buscador}
              flex={1}
              autoFocus
              data-autofocus
              conCantidad
              conLector
              label={decir('{Productos}')}
              placeholder="Pasá el lector o buscá por nombre"
              alElegir={hacer.agregar}
              avisoAlCargar={AL_CARGAR}
              yaSeSabe={{ proveedor: proveedor?.nombre ?? '' }}
            />
          </Group>
        </Group>
        <div className={`tarjeta ${clases.marco}`}>
          {renglones.length === 0 ? (
            <Vacio
              icono={IconBarcode}
              color="gray"
              titulo="Todavía no agregaste nada"
              texto="Pasá el lector o buscá por nombre. Con Enter vas de la cantidad al costo, y de ahí al próximo."
            />
          ) : (
            <>
              <Titulos conDia={conDia} />
              <ul className={clases.renglones} aria-label="Renglones">
                {renglones.map((renglon, posicion) => (
                  <Fila
                    key={renglon.clave}
                    renglon={renglon}
                    posicion={posicion}
                    conDia={conDia}
                    foco={ultimo?.clave === renglon.clave ? ultimo : null}
                    hacer={hacer}
                  />
                ))}
              </ul>
            </>
          )}
        </div>
      </div>
      <Group justify="end" gap="md" onClickCapture={pulsarTrasLeer}>
        <Group gap="xs" align="baseline">
          <Text c="dimmed">Total</Text>
          <Text component="output" aria-label="Total" fz="1.75rem" fw={700} lh={1.2}>
            <Dinero centavos={totalDe(renglones)} />
          </Text>
        </Group>
        <Boton variant="filled" size="md" tecla="F4" disabled={renglones.length === 0} onClick={seguir}>
          Seguir
        </Boton>
      </Group>
      {children}
    </Pagina>
  );
}

/**
 * A cost of 0 becomes null in `costoCentavos`, which `queLeFalta` reports as 'Costo', while
 * `costoActual` keeps the 0. `conArticulo` may still replace the cost with that of another line.
 */
function renglonDe({ producto, variante, nombre }: Articulo, cantidad = 1) {
  return {
    varianteId: variante.id,
    productoId: producto.id,
    nombre,
    unidad: producto.unidad,
    cantidad,
    // A product without a cost isn't free: somebody has to say what it costs.
    costoCentavos: producto.costoCentavos || null,
    costoActual: producto.costoCentavos,
    vence: producto.controlaVencimiento,
  };
}

/**
 * With quantity, cost and expiry day as stops, the cost (index 1) leads to the day (index 2), and
 * the day to undefined. The `includes` check matters: for an input that isn't a stop, `indexOf`
 * gives -1, and adding 1 would send the focus to the first stop.
 */
function proximoCampo(campo: HTMLInputElement): HTMLInputElement | undefined {
  const paradas = [...(campo.closest('li')?.querySelectorAll<HTMLInputElement>('input[data-parada]') ?? [])];
  return paradas.includes(campo) ? paradas[paradas.indexOf(campo) + 1] : undefined;
}

function Descartar({ borrador }: Pick<Props, 'borrador'>) {
  const [, ir] = useLocation();
  async function descartar(): Promise<void> {
    const pregunta = { titulo: '¿Descartar lo que cargaste?', texto: 'No se guarda nada de esto.' };
    if (!(await confirmar({ ...pregunta, boton: 'Descartar', peligro: true }))) return;
    // Leaving the page isn't enough: the draft lives outside the screen and would be there again
    // on return.
    borrador.poner(VACIO);
    ir('/compras');
  }
  return (
    <Boton icono={IconTrash} onClick={descartar}>
      Descartar
    </Boton>
  );
}

/**
 * Hidden from screen readers because each field of a row has its own label with the article's
 * name.
 */
function Titulos({ conDia }: { conDia: boolean }) {
  return (
    <div className={clases.titulos} aria-hidden>
      <span className={clases.nombre}>{useSesion().decir('{Producto}')}</span>
      <span className={clases.cantidad}>Cantidad</span>
      <span className={clases.dinero}>Costo</span>
      {conDia && <span className={clases.dia}>Vence</span>}
      <span className={clases.dinero}>Importe</span>
      <span className={clases.botones} />
    </div>
  );
}

interface PropsFila {
  renglon: Renglon;
  posicion: number;
  conDia: boolean;
  /** Each new one brings the focus to the line. */
  foco: Foco | null;
  hacer: {
    cambiar(clave: number, cambios: Partial<Renglon>): void;
    repetir(clave: number): void;
    quitar(clave: number): void;
  };
}

/**
 * `memo` helps only while the props keep their identity: `hacer` is built once, `cambiado` returns
 * untouched lines as the same objects, and `foco` is null for the rows that aren't sought. A
 * copied line or an inline function here would redraw every row at each key.
 */
const Fila = memo(function Fila({ posicion, ...props }: PropsFila) {
  // A row that is to get the focus counts as sought, however far down it is. Otherwise it might
  // show only its name, with no field to focus.
  const { dibujado, ref } = useDibujado(posicion, props.foco !== null);
  return (
    <li ref={ref} className={clases.renglon}>
      {dibujado ? <Celdas {...props} /> : <div className={clases.nombre}>{props.renglon.nombre}</div>}
    </li>
  );
});

function Celdas({ renglon, conDia, foco, hacer }: Omit<PropsFila, 'posicion'>) {
  // `vence` only decides whether Enter stops at the expiry day; whether the field is there depends
  // on `conDia`.
  const { clave, nombre, unidad, cantidad, costoCentavos, vencimiento = null, vence } = renglon;
  const campoCantidad = useRef<HTMLInputElement>(null);
  const campoCosto = useRef<HTMLInputElement>(null);
  // Runs after the refs are set, also on the first drawing, so a row whose fields were drawn
  // because of `foco` still takes it. The text is selected so that typing replaces it: over a 1,
  // typing 6 gives 6 and not 16.
  useLayoutEffect(() => {
    if (!foco) return;
    const campo = (foco.campo === 'Costo' ? campoCosto : campoCantidad).current;
    campo?.focus();
    campo?.select();
  }, [foco]);
  return (
    <>
      <div className={clases.nombre}>
        <Doble detalle={novedadesDe(renglon)}>{nombre}</Doble>
      </div>
      <CampoCantidad
        ref={campoCantidad}
        className={clases.cantidad}
        aria-label={`Cantidad de ${nombre}`}
        data-parada
        unidad={unidad}
        valor={cantidad}
        alCambiar={(nueva) => hacer.cambiar(clave, { cantidad: nueva })}
      />
      <CampoDinero
        ref={campoCosto}
        className={clases.dinero}
        leftSectionWidth="1.375rem"
        aria-label={`Costo de ${nombre}`}
        data-parada
        valor={costoCentavos}
        alCambiar={(nuevo) => hacer.cambiar(clave, { costoCentavos: nuevo })}
      />
      {conDia && (
        <CampoFecha
          porVenir
          className={clases.dia}
          aria-label={`Vencimiento de ${nombre}`}
          data-parada={vence || undefined}
          valor={vencimiento}
          alCambiar={(dia) => hacer.cambiar(clave, { vencimiento: dia })}
        />
      )}
      <b className={clases.dinero}>
        <Dinero centavos={totalDe([renglon])} />
      </b>
      <div className={clases.botones}>
        <BotonIcono
          icono={IconCopyPlus}
          titulo={`Otro renglón de ${nombre}`}
          onClick={() => hacer.repetir(clave)}
        />
        <QuitarFila titulo={`Quitar ${nombre}`} onClick={() => hacer.quitar(clave)} />
      </div>
    </>
  );
}

/** What differs from what was ordered, or from what it used to cost. */
function novedadesDe({ unidad, cantidad, costoCentavos, pedida, costoActual, faltaTalle }: Renglon): string {
  // Needs both costs, and neither may be zero. From 100 to 120 the old cost is shown; a new cost
  // of 0 is announced as 'Sin cargo' instead, and an empty field says nothing.
  const otroCosto = costoActual && costoCentavos && costoCentavos !== costoActual;
  return juntar(
    pedida !== undefined && `Pediste ${formatearCantidad(pedida, unidad)}${cantidad ? '' : ': no llegó'}`,
    faltaTalle && 'Falta el talle o el color',
    costoCentavos === 0 && 'Sin cargo',
    otroCosto && `Costaba ${formatearDinero(costoActual)}`,
  );
}
