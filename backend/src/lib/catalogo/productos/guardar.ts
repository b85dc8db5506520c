/*
 * Creates products, changes them, switches them on and off and marks their labels as printed.
 * Creating and changing share leerColumnas, which turns the present fields of a request into
 * columns, and a field left undefined is not written. The product row comes first, then variants
 * with codes and stock, then list prices, then the pack, loose, kit and roll links, then the cost,
 * and the search index after all of these. A change also takes a snapshot before the first write
 * and another after the last, and logs both when they differ. altaDeProducto and cambiarColumnas
 * open no transaction, so their callers must.
 */
import { formatearDia, redondear, texto } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { limpiarColor, limpiarTalle, type Unidad, unidadDe } from '#shared/productos.ts';
import { loQueHay } from '#shared/recuentos.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import {
  columna,
  conjunto,
  dato,
  ejecutar,
  fila,
  filas,
  lista,
  nombre,
  sql,
  transaccion,
  unir,
  type Valor,
} from '../../../db/sql.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, estaVacio, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { loQueEstaAfuera } from '../afuera.ts';
import { indexarProducto } from '../busqueda.ts';
import { obtenerOCrearCategoria, obtenerOCrearProveedor } from '../catalogos.ts';
import { type Codigo, liberarCodigo, limpiarCodigos } from '../codigos.ts';
import {
  contarLoDeAdentro,
  decirCuandoVencen,
  decirDeUnaVez,
  empezarALlevar,
  type Seguido,
  sacarDeLoDeAdentro,
} from '../cuantosHay.ts';
import { type Salida, salidasDeStock } from '../salidas.ts';
import { type Causa, cantidad, type Dicho, decirStock, leerStock, ultimoMovimiento } from '../stock.ts';
import { claveVariante, PRECIO, primeraVariante } from '../variantes.ts';
import { diaDeVencimiento, ingresarLote } from '../vencimientos.ts';
import { vendidoSinSeguir } from '../vendido.ts';
import { controlarLoDeAdentro } from './adentro.ts';
import { loDicenSusPartes } from './costos.ts';
import {
  type DatosProducto,
  dinero,
  enlace,
  limpiarAtributos,
  limpiarIva,
  limpiarNombreProducto,
  limpiarUnidad,
} from './datos.ts';
import { type FichaProducto, obtenerProducto } from './ficha.ts';
import { activarProducto, fotoProducto, guardarPrecioDeLista } from './historia.ts';
import { aplicarKit } from './kit.ts';
import { aplicarPack } from './pack.ts';
import { cambiarPrecios, escribirPrecios } from './precios.ts';
import { aplicarRollo } from './rollo.ts';
import { aplicarSuelto } from './suelto.ts';
import { sincronizarTecla } from './teclas.ts';

type Funciones = ReadonlySet<Funcion>;

// --- Creating ------------------------------------------------------------------------------------

/** `registrarCambio` false: the caller writes the change into the log itself. */
export function crearProducto(
  db: Base,
  datos: DatosProducto,
  autorId: number,
  funciones: Funciones,
  registrarCambio = true,
): FichaProducto {
  // The row, its variants, its stock and the log entry share one transaction, so a refusal
  // halfway, such as a bad quantity in the third size, leaves no half-made product.
  return transaccion(db, () => {
    const id = altaDeProducto(db, datos, autorId, funciones);
    const ficha = obtenerProducto(db, id);
    if (registrarCambio) {
      registrar(db, {
        usuarioId: autorId,
        accion: 'crear',
        entidad: 'producto',
        entidadId: id,
        descripcion: `Cargó ${ficha.nombre}`,
        despues: fotoProducto(db, id),
      });
    }
    return ficha;
  });
}

/** The writing alone, for whoever creates many inside a transaction of their own. Gives the id. */
export function altaDeProducto(
  db: Base,
  datos: DatosProducto,
  autorId: number,
  funciones: Funciones,
): number {
  const suNombre = limpiarNombreProducto(datos.nombre);
  // Measured after cleaning, so a name that cleaning shortens to one character is refused too.
  // cambiarColumnas holds the same minimum of two.
  if (suNombre.length < 2) {
    throw new ErrorUsuario('Escribí el nombre del {producto}.', 'Ponelo como lo buscarías en la caja.');
  }
  const unidad = limpiarUnidad(datos.unidad, funciones);
  const id = insertar(db, suNombre, unidad, datos, autorId, funciones);
  // Read before the variants are made, because variantesIniciales must know whether lots will
  // bring the stock. Otherwise the same goods would be entered once as initial stock and again as
  // lots.
  const lotes = leerLotes(datos, unidad, funciones);
  for (const variante of variantesIniciales(datos, lotes.length > 0, funciones)) {
    agregarVariante(db, id, variante, unidad, autorId, funciones);
  }
  // Needs the variants to exist already: the lots go to the first of them.
  ingresarLotes(db, id, lotes, autorId);
  guardarPreciosExtra(db, id, datos.precios);
  aplicarEspeciales(db, id, datos, funciones);
  // insertar has already written a typed cost. This second pass is for articles made of others,
  // whose cost can come from their parts, and those links exist only after aplicarEspeciales.
  if (datos.kit || datos.packVarianteId || datos.sueltoDeVarianteId) cambiarCosto(db, id, datos);
  indexarProducto(db, id);
  if (datos.teclaRapida === true) sincronizarTecla(db, id);
  return id;
}

/**
 * Writes the product row and gives its id. Undefined columns are left out of the INSERT, so the
 * table's defaults fill them; a null is a value and is written.
 */
function insertar(
  db: Base,
  suNombre: string,
  unidad: Unidad,
  datos: DatosProducto,
  autorId: number,
  funciones: Funciones,
): number {
  // One instant serves all three date columns. retirarSinUso takes a product as untouched while
  // `actualizado` equals `creado`, so two separate readings of the clock would make a new row look
  // changed.
  const ahora = new Date().toISOString();
  // Defaults that hold only for a new product: stock is tracked unless the request says false, and
  // expiry is tracked as soon as a lot is listed, even one with quantity 0. They can't live in
  // leerColumnas, where a change would take them for something the user asked.
  const indicado = {
    ...datos,
    controlaStock: datos.controlaStock !== false,
    controlaVencimiento: datos.controlaVencimiento === true || lotesIndicados(datos, funciones).length > 0,
  };
  const columnas = presentes({
    ...leerColumnas(db, indicado, unidad, autorId, funciones),
    nombre: suNombre,
    precio_actualizado: ahora,
    creado: ahora,
    actualizado: ahora,
  });
  const nombres = columnas.map(([columna]) => nombre(columna));
  const valores = columnas.map(([, valor]) => valor);
  return ejecutar(db, sql`INSERT INTO productos (${unir(nombres, ', ')}) VALUES (${lista(valores)})`).id;
}

type Columnas = Record<string, Valor | undefined>;

/**
 * Drops undefined and keeps null: undefined means "not mentioned", null means "leave it empty".
 */
const presentes = (columnas: Columnas) =>
  Object.entries(columnas).filter((par): par is [string, Valor] => par[1] !== undefined);

/** The columns that the present fields give; the name has rules of its own in each case. */
function leerColumnas(
  db: Base,
  datos: DatosProducto,
  unidad: Unidad,
  autorId: number,
  funciones: Funciones,
): Columnas {
  // Hands undefined on without cleaning it, so that a missing field doesn't turn into an empty one
  // and wipe what is stored.
  const leer = (valor: unknown, limpiar: (valor: unknown) => Valor) =>
    valor === undefined ? undefined : limpiar(valor);
  // Only a real true counts; a 1 or the text 'true' gives 0.
  const siONo = (valor: unknown) => (valor === true ? 1 : 0);
  // A new category or supplier typed by name wins over a chosen id. controla_stock and sin_stock
  // go together: true gives 1 and 0, false gives 0 and 1, and false with alPaso gives 0 and 0,
  // which leaves the matter open. Columns of a function that is switched off stay undefined, so
  // what they hold survives.
  return {
    marca: leer(datos.marca, (v) => textoOpcional(v, 60)),
    categoria_id: texto(datos.categoriaNueva).trim()
      ? obtenerOCrearCategoria(db, datos.categoriaNueva, autorId)
      : leer(datos.categoriaId, (v) => enlace(db, 'categorias', v)),
    proveedor_id: texto(datos.proveedorNuevo).trim()
      ? obtenerOCrearProveedor(db, datos.proveedorNuevo, autorId)
      : leer(datos.proveedorId, (v) => enlace(db, 'proveedores', v)),
    unidad,
    costo_centavos: leer(datos.costoCentavos, (v) => dinero(v, 'el precio de compra')),
    precio_centavos: leer(datos.precioCentavos, (v) => dinero(v, 'el precio de venta')),
    iva_alicuota: leer(datos.ivaAlicuota, limpiarIva),
    stock_minimo: leer(datos.stockMinimo, (v) => cantidad(v, unidad, 'el stock mínimo')),
    controla_stock: leer(datos.controlaStock, siONo),
    // Who loads something in a hurry decides nothing.
    sin_stock: datos.alPaso === true ? 0 : leer(datos.controlaStock, (v) => 1 - siONo(v)),
    controla_vencimiento: funciones.has('vencimientos') ? leer(datos.controlaVencimiento, siONo) : undefined,
    tecla_rapida: funciones.has('teclas_rapidas') ? leer(datos.teclaRapida, siONo) : undefined,
    atributos: leer(datos.atributos, limpiarAtributos),
    notas: leer(datos.notas, (v) => textoOpcional(v, 500)),
  };
}

interface VarianteNueva {
  talle: string | null;
  color: string | null;
  stock: unknown;
  codigos: unknown;
}

/**
 * There is at least one variant, because stock and codes hang from variants and not from the
 * product. With sizes in the request, the general stockInicial and codigos are not used; without
 * them, a single variant with neither size nor colour carries both.
 */
function variantesIniciales(datos: DatosProducto, hayLotes: boolean, funciones: Funciones): VarianteNueva[] {
  const conTalles = leerVariantes(datos.variantes, funciones);
  if (conTalles.length > 0) return conTalles;
  // The lots bring the stock.
  const stock = hayLotes ? 0 : datos.stockInicial;
  return [{ talle: null, color: null, stock, codigos: datos.codigos }];
}

/** The sizes and colours of a request, each pair once. */
function leerVariantes(valor: unknown, funciones: Funciones): VarianteNueva[] {
  // Without the function the list is ignored and not refused, so the product is treated as one
  // without sizes.
  if (!Array.isArray(valor) || !funciones.has('variantes')) return [];
  const distintas = new Map<string, VarianteNueva>();
  for (const elemento of valor) {
    const { stock, codigos, ...pedida } = campos(elemento);
    const talle = limpiarTalle(pedida.talle);
    const color = limpiarColor(pedida.color);
    const clave = claveVariante(talle, color);
    // The first of a repeated pair wins and the later one is dropped whole: M Rojo with 3 and
    // again with 5 gives one variant with 3. They are compared after cleaning.
    if (!distintas.has(clave)) distintas.set(clave, { talle, color, stock, codigos });
  }
  return [...distintas.values()];
}

/**
 * Adds one variant with its codes and, if it isn't 0, its initial stock; gives the id. A missing
 * stock counts as 0 and leaves no initial count behind.
 */
export function agregarVariante(
  db: Base,
  productoId: number,
  { talle, color, stock, codigos }: VarianteNueva,
  unidad: Unidad,
  autorId: number,
  funciones: Funciones,
): number {
  const ahora = new Date().toISOString();
  const { id } = ejecutar(
    db,
    sql`INSERT INTO variantes (producto_id, talle, color, creado, actualizado)
        VALUES (${productoId}, ${talle}, ${color}, ${ahora}, ${ahora})`,
  );
  sumarCodigos(db, id, limpiarCodigos(codigos, funciones));
  const inicial = cantidad(stock ?? 0, unidad, 'el stock');
  if (inicial !== 0) {
    decirStock(db, { varianteId: id, real: inicial, instante: RECIEN_CREADO }, stockInicial(autorId));
  }
  return id;
}

/** Nothing can have moved before. */
const RECIEN_CREADO = '';

const stockInicial = (usuarioId: number): Causa => ({ tipo: 'inicial', motivo: 'Stock inicial', usuarioId });

/**
 * Each code is released just before its own row goes in, so the order inside the loop matters:
 * releasing afterwards could touch the row just written.
 */
export function sumarCodigos(db: Base, varianteId: number, codigos: readonly Codigo[]): void {
  for (const codigo of codigos) {
    liberarCodigo(db, codigo.codigo);
    agregarCodigo(db, varianteId, codigo);
  }
}

function agregarCodigo(db: Base, varianteId: number, { codigo, tipo }: Codigo): void {
  ejecutar(
    db,
    sql`INSERT INTO codigos (variante_id, codigo, tipo, creado)
        VALUES (${varianteId}, ${codigo}, ${tipo}, ${new Date().toISOString()})`,
  );
}

/**
 * The lots as they came, not yet read. insertar only asks whether there are some, leerLotes reads
 * them, and both must follow the same rule on the function.
 */
const lotesIndicados = ({ lotes }: DatosProducto, funciones: Funciones): readonly unknown[] =>
  funciones.has('vencimientos') && Array.isArray(lotes) ? lotes : [];

interface LoteNuevo {
  vencimiento: string;
  entra: number;
}

/** The lots that bring something. */
function leerLotes(datos: DatosProducto, unidad: Unidad, funciones: Funciones): LoteNuevo[] {
  return lotesIndicados(datos, funciones).flatMap((elemento) => {
    const lote = campos(elemento);
    const entra = cantidad(lote.cantidad ?? 0, unidad, 'la cantidad del lote');
    // A lot with 0 is dropped before its date is looked at, so a row left blank in the form raises
    // no complaint about a missing date.
    return entra === 0 ? [] : [{ vencimiento: diaDeVencimiento(lote.vencimiento), entra }];
  });
}

function ingresarLotes(db: Base, productoId: number, lotes: readonly LoteNuevo[], autorId: number): void {
  // Without lots nothing more happens, and the stock that agregarVariante told stands.
  const primera = lotes.length > 0 ? primeraVariante(db, productoId) : undefined;
  if (primera === undefined) return;
  for (const { vencimiento, entra } of lotes) {
    const motivo = `Stock inicial que vence el ${formatearDia(vencimiento)}`;
    ingresarLote(db, primera, vencimiento, entra, { tipo: 'inicial', motivo, usuarioId: autorId });
  }
  // Comes after the last lot, because the stock read here must already include them all.
  decirStock(
    db,
    { varianteId: primera, real: leerStock(db, primera), instante: RECIEN_CREADO },
    stockInicial(autorId),
  );
}

/**
 * The four steps write the links, and the closing UPDATE reads es_kit and pack_variante_id, so it
 * has to come last. It is also what undoes a controla_stock of 1 that leerColumnas has just
 * written on a pack or kit. `datos` is the request as it came, without the defaults of insertar;
 * with them, controlaStock would never be undefined and the shortcut would not apply.
 */
function aplicarEspeciales(db: Base, id: number, datos: DatosProducto, funciones: Funciones): void {
  aplicarPack(db, id, datos, funciones);
  aplicarSuelto(db, id, datos, funciones);
  aplicarKit(db, id, datos, funciones);
  aplicarRollo(db, id, datos, funciones);
  // Of the thousands that an import creates, none is one of those.
  if (datos.kit === undefined && datos.packVarianteId === undefined && datos.controlaStock === undefined)
    return;
  // What is inside a pack or a kit has the stock; they never keep one of their own.
  ejecutar(
    db,
    sql`UPDATE productos SET controla_stock = 0, sin_stock = 0
        WHERE id = ${id} AND controla_stock + sin_stock > 0 AND (es_kit = 1 OR pack_variante_id IS NOT NULL)`,
  );
}

/**
 * From list id to centavos, or nothing for the article's own price. Lists that are switched off, and the principal
 * one, have no prices.
 */
function guardarPreciosExtra(db: Base, productoId: number, precios: unknown): void {
  const indicados = Object.entries(campos(precios));
  if (indicados.length === 0) return;
  const listas = new Set(
    columna<number>(db, sql`SELECT id FROM listas_precio WHERE activo = 1 AND principal = 0`),
  );
  for (const [clave, valor] of indicados) {
    // Object keys are text. One that is no number becomes NaN, which matches no list, and is
    // skipped like an unknown or switched-off list.
    const listaId = Number(clave);
    if (!listas.has(listaId)) continue;
    // An empty value erases: {"2": 1500, "3": null} stores 1500 for list 2 and removes the price
    // of list 3. A list that isn't mentioned keeps its price.
    const centavos = estaVacio(valor) ? null : dinero(valor, 'el precio de la lista');
    guardarPrecioDeLista(db, productoId, listaId, centavos);
  }
}

// --- Changing ------------------------------------------------------------------------------------

/** Changes only what is present. `codigos` are those of a product without sizes or colours. */
export function modificarProducto(
  db: Base,
  id: number,
  datos: DatosProducto,
  autorId: number,
  funciones: Funciones,
  registrarCambio = true,
): FichaProducto {
  return transaccion(db, () => {
    const antes = fotoProducto(db, id);
    if (!antes) throw noEncontrado('ese {producto}');
    // Must be read now: once the columns and links change, nobody can tell what one pack or kit
    // used to hold, and seguirConElStock needs it to move the stock.
    const traia = loQueTrae(db, id, antes);
    const llevaba = antes.controla_stock === 1;
    // Lots are taken only from a product that didn't track stock until now. They are measured in
    // the new unit if the request brings one, otherwise in the stored one.
    const lotes = llevaba ? [] : leerLotes(datos, unidadDe(datos.unidad ?? antes.unidad), funciones);
    // Lots of 4 and 6 count as an initial stock of 10 and replace the typed one. Their dates are
    // told further down, once that stock exists.
    const stockInicial = lotes.length > 0 ? sumarPor(lotes, (l) => l.entra) : datos.stockInicial;
    const partes = [
      ...cambiarColumnas(db, id, datos, autorId, funciones),
      ...cambiarCodigos(db, id, datos.codigos, funciones),
    ];
    // After cambiarColumnas, because it reads the unit back from the table. It only collects the
    // counts; seguirConElStock writes them.
    const { agregadas, dichos } = sumarVariantes(db, id, { ...datos, stockInicial }, autorId, funciones);
    partes.push(...agregadas);
    guardarPreciosExtra(db, id, datos.precios);
    aplicarEspeciales(db, id, datos, funciones);
    // Needs the links and stock columns in their final state, hence after aplicarEspeciales. The
    // order inside the list counts as well: first the stock, then when it expires.
    const seguidos = [
      ...seguirConElStock(db, id, { llevaba, traia, dichos }, autorId),
      ...decirCuandoVencen(db, primeraVariante(db, id), lotes),
    ];
    const costos = cambiarCosto(db, id, datos, antes.costo_centavos);
    indexarProducto(db, id);
    sincronizarTecla(db, id);

    const despues = fotoProducto(db, id);
    // Both snapshots come from the same reader with the same key order, so comparing their text is
    // enough. Saving a form without changes leaves no row in the log.
    if (registrarCambio && JSON.stringify(antes) !== JSON.stringify(despues)) {
      // The three extras on `antes` are what escribirFoto needs to undo this: what was done to the
      // stock, the last ledger line once all was written, and the costs that followed.
      registrar(db, {
        usuarioId: autorId,
        accion: 'modificar',
        entidad: 'producto',
        entidadId: id,
        descripcion: `${despues?.nombre}: cambió ${partes.join(', ') || 'datos'}`,
        antes: { ...antes, seguidos, hasta: ultimoMovimiento(db), costos },
        despues,
      });
    }
    return obtenerProducto(db, id);
  });
}

interface Guardado {
  nombre: string;
  unidad: string;
  costo_centavos: number;
  precio_centavos: number;
  [columna: string]: Valor;
}

/**
 * What it costs, and what costs follow: as somebody typed it, or of one that was put together anew, as its parts tell.
 * Whoever does has its price in sight.
 */
function cambiarCosto(
  db: Base,
  id: number,
  { costoCentavos, kit, packVarianteId, sueltoDeVarianteId }: DatosProducto,
  anterior?: unknown,
) {
  const escrito = costoCentavos === undefined ? undefined : dinero(costoCentavos, 'el precio de compra');
  const seArmo = (kit || packVarianteId || sueltoDeVarianteId) && loDicenSusPartes(db, id) ? 0 : undefined;
  // With ?? a typed cost of 0 stands; with || it would be lost.
  const costo = escrito ?? seArmo;
  // Set only when the cost is really another one: with 50000 stored, typing 50000 leaves it alone
  // and 52000 sets it to 0. A creation passes no `anterior`, so there any cost counts as new.
  const costoDelPrecio = costo === undefined || costo === anterior ? undefined : 0;
  const { antes, despues } = cambiarPrecios(db, new Map([[id, { costo, costoDelPrecio }]]));
  return { antes, despues };
}

/**
 * Writes the columns that really change, but for the cost; gives what is worth telling of it. Whoever changes many
 * products with it looks after the search.
 */
export function cambiarColumnas(
  db: Base,
  id: number,
  datos: DatosProducto,
  autorId: number,
  funciones: Funciones,
): string[] {
  const actual = fila<Guardado>(db, sql`SELECT * FROM productos WHERE id = ${id}`);
  if (!actual) throw noEncontrado('ese {producto}');
  const suNombre = datos.nombre === undefined ? undefined : limpiarNombreProducto(datos.nombre);
  if (suNombre !== undefined && suNombre.length < 2)
    throw new ErrorUsuario('El nombre no puede quedar vacío.');
  // Worked out even when the request brings no unit, since the minimum stock is checked against
  // it.
  const unidad =
    datos.unidad === undefined ? unidadDe(actual.unidad) : limpiarUnidad(datos.unidad, funciones);
  const nuevas: Columnas = {
    nombre: suNombre,
    ...leerColumnas(db, datos, unidad, autorId, funciones),
  };

  // Absent fields never count as a change, but a null over a stored value does.
  const cambia = (columna: string) => nuevas[columna] !== undefined && nuevas[columna] !== actual[columna];
  const ahora = new Date().toISOString();
  // Price and cost are kept out of the plain UPDATE: the price goes through escribirPrecios below,
  // and the cost is left to the caller, which modificarProducto does with cambiarCosto.
  const { precio_centavos: precio, costo_centavos: _costo, ...otras } = nuevas;
  const distintas = presentes(otras).filter(([columna]) => cambia(columna));
  if (distintas.length > 0) {
    const asignaciones = distintas.map(([columna, valor]) => sql`${nombre(columna)} = ${valor}`);
    ejecutar(
      db,
      sql`UPDATE productos SET ${unir(asignaciones, ', ')}, actualizado = ${ahora} WHERE id = ${id}`,
    );
  }
  if (cambia('precio_centavos'))
    escribirPrecios(db, new Map([[id, { normal: Number(precio), rebajado: false, costoDelPrecio: 0 }]]));
  // Only name, cost and price are told. For a change of notes alone the list is empty and
  // modificarProducto writes "datos". The cost is named here although it is written elsewhere.
  return [
    ...(cambia('nombre') ? [`nombre: ${nuevas.nombre}`] : []),
    ...(cambia('costo_centavos') ? ['precio de compra'] : []),
    ...(cambia('precio_centavos') ? ['precio de venta'] : []),
  ];
}

/** The list replaces the codes of the one variant; with more than one, nobody could tell whose they are. */
function cambiarCodigos(db: Base, id: number, valor: unknown, funciones: Funciones): string[] {
  // Two rows are enough to tell one variant from several.
  const [varianteId, otra] = columna<number>(
    db,
    sql`SELECT id FROM variantes WHERE producto_id = ${id} AND activo = 1 ORDER BY id LIMIT 2`,
  );
  if (valor === undefined || varianteId === undefined || otra !== undefined) return [];

  const nuevos = limpiarCodigos(valor, funciones);
  const actuales = filas<{ id: number; codigo: string }>(
    db,
    sql`SELECT id, codigo FROM codigos WHERE variante_id = ${varianteId} AND activo = 1`,
  );
  // With A and B stored and B and C sent, A is switched off, B keeps its row and only takes the
  // new type, and C is added. If no code is sent in the list, all of them go off.
  const sobran = actuales.filter((actual) => !nuevos.some((nuevo) => nuevo.codigo === actual.codigo));
  for (const { id: codigoId } of sobran) {
    ejecutar(db, sql`UPDATE codigos SET activo = 0 WHERE id = ${codigoId}`);
  }
  let sumados = 0;
  for (const nuevo of nuevos) {
    const suyo = actuales.find((actual) => actual.codigo === nuevo.codigo);
    if (suyo) {
      ejecutar(db, sql`UPDATE codigos SET tipo = ${nuevo.tipo} WHERE id = ${suyo.id}`);
    } else {
      liberarCodigo(db, nuevo.codigo, id);
      agregarCodigo(db, varianteId, nuevo);
      sumados++;
    }
  }
  return sobran.length > 0 || sumados > 0 ? ['códigos'] : [];
}

interface DichoDeTalle extends Dicho {
  yaEstaba: boolean;
}

/** Adds the sizes and colours that the product doesn't have yet; those it has stay as they are. */
function sumarVariantes(
  db: Base,
  id: number,
  datos: DatosProducto,
  autorId: number,
  funciones: Funciones,
): { agregadas: string[]; dichos: DichoDeTalle[] } {
  const actuales = filas<{ id: number; talle: string | null; color: string | null }>(
    db,
    sql`SELECT id, talle, color FROM variantes WHERE producto_id = ${id} AND activo = 1`,
  );
  const porClave = new Map(actuales.map((v) => [claveVariante(v.talle, v.color), v.id]));
  const unidad = unidadDe(dato<string>(db, sql`SELECT unidad FROM productos WHERE id = ${id}`));
  const agregadas: string[] = [];
  const [unica, otra] = actuales;
  const dichos: DichoDeTalle[] = [];
  // Notes a count only if something was typed, so a blank field doesn't read as zero.
  const decir = (varianteId: number, stock: unknown, yaEstaba: boolean) =>
    !estaVacio(stock) && dichos.push({ varianteId, real: cantidad(stock, unidad, 'el stock'), yaEstaba });
  // The general stock belongs to the only variant; with several it would be unclear whose it is,
  // and it is ignored.
  if (unica && !otra) decir(unica.id, datos.stockInicial, true);
  for (const { stock, ...pedida } of leerVariantes(datos.variantes, funciones)) {
    const suya = porClave.get(claveVariante(pedida.talle, pedida.color));
    if (suya === undefined)
      agregadas.push(`agregó ${[pedida.talle, pedida.color].filter(Boolean).join(' ')}`);
    // Starts with nothing on purpose: its stock is noted by `decir` and written later with the
    // rest. Giving it here too would enter it twice.
    const sinNada = { ...pedida, stock: 0, codigos: [] };
    decir(suya ?? agregarVariante(db, id, sinNada, unidad, autorId, funciones), stock, suya !== undefined);
  }
  return { agregadas, dichos };
}

/** One of a pack or a kit, down to the articles that keep their own stock. */
function loQueTrae(db: Base, id: number, { es_kit, pack_variante_id }: Campos): Salida[] {
  const variante = es_kit === 1 || pack_variante_id !== null ? primeraVariante(db, id) : undefined;
  return variante === undefined ? [] : salidasDeStock(db, variante, 1);
}

interface AntesDelCambio {
  llevaba: boolean;
  traia: readonly Salida[];
  dichos: readonly DichoDeTalle[];
}

/** Nothing comes in or is lost when an article becomes another one: its stock goes with it. */
function seguirConElStock(
  db: Base,
  id: number,
  { llevaba, traia, dichos }: AntesDelCambio,
  autorId: number,
): Seguido[] {
  const ahora = fila<{ contiene: 0 | 1; lleva: 0 | 1; ninguno: 0 | 1 }>(
    db,
    sql`SELECT es_kit = 1 OR pack_variante_id IS NOT NULL AS contiene, controla_stock AS lleva, sin_stock AS ninguno
        FROM productos WHERE id = ${id}`,
  );
  // A pack or kit keeps no count of its own, so whatever was typed for it is left aside and its
  // stock passes to what is inside.
  if (ahora?.contiene) return [contarLoDeAdentro(db, id, llevaba, autorId)];
  if (ahora?.ninguno) return [];
  const causa = stockInicial(autorId);
  // Of a field that stayed at 0 nobody has counted anything yet.
  const seConto = (d: Dicho) => d.real > 0;
  // Either it was tracked already or it still isn't. In the first case a count for an existing
  // size is dropped, because the form may show an old figure, and only sizes just added bring
  // stock: 8 for an old M is ignored, 5 for a new L is entered.
  if (llevaba || !ahora?.lleva) {
    return decirDeUnaVez(
      db,
      dichos.filter((d) => seConto(d) && !(llevaba && d.yaEstaba)),
      causa,
    );
  }
  // Whoever says it looked at a shelf, and not at what is on vehicles.
  const afuera = loQueEstaAfuera(db);
  // From here on the product begins to be tracked. The count of the shelf is completed with what
  // is outside, what the ledger says and what was sold while nobody kept track.
  const enTotal = dichos.map(({ varianteId, real: contado, ...dicho }) => {
    const sinDecir = { vendidos: vendidoSinSeguir(db, varianteId) };
    const suyo = { afuera: afuera.get(varianteId) ?? 0, sinDecir };
    const real = loQueHay({ contado, sistema: leerStock(db, varianteId), movido: 0, ...suyo });
    return { ...dicho, varianteId, real };
  });
  const hay = sumarPor(enTotal, (d) => d.real);
  // `traia` is for one unit: if a pack held 6 and there are 4 packs, 24 are taken from the article
  // inside, so the same goods aren't counted in both places.
  const deAdentro = traia.map((s) => ({ ...s, cantidad: redondear(s.cantidad * hay) }));
  return [
    empezarALlevar(db, id, enTotal.filter(seConto), causa),
    sacarDeLoDeAdentro(db, id, deAdentro, autorId),
  ];
}

// --- Switching off and back on -------------------------------------------------------------------

/** Its codes stay with it, so that it can come back. */
export function cambiarActivo(db: Base, id: number, activo: boolean, autorId: number): void {
  transaccion(db, () => {
    const antes = fotoProducto(db, id);
    if (!antes) throw noEncontrado('ese {producto}');
    // Already in that state: nothing is written, so pressing twice doesn't fill the log.
    if ((antes.activo === 1) === activo) return;
    activarProducto(db, id, activo);
    controlarLoDeAdentro(db, id, activo);
    registrar(db, {
      usuarioId: autorId,
      accion: activo ? 'restaurar' : 'borrar',
      entidad: 'producto',
      entidadId: id,
      descripcion: `${activo ? 'Recuperó' : 'Borró'} ${antes.nombre}`,
      antes,
      despues: fotoProducto(db, id),
    });
  });
}

/** Somebody looked over what was made at the till in a hurry. Nothing of the product itself changes. */
export function completar(db: Base, id: number): FichaProducto {
  // Leaves `actualizado` as it is and writes no log row.
  ejecutar(db, sql`UPDATE productos SET para_completar = 0 WHERE id = ${id}`);
  return obtenerProducto(db, id);
}

/** `impresas` is [{varianteId, precioCentavos}]: one that was repriced meanwhile shows a price that is gone. */
export function marcarEtiquetasImpresas(
  db: Base,
  productoIds: readonly number[],
  impresas: readonly Campos[] = [],
): number {
  // The products with at least one label whose printed price is no longer the current one: printed
  // at 1500 and now at 1800, the whole product stays unmarked. An empty list leaves nobody out.
  const conOtroPrecio = sql`
    SELECT p.id FROM json_each(${JSON.stringify(impresas)}) e JOIN variantes v ON v.id = e.value ->> 'varianteId'
    JOIN productos p ON p.id = v.producto_id WHERE ${PRECIO} <> e.value ->> 'precioCentavos'`;
  // The mark is never earlier than the last price change, even if the clock went back; ISO dates
  // compare correctly as text. COALESCE is needed because MAX with a NULL gives NULL in SQLite.
  // Gives how many products were marked.
  return ejecutar(
    db,
    sql`UPDATE productos SET etiqueta_impresa = MAX(${new Date().toISOString()}, COALESCE(precio_actualizado, ''))
        WHERE id IN ${conjunto(productoIds)} AND id NOT IN (${conOtroPrecio})`,
  ).cambios;
}
