/*
 * Builds the catalogue's timings and tasks over the supermarket database. A timing pairs a library
 * call with a piso, bare statements that read comparable rows. The tasks begin with darleDeTodo,
 * which reshapes the products so that the filters match something, and then come from five
 * builders that mostly send requests through dueno. Some builders keep an id in a closure:
 * preparar writes it and hacer reads it later, so preparar has to run first.
 */
import Database from 'better-sqlite3';
import type { Base } from '#servidor/db/conexion.ts';
import { columna, dato, ejecutar, sql, transaccion } from '#servidor/db/sql.ts';
import { crearPrueba } from '#servidor/lib/catalogo/aPrueba.ts';
import { buscarIds, prepararBusqueda } from '#servidor/lib/catalogo/busqueda.ts';
import {
  aplicarLiquidacion,
  liquidacionesActivas,
  terminarLiquidacion,
} from '#servidor/lib/catalogo/liquidacion.ts';
import { aumentoMasivo } from '#servidor/lib/catalogo/productos/aumento.ts';
import { libroProductos } from '#servidor/lib/catalogo/productos/exportacion.ts';
import { leerCodigo } from '#servidor/lib/catalogo/productos/leerCodigo.ts';
import { listarProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { aplicarRecuento } from '#servidor/lib/catalogo/recuentos/aplicar.ts';
import { crearRecuento, SE_CUENTA } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { resolverRecuento } from '#servidor/lib/catalogo/recuentos/hoja.ts';
import { agregarLote } from '#servidor/lib/catalogo/vencimientos.ts';
import { funcionesActivas } from '#servidor/lib/nucleo/funciones.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { codigosDe, filasDe, salteado, supermercado } from '../comun.ts';

export const CATALOGO: Ala = {
  local: supermercado,
  tiempos,
  tareas(db, dueno) {
    // This goes before the builders because they query while they build: listas counts the active
    // products and recuentos picks articles with stock, and both must see the reshaped rows.
    darleDeTodo(db, dueno.id);
    return [listas, impresos, precios, liquidaciones, recuentos].flatMap((unas) => unas(db, dueno));
  },
};

async function tiempos(db: Base): Promise<Medida[]> {
  await prepararBusqueda(db);
  const funciones = funcionesActivas(db);
  const codigos = codigosDe(db);
  const palabras = ['gal', 'gall', 'galle', 'agua', 'ja', 'jab', 'jabo', 'le', 'lec', 'ace', 'ye', 'fid'];
  // The ids of the page are read once, here, so the piso of that timing pays for fetching known
  // rows and not for finding them.
  const pagina = (await listarProductos(db, {})).productos.map((p) => p.id);

  const producto = filasDe(db, 'productos');
  const suyas = filasDe<{ id: number }>(db, 'variantes', 'producto_id');
  const susCodigos = filasDe(db, 'codigos', 'variante_id');
  // Follows the chain from products to variants to codes: the variant ids just read become the
  // argument of the last query. It returns nothing, since the rows are read for their cost alone.
  const fichas = (ids: readonly number[]) => {
    producto(ids);
    susCodigos(suyas(ids).map((v) => v.id));
  };
  const porCodigo = db.prepare<[string], { id: number }>(
    `SELECT p.id FROM codigos c JOIN variantes v ON v.id = c.variante_id JOIN productos p ON p.id = v.producto_id
     WHERE c.codigo = ? AND c.activo = 1`,
  );
  const buscar = db.prepare(
    'SELECT rowid FROM productos_busqueda WHERE productos_busqueda MATCH ? ORDER BY rank LIMIT 50',
  );

  return [
    {
      que: 'Pasar un código por el lector',
      veces: 500,
      hacer: (vez) => leerCodigo(db, salteado(codigos, vez), funciones),
      // Both sides choose the code by the same vez, so a given round looks up the same code in
      // each. A code without an active row yields an empty list for fichas.
      piso: (vez) => fichas(porCodigo.all(salteado(codigos, vez)).map((p) => p.id)),
    },
    {
      que: 'Buscar productos, en cada tecla',
      veces: 240,
      hacer: (vez) => buscarIds(db, salteado(palabras, vez)),
      // The star turns the word into a prefix search: 'gal' is sent as 'gal*' and matches the
      // words that begin with it.
      piso: (vez) => buscar.all(`${salteado(palabras, vez)}*`),
    },
    {
      que: 'Una página de productos',
      veces: 50,
      hacer: () => listarProductos(db, {}),
      piso: () => fichas(pagina),
    },
    {
      que: 'Exportar los productos',
      veces: 3,
      hacer: () => libroProductos(db),
      piso: () => fichas(columna<number>(db, sql`SELECT id FROM productos WHERE activo = 1`)),
    },
  ];
}

/** What a young supermarket lacks, so that every filter finds something: years, sizes, rolls, loose ends. */
function darleDeTodo(db: Base, autorId: number): void {
  // The remainders of id by 40 keep the groups apart: 41 leaves 1 and becomes inactive, 42 loses
  // its price, 43 sells at cost and 44 comes on a roll. The date in creado has to be set before
  // etiqueta_impresa copies it, which gives the even ids a label 730 days old. Sizes run from 36
  // to 45: variant 17 gets 43.
  transaccion(db, () => {
    for (const cambio of [
      sql`UPDATE productos SET creado = ${haceDias(730)}`,
      sql`UPDATE productos SET activo = 0 WHERE id % 40 = 1`,
      sql`UPDATE productos SET precio_centavos = 0, para_completar = 1 WHERE id % 40 = 2`,
      sql`UPDATE productos SET costo_centavos = precio_centavos WHERE id % 40 = 3`,
      sql`UPDATE productos SET rollo_largo = 10, retazo_minimo = 5 WHERE id % 40 = 4`,
      sql`UPDATE productos SET etiqueta_impresa = creado WHERE id % 2 = 0`,
      sql`UPDATE variantes SET talle = CAST(36 + id % 10 AS TEXT)`,
    ]) {
      ejecutar(db, cambio);
    }
    // Picks at most 300 articles sold by the unit, with one or more in stock, because one piece of
    // each goes out on trial below. Running after the updates, it selects by their new values.
    const articulos = columna<number>(db, sql`SELECT v.id ${CON_STOCK} AND p.unidad = 'u' LIMIT 300`);
    for (const varianteId of articulos) {
      agregarLote(db, varianteId, dentroDe(3), 1, autorId);
      crearPrueba(db, { cliente: 'Marta Ledesma', items: [{ varianteId, cantidad: 1 }] }, autorId);
    }
  });
}

/**
 * The shared tail of several SELECTs, which put their columns before it and use the aliases v and
 * p. Its WHERE is already open, so a further condition has to begin with AND.
 */
const CON_STOCK = sql`
  FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE ${SE_CUENTA} AND v.stock >= 1`;

function listas(db: Base, dueno: Dueno): Tarea[] {
  // Counted to find where the last page starts: 5000 active products give desde=4900, and fewer
  // than 100 give 0 instead of a negative offset.
  const activos = dato<number>(db, sql`SELECT COUNT(*) FROM productos WHERE activo = 1`) ?? 0;
  // Ranks by the number of sale lines and not by quantity: three lines of one unit outrank a
  // single line of fifty.
  const elMasVendido = dato<number>(
    db,
    sql`SELECT producto_id FROM venta_items GROUP BY producto_id ORDER BY COUNT(*) DESC`,
  );
  const lista = (cuales: string, query: string): Tarea => ({
    que: `Los productos ${cuales}`,
    hacer: () => dueno.get(`/productos?${query}`, 'productos'),
  });
  // The spread adds a preparar to this task alone. The searches after it run without forgetting
  // the words first.
  return [
    { ...lista('en la primera búsqueda del día', 'q=galetitas'), preparar: () => olvidarPalabras(db) },
    lista('buscados por una letra', 'q=a&limite=500'),
    lista('buscados con errores', 'q=galetitas+chocolte'),
    lista('con poco stock', 'pocoStock=1&orden=stock'),
    lista('que vencen pronto', 'vencenPronto=1'),
    lista('con la etiqueta vieja', 'etiquetasViejas=1'),
    lista('sin ventas en un mes', 'sinVentas=1'),
    lista('sin ventas en un año', 'sinVentas=1&sinVentasDias=365'),
    lista('con margen bajo', 'margenBajo=1'),
    lista('sin precio', 'sinPrecio=1'),
    lista('para completar', 'paraCompletar=1'),
    lista('fraccionados', 'fraccionados=1'),
    lista('con retazo', 'retazos=1'),
    ...['nombre', 'categoria', 'stock', 'precio', 'ganancia'].map((orden) =>
      lista(
        `en su última página por ${orden}`,
        `orden=${orden}&dir=desc&desde=${Math.max(0, activos - 100)}`,
      ),
    ),
    { que: 'Los productos borrados', hacer: () => dueno.get('/productos/borrados') },
    { que: 'Las categorías', hacer: () => dueno.get('/catalogos/categorias') },
    {
      que: 'Los movimientos del más vendido',
      hacer: () => dueno.get(`/productos/${elMasVendido}/movimientos?limite=500`, 'movimientos'),
    },
    { que: 'Las prendas a prueba', rubro: 'ropa', hacer: () => dueno.get('/pruebas', 'abiertas') },
    { que: 'La curva de talles', rubro: 'ropa', hacer: () => dueno.get('/productos/curva-talles') },
    {
      que: 'La curva de talles de una categoría',
      rubro: 'ropa',
      hacer: () => dueno.get('/productos/curva-talles?categoriaId=1'),
    },
  ];
}

/** When another connection writes, the search reads its words anew, as if the service had just started. */
function olvidarPalabras(db: Base): void {
  // Opens the same file a second time through db.name, because the write must not come from db
  // itself. The UPDATE has no WHERE, so it touches every row of ajustes.
  const otra = new Database(db.name);
  otra.prepare('UPDATE ajustes SET actualizado = ?').run(new Date().toISOString());
  otra.close();
}

function impresos(db: Base, dueno: Dueno): Tarea[] {
  const variantes = columna<number>(db, sql`SELECT id FROM variantes LIMIT 2000`);
  const productos = columna<number>(db, sql`SELECT id FROM productos LIMIT 2000`);
  return [
    { que: 'Exportar los productos', hacer: () => dueno.get('/productos/exportar') },
    { que: 'Valuar el stock', hacer: () => dueno.get('/productos/valuacion?por=marca', 'grupos') },
    { que: 'Exportar la valuación', hacer: () => dueno.get('/productos/valuacion/exportar') },
    { que: 'La lista de precios del mostrador', hacer: () => dueno.get('/productos/lista-precios') },
    { que: 'El catálogo con fotos', hacer: () => dueno.get('/productos/catalogo?soloConStock=1') },
    { que: 'Las etiquetas con precio nuevo', hacer: () => dueno.get('/productos/etiquetas/precio-nuevo') },
    {
      que: 'Armar 2000 etiquetas',
      // An array inside a template is joined with commas: [4, 5, 6] becomes variantes=4,5,6, so
      // the ids travel in the address itself.
      hacer: () => dueno.get(`/productos/etiquetas/datos?variantes=${variantes}`),
    },
    {
      que: 'Dar por impresas 2000 etiquetas',
      // This one sends product ids in the body, unlike the task above, which asks by variant.
      hacer: () => dueno.post('/productos/etiquetas-impresas', { ids: productos }, 'marcados'),
    },
  ];
}

function precios(db: Base, dueno: Dueno): Tarea[] {
  // The same raise serves for looking and for doing. Only aplicar: true, added by the second task,
  // tells the two requests apart.
  const aumento = { porcentaje: 8, redondeo: 'diez', incluirCosto: true };
  return [
    { que: 'Ver un aumento de todo', hacer: () => dueno.post('/productos/aumento', aumento, 'cantidad') },
    {
      que: 'Aumentar todo',
      deUnaVez: true,
      hacer: () => dueno.post('/productos/aumento', { ...aumento, aplicar: true }, 'cantidad'),
    },
    {
      que: 'Deshacer un aumento de todo',
      deUnaVez: true,
      // Applies the raise through the library before hacer, which is then left with the undoing
      // alone.
      preparar: () => aumentoMasivo(db, aumento, dueno.id, true),
      hacer: () => deshacerLoUltimo(db, dueno),
    },
  ];
}

function deshacerLoUltimo(db: Base, dueno: Dueno) {
  // Looks up the highest id in auditoria at the moment of the call, so the operation to undo must
  // be the last one recorded there. Another row written in between would be undone in its place.
  return dueno.post(`/actividad/${dato(db, sql`SELECT MAX(id) FROM auditoria`)}/deshacer`, {}, 'id');
}

function liquidaciones(db: Base, dueno: Dueno): Tarea[] {
  const todo = { tipo: 'antiguedad', tramos: [{ dias: 0, porcentaje: 20 }] };
  // Written by conUna and read when a hacer runs. The paths are built inside the arrow functions
  // for that reason: built along with the list, they would hold 0.
  let id = 0;
  // Ends whatever liquidation is still active, so that a task starts from none, whatever the tasks
  // before it applied.
  const sinNinguna = () => {
    for (const activa of liquidacionesActivas(db)) terminarLiquidacion(db, activa.id, dueno.id);
  };
  const conUna = () => {
    // Clearing first means that the new liquidation finds no earlier one active over the same
    // products.
    sinNinguna();
    id = aplicarLiquidacion(db, todo, dueno.id).id;
  };
  const tareas: Tarea[] = [
    {
      que: 'Ver qué entra en una liquidación',
      hacer: () => dueno.post('/liquidacion/vista', todo, 'cantidad'),
    },
    {
      que: 'Liquidar todo',
      deUnaVez: true,
      preparar: sinNinguna,
      hacer: () => dueno.post('/liquidacion/aplicar', todo, 'cantidad'),
    },
    { que: 'Ver las liquidaciones', hacer: () => dueno.get('/liquidacion', 'activas') },
    {
      que: 'Ver una liquidación de todo',
      preparar: conUna,
      hacer: () => dueno.get(`/liquidacion/${id}`, 'articulos'),
    },
    {
      que: 'Terminar una liquidación de todo',
      deUnaVez: true,
      preparar: conUna,
      hacer: () => dueno.post(`/liquidacion/${id}/terminar`, {}, 'restaurados'),
    },
  ];
  // Sets the rubro once for the whole group, replacing any that a task might carry.
  return tareas.map((tarea) => ({ ...tarea, rubro: 'ropa' }));
}

function recuentos(db: Base, dueno: Dueno): Tarea[] {
  // Up to 3000 articles, each given as 7 whatever its stock. The list is fixed while building,
  // before any task has moved the stock.
  const leidos = columna<number>(db, sql`SELECT v.id ${CON_STOCK} LIMIT 3000`).map((varianteId) => ({
    varianteId,
    cantidad: 7,
  }));
  // Drops the last two letters of each name, so the text no longer equals the product's:
  // 'Galletitas' would arrive as 'Galletit'.
  const aMano = columna<string>(db, sql`SELECT p.nombre ${CON_STOCK} LIMIT 50`).map((nombre) => ({
    descripcion: nombre.slice(0, -2),
    cantidad: 3,
  }));
  // Holds the recuento opened last. Each preparar that opens one replaces it, and the paths read
  // it when their hacer runs.
  let id = 0;
  const abrir = () => {
    id = crearRecuento(db, {}, dueno.id).id;
  };
  // Nothing agrees: every article has to be corrected.
  const contarTodo = () => {
    abrir();
    // Rounding moves the stock by at most a half, so adding 1 leaves a difference of at least a
    // half: a stock of 4 is counted as 5, and one of 4.4 also as 5. A plain ROUND would agree with
    // every whole stock.
    ejecutar(
      db,
      sql`INSERT INTO recuento_items (recuento_id, variante_id, contado, actualizado)
          SELECT ${id}, v.id, ROUND(v.stock) + 1, ${new Date().toISOString()} ${CON_STOCK}`,
    );
  };
  return [
    {
      que: 'Ver un recuento sin empezar',
      preparar: abrir,
      hacer: () => dueno.get(`/recuentos/${id}`, 'items'),
    },
    {
      que: 'La hoja de un recuento',
      preparar: abrir,
      hacer: () => dueno.get(`/recuentos/${id}/hoja`, 'renglones'),
    },
    {
      // What the service does once the online one has read the photo.
      que: 'Reconocer 50 renglones escritos a mano',
      async hacer() {
        // Uses the recuento that an earlier preparar opened, since this task opens none. The
        // function it returns counts the suggestions over all the lines.
        const renglones = await resolverRecuento(db, id, aMano);
        return () => renglones.flatMap((r) => r.sugerencias).length;
      },
    },
    {
      que: 'Cargar una hoja entera en un recuento',
      preparar: abrir,
      hacer: () => dueno.post(`/recuentos/${id}/cargar`, { renglones: leidos }, 'cargados'),
    },
    {
      que: 'Ver un recuento de todo',
      preparar: contarTodo,
      hacer: () => dueno.get(`/recuentos/${id}`, 'contados'),
    },
    {
      que: 'Aplicar un recuento de todo',
      deUnaVez: true,
      preparar: contarTodo,
      hacer: () => dueno.post(`/recuentos/${id}/aplicar`, {}, 'ajustados'),
    },
    {
      que: 'Deshacer un recuento de todo',
      deUnaVez: true,
      preparar() {
        contarTodo();
        // Applying comes last, so that the newest audit row is the one deshacerLoUltimo has to
        // find.
        aplicarRecuento(db, id, {}, dueno.id);
      },
      hacer: () => deshacerLoUltimo(db, dueno),
    },
    { que: 'Ver los recuentos', hacer: () => dueno.get('/recuentos') },
    { que: 'Las diferencias de los recuentos, por mes', hacer: () => dueno.get('/recuentos/diferencias') },
  ];
}
