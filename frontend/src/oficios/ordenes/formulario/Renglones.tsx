/*
 * Edits the lines of an order: finds articles, adds written jobs, applies subscriptions and moves
 * the focus so that it can all be done from the keyboard. The lines live in the form's draft, and
 * changes go through f.cambiar, with a line found by its clave. A new line passes through
 * renglonNuevo and conRenglon, then its row either takes the focus or leaves it where it is.
 * Prices, subscriptions and the last visit come from the service; what a line is worth is worked
 * out by the draft's own functions.
 */
import { Checkbox, Group, Text, TextInput } from '@mantine/core';
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import type { Abono } from '#servidor/lib/oficios/abonos.ts';
import type { UltimaVez } from '#servidor/lib/oficios/ordenes/ultimaVez.ts';
import { enMayuscula } from '#shared/formato.ts';
import { LARGO_RENGLON, POR_HORA } from '#shared/vehiculos.ts';
import type { Articulo } from '@/catalogo/articulos.ts';
import { ElegirArticulo } from '@/catalogo/ElegirProducto.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton, QuitarFila, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad, CampoDinero, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { decir, useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { leerAntesDeMandar, seFueAOtroCampo, useAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { CampoPersona } from '@/oficios/CampoPersona.tsx';
import { type Borrador, conRenglon, esSinCargo, importeDe, type Renglon, renglonNuevo } from './borrador.ts';
import clases from './Renglones.module.css';

/** Whose order it is: prices go by the vehicle, and subscriptions by the customer. */
export interface Para {
  /**
   * Goes into the path of the price request and of the one for the last visit.
   */
  vehiculoId: number;
  clienteId: number;
}

interface Props {
  f: Formulario<Borrador>;
  para: Para;
}

/** Scan or search, say how many, Enter, and on to the next. Enter in the empty search box saves the order. */
export function Renglones({ f, para }: Props) {
  const { tiene, elige } = useSesion();
  const { renglones } = f.datos;
  const buscador = useRef<HTMLInputElement>(null);
  // The clave of the line that has to take the focus. Fila gets it as recienAgregado, and it stays
  // unchanged when the user is meant to remain where they are.
  const [ultimo, setUltimo] = useState<number>();
  // Hours are offered where labour is tracked, but not in a shop with a wash queue. That shop
  // still gets the field for who does the job, which asks for horas_mano_obra alone.
  const conHoras = tiene('horas_mano_obra') && !tiene('fila_lavado');
  const unArticulo = tiene('fila_lavado') ? decir('un {producto}') : 'un repuesto';
  // Hooks must run on each render in the same order, so the condition goes into the path and not
  // around the call.
  const hora = useConsulta<{ valorHoraCentavos: number }>(conHoras ? '/ordenes/valor-hora' : null).data;
  const { data: personas = [] } = useConsulta<string[]>(
    tiene('horas_mano_obra') ? '/ordenes/personas' : null,
  );
  // Until the answer arrives abonos is an empty list, and a line added in the meantime finds no
  // subscription to take.
  const conAbonos = tiene('abonos_lavado') && elige('vehiculos');
  const { data: abonos = [], isLoading } = useConsulta<Abono[]>(conAbonos ? '/vehiculos/abonos' : null, {
    clienteId: para.clienteId,
  });
  useAntesDeMandar(isLoading);
  const buscar = () => buscador.current?.focus();
  useAtajos({ 'Ctrl+F': buscar });

  // Works on the lines the updater receives and not on those of this render, because cobrar calls
  // it after waiting for a price. If the line was removed in the meantime, no clave matches and
  // nothing changes.
  const cambiar = (clave: number, cambios: Partial<Renglon>) =>
    f.cambiar((b) => ({ renglones: b.renglones.map((r) => (r.clave === clave ? { ...r, ...cambios } : r)) }));
  /** What it costs this vehicle, and whether it is goods. */
  const precioDe = (varianteId: number | null) =>
    api.get<{ precioCentavos: number; tipo?: 'articulo' }>(
      `/vehiculos/${para.vehiculoId}/precio/${varianteId}`,
    );
  /** The oldest with a wash that no line here has taken. */
  const abonoPara = (cubre: (abono: Abono) => boolean) =>
    abonos.findLast((a) => cubre(a) && a.quedan > renglones.filter((r) => r.abonoId === a.id).length);

  // Adds the line and decides where the focus goes. A written line takes it, as it still has
  // fields to fill. A catalogue line takes it only if no quantity came with it and the user has
  // not moved on to another field. Setting the new clave also works when conRenglon joins the
  // article to an existing line, because that line takes over the clave.
  function agregar(datos: Partial<Renglon>, conCantidad = false): void {
    const nuevo = renglonNuevo(datos);
    f.cambiar((b) => ({ renglones: conRenglon(b.renglones, nuevo) }));
    // One to write takes its text from where it was typed.
    if (nuevo.varianteId === null || !(conCantidad || seFueAOtroCampo())) setUltimo(nuevo.clave);
  }
  /** A line of its own, which takes along what was looked for in vain. */
  const escribir = (datos: Partial<Renglon> = {}) =>
    agregar({ descripcion: enMayuscula(buscador.current?.value.trim() ?? ''), ...datos });

  // Builds a line from a catalogue article. The subscription is chosen by what is left after the
  // lines already here: with quedan at 2 and one line using it, it is offered again; with two
  // lines it is not. The price is awaited before anything is added, so if the request fails no
  // line without a price is left behind. Its answer is spread last and brings tipo for goods;
  // without it renglonNuevo makes the line a 'trabajo'.
  const agregarArticulo = async (articulo: Articulo, cuantos?: number) => {
    const { producto, variante, nombre } = articulo;
    const datos = {
      productoId: producto.id,
      varianteId: variante.id,
      descripcion: nombre,
      llevaStock: producto.controlaStock,
      unidad: producto.unidad,
      cantidad: cuantos ?? 1,
      abonoId: abonoPara((a) => a.servicioId === producto.id)?.id ?? null,
      ...(await precioDe(variante.id)),
    };
    // Without a number the quantity is 1 and the focus may go to the line to correct it; with one
    // typed beforehand there is nothing left to ask.
    agregar(datos, cuantos !== undefined);
  };
  // What is stored of a line without charge is 0.
  const cobrar = useAccion(async (_, { clave, varianteId, precioCentavos }: Renglon) =>
    cambiar(clave, {
      abonoId: null,
      delCliente: false,
      ...(!precioCentavos && (await precioDe(varianteId))),
    }),
  );
  // Adds the lines the service proposes for this vehicle after those already written. Each
  // proposal goes through renglonNuevo before it is compared, because that removes the hours
  // ending: a stored description with POR_HORA then matches the same job on the draft, where the
  // ending is not kept.
  const repetir = useAccion(async (api) => {
    const { origen, renglones: propuestos } = await api.get<UltimaVez>(
      `/vehiculos/${para.vehiculoId}/ultima-vez`,
    );
    // Descriptions are compared exactly, so a job whose text was edited here counts as a different
    // one and is added again.
    const falta = (b: Borrador, p: Renglon) => !b.renglones.some((r) => r.descripcion === p.descripcion);
    f.cambiar((b) => ({
      renglones: [...b.renglones, ...propuestos.map(renglonNuevo).filter((p) => falta(b, p))],
    }));
    // Looks at what the service proposed, not at what was added: if the order already had all of
    // it, this notice does not appear.
    if (propuestos.length === 0) avisar('Todavía no hay nada para repetir');
    else if (origen === 'modelo') avisar('Es su primera vez: esto llevaron otros del mismo modelo');
    buscar();
  });

  // Enter in a field of a line goes to the first other required field of that line that is still
  // empty, or back to the search box if there is none. With a job described but without a price,
  // Enter in the quantity lands on the price. The default is prevented because Enter in an input
  // would otherwise submit the form. Ctrl+Enter and keys pressed on buttons are left alone.
  function alPulsar(evento: KeyboardEvent): void {
    const { key, ctrlKey, target } = evento;
    if (key !== 'Enter' || ctrlKey || !(target instanceof HTMLInputElement)) return;
    evento.preventDefault();
    // Read from the page and not from the draft, so the order is the one seen on screen and a
    // field that is not drawn, such as the price of a line without charge, is not counted.
    const campos = [...(target.closest('li')?.querySelectorAll<HTMLInputElement>('input[required]') ?? [])];
    const pendiente = campos.find((campo) => campo !== target && campo.value === '');
    (pendiente ?? buscador.current)?.focus();
  }

  return (
    <div>
      <div className={clases.herramientas}>
        <ElegirArticulo
          ref={buscador}
          conCantidad
          conLector
          data-ofrece
          aria-label={`Agregar ${unArticulo} o un servicio`}
          placeholder={`Pasá el lector o buscá ${unArticulo} o un servicio`}
          alElegir={agregarArticulo}
          otra={(descripcion) => ({
            titulo: descripcion,
            detalle: 'Sólo para esta orden',
            // Adds the searched text as a written job with no article behind it, so its price is
            // still to be filled in.
            elegir: () => agregar({ descripcion }),
          })}
        />
        {/* The search keeps its text until the click gets here. */}
        <Group gap="0.375rem" onMouseDown={(evento) => evento.preventDefault()}>
          <Boton size="xs" tecla="F2" onClick={() => escribir()}>
            Escribir un trabajo
          </Boton>
          {conHoras && (
            <Boton
              size="xs"
              tecla="F3"
              onClick={() =>
                escribir({ porHora: true, cantidad: null, precioCentavos: hora?.valorHoraCentavos || null })
              }
            >
              Horas
            </Boton>
          )}
          {!tiene('fila_lavado') && (
            <Boton size="xs" tecla="F4" onClick={() => escribir({ tipo: 'articulo', delCliente: true })}>
              Repuesto del cliente
            </Boton>
          )}
          {elige('vehiculos') && (
            <Boton size="xs" tecla="F6" onClick={() => leerAntesDeMandar(repetir.hacer(), { trae: true })}>
              Lo de la última vez
            </Boton>
          )}
        </Group>
      </div>
      <ul className={clases.renglones} aria-label="Renglones" onKeyDown={alPulsar}>
        {renglones.map((renglon) => (
          <Fila
            key={renglon.clave}
            renglon={renglon}
            recienAgregado={renglon.clave === ultimo}
            mecanicos={[...personas, ...renglones.flatMap((r) => (r !== renglon && r.mecanico) || [])]}
            abono={
              !renglon.llevaStock
                ? abonoPara((a) => [null, renglon.productoId].includes(a.servicioId))
                : undefined
            }
            alCambiar={(cambios) => cambiar(renglon.clave, cambios)}
            alCobrar={() => leerAntesDeMandar(cobrar.hacer(renglon))}
            alQuitar={() => {
              f.cambiar((b) => ({ renglones: b.renglones.filter((r) => r.clave !== renglon.clave) }));
              // The button that had the focus goes away with its line, so the focus is sent
              // somewhere useful.
              buscar();
            }}
          />
        ))}
      </ul>
      <Text size="xs" c="dimmed" mt="xs">
        {renglones.length === 0 && 'Los trabajos se pueden cargar después. '}
        <Tecla leida>Enter</Tecla> en el buscador vacío guarda todo.
      </Text>
    </div>
  );
}

interface PropsFila {
  renglon: Renglon;
  recienAgregado: boolean;
  /**
   * Names from the service together with those already on the other lines, so a name just typed
   * can be picked again before the order is saved. The line's own is left out, or the half-typed
   * text would be offered back.
   */
  mecanicos: readonly string[];
  /** One that could cover it. */
  abono: Abono | undefined;
  alCambiar(cambios: Partial<Renglon>): void;
  /**
   * Puts the line back to being charged, whether it was covered by a subscription or brought by
   * the customer. The price is asked for again only when the line has none or 0.
   */
  alCobrar(): void;
  alQuitar(): void;
}

/**
 * One line of the order. Without a varianteId it is a written one: its text can be edited, up to a
 * length that leaves room for the ending datosDe adds to hours. With one, the description is fixed
 * and the quantity follows the article's unit. The price field gives way to a notice while the
 * line is free of charge, and goods show who brings them where labour shows who does it.
 */
function Fila(props: PropsFila) {
  const { renglon, recienAgregado, mecanicos, alCambiar, alQuitar } = props;
  const { varianteId, descripcion, porHora, delCliente } = renglon;
  const { tiene } = useSesion();
  const fila = useRef<HTMLLIElement>(null);
  // Moves the focus once the fields exist and before the browser paints. A line whose article is
  // added again gets a new clave and so is mounted afresh, which makes this run for it too.
  useLayoutEffect(() => {
    if (!recienAgregado) return;
    const campos = [...(fila.current?.querySelectorAll<HTMLInputElement>('input[required]') ?? [])];
    // A written line goes to its first gap: hours with the text taken from the search box start at
    // the empty quantity. A catalogue line skips this search, since its quantity is already 1 and
    // the gap would be elsewhere; it goes to its first required field.
    const pendiente = varianteId === null && campos.find((campo) => campo.value === '');
    (pendiente || campos[0])?.focus();
  }, [recienAgregado, varianteId]);

  const nombre = descripcion || 'este renglón';
  // Shared by the two quantity fields, of which one is drawn. Emptying the field stores null, not
  // 0.
  const cantidad = {
    required: true,
    'aria-label': `${porHora ? 'Horas' : 'Cantidad'} de ${nombre}`,
    valor: renglon.cantidad,
    alCambiar: (nueva: number | null) => alCambiar({ cantidad: nueva }),
  };
  const quien = tiene('fila_lavado') ? 'Lavador' : 'Lo hace';
  return (
    <li ref={fila} className={clases.renglon}>
      {varianteId === null ? (
        <TextInput
          required
          aria-label={delCliente ? 'Qué repuesto trae' : 'Qué trabajo es'}
          placeholder={delCliente ? 'Qué repuesto trae' : 'Qué trabajo es'}
          maxLength={LARGO_RENGLON - POR_HORA.length}
          value={descripcion}
          onChange={({ currentTarget }) => alCambiar({ descripcion: currentTarget.value })}
        />
      ) : (
        <div>
          {descripcion}
          <ConAbono {...props} />
        </div>
      )}
      {varianteId === null ? (
        <CampoNumero decimales={3} sufijo={porHora ? 'h' : undefined} {...cantidad} />
      ) : (
        <CampoCantidad unidad={renglon.unidad} {...cantidad} />
      )}
      {esSinCargo(renglon) ? (
        <Text inherit c="dimmed" ta="right">
          Sin cargo
        </Text>
      ) : (
        <CampoDinero
          required
          leftSectionWidth="1.375rem"
          aria-label={`Precio de ${nombre}`}
          valor={renglon.precioCentavos}
          alCambiar={(precioCentavos) => alCambiar({ precioCentavos })}
        />
      )}
      <div>
        {renglon.llevaStock || delCliente ? (
          <Checkbox
            size="xs"
            label="Lo trae el cliente"
            checked={delCliente}
            disabled={varianteId === null}
            onChange={() => (delCliente ? props.alCobrar() : alCambiar({ delCliente: true }))}
          />
        ) : (
          tiene('horas_mano_obra') && (
            <CampoPersona
              aria-label={`${quien}: ${nombre}`}
              placeholder={quien}
              personas={mecanicos}
              valor={renglon.mecanico ?? ''}
              alCambiar={(mecanico) => alCambiar({ mecanico })}
            />
          )
        )}
      </div>
      <Dinero centavos={importeDe(renglon)} fw={700} ta="right" />
      <QuitarFila titulo={`Quitar ${nombre}`} onClick={alQuitar} />
    </li>
  );
}

/**
 * Offers to cover a line with a subscription, or to charge it after all. Covering sets only
 * abonoId: the price stays on the line and counts again if it is taken off. It draws nothing if
 * the line uses no subscription and none could cover it. Preventing the mouse-down default keeps
 * the focus in the field where it was.
 */
function ConAbono({ renglon, abono, alCambiar, alCobrar }: PropsFila) {
  const loUsa = renglon.abonoId !== null;
  if (!loUsa && !abono) return null;
  return (
    <Group gap="0.25rem" onMouseDown={(evento) => evento.preventDefault()}>
      <Text size="xs" c={loUsa ? 'green' : 'dimmed'} fw={600}>
        {loUsa ? 'Con abono' : `Tiene ${abono?.quedan} en su abono`}
      </Text>
      <Boton
        size="compact-xs"
        mih="1.5rem"
        variant="subtle"
        onClick={loUsa ? alCobrar : () => alCambiar({ abonoId: abono?.id })}
      >
        {loUsa ? 'Cobrarlo aparte' : 'Usar el abono'}
      </Boton>
    </Group>
  );
}
