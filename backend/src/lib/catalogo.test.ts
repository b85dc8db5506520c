/*
 * Runs thousands of randomly chosen catalogue operations on one database and checks after each
 * that its tables still agree with one another. Steps draw their targets from whatever rows exist
 * by then, so later ones build on the results of earlier ones, undos included. Refusals meant for
 * the user are expected and skipped, while any other error fails the test. `desordenes` holds the
 * rules: each of its queries selects the rows that break one, so an empty list means that all
 * hold.
 */
import { expect, test } from 'vitest';
import { eleccion } from '../../pruebas/azar.ts';
import { AUTOR, baseConDueno, TODAS } from '../../pruebas/catalogo.ts';
import type { Base } from '../db/conexion.ts';
import { columna, filas, type Sql, sql } from '../db/sql.ts';
import { leerAjuste } from './ajustes.ts';
import { deshacer } from './auditoria.ts';
import { ErrorUsuario } from './errores.ts';
import { aplicarLiquidacion, terminarLiquidacion } from './liquidacion.ts';
import { aumentoMasivo } from './productos/aumento.ts';
import { abrirBolsa } from './productos/bolsas.ts';
import type { DatosProducto } from './productos/datos.ts';
import { cambiarActivo, crearProducto, modificarProducto } from './productos/guardar.ts';
import { pasarARetazo } from './productos/retazos.ts';
import { crearPrueba, resolverItem } from './pruebas.ts';
import { aplicarRecuento, contar, crearRecuento } from './recuentos.ts';
import { agregarLote, ajustarStock } from './stock.ts';

test('a busy year of changes and undos leaves the catalogue in order', () => {
  const db = baseConDueno();
  const uno = eleccion(31_032_026);
  // A function and not a list, because the steps keep adding products and each draw has to see the
  // current ones.
  const productos = () => columna<number>(db, sql`SELECT id FROM productos`);
  // `que` is a column given as an SQL fragment; only products that have a value in it are drawn.
  const con = (que: Sql) => columna<number>(db, sql`SELECT id FROM productos WHERE ${que} IS NOT NULL`);
  const variantes = () => columna<number>(db, sql`SELECT id FROM variantes`);
  // Zero, a single cent and amounts that don't round evenly put the percentage and rounding steps
  // to work.
  const centavos = () => uno([0, 1, 99, 12_345, 100_000, 9_999_999]);
  // Fractions are here because some products are sold by the metre or the kilo, and they also
  // reach products sold by the unit.
  const cantidad = () => uno([0, 1, 2, 5, 12, 0.5, 2.125]);

  const datos = (): DatosProducto => {
    // Values are drawn for the whole product first and fields are dropped afterwards. Only eight
    // codes exist, so products soon compete for the same one. The references to variants may point
    // anywhere, even at the product's own, which lets packs, loose goods and kits form
    // combinations that have to be refused or handled.
    const todos: DatosProducto = {
      nombre: uno(['Cola', 'Remera', 'Cable', 'Alimento', 'Canasta']),
      marca: uno(['Sur', 'Norte', null]),
      categoriaNueva: uno(['Almacén', 'Ropa', '']),
      unidad: uno(['u', 'u', 'm', 'kg']),
      costoCentavos: centavos(),
      precioCentavos: centavos(),
      controlaStock: uno([true, true, false]),
      teclaRapida: uno([true, false]),
      codigos: [{ codigo: String(uno([1, 2, 3, 4, 5, 6, 7, 8])) }],
      variantes: uno([[], [], [{ talle: uno(['S', 'M', 'L']), stock: cantidad() }]]),
      packVarianteId: uno([null, ...variantes()]),
      packCantidad: 6,
      sueltoDeVarianteId: uno([null, ...variantes()]),
      sueltoCantidad: 15,
      kit: uno([null, null, [{ varianteId: uno([0, ...variantes()]), cantidad: cantidad() }]]),
      rollo: uno([null, { largo: 10, retazoMinimo: 4 }]),
    };
    // Most requests name a few fields.
    return Object.fromEntries(Object.entries(todos).filter(() => uno([true, false, false, false])));
  };

  // Each step is a function so that its draws happen when it runs, not when the list is built. A
  // step that appears more than once is drawn more often: edits take 2 of the 21 places and undos
  // 5.
  const pasos = [
    () => crearProducto(db, { nombre: 'Nuevo', stockInicial: cantidad(), ...datos() }, AUTOR, TODAS),
    () => modificarProducto(db, uno(productos()), datos(), AUTOR, TODAS),
    () => modificarProducto(db, uno(productos()), datos(), AUTOR, TODAS),
    () => cambiarActivo(db, uno(productos()), uno([true, false]), AUTOR),
    () => ajustarStock(db, uno(variantes()), cantidad(), '', AUTOR),
    () => agregarLote(db, uno(variantes()), '2027-03-31', cantidad(), AUTOR),
    () => abrirBolsa(db, uno(con(sql`suelto_de_variante_id`)), 1, AUTOR),
    () => pasarARetazo(db, uno(con(sql`rollo_largo`)), { destino: uno(['baja', 'retazos']) }, AUTOR, TODAS),
    () =>
      aumentoMasivo(
        db,
        {
          porcentaje: uno([10, -10, 7.5]),
          redondeo: uno(['nada', 'diez']),
          incluirCosto: uno([true, false]),
        },
        AUTOR,
        true,
      ),
    () => aplicarLiquidacion(db, { tramos: [{ dias: 0, porcentaje: 20 }] }, AUTOR),
    () => terminarLiquidacion(db, null, AUTOR),
    () => crearPrueba(db, { cliente: 'Ana Paz', items: [{ varianteId: uno(variantes()) }] }, AUTOR),
    () => resolverItem(db, uno(columna<number>(db, sql`SELECT id FROM prueba_items`)), 'devuelta', AUTOR),
    () => crearRecuento(db, {}, AUTOR),
    () => contar(db, uno(recuentos(db)), { varianteId: uno(variantes()), cantidad: cantidad() }),
    () => aplicarRecuento(db, uno(recuentos(db)), { sinContarEnCero: uno([true, false, false]) }, AUTOR),
    ...Array(5).fill(() => {
      // Entries already undone aren't filtered out, so the same change may be picked again.
      // Undoing out of order, with newer changes on top, is part of what gets tried.
      const recientes = sql`SELECT id FROM auditoria WHERE accion <> 'deshacer' ORDER BY id DESC LIMIT 10`;
      deshacer(db, uno(columna<number>(db, recientes)), AUTOR);
    }),
  ];

  let hechos = 0;
  // One database serves the whole run, so any disorder shows up at the step that caused it, whose
  // index is in the message.
  for (let i = 0; i < 3000; i++) {
    try {
      uno(pasos)();
      hechos++;
    } catch (error) {
      // Only a `ErrorUsuario` counts as a refusal. A failed constraint or a type error is thrown
      // on and ends the test.
      if (!(error instanceof ErrorUsuario)) throw error;
    }
    // Checked after refused steps too: a refusal that had already written something would show
    // here.
    expect(desordenes(db), `después de ${i} pasos`).toEqual([]);
  }
  // Without this the test could pass with nearly everything refused. More than a third of the
  // steps must go through.
  expect(hechos).toBeGreaterThan(1000);
});

const recuentos = (db: Base) => columna<number>(db, sql`SELECT id FROM recuentos WHERE estado = 'abierto'`);

/** Everything that contradicts something else. */
function desordenes(db: Base): unknown[] {
  // Passed to SQL as JSON text so that `json_each` can join the variant ids in the setting with
  // the products. A setting that was never saved counts as an empty list.
  const teclas = JSON.stringify(leerAjuste(db, 'teclas_rapidas') ?? []);
  // Stock must match both the sum of its movements, within 0.0005 for fractions, and the result
  // noted on the latest one. A kit costs its rounded parts: 2 at 150 and 0.5 at 99 make 349.5, so
  // 350. Kits and packs don't track stock, and only kits have components. Prices and costs are
  // whole cents, not negative. Only active products are in the search table, their text starting
  // with the name. A quick key needs an active product with a variant in the setting. No product
  // is in two open clearances.
  return [
    ...filas(
      db,
      sql`SELECT 'stock' AS en, v.id, v.stock, SUM(m.cantidad) AS anotado
          FROM variantes v LEFT JOIN movimientos_stock m ON m.variante_id = v.id
          GROUP BY v.id HAVING ABS(v.stock - COALESCE(SUM(m.cantidad), 0)) > 0.0005
            OR v.stock <> COALESCE((SELECT stock_resultante FROM movimientos_stock
                                    WHERE variante_id = v.id ORDER BY id DESC LIMIT 1), 0)`,
    ),
    ...filas(
      db,
      sql`SELECT 'costo del kit' AS en, kit.id, kit.costo_centavos, SUM(k.cantidad * p.costo_centavos) AS suma
          FROM productos kit JOIN kit_componentes k ON k.kit_id = kit.id
          JOIN variantes v ON v.id = k.variante_id JOIN productos p ON p.id = v.producto_id
          WHERE kit.es_kit = 1 GROUP BY kit.id HAVING kit.costo_centavos <> ROUND(suma)`,
    ),
    ...filas(
      db,
      sql`SELECT 'kit o pack' AS en, id, es_kit, controla_stock FROM productos p
          WHERE (es_kit = 1 OR pack_variante_id IS NOT NULL) AND controla_stock = 1
             OR es_kit <> EXISTS (SELECT 1 FROM kit_componentes WHERE kit_id = p.id)`,
    ),
    ...filas(
      db,
      sql`SELECT 'precio' AS en, id, precio_centavos, costo_centavos FROM productos
          WHERE TYPEOF(precio_centavos) <> 'integer' OR precio_centavos < 0
             OR TYPEOF(costo_centavos) <> 'integer' OR costo_centavos < 0`,
    ),
    ...filas(
      db,
      sql`SELECT 'búsqueda' AS en, p.id, p.nombre, b.texto
          FROM productos p LEFT JOIN productos_busqueda b ON b.rowid = p.id
          WHERE p.activo <> (b.rowid IS NOT NULL) OR b.texto NOT LIKE LOWER(p.nombre) || '%'`,
    ),
    ...filas(
      db,
      sql`SELECT 'teclas' AS en, p.id, p.activo, p.tecla_rapida FROM productos p
          WHERE (p.activo = 1 AND p.tecla_rapida = 1) <> EXISTS (
            SELECT 1 FROM variantes v JOIN json_each(${teclas}) t ON t.value = v.id WHERE v.producto_id = p.id)`,
    ),
    ...filas(
      db,
      sql`SELECT 'dos liquidaciones' AS en, producto_id FROM liquidacion_precios lp
          JOIN liquidaciones l ON l.id = lp.liquidacion_id
          WHERE l.fin IS NULL AND lp.quitado IS NULL GROUP BY producto_id HAVING COUNT(*) > 1`,
    ),
  ];
}
