import { texto } from '#shared/formato.ts';
import { DE_PASO, distancia, enPalabras, queNombran, singularesDe } from '#shared/palabras.ts';
import { notarCambio } from '../../db/cambios.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, ejecutar, fila, filas, sql } from '../../db/sql.ts';
import { leerJson } from '../nucleo/ajustes.ts';
import { campos } from '../nucleo/entrada.ts';
import { registro } from '../nucleo/registro.ts';
import { crearRespiro } from '../nucleo/respiro.ts';
import { queDice } from './productos/leerCodigo.ts';

/** Products by what people type or scan: the code itself, then words, then words with a typing error. */
export function buscarIds(db: Base, buscado: string, limite = 50): number[] {
  return buscarProductos(db, buscado, limite).ids;
}

/** The same, telling apart those that are only a guess: they come last. */
export function buscarProductos(
  db: Base,
  buscado: string,
  limite: number,
): { ids: number[]; parecidos: number[] } {
  const escrito = buscado.trim();
  if (!escrito) return { ids: [], parecidos: [] };
  const ids = new Set<number>();

  const conEseCodigo = queDice(db, escrito);
  if (conEseCodigo) ids.add(conEseCodigo.productoId);

  const palabras = enPalabras(escrito);
  if (palabras.length > 0) for (const id of porPalabras(db, palabras, limite)) ids.add(id);
  const coinciden = ids.size;
  if (coinciden < limite && palabras.some(admiteError)) agregarParecidos(db, palabras, limite, ids);
  const hallados = [...ids].slice(0, limite);
  return { ids: hallados, parecidos: hallados.slice(coinciden) };
}

/** Rebuilds what a product is found by. Called inside the transaction of every change to it. */
export function indexarProducto(db: Base, productoId: number): void {
  ejecutar(db, sql`DELETE FROM productos_busqueda WHERE rowid = ${productoId}`);
  notarCambio(db, 'productos_busqueda', productoId);
  vocabularios.get(db)?.cambiados.add(productoId);
  const producto = fila<{
    nombre: string;
    marca: string | null;
    categoria: string | null;
    proveedor: string | null;
    atributos: string;
  }>(
    db,
    sql`SELECT p.nombre, p.marca, c.nombre AS categoria, v.nombre AS proveedor, p.atributos
        FROM productos p
        LEFT JOIN categorias c ON c.id = p.categoria_id
        LEFT JOIN proveedores v ON v.id = p.proveedor_id
        WHERE p.id = ${productoId} AND p.activo = 1`,
  );
  if (!producto) return;
  const codigos = columna<string>(
    db,
    sql`SELECT c.codigo FROM variantes v JOIN codigos c ON c.variante_id = v.id AND c.activo = 1
        WHERE v.producto_id = ${productoId} ORDER BY c.id`,
  );
  const variantes = filas<{ talle: string | null; color: string | null }>(
    db,
    sql`SELECT talle, color FROM variantes WHERE producto_id = ${productoId} AND activo = 1 ORDER BY id`,
  );
  const partes = [
    producto.nombre,
    producto.marca,
    producto.categoria,
    producto.proveedor,
    ...codigos,
    ...variantes.flatMap((v) => [v.talle, v.color]),
    ...Object.entries(campos(leerJson(producto.atributos)))
      .flat()
      .map(texto),
  ];
  const indexado = enPalabras(partes.filter(Boolean).join(' ')).join(' ');
  ejecutar(db, sql`INSERT INTO productos_busqueda (rowid, texto) VALUES (${productoId}, ${indexado})`);
}

/** Products that have, for each word, one that begins with it. */
function porPalabras(db: Base, palabras: readonly string[], limite: number): number[] {
  const consulta = queNombran(palabras)
    .map((palabra) => `"${palabra}"*`)
    .join(' AND ');
  const ids = columna<number>(
    db,
    sql`SELECT rowid FROM productos_busqueda WHERE productos_busqueda MATCH ${consulta}`,
  );
  const { productos } = vocabularioDe(db);
  const hallados = ids.map((id) => productos.get(id)).filter((uno) => uno !== undefined);
  return masCercaPrimero(palabras, hallados).slice(0, limite);
}

/** "Arroz" is rice, and not a biscuit of it that says little besides: to begin with it is worth so many words. */
const VALE_EMPEZAR = 4;

function masCercaPrimero(escritas: readonly string[], hallados: readonly Indexado[]): number[] {
  const [primera = ''] = escritas;
  const unas = singularesDe(primera);
  const dePaso = escritas.some((palabra) => DE_PASO.has(palabra));
  const lejos = ({ nombre }: Indexado) => {
    // No name is farther for lacking a "de".
    const dichas = dePaso ? escritas.filter((p) => !DE_PASO.has(p) || nombre.includes(p)) : escritas;
    const [suPrimera = ''] = nombre;
    const empieza = suPrimera.startsWith(primera) || unas.includes(suPrimera);
    const largo = nombre.length + escritas.length - dichas.length;
    return distancia(dichas, nombre, largo - (empieza ? VALE_EMPEZAR : 0));
  };
  return hallados
    .map((hallado) => ({ id: hallado.id, lejos: lejos(hallado) }))
    .sort((a, b) => a.lejos - b.lejos || a.id - b.id)
    .map(({ id }) => id);
}

// --- Words with a typing error -------------------------------------------------------------------

interface Indexado {
  id: number;
  nombre: readonly string[];
  /** Of its name and of all the rest that it is found by, as the vocabulary numbers them. */
  palabras: readonly number[];
}

/** Every distinct word of the catalogue, numbered, and which of them each product has. */
interface Vocabulario {
  palabras: Map<string, number>;
  productos: Map<number, Indexado>;
  /** Products to read, or read again, before the next search. */
  cambiados: Set<number>;
  /** SQLite's count of what others wrote: a restored backup replaces everything. */
  version: number | undefined;
}

// One per database: a connected register searches its own copy of the main PC's.
const vocabularios = new WeakMap<Base, Vocabulario>();

const admiteError = (palabra: string) => palabra.length >= 4;

function agregarParecidos(db: Base, buscadas: readonly string[], limite: number, ids: Set<number>): void {
  const { palabras, productos } = vocabularioDe(db);
  // Each word of the catalogue is compared once, however many products have it.
  const todas = [...palabras.keys()];
  const parecidas = queNombran(buscadas).map((buscada) => {
    const valen = todas.map((palabra) => seParece(buscada, palabra));
    for (const una of unasDe(buscada)) {
      const numero = palabras.get(una);
      if (numero !== undefined) valen[numero] = true;
    }
    return valen;
  });
  const parecidos: Indexado[] = [];
  for (const suyo of productos.values()) {
    if (parecidas.every((vale) => suyo.palabras.some((i) => vale[i]))) parecidos.push(suyo);
  }
  for (const id of masCercaPrimero(buscadas, parecidos)) {
    if (ids.size >= limite) return;
    ids.add(id);
  }
}

/** "Pinceles" are found as "pincel", and "blancas" as the colour "Blanco". */
const unasDe = (varias: string): string[] =>
  admiteError(varias)
    ? singularesDe(varias).flatMap((una) => [una, una.replace(/a$/, 'o'), una.replace(/o$/, 'a')])
    : [];

/** Starts reading the words once the service is up. The reading ends by itself when the database closes. */
export function programarBusqueda(db: Base): () => void {
  const espera = setTimeout(() => {
    prepararBusqueda(db).catch((error) => registro.error('No se pudo preparar la búsqueda', error));
  }).unref();
  return () => clearTimeout(espera);
}

/** Reads the words little by little, so that the first search of the day doesn't wait for them. */
export async function prepararBusqueda(db: Base): Promise<void> {
  const respirar = crearRespiro();
  while (db.open && leerCambiados(db, vocabularioActual(db), 200)) await respirar();
}

function vocabularioDe(db: Base): Vocabulario {
  const vocabulario = vocabularioActual(db);
  leerCambiados(db, vocabulario);
  return vocabulario;
}

function vocabularioActual(db: Base): Vocabulario {
  const conocido = vocabularios.get(db);
  const version = dato<number>(db, sql`PRAGMA data_version`);
  if (conocido && conocido.version === version) return conocido;
  const todos = columna<number>(db, sql`SELECT rowid FROM productos_busqueda`);
  const nuevo = { palabras: new Map(), productos: new Map(), cambiados: new Set(todos), version };
  vocabularios.set(db, nuevo);
  return nuevo;
}

/** Reads the changed products, or the next few of them. Gives false when there are none. */
function leerCambiados(db: Base, vocabulario: Vocabulario, cuantos?: number): boolean {
  const { palabras, productos, cambiados } = vocabulario;
  const numerar = (palabra: string) => {
    let numero = palabras.get(palabra);
    if (numero === undefined) palabras.set(palabra, (numero = palabras.size));
    return numero;
  };
  const ids = [...cambiados].slice(0, cuantos);
  const textos = filas<{ id: number; texto: string; nombre: string }>(
    db,
    sql`SELECT b.rowid AS id, b.texto, p.nombre FROM productos_busqueda b JOIN productos p ON p.id = b.rowid
        WHERE b.rowid IN ${conjunto(ids)}`,
  );
  for (const id of ids) {
    productos.delete(id);
    cambiados.delete(id);
  }
  for (const { id, texto, nombre } of textos) {
    productos.set(id, { id, nombre: enPalabras(nombre), palabras: texto.split(' ').map(numerar) });
  }
  return ids.length > 0;
}

/** `palabra` begins with what was typed, give or take one wrong key. */
export function seParece(buscada: string, palabra: string): boolean {
  if (palabra.startsWith(buscada)) return true;
  if (!admiteError(buscada) || empiezaDistinto(buscada, palabra)) return false;
  return (
    casiIgual(buscada, palabra) ||
    (palabra.length > buscada.length && casiIgual(buscada, palabra.slice(0, buscada.length)))
  );
}

/** One error can't do this to the first two letters: most words are told apart here. */
function empiezaDistinto(a: string, b: string): boolean {
  return a[0] !== b[0] && a[1] !== b[1] && a[0] !== b[1] && a[1] !== b[0];
}

/** At most one letter missing, extra or changed, or two neighbours swapped. */
export function casiIgual(a: string, b: string): boolean {
  if (a === b) return true;
  if (Math.abs(a.length - b.length) > 1) return false;
  let i = 0;
  let j = 0;
  let diferencias = 0;
  while (i < a.length && j < b.length) {
    if (a[i] === b[j]) {
      i++;
      j++;
      continue;
    }
    if (++diferencias > 1) return false;
    if (a.length > b.length) i++;
    else if (b.length > a.length) j++;
    else {
      const cruzadas = a[i + 1] === b[j] && a[i] === b[j + 1];
      i += cruzadas ? 2 : 1;
      j += cruzadas ? 2 : 1;
    }
  }
  return diferencias + (a.length - i) + (b.length - j) <= 1;
}
