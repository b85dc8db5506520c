import { normalizarEspacios, texto } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import {
  BALANZA_POR_DEFECTO,
  type Balanza,
  esTipoCodigo,
  type LecturaBalanza,
  leerCodigoBalanza,
  type TipoCodigo,
} from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { consultaDelSiguiente, type Numerada } from '../../db/numeracion.ts';
import { conjunto, dato, ejecutar, fila, lista, nombre, Sql, sql } from '../../db/sql.ts';
import { leerAjuste } from '../nucleo/ajustes.ts';
import { campos } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';

// --- Codes of products ---------------------------------------------------------------------------

export interface Codigo {
  codigo: string;
  tipo: TipoCodigo;
}

export const ALFABETO_CODIGO = /^[A-Za-z0-9._-]{1,40}$/;
const LARGO_MAXIMO = 40;

/** The codes of a request, each one once. */
export function limpiarCodigos(valor: unknown, funciones: ReadonlySet<Funcion>): Codigo[] {
  const limpios = new Map<string, Codigo>();
  for (const elemento of Array.isArray(valor) ? valor : []) {
    const escrito = campos(elemento);
    const codigo = texto(escrito.codigo).trim();
    if (!codigo) continue;
    if (!ALFABETO_CODIGO.test(codigo)) {
      throw new ErrorUsuario(
        `El código "${codigo.slice(0, 20)}" tiene caracteres raros.`,
        'Usá sólo letras, números, guiones o puntos.',
      );
    }
    const tipo = esTipoCodigo(escrito.tipo) ? escrito.tipo : 'barras';
    if (tipo === 'balanza' && !funciones.has('balanza')) continue;
    if (!limpios.has(codigo)) limpios.set(codigo, { codigo, tipo });
  }
  return [...limpios.values()];
}

/**
 * The size and colour that a code of the variant `v` says. Null where it says the product alone: one barcode may stand
 * for all its sizes, and stays with what the product is without any.
 */
export const VARIANTE_DICHA = sql`
  IIF(v.activo = 1 AND (v.talle <> '' OR v.color <> ''), v.id,
    (SELECT CASE WHEN COUNT(*) = 0 THEN v.id WHEN COUNT(*) = 1 AND v.stock <= 0 THEN MAX(otra.id) END
     FROM variantes otra
     WHERE otra.producto_id = v.producto_id AND otra.activo = 1 AND (otra.talle <> '' OR otra.color <> '')))`;

interface PortadorDelCodigo {
  productoId: number;
  varianteId: number | null;
  nombre: string;
  activo: 0 | 1;
}

const PORTADOR = sql`
  SELECT p.id AS productoId, ${VARIANTE_DICHA} AS varianteId, p.nombre, p.activo
  FROM codigos c JOIN variantes v ON v.id = c.variante_id JOIN productos p ON p.id = v.producto_id`;

/** The one product that has the code, and the size that it says. A switched-off product keeps its codes. */
export function quienTieneElCodigo(db: Base, codigo: string): PortadorDelCodigo | undefined {
  return fila<PortadorDelCodigo>(db, sql`${PORTADOR} WHERE c.codigo = ${codigo} AND c.activo = 1`);
}

/**
 * The same for the article number on a scale's label. Only what is sold by weight is meant, or what has that number as
 * the scale's: the shop's own 15 may be a packet of rice.
 */
export function quienEsEnLaBalanza(db: Base, numero: string): PortadorDelCodigo | undefined {
  return fila<PortadorDelCodigo>(
    db,
    sql`${PORTADOR}
        WHERE c.codigo IN (${lista(conOtrosCeros(numero))}) AND c.activo = 1 AND (c.tipo = 'balanza' OR p.unidad = 'kg')
        ORDER BY p.activo DESC, c.tipo = 'balanza' DESC, c.codigo = ${numero} DESC, c.id LIMIT 1`,
  );
}

/** How a new article of the scale keeps its number, where another product has that as its code. */
export function numeroLibre(db: Base, numero: string): string {
  return conOtrosCeros(numero).find((codigo) => !quienTieneElCodigo(db, codigo)) ?? numero;
}

/** Scales print "00715" for the article that somebody loaded as 715, or the other way round. */
function conOtrosCeros(numero: string): string[] {
  const sinCeros = numero.replace(/^0+/, '');
  const delLargo = (_: unknown, i: number) => sinCeros.padStart(i + 1, '0');
  return [...new Set([numero, ...Array.from({ length: LARGO_MAXIMO }, delLargo)])];
}

/**
 * Refuses a code that a product other than `productoId` has, in use or deleted by somebody. One whose creation was
 * taken back keeps its codes only until another needs them.
 */
export function liberarCodigo(db: Base, codigo: string, productoId?: number): void {
  const otro = quienTieneElCodigo(db, codigo);
  if (!otro || otro.productoId === productoId) return;
  const loBorraron = sql`SELECT 1 FROM auditoria
    WHERE entidad = 'producto' AND entidad_id = ${otro.productoId} AND accion = 'borrar' AND deshecha_por IS NULL`;
  if (!otro.activo && dato(db, loBorraron) === undefined) {
    soltarCodigosDeBorrados(db, [codigo]);
    return;
  }
  throw new ErrorUsuario(
    `El código ${codigo} ya lo tiene "${otro.nombre}"${otro.activo ? '' : ' (borrado)'}.`,
    otro.activo
      ? 'Revisá si es el mismo {producto} o sacáselo al otro primero.'
      : 'Podés recuperar ese {producto} desde Actividad, o sacarle el código.',
  );
}

/** For an old list that brings a deleted product again: there it is another one, with the same codes. */
export function soltarCodigosDeBorrados(db: Base, codigos: readonly string[]): void {
  ejecutar(
    db,
    sql`UPDATE codigos SET activo = 0
        WHERE activo = 1 AND codigo IN ${conjunto(codigos)}
          AND (SELECT p.activo FROM variantes v JOIN productos p ON p.id = v.producto_id
               WHERE v.id = codigos.variante_id) = 0`,
  );
}

/** What the code says if the shop's weighing scale printed it. */
export function leerEtiquetaBalanza(
  db: Base,
  codigo: string,
  funciones: ReadonlySet<Funcion>,
): LecturaBalanza | undefined {
  if (!funciones.has('balanza')) return undefined;
  const guardada = campos(leerAjuste(db, 'balanza')) as Partial<Balanza>;
  return leerCodigoBalanza(codigo, { ...BALANZA_POR_DEFECTO, ...guardada });
}

// --- Numbers of customers and suppliers ----------------------------------------------------------

/** A typed number, or null when it was left empty. */
export function limpiarCodigo(valor: unknown): string | null {
  const codigo = normalizarEspacios(valor).toUpperCase();
  if (!codigo) return null;
  if (!/^[A-Z0-9Ñ][A-ZÑ0-9 ._/-]{0,19}$/.test(codigo)) {
    throw new ErrorUsuario(
      'Revisá el número.',
      'Puede tener números y letras, hasta 20 caracteres (por ejemplo 1045 o C-0045).',
    );
  }
  return codigo;
}

/** The number that the next row without one gets. */
export function siguienteCodigo(db: Base, tabla: Numerada): string {
  return String(dato<number>(db, new Sql(consultaDelSiguiente(tabla), [])));
}

export function ponerCodigo(db: Base, tabla: Numerada, id: number, escrito: unknown): void {
  const codigo = limpiarCodigo(escrito) ?? siguienteCodigo(db, tabla);
  verificarNumeroLibre(db, tabla, id, codigo, 'Elegí otro, o dejalo vacío para que se asigne solo.');
  ejecutar(db, sql`UPDATE ${nombre(tabla)} SET codigo = ${codigo} WHERE id = ${id}`);
}

/** Refuses a number that another one in use has. */
export function verificarNumeroLibre(
  db: Base,
  tabla: Numerada,
  id: number,
  codigo: string,
  comoSeguir: string,
): void {
  // Every stored number is in capitals, so that the index finds it.
  const otro = dato<string>(
    db,
    sql`SELECT nombre FROM ${nombre(tabla)} WHERE codigo = ${codigo} AND activo = 1 AND id <> ${id}`,
  );
  if (otro !== undefined) throw new ErrorUsuario(`El número ${codigo} ya es de ${otro}.`, comoSeguir);
}
