/*
 * Puts to the person what a sheet leaves open: which of its tabs to read, which column a field
 * comes from, what a dot or comma means, and whether some rows are totals, headings or services.
 * Nothing is kept here. The answers live in `opciones`, and each change goes out as a partial
 * through `alCambiar`. In the mapping, null is a column that isn't used and undefined one still to
 * be settled; the questions, the table of columns and `hastaContestar` all rest on that
 * difference.
 */
import { Box, Group, NativeSelect, Text } from '@mantine/core';
import type { KeyboardEvent } from 'react';
import type { Encabezado } from '#servidor/lib/compras/planillas/columnas.ts';
import type { DeLaHoja as Dicho } from '#servidor/lib/compras/planillas/revision.ts';
import { Tecla } from '@/nucleo/componentes/Boton.tsx';
import { Eleccion, type PropsEleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { enumerarAlgunas } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { loQuePregunta } from '@/nucleo/teclado/seguir.ts';
import { asignar, ElegirColumnas, type Mapeo } from './ElegirColumnas.tsx';

/**
 * A column whose figures read two ways: "1.234" is 1234 if the dot parts thousands, and 1,234 if
 * it starts the decimals.
 */
type Duda = Dicho['dudas'][number];
/**
 * A field with several candidate columns, of which the person picks one or none.
 */
type Disputa = Dicho['disputas'][number];

/** From a column's index to what stands before its decimals. */
export type Decimales = Readonly<Record<number, Duda['decimal']>>;

/** How the person wants the sheet read. */
export interface ComoSeLee {
  mapeo: Mapeo;
  /**
   * Holds the person's choices; for a column that isn't here the question shows the `decimal` that
   * came with its doubt.
   */
  decimales: Decimales;
  /** What begins with "Total" is a name, and no sum. */
  conTotales: boolean;
  /** What has nothing beside its name is a heading or a note. */
  sinTitulos?: boolean;
  /** What is new are jobs; nothing while nobody has said so. */
  servicios?: boolean;
}

interface Leido extends Pick<Dicho, 'disputas'> {
  encabezados: readonly Encabezado<string>[];
  formatoRecordado?: boolean;
  quizasServicios?: boolean;
}

/** As it was read. What may come from several columns, and comes from none, is still to be said. */
export function mapeoDe({ encabezados, disputas, formatoRecordado }: Leido): Mapeo {
  const mapeo: Mapeo = Object.fromEntries(encabezados.map(({ indice, campo }) => [indice, campo]));
  // With a remembered format, a field without a column counts as answered. Otherwise its
  // candidates go from null to undefined, which opens the question: if a price may come from
  // columns 2 or 4 and neither has it, both become undefined.
  const sinDecir = disputas.filter((d) => !formatoRecordado && columnaDe(d, mapeo) === undefined);
  return { ...mapeo, ...ponerEn(sinDecir, undefined) };
}

/**
 * Looks among the candidates alone, so a field that sits in some other column still gives
 * undefined here.
 */
const columnaDe = ({ campo, columnas }: Disputa, mapeo: Mapeo) =>
  columnas.find(({ indice }) => mapeo[indice] === campo)?.indice;

/**
 * Marks every candidate of these disputes at once: null says "not used", undefined says "not
 * settled".
 */
const ponerEn = (disputas: readonly Disputa[], que: null | undefined): Mapeo =>
  Object.fromEntries(disputas.flatMap(({ columnas }) => columnas.map(({ indice }) => [indice, que])));

/**
 * Open while no candidate has the field and at least one is undefined. When all are null the
 * answer was "from none", and that counts as an answer.
 */
const estaSinDecir = (disputa: Disputa, mapeo: Mapeo) =>
  columnaDe(disputa, mapeo) === undefined &&
  disputa.columnas.some(({ indice }) => mapeo[indice] === undefined);

/** Whoever says that a column is something else leaves its question to the others, and a single one is the answer. */
function conLaQueQueda(antes: Mapeo, dicho: Mapeo, disputas: readonly Disputa[]): Mapeo {
  // `antes` is the mapping before the person touched a column and `dicho` the one after it.
  // `mapeo` gathers the corrections, while the tests go on looking at `dicho`.
  let mapeo = dicho;
  for (const disputa of disputas) {
    const { campo, columnas } = disputa;
    const suya = columnaDe(disputa, antes);
    // If the field had a column, there is something to ask only when that column was given to
    // another field; leaving it unused (null) asks nothing. If it had none, the question must have
    // been open already.
    const pregunta = suya === undefined ? estaSinDecir(disputa, antes) : dicho[suya];
    // Once the field has been put in some column, whether a candidate or not, there is nothing
    // left to ask.
    if (!pregunta || Object.values(dicho).includes(campo)) continue;
    // Candidates that hold no field. Say a price may come from 2, 4 or 5 and the person makes 2
    // the code: 4 and 5 remain and are asked about again. With only 2 and 4 to begin with, 4 would
    // get the price by itself.
    const quedan = columnas.filter(({ indice }) => !dicho[indice]);
    const [una, otra] = quedan;
    if (una && !otra) mapeo = asignar(mapeo, una.indice, campo);
    else mapeo = { ...mapeo, ...ponerEn([{ ...disputa, columnas: quedan }], undefined) };
  }
  return mapeo;
}

/** For the button that makes use of the sheet: until every question has its answer, it leads to the first without. */
export const hastaContestar = ({ disputas, quizasServicios }: Leido, { mapeo, servicios }: ComoSeLee) =>
  (disputas.some((disputa) => estaSinDecir(disputa, mapeo)) ||
    (quizasServicios && servicios === undefined)) && {
    disabled: false,
    // Returned to be laid over the button's own props: it stays enabled, and a click moves the
    // focus to the first question instead of using the sheet. With everything answered the result
    // is falsy and changes nothing.
    onClick: () => loQuePregunta(document.body)[0]?.focus(),
  };

interface Props {
  /**
   * Whatever is optional here counts as empty when absent. The table of columns is offered only if
   * `lectura` is undefined.
   */
  leido: Pick<Dicho, 'hojas' | 'dudas' | 'disputas' | 'quizasTotales'> &
    Partial<Dicho> & { encabezados: readonly Encabezado<string>[]; lectura?: unknown };
  /** What a column may hold. */
  campos: readonly { id: string; nombre: string }[];
  opciones: ComoSeLee;
  alElegirHoja(hoja: string): void;
  alCambiar(cambios: Partial<ComoSeLee>): void;
}

/** What a file leaves to the person before its rows are looked at, and which column is what. */
export function DeLaHoja({ leido, campos, opciones, alElegirHoja, alCambiar }: Props) {
  const { hojas, dudas, disputas, quizasTotales, quizasTitulos = [], noSeUsan = [] } = leido;
  // Without an answer about services, the value is one that no option has, so neither appears
  // chosen.
  const { mapeo, decimales, conTotales, sinTitulos = false, servicios = SIN_DECIR } = opciones;
  const dichos = [hojas, dudas, disputas, quizasTotales, quizasTitulos, noSeUsan];
  // Its column will tell what keeps stock.
  const faltaElStock = disputas.some((una) => una.campo === 'stock' && estaSinDecir(una, mapeo));
  const { tiene } = useSesion();
  // How many questions come before the one on headings, which is its place in `TECLAS`. With two
  // disputes, one doubt and some totals it is 4, hence F6; the totals count as one question
  // however many names they have.
  const deTitulos = disputas.length + dudas.length + Math.min(quizasTotales.length, 1);
  return (
    <>
      {(dichos.some((cosas) => cosas.length > 0) || leido.quizasServicios) && (
        <Group className="tarjeta" px="sm" py="xs" gap="0.5rem 2rem" align="start">
          {hojas.length > 0 && (
            <NativeSelect
              size="xs"
              label={`Hoja del archivo: hay ${hojas.length} con datos`}
              data={hojas}
              value={hojas[0]}
              onChange={({ currentTarget }) => alElegirHoja(currentTarget.value)}
            />
          )}
          {disputas.map((disputa, i) => {
            const { campo, columnas } = disputa;
            // Every candidate goes to null before the chosen one gets the field. Choosing 4 out of
            // 2 and 4 leaves 2 as null; left undefined, it would show as still to be settled.
            const ninguna = { ...mapeo, ...ponerEn([disputa], null) };
            const nombre = campos.find(({ id }) => id === campo)?.nombre;
            return (
              <Pregunta
                key={campo}
                tecla={TECLAS[i]}
                titulo={`¿De qué columna sale "${nombre}"?`}
                opciones={[
                  ...columnas.map((columna) => ({
                    valor: columna.indice,
                    titulo: nombrar(columna, columnas),
                    detalle: columna.muestra.map((dicho) => dicho || '(vacía)').join(' · '),
                  })),
                  { valor: NINGUNA, titulo: 'De ninguna' },
                ]}
                valor={columnaDe(disputa, mapeo) ?? (estaSinDecir(disputa, mapeo) ? SIN_DECIR : NINGUNA)}
                alCambiar={(elegida) =>
                  alCambiar({ mapeo: elegida === NINGUNA ? ninguna : asignar(ninguna, elegida, campo) })
                }
              />
            );
          })}
          {dudas.map(({ indice, titulo, ejemplo, decimal }, i) => (
            <Pregunta
              key={indice}
              tecla={TECLAS[disputas.length + i]}
              titulo={`¿Cuánto es "${ejemplo}" en la columna ${titulo || indice + 1}?`}
              opciones={[
                { valor: ejemplo.includes(',') ? '.' : ',', titulo: ejemplo.replace(/[.,]/, '') },
                {
                  valor: ejemplo.includes(',') ? ',' : '.',
                  titulo: `${ejemplo.replace('.', ',')}, con decimales`,
                },
              ]}
              valor={decimales[indice] ?? decimal}
              alCambiar={(elegido) => alCambiar({ decimales: { ...decimales, [indice]: elegido } })}
            />
          ))}
          {quizasTotales.length > 0 && (
            <Pregunta
              tecla={TECLAS[disputas.length + dudas.length]}
              titulo={preguntarSiSonTotales(quizasTotales)}
              opciones={[
                { valor: false, titulo: 'Sí, afuera' },
                { valor: true, titulo: 'No, entran' },
              ]}
              valor={conTotales}
              alCambiar={(elegido) => alCambiar({ conTotales: elegido })}
            />
          )}
          {quizasTitulos.length > 0 && (
            <Pregunta
              tecla={TECLAS[deTitulos]}
              titulo={preguntarSiSonTitulos(quizasTitulos)}
              opciones={[
                { valor: false, titulo: 'No, entran sin precio' },
                { valor: true, titulo: 'Sí, afuera' },
              ]}
              valor={sinTitulos}
              alCambiar={(elegido) => alCambiar({ sinTitulos: elegido })}
            />
          )}
          {leido.quizasServicios && !faltaElStock && (
            <Box onKeyDown={elegirConEnter}>
              <Pregunta
                tecla={TECLAS[deTitulos + Math.min(quizasTitulos.length, 1)]}
                titulo="¿Qué son los nuevos?"
                opciones={tiene('precios_tamano') ? [SERVICIOS, MERCADERIA] : [MERCADERIA, SERVICIOS]}
                valor={servicios}
                alCambiar={(elegido) => alCambiar({ servicios: elegido === true })}
              />
            </Box>
          )}
          {noSeUsan.length > 0 && (
            <Text size="xs" flex="1 1 12rem">
              {noSeUsan.map(({ titulo, motivo }) => `"${titulo}" no se importa: ${motivo}.`).join(' ')}
            </Text>
          )}
        </Group>
      )}
      {leido.lectura === undefined && (
        <ElegirColumnas
          encabezados={leido.encabezados}
          campos={campos}
          valor={mapeo}
          alCambiar={(dicho) => alCambiar({ mapeo: conLaQueQueda(mapeo, dicho, disputas) })}
        />
      )}
    </>
  );
}

/** In place of a column's index. */
const NINGUNA = -1;
/**
 * Matches no option, unlike `NINGUNA`, which is an answer. A question that has this value shows
 * nothing chosen, and its key takes the first option.
 */
const SIN_DECIR = -2;

/** What the shop mostly sells comes first, and Enter takes it: whoever washes cars has a price for each size. */
const SERVICIOS = { valor: true, titulo: 'Servicios', detalle: 'No llevan stock' };
const MERCADERIA = { valor: false, titulo: 'Mercadería', detalle: 'Lleva stock' };

/**
 * Turns Enter on a focused input into a click, which picks that option; on other elements the key
 * is left alone.
 */
function elegirConEnter({ key, target }: KeyboardEvent): void {
  if (key === 'Enter' && target instanceof HTMLInputElement) target.click();
}

/**
 * Given out in the order of the questions on show. From the eighth on the index finds undefined,
 * and that question has no key.
 */
const TECLAS = ['F2', 'F3', 'F4', 'F5', 'F6', 'F7', 'F8'];

/** Its key takes the next answer, so that the rows below show at once what it would mean. */
function Pregunta<const T extends string | number | boolean>({
  tecla,
  titulo,
  ...resto
}: PropsEleccion<T> & { tecla: string | undefined }) {
  const { opciones, valor, alCambiar } = resto;
  const actual = opciones.findIndex((opcion) => opcion.valor === valor);
  // Goes round: after the last option comes the first. A value that isn't among them gives -1, and
  // so the first option too.
  const siguiente = opciones[(actual + 1) % opciones.length];
  // The hook runs on every render, as React requires; without a key it gets an empty set of
  // shortcuts.
  useAtajos(tecla && siguiente ? { [tecla]: () => alCambiar(siguiente.valor) } : {});
  return (
    <Eleccion
      titulo={
        <>
          {titulo} {tecla && <Tecla>{tecla}</Tecla>}
        </>
      }
      {...resto}
    />
  );
}

const citar = (nombres: readonly string[]) => enumerarAlgunas(nombres.map((nombre) => `"${nombre}"`));

const preguntarSiSonTotales = (nombres: readonly string[]) =>
  `¿${citar(nombres)} ${nombres.length === 1 ? 'es un total' : 'son totales'}?`;

const preguntarSiSonTitulos = (nombres: readonly string[]) =>
  nombres.length === 1
    ? `${citar(nombres)} sólo tiene nombre. ¿Es un título o una nota?`
    : `${citar(nombres)} sólo tienen nombre. ¿Son títulos o notas?`;

/** Two columns may have the same title. */
function nombrar({ indice, titulo }: Disputa['columnas'][number], todas: Disputa['columnas']): string {
  // Compares only the candidates of the same question. Two called "Precio" at indexes 2 and 4
  // become "Precio (columna 3)" and "Precio (columna 5)"; a title that is unique stays as it is.
  const tocaya = todas.some((otra) => otra.titulo === titulo && otra.indice !== indice);
  return tocaya ? `${titulo} (columna ${indice + 1})` : titulo;
}
