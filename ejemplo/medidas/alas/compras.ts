/*
 * Times the suggested order, the purchase list, the supplier accounts and the receipt of goods,
 * and lists the matching requests. Both tiempos and tareas call ofrecerTodo first, so that two
 * suppliers offer every variant before a suggestion is asked for. Each piso repeats the essential
 * reads or writes with prepared statements. Receiving goods changes stock and costs, so its rounds
 * draw on different baskets.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { columna, ejecutar, sql, transaccion } from '#servidor/db/sql.ts';
import { cuentasProveedores } from '#servidor/lib/compras/cuentas.ts';
import { listarCompras } from '#servidor/lib/compras/ficha.ts';
import { recibirCompra } from '#servidor/lib/compras/recibir.ts';
import { pedidoSugerido } from '#servidor/lib/compras/sugerido.ts';
import { haceDias } from '#shared/formato.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { canastos, duenoDe, filasDe, supermercado } from '../comun.ts';

export const COMPRAS: Ala = { local: supermercado, tiempos, tareas };

async function tiempos(db: Base): Promise<Medida[]> {
  ofrecerTodo(db);
  // Asked once while building, after the offers are in place: its length goes into the title and
  // its variants tell the piso what to read.
  const faltantes = await pedidoSugerido(db, { conOfertas: true });
  const pagina = listarCompras(db, {}).map((c) => c.id);
  const [compra, renglones] = [filasDe(db, 'compras'), db.prepare(CUANTOS_RENGLONES)];
  const saldos = db.prepare(SALDOS);
  const deudas = db.prepare(
    "SELECT proveedor_id, total_centavos, vence FROM compras WHERE estado = 'recibida'",
  );
  return [
    {
      que: `El pedido sugerido con sus ofertas: ${faltantes.length} renglones`,
      veces: 10,
      hacer: () => pedidoSugerido(db, { conOfertas: true }),
      piso: pisoDelSugerido(
        db,
        faltantes.map((f) => f.varianteId),
      ),
    },
    {
      que: 'La lista de compras',
      veces: 50,
      hacer: () => listarCompras(db, {}),
      piso: () => [compra(pagina), renglones.all(JSON.stringify(pagina))],
    },
    {
      que: 'Las cuentas a pagar',
      veces: 50,
      hacer: () => cuentasProveedores(db),
      piso: () => [saldos.all(), deudas.all()],
    },
    recepcion(db),
  ];
}

/**
 * The ids arrive as one JSON array that json_each opens into rows, so a single prepared statement
 * takes a page of any length with one parameter.
 */
const CUANTOS_RENGLONES = `SELECT compra_id, COUNT(*) FROM compra_items
  WHERE compra_id IN (SELECT value FROM json_each(?)) GROUP BY compra_id`;
const SALDOS =
  'SELECT proveedor_id, SUM(importe_centavos) FROM proveedor_movimientos WHERE activo = 1 GROUP BY proveedor_id';

/** Finding what is short, and reading its sales and its offers. */
function pisoDelSugerido(db: Base, varianteIds: readonly number[]): () => unknown {
  const cortos = db.prepare(
    `SELECT v.id, p.nombre, v.stock, p.stock_minimo, p.costo_centavos, p.proveedor_id
     FROM productos p JOIN variantes v ON v.producto_id = p.id WHERE p.stock_minimo > 0 AND v.stock <= p.stock_minimo`,
  );
  const vendido = db.prepare(
    `SELECT variante_id, SUM(cantidad) FROM movimientos_stock
     WHERE variante_id IN (SELECT value FROM json_each(?)) AND fecha >= ? GROUP BY variante_id`,
  );
  const ofertas = filasDe(db, 'proveedor_lista_items', 'variante_id');
  // The shortages are searched for anew in each call, while sales and offers are read for the
  // variants found at the start. Sales go back 28 days.
  return () => [cortos.all(), vendido.all(JSON.stringify(varianteIds), haceDias(28)), ofertas(varianteIds)];
}

function recepcion(db: Base): Medida {
  const { id: autorId } = duenoDe(db);
  const canasto = canastos(db);
  // Ten baskets of five lines make the 50. Round 1 takes baskets 10 to 19 and round 2 takes 20 to
  // 29, so no basket index repeats between rounds. The cost moves too: 100,001 centavos in round
  // 1, 100,002 in round 2.
  const renglones = (vez: number) =>
    Array.from({ length: 10 }, (_, i) => canasto(vez * 10 + i))
      .flat()
      .map((r) => ({ ...r, costoCentavos: 100_000 + vez }));
  // Four writes per line: the purchase item, the stock, its movement and the product's cost. Each
  // statement takes only the variant id, which lets one loop run them all. The items hang from
  // purchase 1, so that purchase has to exist.
  const escrituras = [
    `INSERT INTO compra_items (compra_id, variante_id, producto_id, nombre, cantidad, costo_centavos)
     SELECT 1, id, producto_id, 'Piso', 1, 1 FROM variantes WHERE id = ?`,
    'UPDATE variantes SET stock = stock + 1 WHERE id = ?',
    `INSERT INTO movimientos_stock (variante_id, fecha, tipo, cantidad, stock_resultante, referencia)
     VALUES (?, strftime('%FT%TZ'), 'compra', 1, 1, 'compra:1')`,
    'UPDATE productos SET costo_centavos = costo_centavos + 1 WHERE id = (SELECT producto_id FROM variantes WHERE id = ?)',
  ].map((texto) => db.prepare(texto));
  return {
    que: 'Recibir una compra de 50 renglones',
    veces: 50,
    hacer: (vez) => recibirCompra(db, { proveedorId: 1, renglones: renglones(vez) }, autorId),
    piso: (vez) =>
      transaccion(db, () => {
        // Shifted by 50 to stay clear of the baskets that hacer uses: rounds 1 to 50 there end at
        // basket 509, and round 1 here starts at 510. The 50 lines make 200 writes in one
        // transaction.
        for (const { varianteId } of renglones(vez + 50))
          for (const escribir of escrituras) escribir.run(varianteId);
      }),
  };
}

function tareas(db: Base, dueno: Dueno): Tarea[] {
  ofrecerTodo(db);
  const canasto = canastos(db);
  // A hundred baskets of five lines, joined into one purchase.
  const renglones = Array.from({ length: 100 }, (_, i) => canasto(i)).flat();
  return [
    { que: 'El pedido sugerido', hacer: () => dueno.get('/compras/sugerido') },
    { que: 'Las compras por proveedor', hacer: () => dueno.get('/compras?orden=proveedor') },
    {
      que: 'Recibir una compra de 500 renglones',
      deUnaVez: true,
      hacer: () => dueno.post('/compras', { renglones }, 'renglones'),
    },
    { que: 'Exportar las compras', hacer: () => dueno.get('/compras/exportar') },
    { que: 'Exportar lo que hay que pagar', hacer: () => dueno.get('/compras/cuentas/exportar') },
    { que: 'Exportar los proveedores', hacer: () => dueno.get('/proveedores/exportar') },
    { que: 'Los gastos de siempre', hacer: () => dueno.get('/gastos?desde=2000-01-01', 'gastos') },
    {
      que: 'El pedido sugerido, cuando falta todo',
      // Raises every lower minimum to 1,000,000, so that nearly everything counts as short. The
      // change stays in the database, which is why this task comes last: the plain suggestion at
      // the top must see the ordinary minimums. Run again, the WHERE finds nothing to change.
      preparar: () =>
        ejecutar(db, sql`UPDATE productos SET stock_minimo = 1000000 WHERE stock_minimo < 1000000`),
      hacer: () => dueno.get('/compras/sugerido'),
    },
  ];
}

/** Two suppliers whose lists hold the whole catalogue. */
function ofrecerTodo(db: Base): void {
  transaccion(db, () => {
    // The two lowest supplier ids, in one transaction, so that a list is not left without its
    // items if something fails.
    for (const proveedorId of columna<number>(db, sql`SELECT id FROM proveedores ORDER BY id LIMIT 2`)) {
      // The list goes in first because its items need the new id. Its renglones equals the number
      // of variants, one item for each.
      const { id } = ejecutar(
        db,
        sql`INSERT INTO proveedor_listas (proveedor_id, archivo, fecha, renglones)
            SELECT ${proveedorId}, 'lista.xlsx', ${haceDias(0)}, COUNT(*) FROM variantes`,
      );
      // The supplier's id is added to the cost, so the two offers differ: an article that costs
      // 1,000 is offered at 1,001 by supplier 1 and at 1,002 by supplier 2.
      ejecutar(
        db,
        sql`INSERT INTO proveedor_lista_items (lista_id, proveedor_id, fila, descripcion, busqueda, costo_centavos, variante_id)
            SELECT ${id}, ${proveedorId}, v.id, p.nombre, normalizar(p.nombre), p.costo_centavos + ${proveedorId}, v.id
            FROM variantes v JOIN productos p ON p.id = v.producto_id`,
      );
    }
  });
}
