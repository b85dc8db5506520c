/*
 * Lets a product's sizes and colours be entered, takes the stock of each combination in a grid,
 * and lists the same combinations for their barcodes. Everything typed lives in `f.datos`: both
 * components read it on each render and write through `f.cambiar`, with the cells keyed by
 * `claveDe`. Stock already saved is only shown, and what stands without a size or colour goes down
 * as the new cells are filled.
 */
import { Group, Stack, TagsInput, Text } from '@mantine/core';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { formatearNumero } from '#shared/formato.ts';
import { etiquetaVariante, limpiarColor, limpiarTalle, ordenarTalles } from '#shared/productos.ts';
import { Grilla } from '@/catalogo/Grilla.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad } from '@/nucleo/componentes/Campos.tsx';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import {
  type Borrador,
  claveDe,
  combinaciones,
  conVariantes,
  ejes,
  llevaStock,
  sinSuTalle,
} from './borrador.ts';
import { CampoCodigo } from './Codigos.tsx';

/**
 * Each curve is split on single spaces, and its name serves as both label and React key. The
 * buttons show only while no size is entered.
 */
const CURVAS = {
  'S a XXL': 'S M L XL XXL',
  '1 a 5': '1 2 3 4 5',
  '4 a 16': '4 6 8 10 12 14 16',
  '36 a 48': '36 38 40 42 44 46 48',
  'Calzado 35 a 44': '35 36 37 38 39 40 41 42 43 44',
};

interface Props {
  f: Formulario<Borrador>;
  /**
   * Its sizes and colours are put back on every change, so they stay in the form.
   */
  antes: Borrador;
  /**
   * Without it, or if it keeps no stock, no cell counts as saved and each combination takes typed
   * stock.
   */
  producto?: FichaProducto;
}

/** Sizes and colours are only ever added: those the product has can't be taken out. */
export function Talles({ f, antes, producto }: Props) {
  const b = f.datos;
  // Starts from what was saved and not from what the form says now. Deleting the tag of a saved
  // size brings it straight back, while one added since is really dropped. Entries that `limpiar`
  // gives nothing for vanish, and the Set removes repeats.
  const sumar = (estaban: readonly string[], escritos: string[], limpiar: typeof limpiarTalle) => [
    ...new Set([...estaban, ...escritos.flatMap((escrito) => limpiar(escrito) ?? [])]),
  ];
  const ponerTalles = (escritos: string[]) =>
    f.cambiar({ talles: ordenarTalles(sumar(antes.talles, escritos, limpiarTalle)) });

  // From when it keeps its stock on, each is adjusted in its record.
  const guardado = producto?.controlaStock ? producto : undefined;
  // Worked out again on each render: with 10 saved without size or colour, typing 4 in one new
  // cell and 2 in another leaves 4 under `|`.
  const sinTalle = guardado ? sinSuTalle(b, guardado) : new Map<string, number>();
  const lados = ejes(b);
  // Adds a blank line to a side when some leftover stock lacks that half of its key. With sizes S
  // and M, the key `|` gives '', S, M; `S|` adds a blank only among the colours. The Set avoids a
  // second blank where `ejes` already gave one.
  const conLado = (lado: readonly string[], cual: 0 | 1) =>
    [...sinTalle.keys()].some((clave) => clave.split('|')[cual] === '') ? [...new Set(['', ...lado])] : lado;

  function celda(talle: string, color: string) {
    const clave = claveDe(talle, color);
    // Looked up before the blank check below, or leftover stock would never be shown in its blank
    // line.
    const existente = guardado?.variantes.find((v) => claveDe(v.talle, v.color) === clave);
    // `??` keeps a remainder of 0, where `||` would fall back to the stock as saved.
    if (existente) return formatearNumero(sinTalle.get(clave) ?? existente.stock);
    // `combinaciones` gives no such cell once that side has values, so a stock typed here would
    // never be sent.
    if ((!talle && b.talles.length > 0) || (!color && b.colores.length > 0)) return null;
    // Null and 0 differ: when a product is changed, a gap in its old grid is sent if 0 was typed
    // and left out while null.
    return (
      <CampoCantidad
        aria-label={etiquetaVariante('Stock', talle, color)}
        unidad={b.unidad}
        sufijo=""
        valor={b.celdas[clave]?.stock ?? null}
        alCambiar={(stock) => cambiarCelda(f, clave, { stock })}
      />
    );
  }

  return (
    <>
      <Columnas>
        <TagsInput
          label="Talles"
          placeholder={b.talles.length === 0 ? 'Con comas: S, M, L' : undefined}
          value={[...b.talles]}
          onChange={ponerTalles}
        />
        <TagsInput
          label="Colores"
          placeholder={b.colores.length === 0 ? 'Con comas: negro, azul' : undefined}
          value={[...b.colores]}
          onChange={(escritos) => f.cambiar({ colores: sumar(antes.colores, escritos, limpiarColor) })}
        />
      </Columnas>
      {b.talles.length === 0 && (
        <Group gap="0.375rem" role="group" aria-label="Talles habituales">
          {Object.entries(CURVAS).map(([nombre, talles]) => (
            <Boton key={nombre} size="xs" radius="xl" onClick={() => ponerTalles(talles.split(' '))}>
              {nombre}
            </Boton>
          ))}
        </Group>
      )}
      {conVariantes(b) && llevaStock(b) && (
        <Grilla
          nombre="Stock de cada talle y color"
          talles={conLado(lados.talles, 0)}
          colores={conLado(lados.colores, 1)}
          celda={celda}
        />
      )}
      {sinTalle.size > 0 && (
        <Text size="xs" c="dimmed">
          Lo que le pongas a cada uno sale de lo que estaba sin talle o color.
        </Text>
      )}
    </>
  );
}

/**
 * Rows follow `combinaciones`: all sizes of the first colour, then the next. `conCodigoDeTalle`
 * fills the first free cell in that same order.
 */
export function CodigosDeTalles({ f }: { f: Formulario<Borrador> }) {
  const { celdas, codigos } = f.datos;
  const puestos = Object.values(celdas).flatMap((celda) => celda.codigo || []);
  // Scanned before the product was known to come in sizes.
  const suelto = codigos.find(({ codigo }) => codigo && !puestos.includes(codigo));
  // With no code at all this is undefined, so the `open` attribute is left unset and the summary
  // is opened by hand.
  return (
    <details open={puestos.length > 0 || suelto !== undefined || undefined}>
      <Text component="summary" size="sm" py="0.25rem">
        Cada talle y color trae su código de barras
      </Text>
      <Stack gap="0.375rem" mt="xs">
        <Text size="xs" c="dimmed">
          Pasalos por el lector en este orden. Los que queden sin código lo reciben al imprimir sus etiquetas.
        </Text>
        {suelto && (
          <Text size="xs" c="orange">
            El código {suelto.codigo} se guarda sólo si lo ponés en su talle y color.
          </Text>
        )}
        {combinaciones(f.datos).map(({ talle, color }) => {
          const clave = claveDe(talle, color);
          return (
            <Group key={clave} gap="xs" wrap="nowrap">
              <Text size="sm" w="10rem">
                {etiquetaVariante('', talle, color)}
              </Text>
              <CampoCodigo
                nombre={etiquetaVariante('Código', talle, color)}
                valor={celdas[clave]?.codigo ?? ''}
                alCambiar={(codigo) => cambiarCelda(f, clave, { codigo })}
              />
            </Group>
          );
        })}
      </Stack>
    </details>
  );
}

/**
 * Merges into the cell, so that typing a code keeps its stock and the other way round: `{ stock: 4
 * }` with `{ codigo: 'A1' }` becomes both. A cell not touched before starts from nothing.
 */
function cambiarCelda(f: Formulario<Borrador>, clave: string, cambios: Borrador['celdas'][string]): void {
  const { celdas } = f.datos;
  f.cambiar({ celdas: { ...celdas, [clave]: { ...celdas[clave], ...cambios } } });
}
