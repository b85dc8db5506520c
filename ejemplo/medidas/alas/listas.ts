/*
 * Times how supplier lists and product sheets are read, saved and applied, by direct calls in
 * `tiempos` and by the owner's requests in `tareas`. `planillas` makes the sheets out of the
 * shop's own articles, with a counter that moves the prices on from one sheet to the next. What a
 * `preparar` makes reaches its `hacer` through a shared variable, `datos`, so it has to run first.
 * `pisosDe` gives the floors: prepared statements that read and write similar rows with none of
 * the server's logic.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { dato, filas, sql } from '#servidor/db/sql.ts';
import { crearXlsx, type Fila } from '#servidor/lib/archivos/planilla/index.ts';
import { obtenerOCrearProveedor } from '#servidor/lib/catalogo/catalogos.ts';
import { fotoProducto } from '#servidor/lib/catalogo/productos/historia.ts';
import { analizarFilas } from '#servidor/lib/compras/importacion/analisis.ts';
import { aplicarImportacion } from '#servidor/lib/compras/importacion/aplicar.ts';
import { analizarFilasCompra } from '#servidor/lib/compras/importacionCompras/analisis.ts';
import { resolverRenglones } from '#servidor/lib/compras/importacionCompras/resolver.ts';
import { aplicarLista } from '#servidor/lib/compras/listasProveedor/aplicar.ts';
import { guardarLista } from '#servidor/lib/compras/listasProveedor/listas.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { deCorrido } from '#servidor/lib/nucleo/trabajo.ts';
import { MAXIMO_A_CREAR } from '#shared/listas.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { duenoDe, salteado, supermercado } from '../comun.ts';

export const LISTAS: Ala = { local: supermercado, tiempos, tareas };

/**
 * One product with one of its variants and one of its codes. `costo` and `precio` are in centavos,
 * and stay as they were when `planillas` read them, whatever is applied later.
 */
interface Articulo {
  id: number;
  varianteId: number;
  nombre: string;
  codigo: string;
  costo: number;
  precio: number;
}

/** The sheets of a shop of this size. Each call makes one that changes everything again. */
function planillas(db: Base) {
  const autorId = duenoDe(db).id;
  const proveedorId = obtenerOCrearProveedor(db, 'Mayorista de todo', autorId);
  // The inner joins leave out a product without a variant or without a code. With a lone MIN,
  // SQLite takes the other columns from the row that holds the minimum, so `varianteId` is the
  // variant that owns `codigo`.
  const articulos = filas<Articulo>(
    db,
    sql`SELECT p.id, v.id AS varianteId, p.nombre, MIN(c.codigo) AS codigo, p.costo_centavos AS costo,
               p.precio_centavos AS precio
        FROM productos p JOIN variantes v ON v.producto_id = p.id JOIN codigos c ON c.variante_id = v.id GROUP BY p.id`,
  );
  // Shared by both kinds of sheet and raised by each one made. Without it a second sheet would
  // bring the same prices, and applying it would change nothing.
  let vez = 0;
  const deLista = (): Fila[] => {
    vez++;
    // Sheets carry whole units, not centavos. Article 7, which costs 150000, goes into the third
    // sheet as `A7` at 1500 + 30 = 1530.
    const renglones = articulos.map((a) => [
      `A${a.id}`,
      a.codigo,
      a.nombre.toUpperCase(),
      a.costo / 100 + vez * 10,
    ]);
    return [['Código', 'EAN', 'Descripción', 'Precio'], ...renglones];
  };
  // With `nuevos` the codes are made up from the counter and the row, as `N4-0`, so two sheets
  // share none; otherwise they are the shop's own and the rows match what it has. `cuantos` may
  // exceed the number of articles, which needs `salteado` to give one for whatever `i` it gets.
  const deProductos = (nuevos: boolean, cuantos = articulos.length): Fila[] => {
    vez++;
    const renglones = Array.from({ length: cuantos }, (_, i) => {
      const { codigo, nombre, costo, precio } = salteado(articulos, i);
      const quien = nuevos ? [`N${vez}-${i}`, `${nombre} serie ${vez}`] : [codigo, nombre];
      return [...quien, costo / 100 + vez, precio / 100 + vez, 12];
    });
    return [['Código', 'Nombre', 'Costo', 'Precio', 'Stock'], ...renglones];
  };
  // Column positions, in the order of the headings that `deLista` writes. A sheet passed to
  // `listaLeida` by hand must keep that order.
  const mapeo = { 0: 'codigoProveedor', 1: 'codigoBarras', 2: 'descripcion', 3: 'costo' };
  // The default is worked out on each call, so calling without a sheet makes a new one and moves
  // the counter. What comes back is the id of the analysis plus the mapping, the shape that
  // `guardarLista` receives.
  const listaLeida = (hoja = deLista()) => ({
    id: deCorrido(analizarFilasCompra(db, { filas: hoja, archivo: 'lista', proveedorId, lista: true })).id,
    mapeo,
  });
  return {
    autorId,
    proveedorId,
    articulos,
    deLista,
    deProductos,
    listaLeida,
    productosLeidos: (nuevos: boolean) => ({
      id: deCorrido(analizarFilas(db, deProductos(nuevos), 'productos')).id,
    }),
    /** Saves another list, and gives the choice of all its changes. */
    listaGuardada() {
      // Has to come before the map below: `listaLeida` raises `vez`, and the prices chosen use the
      // raised value. On the fourth sheet, an article at 200000 centavos is given 200400.
      deCorrido(guardarLista(db, listaLeida(), autorId));
      return articulos.map(({ id, precio }) => ({
        productoId: id,
        costo: true,
        precioCentavos: precio + vez * 100,
      }));
    },
    /** As a supplier would write them: like something of the shop's, and the same as nothing. */
    desconocidos: Array.from(
      { length: 500 },
      (_, i) => `${salteado(articulos, i).nombre.toUpperCase()} BULTO`,
    ),
  };
}

function tiempos(db: Base): Medida[] {
  const p = planillas(db);
  const { autorId, proveedorId, articulos } = p;
  // Built before any measure runs, and it already writes: the list that holds the floor's rows is
  // inserted here.
  const pisos = pisosDe(db, articulos, proveedorId);
  // With both codes null, the description is all that there is to match on.
  const renglones = p.desconocidos.map((descripcion) => ({
    descripcion,
    costoCentavos: 100_000,
    codigoBarras: null,
    codigoProveedor: null,
  }));
  // One variable for four measures. Each `preparar` overwrites it, and the `hacer` closures read
  // it when they run rather than when they are made.
  let datos: Campos = {};
  // `nuevos` chooses the sheet alone; the caller has to pass the floor that fits it, changing
  // prices for known products and inserting rows for new ones.
  const importar = (que: string, nuevos: boolean, piso: Medida['piso']): Medida => ({
    que: `Importar ${articulos.length} productos ${que}`,
    veces: 3,
    preparar: () => {
      datos = p.productosLeidos(nuevos);
    },
    hacer: () => aplicarImportacion(db, datos, autorId),
    piso,
  });
  return [
    {
      que: 'Los parecidos de 500 renglones desconocidos',
      veces: 5,
      hacer: () => deCorrido(resolverRenglones(db, proveedorId, renglones)),
      piso: pisos.leerCatalogo,
    },
    {
      que: `Guardar una lista de ${articulos.length} renglones`,
      veces: 3,
      preparar: () => {
        datos = p.listaLeida();
      },
      hacer: () => deCorrido(guardarLista(db, datos, autorId)),
      piso: pisos.guardarLista,
    },
    {
      que: `Aplicar una lista de ${articulos.length} renglones`,
      veces: 3,
      preparar: () => {
        // Saves a list as well as choosing its changes, so there is a newly saved one to apply on
        // every run.
        datos = { elegidos: p.listaGuardada() };
      },
      hacer: () => aplicarLista(db, proveedorId, datos.elegidos, autorId),
      piso: pisos.cambiarPrecios,
    },
    importar('que cambian', false, pisos.cambiarYAnotar),
    importar('nuevos', true, pisos.crearProductos),
  ];
}

/** Each reads the catalogue once, and then writes its rows. */
function pisosDe(db: Base, articulos: readonly Articulo[], proveedorId: number) {
  // The LEFT JOIN keeps variants without a code, and a variant with three codes comes out as three
  // rows.
  const catalogo = db.prepare(
    `SELECT v.id, v.talle, v.color, p.nombre, p.costo_centavos, p.precio_centavos, c.codigo
     FROM productos p JOIN variantes v ON v.producto_id = p.id LEFT JOIN codigos c ON c.variante_id = v.id`,
  );
  // Gives back a function and runs nothing yet. The whole loop is one transaction, so there is a
  // single commit however many articles there are, and if a write throws, the earlier ones are
  // rolled back.
  const porArticulo = (escribir: (articulo: Articulo, ahora: string) => void) =>
    db.transaction(() => {
      const ahora = new Date().toISOString();
      catalogo.all();
      for (const articulo of articulos) escribir(articulo, ahora);
    });
  // Every column name turns into a question mark: `variante_id, codigo, creado` becomes `?, ?, ?`.
  // Values must therefore follow the order of the columns. The row's id is returned, for rows that
  // point to it.
  const insertar = (tabla: string, columnas: string) => {
    const sentencia = db.prepare(
      `INSERT INTO ${tabla} (${columnas}) VALUES (${columnas.replace(/\w+/g, '?')})`,
    );
    return (...valores: unknown[]) => sentencia.run(...valores).lastInsertRowid;
  };
  // The second pair of parentheses runs the insert right away, once. Every run of the floor adds
  // its rows to this same list.
  const lista = insertar('proveedor_listas', 'proveedor_id, fecha, archivo')(proveedorId, '2000', 'piso');
  const item = insertar(
    'proveedor_lista_items',
    'lista_id, proveedor_id, fila, codigo_barras, descripcion, busqueda, costo_centavos, variante_id',
  );
  const escribirLista = porArticulo((a) =>
    item(lista, proveedorId, a.id, a.codigo, a.nombre, a.nombre, a.costo, a.varianteId),
  );
  // Looks up the highest list id again at each run, so it follows whatever list the supplier has
  // last by then.
  const anterior = db.prepare(
    `SELECT codigo_proveedor, descripcion, costo_centavos FROM proveedor_lista_items
     WHERE lista_id = (SELECT MAX(id) FROM proveedor_listas WHERE proveedor_id = ?)`,
  );
  // Adding one centavo, instead of setting a fixed price, makes every run really change the row.
  const precios = db.prepare(
    `UPDATE productos SET costo_centavos = costo_centavos + 1, precio_centavos = precio_centavos + 1,
       actualizado = ?, precio_actualizado = ? WHERE id = ?`,
  );
  const producto = insertar('productos', 'nombre, costo_centavos, precio_centavos, creado, actualizado');
  const variante = insertar('variantes', 'producto_id, stock, creado, actualizado');
  const codigo = insertar('codigos', 'variante_id, codigo, creado');
  const movimiento = insertar('movimientos_stock', 'variante_id, fecha, tipo, cantidad, stock_resultante');
  // The rowid is given explicitly so that a product's search text carries the product's own id.
  const busqueda = insertar('productos_busqueda', 'rowid, texto');
  // An import keeps in the log every product that it changes, whole, before and after.
  const anotar = insertar('auditoria', 'fecha, accion, entidad, descripcion, antes, despues');
  // Takes the column names from the snapshot of one product, less the lists and `rebajado`. The
  // rest go straight into a SELECT on `productos`, so they must be columns of it, and at least one
  // has to remain or preparing the query throws.
  const anotadas = Object.entries(fotoProducto(db, salteado(articulos, 0).id) ?? {}).flatMap(
    ([columna, valor]) => (Array.isArray(valor) || columna === 'rebajado' ? [] : columna),
  );
  const tablas = [
    `${anotadas.join()} FROM productos`,
    'id, talle, color FROM variantes',
    'id, variante_id, codigo, tipo FROM codigos',
  ].map((que) => db.prepare(`SELECT ${que}`));
  // Reads the three tables whole into one string, standing in for the snapshots on one side of the
  // change.
  const comoEstan = () => JSON.stringify(tablas.map((tabla) => tabla.all()));
  return {
    leerCatalogo: () => catalogo.all(),
    guardarLista() {
      anterior.all(proveedorId);
      escribirLista();
    },
    cambiarPrecios: porArticulo((a, ahora) => precios.run(ahora, ahora, a.id)),
    cambiarYAnotar: db.transaction(() => {
      // Must be taken before the loop, as the second snapshot is taken after it, when the
      // arguments of `anotar` are worked out. Swapping them would log two equal states.
      const antes = comoEstan();
      const ahora = new Date().toISOString();
      for (const { id } of articulos) precios.run(ahora, ahora, id);
      anotar(ahora, 'crear', 'piso', '', antes, comoEstan());
    }),
    crearProductos: porArticulo((a, ahora) => {
      // The order follows the references: the variant needs the product's id, and the code and the
      // movement need the variant's. A new id also makes the code new: product 812 gets `P812`.
      const id = producto(a.nombre, a.costo, a.precio, ahora, ahora);
      const varianteId = variante(id, 12, ahora, ahora);
      codigo(varianteId, `P${id}`, ahora);
      movimiento(varianteId, ahora, 'inicial', 12, 12);
      busqueda(id, `${a.nombre} p${id}`);
    }),
  };
}

/**
 * Asynchronous because the workbooks to upload are written before the list of tasks is returned.
 */
async function tareas(db: Base, dueno: Dueno): Promise<Tarea[]> {
  const p = planillas(db);
  const { proveedorId } = p;
  const lista = `/listas/${proveedorId}`;
  let datos: Campos = {};
  // Keeps counting across preparations, so a second run goes on from the last name instead of
  // repeating products that the first one created.
  let novedades = 0;
  // Wraps a maker of data into a `preparar` that leaves its result in `datos`. The tasks share
  // that variable, so a task that reads it needs a `con` of its own.
  const con = (preparar: () => Campos) => () => {
    datos = preparar();
  };
  /** Made ahead: writing the request is no work of the service's, whose thread this is. */
  const subir = async (que: string, camino: string, hoja: Fila[], campo: string): Promise<Tarea> => {
    // The file travels as base64 inside the JSON. The body is a finished Buffer, so repeating the
    // task sends the same bytes.
    const archivo = (await crearXlsx(hoja)).toString('base64');
    const cuerpo = Buffer.from(JSON.stringify({ archivo, nombre: 'a.xlsx', proveedorId }));
    return { que, hacer: () => dueno.post(camino, cuerpo, campo) };
  };
  const compra = [
    ['Descripción', 'Cantidad', 'Precio'],
    ...p.desconocidos.map((descripcion) => [descripcion, 1, 100]),
  ];
  // The document numbers count up from 20,000,000 so that no two customers share one; customer 0
  // owes 0.
  const clientes = Array.from({ length: 50_000 }, (_, i) => [`Cliente ${i}`, 20_000_000 + i, i]);
  /** Rows that the shop sells nothing like, or that may each be something that it has. */
  const sinUnir = (descripciones: readonly string[]) => {
    // Both code columns are null, which leaves the description to match by. The blank first row
    // stands where the headings go, and the prices rise from 100 so that they all differ.
    const hoja = descripciones.map((descripcion, i) => [null, null, descripcion, 100 + i]);
    deCorrido(guardarLista(db, p.listaLeida([['', '', '', ''], ...hoja]), dueno.id));
  };
  // The id is looked up when the request is made, so this undoes whatever was logged last.
  // Anything logged between the import and this call would be undone in its place.
  const deshacer = () =>
    dueno.post(`/actividad/${dato(db, sql`SELECT MAX(id) FROM auditoria`)}/deshacer`, {}, 'id');
  return [
    await subir(
      'Leer una compra de 500 renglones desconocidos',
      '/compras/importar/analizar',
      compra,
      'renglones',
    ),
    await subir('Leer una lista de todo', '/listas/analizar', p.deLista(), 'renglones'),
    await subir('Revisar 100000 productos', '/importaciones/analizar', p.deProductos(true, 100_000), 'filas'),
    await subir(
      'Revisar 50000 clientes',
      '/importaciones/clientes/analizar',
      [['Nombre', 'DNI', 'Debe'], ...clientes],
      'filas',
    ),
    {
      que: 'Guardar una lista de todo',
      deUnaVez: true,
      preparar: con(p.listaLeida),
      hacer: () => dueno.post('/listas/guardar', datos, 'unidos'),
    },
    { que: 'El resumen de las listas', hacer: () => dueno.get('/listas') },
    {
      que: 'Los renglones de una lista, buscados',
      hacer: () => dueno.get(`${lista}/renglones?buscar=a`, 'total'),
    },
    { que: 'Buscar en todas las listas', hacer: () => dueno.get('/listas/buscar?q=er') },
    { que: 'Los cambios de una lista de todo', hacer: () => dueno.get(`${lista}/cambios`) },
    {
      que: 'Aplicar una lista de todo',
      deUnaVez: true,
      preparar: con(() => ({ elegidos: p.listaGuardada() })),
      hacer: () => dueno.post(`${lista}/aplicar`, datos, 'costos'),
    },
    {
      que: 'Ver qué se crearía de 5000 renglones parecidos',
      // Adding `BULTO` to names that the shop has makes rows that look like its products without
      // being equal to them.
      preparar: () =>
        sinUnir(Array.from({ length: 5000 }, (_, i) => `${salteado(p.articulos, i).nombre} BULTO`)),
      hacer: () => dueno.post(`${lista}/crear/vista`, { todos: true, margen: 40 }),
    },
    {
      que: `Crear ${MAXIMO_A_CREAR} productos desde una lista`,
      deUnaVez: true,
      // Asks for exactly the limit, under names that haven't been used before.
      preparar: () => sinUnir(Array.from({ length: MAXIMO_A_CREAR }, () => `Novedad${++novedades}`)),
      hacer: () => dueno.post(`${lista}/crear`, { todos: true, margen: 40 }, 'creados'),
    },
    {
      que: 'Importar precios nuevos para todo',
      deUnaVez: true,
      preparar: con(() => p.productosLeidos(false)),
      hacer: () => dueno.post('/importaciones/aplicar', datos, 'actualizados'),
    },
    {
      que: 'Deshacer esa importación',
      deUnaVez: true,
      // Calls the import directly, so the request being timed is the undoing alone and its entry
      // is there for `deshacer` to find.
      preparar: () => aplicarImportacion(db, p.productosLeidos(false), dueno.id),
      hacer: deshacer,
    },
    {
      que: 'Importar otros tantos productos nuevos',
      deUnaVez: true,
      preparar: con(() => p.productosLeidos(true)),
      hacer: () => dueno.post('/importaciones/aplicar', datos, 'creados'),
    },
  ];
}
