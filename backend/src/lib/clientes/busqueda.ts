import { normalizarBusqueda, soloDigitos } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, dato, fila, nombre, sql } from '../../db/sql.ts';
import { seParece } from '../catalogo/busqueda.ts';
import { mismoTexto } from '../nucleo/comparar.ts';

/**
 * Active customers by their number, words of their name in any order, or digits of their phone or document. Where there
 * are none, `parecidos` are those whose name is one wrong key away in a word.
 */
export function buscarClientes(
  db: Base,
  buscado: string,
  limite = 500,
): { ids: number[]; parecidos: boolean } {
  const escrito = buscado.trim();
  const palabras = normalizarBusqueda(escrito).split(/\s+/);
  const encontrados = new Set([
    ...porNumero(db, escrito.toUpperCase()),
    ...porNombre(db, (nombre) => palabras.every((p) => nombre.includes(p))),
    ...porDigitos(db, soloDigitos(escrito)),
  ]);
  const parecidos = encontrados.size === 0;
  const ids = parecidos ? porNombre(db, (nombre) => palabras.every((p) => casiEn(nombre, p))) : encontrados;
  return { ids: [...ids].sort((a, b) => a - b).slice(0, limite), parecidos };
}

/** Whoever is called that already, as a search would find them: most people type no accents. */
export function clienteLlamado(db: Base, escrito: string): { id: number; nombre: string } | undefined {
  return fila(
    db,
    sql`SELECT id, nombre FROM clientes WHERE ${mismoTexto(sql`nombre`, escrito)} AND activo = 1 ORDER BY id`,
  );
}

function porNumero(db: Base, numero: string): number[] {
  const empiezaAsi = /^\d{2,}$/.test(numero) ? sql`OR codigo GLOB ${`${numero}*`}` : sql``;
  return columna<number>(
    db,
    sql`SELECT id FROM clientes WHERE activo = 1 AND (codigo = ${numero} ${empiezaAsi})`,
  );
}

function porNombre(db: Base, coincide: (nombre: string) => boolean): number[] {
  return leerTodos(db, 'nombre', normalizarBusqueda)
    .filter(({ valor }) => coincide(valor))
    .map(({ id }) => id);
}

/** The comma of "Gómez, María" counts for no key. */
const casiEn = (nombre: string, palabra: string) =>
  nombre.includes(palabra) || nombre.split(/\W+/).some((suya) => seParece(palabra.replace(/\W+$/, ''), suya));

function porDigitos(db: Base, digitos: string): number[] {
  if (digitos.length < 3) return [];
  return [...leerTodos(db, 'telefono', soloDigitos), ...leerTodos(db, 'documento', soloDigitos)]
    .filter(({ valor }) => valor.includes(digitos))
    .map(({ id }) => id);
}

interface Buscable {
  id: number;
  valor: string;
}

const leidos = new Map<string, { texto: string; clientes: readonly Buscable[] }>();

/**
 * A field of every active customer, ready to be searched at each key that is pressed. It comes as one long text,
 * which is read ten times sooner than rows, and is taken apart again only when it isn't the one of the last time.
 */
function leerTodos(
  db: Base,
  campo: 'nombre' | 'telefono' | 'documento',
  limpiar: (valor: string) => string,
): readonly Buscable[] {
  const texto =
    dato<string>(
      db,
      sql`SELECT group_concat(id || ' ' || ${nombre(campo)}, char(10)) FROM clientes WHERE activo = 1`,
    ) ?? '';
  const anterior = leidos.get(campo);
  if (anterior?.texto === texto) return anterior.clientes;

  const clientes = texto.split('\n').map((linea) => {
    const corte = linea.indexOf(' ');
    return { id: Number(linea.slice(0, corte)), valor: limpiar(linea.slice(corte + 1)) };
  });
  leidos.set(campo, { texto, clientes });
  return clientes;
}
