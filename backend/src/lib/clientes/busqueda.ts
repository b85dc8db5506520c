import { soloDigitos } from '#shared/formato.ts';
import { distancia, enPalabras } from '#shared/palabras.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, dato, fila, nombre, type Sql, sql } from '../../db/sql.ts';
import { seParece } from '../catalogo/busqueda.ts';
import { mismoTexto } from '../nucleo/comparar.ts';

/** More than anybody reads through. */
const HALLADOS_MAXIMOS = 500;

/** Only a phone or a document has what was typed. */
const EN_SUS_CIFRAS = Number.MAX_SAFE_INTEGER;

interface Hallados {
  /** The id of each, with how far they are from what was typed. */
  lejos: ReadonlyMap<number, number>;
  /** Nobody has it: these are one wrong key away. */
  parecidos: boolean;
}

/** Active customers by their number, words of their name in any order, or digits of their phone or document. */
export function buscarClientes(db: Base, buscado: string): Hallados {
  const escrito = buscado.trim();
  const palabras = enPalabras(escrito);
  // Of somebody who is found in several ways, the last one counts.
  const encontrados = new Map([
    ...porDigitos(db, soloDigitos(escrito)),
    ...porNumero(
      db,
      /^\d{2,}$/.test(escrito) ? sql`codigo GLOB ${`${escrito}*`}` : sql`FALSE`,
      EN_SUS_CIFRAS,
    ),
    ...porNombre(db, palabras, (suya, palabra) => suya.includes(palabra)),
    ...porNumero(db, sql`codigo = ${escrito.toUpperCase()}`, -1),
  ]);
  const parecidos = encontrados.size === 0;
  const hallados = parecidos ? porNombre(db, palabras, casiEn) : [...encontrados];
  return {
    lejos: new Map(hallados.sort(([, uno], [, otro]) => uno - otro).slice(0, HALLADOS_MAXIMOS)),
    parecidos,
  };
}

/** Whoever is called that already, as a search would find them: most people type no accents. */
export function clienteLlamado(db: Base, escrito: string): { id: number; nombre: string } | undefined {
  return fila(
    db,
    sql`SELECT id, nombre FROM clientes WHERE ${mismoTexto(sql`nombre`, escrito)} AND activo = 1 ORDER BY id`,
  );
}

type Hallado = [id: number, lejos: number];

const porNumero = (db: Base, cual: Sql, lejos: number): Hallado[] =>
  columna<number>(db, sql`SELECT id FROM clientes WHERE activo = 1 AND ${cual}`).map((id) => [id, lejos]);

const casiEn = (suya: string, palabra: string) => suya.includes(palabra) || seParece(palabra, suya);

function porNombre(
  db: Base,
  palabras: readonly string[],
  coincide: (suya: string, palabra: string) => boolean,
): Hallado[] {
  if (palabras.length === 0) return [];
  return leerNombres(db)
    .filter(({ valor }) => palabras.every((palabra) => valor.some((suya) => coincide(suya, palabra))))
    .map(({ id, valor }) => [id, distancia(palabras, valor)]);
}

function porDigitos(db: Base, digitos: string): Hallado[] {
  if (digitos.length < 3) return [];
  return [...leerTelefonos(db), ...leerDocumentos(db)]
    .filter(({ valor }) => valor.includes(digitos))
    .map(({ id }) => [id, EN_SUS_CIFRAS]);
}

const leerNombres = lectorDe('nombre', enPalabras);
const leerTelefonos = lectorDe('telefono', soloDigitos);
const leerDocumentos = lectorDe('documento', soloDigitos);

/**
 * A field of every active customer, ready to be searched at each key that is pressed. It comes as one long text,
 * which is read ten times sooner than rows, and is taken apart again only when it isn't the one of the last time.
 */
function lectorDe<T>(campo: string, limpiar: (valor: string) => T) {
  let leido = '';
  let clientes: readonly { id: number; valor: T }[] = [];
  return (db: Base) => {
    const texto =
      dato<string>(
        db,
        sql`SELECT group_concat(id || ' ' || ${nombre(campo)}, char(10)) FROM clientes WHERE activo = 1`,
      ) ?? '';
    if (texto !== leido) {
      clientes = texto.split('\n').map((linea) => {
        const corte = linea.indexOf(' ');
        return { id: Number(linea.slice(0, corte)), valor: limpiar(linea.slice(corte + 1)) };
      });
      leido = texto;
    }
    return clientes;
  };
}
