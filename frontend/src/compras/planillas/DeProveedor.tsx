/*
 * Builds the page for checking a supplier's file, plus the cells that other tables use to show a
 * row and its article. The enCurso cell holds the reading together with the options it was made
 * with. Changing an option doesn't touch the rows here: DelArchivo and Precios hand the cell and
 * the new options to releer, or to abrirHoja for another sheet. Revision draws the frame and the
 * omitted rows, and leaves the others to its caller through children.
 */
import { Alert, Checkbox, Group, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import type { AnalisisCompra } from '#servidor/lib/compras/importacionCompras/analisis.ts';
import type { LecturaCompra } from '#servidor/lib/compras/importacionCompras/lectura.ts';
import type { Omitida } from '#servidor/lib/compras/importacionCompras/renglones.ts';
import type { Como } from '#servidor/lib/compras/importacionCompras/resolver.ts';
import { CAMPOS_COMPRA_IMPORTADA } from '#shared/compras.ts';
import { juntar } from '#shared/formato.ts';
import { type ComoSeLee, DeLaHoja, hastaContestar, mapeoDe } from '@/archivos/revision/DeLaHoja.tsx';
import { abrirHoja, type EnCurso, releer } from '@/archivos/revision/enCurso.ts';
import { SumarIva } from '@/archivos/revision/SumarIva.tsx';
import type { Celda } from '@/nucleo/celda.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, type PropsBoton } from '@/nucleo/componentes/Boton.tsx';
import { Rechazo, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';

/** What a purchase and a price list share while their file is looked over. */

export type Leido = AnalisisCompra & Partial<Pick<LecturaCompra, 'origen' | 'lectura'>>;

/**
 * What the file is read with. Leaving restarDescuento undefined is not the same as false: Precios
 * then shows what the reading itself settled on.
 */
interface Opciones extends ComoSeLee {
  sumarIva: boolean;
  /** Only once the person said so. */
  restarDescuento?: boolean | undefined;
}

export type DeProveedor = EnCurso<Leido, Opciones>;

/**
 * The state of a file nobody has corrected yet: columns and IVA as the reading proposes them, and
 * no word on the discount.
 */
export const recienLeido = (leido: Leido): DeProveedor => ({
  leido,
  opciones: { mapeo: mapeoDe(leido), decimales: {}, conTotales: false, sumarIva: leido.sumarIva },
});

/**
 * Used by Precios in place of the caller's route when the reading carries a lectura.
 */
export const LEER = '/compras/importar/leer';

const CAMPOS = Object.entries(CAMPOS_COMPRA_IMPORTADA).map(([id, nombre]) => ({ id, nombre }));

interface Props<T> {
  archivo: T;
  /**
   * Holds the same file as archivo; putting null in it discards the file, as "Otro archivo" does.
   */
  enCurso: Celda<T | null>;
  /** The route that reads its spreadsheet. */
  analizar: string;
}

/**
 * Ver is the caller's own set of views. NoInfer leaves ver as the only place it is inferred from,
 * so a mistyped value in vistas fails to compile and doesn't quietly widen the set.
 */
interface PropsRevision<T, Ver> extends Props<T> {
  titulo: string;
  volver: string;
  proveedor: string | undefined;
  /** Its rows, by how they were understood. */
  vistas: readonly { valor: NoInfer<Ver>; titulo: string; cuantos: number }[];
  /**
   * Callers don't list 'omitidas' among their vistas: Revision adds that option and draws its rows
   * itself.
   */
  ver: Ver | 'omitidas';
  alVer(ver: NoInfer<Ver> | 'omitidas'): void;
  /** The button that makes use of it. */
  seguir: PropsBoton;
  /** The list of the rows that are on show, with what stands over it. */
  children(barra: ReactNode): ReactNode;
}

/** The page where what was read is looked over before it is used. */
export function Revision<T extends DeProveedor, Ver extends string>(props: PropsRevision<T, Ver>) {
  const { archivo, enCurso, analizar, vistas, ver } = props;
  const { leido } = archivo;
  const lectura = { archivo, enCurso, analizar };
  // Built once and given to whichever list is on show, so the filter and the price options stay in
  // place when switching to the omitted rows.
  const barra = (
    <>
      <Filtros<Ver | 'omitidas'>
        nombre="Mostrar"
        valor={ver}
        alCambiar={props.alVer}
        opciones={[...vistas, { valor: 'omitidas', titulo: 'No se leyeron', cuantos: leido.omitidas.length }]}
      />
      <Precios {...lectura} />
    </>
  );
  // The order of the spreads in the F9 button matters: seguir can replace the variant and the key,
  // and hastaContestar comes last, so what it sets wins over seguir.
  return (
    <Pagina
      titulo={props.titulo}
      subtitulo={juntar(
        props.proveedor,
        leido.archivo,
        leido.formatoRecordado && 'con las columnas de la última vez',
      )}
      volver={props.volver}
      acciones={
        <>
          <Boton onClick={() => enCurso.poner(null)}>Otro archivo</Boton>
          <Boton variant="filled" tecla="F9" {...props.seguir} {...hastaContestar(leido, archivo.opciones)} />
        </>
      }
    >
      <DelArchivo {...lectura} />
      {ver === 'omitidas' ? <Omitidas omitidas={leido.omitidas} barra={barra} /> : props.children(barra)}
    </Pagina>
  );
}

/**
 * Opening another sheet lays a fresh reading over the former state, so the old options go. Where
 * the file has an aMano it is emptied too, and what was entered for one sheet isn't carried to the
 * next.
 */
function DelArchivo<T extends DeProveedor>({ archivo, enCurso, analizar }: Props<T>) {
  const { leido, opciones, error } = archivo;
  return (
    <>
      {leido.lectura?.avisoProveedor && (
        <Alert color="orange" p="xs" icon={<IconAlertTriangle size="1.125rem" aria-hidden />}>
          {leido.lectura.avisoProveedor}
        </Alert>
      )}
      <DeLaHoja
        leido={leido}
        campos={CAMPOS}
        opciones={opciones}
        alElegirHoja={(hoja) =>
          abrirHoja<T>(enCurso, analizar, hoja, (nuevo, antes) => ({
            ...antes,
            ...recienLeido(nuevo),
            ...('aMano' in antes && { aMano: {} }),
            atrasado: false,
          }))
        }
        // What was said of the discount was said of the prices that were there.
        alCambiar={(cambios) =>
          releer<T>(enCurso, analizar, { ...opciones, restarDescuento: undefined, ...cambios })
        }
      />
      <Rechazo error={error} />
    </>
  );
}

/** What the prices still lack. */
function Precios<T extends DeProveedor>({ archivo: { leido, opciones }, enCurso, analizar }: Props<T>) {
  // Replaces just the option that changed and keeps the others, including what was said of the
  // discount, unlike a change of columns in DelArchivo.
  const cambiar = (cambios: Partial<Opciones>) =>
    releer<T>(enCurso, leido.lectura ? LEER : analizar, { ...opciones, ...cambios });
  // The person's answer goes first and the reading's own value fills in only for undefined. A null
  // means there is nothing to ask, and the checkbox isn't shown.
  const { restarDescuento = leido.restarDescuento } = opciones;
  return (
    <Group gap="0.25rem 1rem" ml="auto">
      {restarDescuento !== null && (
        <Checkbox
          label="Restar el descuento"
          checked={restarDescuento}
          onChange={({ currentTarget: { checked } }) => cambiar({ restarDescuento: checked })}
        />
      )}
      <SumarIva
        titulo={leido.lectura && 'Sumar el IVA a los precios'}
        valor={opciones.sumarIva}
        alCambiar={(sumarIva) => cambiar({ sumarIva })}
      />
    </Group>
  );
}

/**
 * Tells two kinds of empty apart: rows were read but none fits the view, or none was read at all.
 * In the second case a spreadsheet shows why its first omitted row was left out, or asks for the
 * columns if none was omitted.
 */
export function SinRenglones({ leido }: { leido: Leido }) {
  if (leido.renglones.length > 0) return <Vacio titulo="No hay renglones así" />;
  return (
    <Vacio
      titulo="Todavía no pudimos leer ningún renglón"
      texto={
        leido.lectura
          ? 'Revisá que la foto se lea bien, o cargalo a mano.'
          : (leido.omitidas[0]?.motivo ?? 'Elegí arriba qué hay en cada columna de la planilla.')
      }
    />
  );
}

function Omitidas({ omitidas, barra }: { omitidas: readonly Omitida[]; barra: ReactNode }) {
  return (
    <Lista
      nombre="Renglones que no se pudieron leer"
      barra={barra}
      filas={omitidas}
      clave={(o) => o.fila}
      columnas={[
        { titulo: 'Fila', ancho: 5, celda: (o) => o.fila },
        { titulo: 'Por qué quedó afuera', celda: (o) => o.motivo },
      ]}
      vacio={<Vacio titulo="Se leyeron todos los renglones" />}
    />
  );
}

/**
 * The least a row needs in order to be shown, so that rows of a list and of a purchase both fit.
 */
interface Escrito {
  aviso?: string;
  descripcion: string;
  codigoProveedor: string | null;
  codigoBarras: string | null;
}

export function EnSusPalabras({ renglon, detalle }: { renglon: Escrito; detalle?: string }) {
  const { aviso } = renglon;
  // The supplier's code goes before the barcode, which shows only where the first is null.
  const dicho = juntar(detalle, renglon.codigoProveedor ?? renglon.codigoBarras);
  // With a warning, the detail becomes two lines, the code and the warning under it; without one
  // this is empty and the plain detail is used below.
  const conAviso = aviso && (
    <>
      {dicho}
      <Text span display="block" inherit c="orange">
        {aviso}
      </Text>
    </>
  );
  return (
    <Doble entero detalle={conAviso || dicho}>
      {renglon.descripcion || 'Sin descripción'}
    </Doble>
  );
}

/**
 * Typed over every Como, so adding a new way of matching won't compile until it has a text here.
 */
const COMO: Readonly<Record<Como, string>> = {
  barras: 'Por su código',
  codigo_proveedor: 'Como la última vez',
  equivalencia: 'Como la última vez',
  nombre_exacto: 'Se llama igual',
  talle_color: 'Por nombre, talle y color',
  a_mano: 'Unido a mano',
};

interface PropsUnido {
  nombre: string | null | undefined;
  como: Como | null | undefined;
  /** The article, where it is known and its size isn't. */
  sinTalle?: string | undefined;
  /** The row states one, which the article doesn't come in. */
  diceTalle?: boolean;
  /** The best guess, of a row that is tied to nothing. */
  parecido?: string;
}

/** A guess is only ever a question under "Sin unir". */
export function UnidoA({ nombre, como, sinTalle, diceTalle, parecido }: PropsUnido) {
  // A name settles it, and the size and the guess are then ignored. After that sinTalle goes
  // before parecido: an article that is known but lacks its size is more than a guess.
  if (nombre)
    return (
      <Doble entero detalle={como && COMO[como]}>
        {nombre}
      </Doble>
    );
  // Only shown together with sinTalle, so diceTalle has no effect by itself.
  const loQueFalta = diceTalle ? 'No viene en ese talle o color' : 'Falta el talle o el color';
  return (
    <Doble entero detalle={sinTalle ?? (parecido && `¿Será ${parecido}?`)}>
      <Text span inherit c="orange">
        {sinTalle ? loQueFalta : 'Sin unir'}
      </Text>
    </Doble>
  );
}
