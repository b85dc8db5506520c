import { normalizarBusqueda, normalizarEspacios } from '#shared/formato.ts';
import { agruparPor } from '#shared/tablas.ts';
import { type Sql, sql } from '../../db/sql.ts';

/**
 * Conditions on a text, whatever its case and accents. They are patterns that SQLite matches by itself: calling
 * `normalizar` for each of ten thousand rows takes several times as long.
 */

export function contiene(campo: Sql, buscado: unknown): Sql {
  return sql`${campo} GLOB ${`*${patronDe(buscado)}*`}`;
}

export function mismoTexto(campo: Sql, otro: string): Sql {
  return sql`${campo} GLOB ${patronDe(otro)}`;
}

/** Each Latin letter with all its forms: "a" gives A, a, À, Á... */
const FORMAS = agruparPor(
  Array.from({ length: 0x180 }, (_, codigo) => String.fromCodePoint(codigo)).filter((c) => /\p{L}/u.test(c)),
  normalizarBusqueda,
);

/** Longer than any name, and far from the longest pattern that SQLite takes. */
const LARGO_MAXIMO = 200;

function patronDe(texto: unknown): string {
  return [...normalizarBusqueda(normalizarEspacios(texto).slice(0, LARGO_MAXIMO))]
    .map((c) => (/[\p{L}*?[]/u.test(c) ? `[${FORMAS.get(c)?.join('') ?? c + c.toUpperCase()}]` : c))
    .join('');
}
