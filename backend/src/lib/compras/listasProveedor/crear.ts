import { medidaQueTrae, nombreSugerido, unidadSugerida } from '#shared/compras.ts';
import { cuantos, normalizarBusqueda } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { cuantosVienen, cuantoTrae, destinoDe, esCodigoDeBarras, MAXIMO_A_CREAR } from '#shared/listas.ts';
import { limpiarColor, limpiarTalle, type Unidad } from '#shared/productos.ts';
import { precioConPorcentaje, type Redondeo } from '#shared/redondeos.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, dato, filas, sql, transaccion } from '../../../db/sql.ts';
import { casiIgual } from '../../catalogo/busqueda.ts';
import { conArticulo } from '../../catalogo/catalogos.ts';
import { mismaPalabra, palabrasSinMedidas } from '../../catalogo/parecido.ts';
import type { DatosProducto } from '../../catalogo/productos/datos.ts';
import { altaDeProducto } from '../../catalogo/productos/guardar.ts';
import { retirarSinUso } from '../../catalogo/productos/historia.ts';
import { redondeoDelComercio } from '../../catalogo/redondeo.ts';
import { claveVariante } from '../../catalogo/variantes.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, decimalDe, estaVacio, idDe, idsDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { decir } from '../../nucleo/rubro.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import { proveedorValido } from '../importacionCompras/analisis.ts';
import { aArticulo } from '../importacionCompras/catalogo.ts';
import { type Conocido, conocerProveedor } from '../importacionCompras/resolver.ts';
import { ITEMS, type Item, itemDe, separar, unir } from './renglones.ts';
import { listaImportada } from './tablas.ts';

/** The rows of a list that the shop doesn't sell yet, turned into its products. */

/** One product to be, from one row or from those of its sizes and colours. */
export interface GrupoACrear {
  itemIds: number[];
  nombre: string;
  unidad: Unidad;
  multiplicador: number;
  /** 0 where the list has no price: it is only tied to what the shop has, and never created. */
  costoCentavos: number;
  precioCentavos: number;
  variantes: VarianteACrear[];
  /** The name of the product that its rows are already. */
  existente: string | null;
  /** One of the shop's that it may be: only somebody who picks its row makes another one of it. */
  parecido: string | null;
  /** Its row as the supplier wrote it, and the number there that may count how many come, or be of its name. */
  descripcion: string;
  cobraCentavos: number;
  quizasTrae: number | null;
}

interface VarianteACrear {
  talle: string | null;
  color: string | null;
  itemId: number;
  codigoBarras: string | null;
  existenteId: number | null;
  /** What exists is the article, and not in this size. */
  sinTalle: boolean;
}

export interface Creacion {
  creados: number;
  /** Groups that existed already, and were only tied. */
  unidos: number;
  renglones: number;
  /** `quizasOtros` are the rows that only look like the shop's. */
  saltados: { descripcion: string; motivo: string; quizasOtros?: number[] }[];
}

/**
 * `datos` is {margen, todos} or {margen, itemIds}, and {vienenVarios, salvo}: whether the number that `quizasTrae` gives
 * counts what comes, and the rows where it is the other way round. `sonOtros` are rows that are no article of the shop's,
 * however alike. It writes nothing.
 */
export function* prepararCreacion(db: Base, proveedorId: number, datos: Campos): Trabajo<GrupoACrear[]> {
  proveedorValido(db, proveedorId);
  const listaId = listaImportada(db, proveedorId);
  const reglas = {
    margen: leerMargen(datos.margen),
    redondeo: redondeoDelComercio(db),
    funciones: funcionesActivas(db),
  };
  const items = elegirItems(db, listaId, datos);
  const alReves = new Set(idsDe(datos.salvo));
  const sonOtros = new Set(idsDe(datos.sonOtros));
  const conocido = yield* conocerProveedor(db, proveedorId);

  const grupos = new Map<string | number, GrupoACrear>();
  let nuevos = 0;
  for (const item of items) {
    if (nuevos === MAXIMO_A_CREAR) break;
    const { id: itemId, codigoBarras, descripcion } = item;
    const vienenVarios = (datos.vienenVarios === true) !== alReves.has(itemId);
    const { talle, color, ...producto } = interpretar(item, reglas, vienenVarios);
    const sugerir = datos.todos === true && !sonOtros.has(itemId);
    const { esUno, enSuTalle, trae, parecido } = yield* loQueHay(conocido, item, producto.nombre, sugerir);
    const clave =
      talle || color ? `${normalizarBusqueda(producto.nombre)}|${producto.costoCentavos}` : itemId;
    const grupo: GrupoACrear = grupos.get(clave) ?? {
      ...producto,
      ...(esUno && {
        multiplicador: trae,
        quizasTrae: null,
        costoCentavos: Math.round(item.costoCentavos / trae),
      }),
      descripcion,
      cobraCentavos: item.costoCentavos,
      itemIds: [],
      variantes: [],
      existente: null,
      parecido: null,
    };
    // A price is of the whole article: no size of it needs another one.
    const suyas = esUno ? conocido.catalogo.variantesDe(esUno.productoId) : [];
    const exacta = enSuTalle ? esUno : suyas.find((v) => igual(v.talle, talle) && igual(v.color, color));
    const existenteId = (exacta ?? suyas[0])?.id ?? null;
    const sinTalle = esUno !== undefined && !exacta;
    grupo.itemIds.push(itemId);
    grupo.variantes.push({ talle, color, itemId, codigoBarras, existenteId, sinTalle });
    if (esUno) grupo.existente = esUno.producto;
    else grupo.parecido ??= parecido;
    if (!grupo.existente && !grupo.parecido) nuevos++;
    grupos.set(clave, grupo);
    yield;
  }
  return [...grupos.values()];
}

/** `datos` as for the preview, and `categoriaId`. A group that the catalogue refuses skips itself only. */
export function* crearDesdeLista(
  db: Base,
  proveedorId: number,
  datos: Campos,
  autorId: number,
): Trabajo<Creacion> {
  const grupos = yield* prepararCreacion(db, proveedorId, datos);
  const comunes = { proveedorId, categoriaId: leerCategoria(db, datos.categoriaId) };
  const funciones = funcionesActivas(db);
  return transaccion(db, () => {
    const productos: number[] = [];
    const items: number[] = [];
    const deExistentes: number[] = [];
    const saltados: Creacion['saltados'] = [];
    for (const grupo of grupos) {
      try {
        const creado = transaccion(db, () => crearGrupo(db, grupo, comunes, autorId, funciones));
        items.push(...grupo.itemIds);
        if (creado === undefined) deExistentes.push(...grupo.itemIds);
        else productos.push(creado);
      } catch (error) {
        if (!(error instanceof ErrorUsuario)) throw error;
        saltados.push({
          descripcion: grupo.nombre,
          motivo: decir(db, error.message),
          ...(destinoDe(grupo) === 'se_parece' && { quizasOtros: grupo.itemIds }),
        });
      }
    }
    if (items.length === 0) throw new ErrorUsuario('No se pudo crear ninguno.', saltados[0]?.motivo);

    const unidos = grupos.length - saltados.length - productos.length;
    const { nombre } = proveedorValido(db, proveedorId);
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'carga_masiva',
      entidadId: listaImportada(db, proveedorId),
      descripcion: `Creó ${cuantos(productos.length, '{producto}')} desde la lista de ${nombre}${unidos > 0 ? ` y unió ${unidos} que ya existían` : ''}`,
      despues: { productos, items, deExistentes },
    });
    return { creados: productos.length, unidos, renglones: items.length, saltados };
  });
}

export const deshacerCargaMasiva: Deshacedor = (db, { despues }) => {
  const { productos, items, deExistentes } = campos(despues);
  const creados = idsDe(productos);
  const usados = retirarSinUso(db, creados);
  const aSeparar = filas<Item>(
    db,
    sql`${ITEMS} WHERE i.id IN ${conjunto(idsDe(deExistentes))}
          OR (i.id IN ${conjunto(idsDe(items))} AND i.variante_id IN (
                SELECT v.id FROM productos p JOIN variantes v ON v.producto_id = p.id
                WHERE p.id IN ${conjunto(creados)} AND p.activo = 0))`,
  );
  separar(db, aSeparar);
  if (usados === 0) return undefined;
  return `${usados} ${usados === 1 ? 'quedó porque ya se usó' : 'quedaron porque ya se usaron'}`;
};

// --- The preview ---------------------------------------------------------------------------------

type Funciones = ReadonlySet<Funcion>;

function leerMargen(valor: unknown): number {
  const margen = decimalDe(valor ?? 0);
  if (margen >= 0 && margen <= 1000) return margen;
  throw new ErrorUsuario('Escribí el porcentaje de ganancia, por ejemplo 40.');
}

/** Of all, those that stay out take nobody's place. */
function elegirItems(db: Base, listaId: number, { todos, itemIds }: Campos): Item[] {
  const cuales = todos === true ? sql`1` : sql`i.id IN ${conjunto(idsDe(itemIds))}`;
  const items = filas<Item>(
    db,
    sql`${ITEMS} WHERE i.lista_id = ${listaId} AND +i.variante_id IS NULL AND ${cuales} ORDER BY i.id`,
  );
  if (items.length === 0) {
    throw new ErrorUsuario(
      'Elegí los renglones que querés crear.',
      'Sólo se crean los que todavía no están unidos a un {producto}.',
    );
  }
  if (todos !== true && items.length > MAXIMO_A_CREAR)
    throw new ErrorUsuario('Son demasiados de una vez.', 'Creá hasta 2.000 por vez.');
  return items;
}

/** "CAJA X 12 ALFAJOR TRIPLE" at $ 120 is "Alfajor triple" at $ 10. */
function interpretar(
  { descripcion, costoCentavos: costoDelBulto, porKilo }: Item,
  { margen, redondeo, funciones }: { margen: number; redondeo: Redondeo; funciones: Funciones },
  vienenVarios: boolean,
) {
  const [base = '', talle, ...colores] = funciones.has('variantes')
    ? descripcion.split(' · ')
    : [descripcion];
  const conMedidas = funciones.has('unidades_fraccionadas') || funciones.has('balanza');
  const viene: Pick<GrupoACrear, 'unidad' | 'multiplicador' | 'quizasTrae'> = porKilo
    ? { unidad: conMedidas ? 'kg' : 'u', multiplicador: 1, quizasTrae: null }
    : comoViene(base, conMedidas, vienenVarios);
  const { multiplicador } = viene;
  // The price of a kilo says nothing of a piece.
  const costo = porKilo && viene.unidad !== 'kg' ? 0 : costoDelBulto;
  const costoCentavos = costo && Math.max(1, Math.round(costo / multiplicador));
  return {
    ...viene,
    nombre: nombreSugerido(base, multiplicador),
    talle: talle || null,
    color: colores.join(' ') || null,
    costoCentavos,
    precioCentavos: precioConPorcentaje(costoCentavos, margen, redondeo),
  };
}

function comoViene(descripcion: string, conMedidas: boolean, vienenVarios: boolean) {
  const { seguro, quizas: quizasTrae } = cuantosVienen(descripcion);
  const cuantos = (vienenVarios && quizasTrae) || seguro;
  const unidad: Unidad = conMedidas ? unidadSugerida(descripcion, cuantos) : 'u';
  return { unidad, multiplicador: Math.max(cuantos, medidaQueTrae(descripcion, unidad)), quizasTrae };
}

/** What the shop has of a row already, and how many of that it brings; or, with `sugerir`, what it may have. */
function* loQueHay({ catalogo, resolverUno }: Conocido, item: Item, nombre: string, sugerir: boolean) {
  const { articulo, entero, multiplicador, sugerencias } = yield* resolverUno(item, sugerir);
  const seguro = articulo ?? entero;
  const esUno = seguro
    ? catalogo.porVariante.get(seguro.varianteId)
    : catalogo.porProducto.get(normalizarBusqueda(nombre));
  const conocidos = sugerencias.length > 0 ? yield* catalogo.parecidos('nombre') : undefined;
  const quizas = sugerencias.find(({ varianteId }) => {
    const suyo = catalogo.porVariante.get(varianteId)?.producto ?? '';
    return !esOtro(nombre, suyo, (palabra) => conocidos?.conoce(palabra) ?? false);
  });
  return {
    esUno,
    enSuTalle: articulo !== null,
    trae: seguro || !esUno ? multiplicador : cuantoTrae(item, aArticulo(esUno)),
    parecido: quizas?.nombre ?? null,
  };
}

/**
 * A measure alone is no likeness. Of two names that each say something of their own, "Arroz Gallo" and "Arroz Marolio",
 * little may be the same, or one word be new to the shop.
 */
function esOtro(nuevo: string, suyo: string, conoce: (palabra: string) => boolean): boolean {
  const [nuevas, suyas] = [palabrasSinMedidas(nuevo), palabrasSinMedidas(suyo)];
  const comunes = suyas.filter((una) => nuevas.some((otra) => esLaMisma(una, otra))).length;
  if (comunes === 0) return true;
  const diceTodo = nuevas.every((una) => suyas.some((otra) => esLaMisma(una, otra)));
  if (diceTodo || comunes === suyas.length) return false;
  return 2 * comunes <= Math.max(nuevas.length, suyas.length) || !nuevas.every(conoce);
}

const esLaMisma = (una: string, otra: string) =>
  mismaPalabra(una, otra) || (Math.min(una.length, otra.length) > 4 && casiIgual(una, otra));

const igual = (a: string | null, b: string | null) => normalizarBusqueda(a) === normalizarBusqueda(b);

// --- The creation --------------------------------------------------------------------------------

function leerCategoria(db: Base, valor: unknown): number | null {
  if (estaVacio(valor)) return null;
  const id = dato<number>(db, sql`SELECT id FROM categorias WHERE id = ${idDe(valor)} AND activo = 1`);
  if (id === undefined) throw new ErrorUsuario(`Elegí ${conArticulo(db, 'categorias')}.`);
  return id;
}

/** Gives the new product, or nothing when all its rows existed. */
function crearGrupo(
  db: Base,
  grupo: GrupoACrear,
  comunes: DatosProducto,
  autorId: number,
  funciones: Funciones,
): number | undefined {
  // The preview was made in turns: the same request sent twice must not create twice.
  const unido = sql`SELECT 1 FROM proveedor_lista_items WHERE id IN ${conjunto(grupo.itemIds)} AND +variante_id IS NOT NULL`;
  if (dato(db, unido)) throw new ErrorUsuario('Ese renglón ya está unido a un {producto}.');
  const destino = destinoDe(grupo);
  if (destino === 'sin_precio') throw new ErrorUsuario('No tiene precio en la lista.');
  if (destino === 'se_parece')
    throw new ErrorUsuario(`¿Será ${grupo.parecido}? Unilo en la lista, o marcalo y crealo.`);
  const productoId =
    destino === 'se_crea'
      ? altaDeProducto(db, { ...comunes, ...comoProducto(grupo) }, autorId, funciones)
      : undefined;
  const nuevas = filas<{ id: number; talle: string | null; color: string | null }>(
    db,
    sql`SELECT id, talle, color FROM variantes WHERE producto_id = ${productoId ?? null}`,
  );
  for (const { itemId, talle, color, existenteId, sinTalle } of grupo.variantes) {
    const clave = claveVariante(limpiarTalle(talle), limpiarColor(color));
    const varianteId = nuevas.find((v) => claveVariante(v.talle, v.color) === clave)?.id ?? existenteId;
    if (varianteId === null) throw new Error(`El renglón ${itemId} se quedó sin variante`);
    unir(db, itemDe(db, itemId), { varianteId, sinTalle, multiplicador: grupo.multiplicador });
  }
  return productoId;
}

function comoProducto({
  nombre,
  unidad,
  costoCentavos,
  precioCentavos,
  variantes,
}: GrupoACrear): DatosProducto {
  return {
    nombre,
    unidad,
    costoCentavos,
    precioCentavos,
    ...(variantes.some((v) => v.talle || v.color)
      ? { variantes: variantes.map((v) => ({ talle: v.talle, color: v.color, codigos: codigosDe(v) })) }
      : { codigos: variantes.flatMap(codigosDe) }),
  };
}

const codigosDe = ({ codigoBarras: codigo }: VarianteACrear) =>
  esCodigoDeBarras(codigo) ? [{ codigo, tipo: 'barras' }] : [];
