/*
 * Keeps the catalogue moving: prices go up, shelves are counted, bags are opened to refill what is
 * sold loose, and clothes go out on trial and come back. Each event looks for its own work in the
 * current state of the database and does nothing if there is none. The trials are a pair:
 * prestarPrendas opens them, and volverDePrueba settles the lines, as a return or as a sale
 * through registrar.
 */
import { dato, filas, sql } from '#servidor/db/sql.ts';
import { crearPrueba, listarPruebas, resolverItem } from '#servidor/lib/catalogo/aPrueba.ts';
import { aumentoMasivo } from '#servidor/lib/catalogo/productos/aumento.ts';
import { abrirBolsa } from '#servidor/lib/catalogo/productos/bolsas.ts';
import { aplicarRecuento } from '#servidor/lib/catalogo/recuentos/aplicar.ts';
import { contar } from '#servidor/lib/catalogo/recuentos/contar.ts';
import { crearRecuento, delSector, ORDEN_DE_GONDOLA } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { leerStock } from '#servidor/lib/catalogo/stock.ts';
import { haceDias } from '#shared/formato.ts';
import type { Ala } from '../ala.ts';
import { quienPuede, type Tienda } from '../tienda.ts';
import { llenarCanasto, registrar } from '../venta.ts';

export const CATALOGO: Ala = {
  sucesos: [
    { hacer: aumentarPrecios, porDia: 0.3 },
    { hacer: contarEstante, porDia: 0.04 },
    { hacer: abrirBolsas, porDia: 2, si: 'alimento_suelto' },
    { hacer: prestarPrendas, porVenta: 0.03, si: 'a_prueba' },
    { hacer: volverDePrueba, porVenta: 0.03, si: 'a_prueba' },
  ],
};

/** One supplier after another sends a new price list. */
function aumentarPrecios({ azar, db, dueno, negocio }: Tienda): void {
  // Picks the supplier whose latest price change is the oldest, provided it is over 45 days ago.
  // One article repriced since then is enough to make the whole supplier wait.
  const proveedorId = dato<number>(
    db,
    sql`SELECT proveedor_id FROM productos WHERE proveedor_id IS NOT NULL
        GROUP BY proveedor_id HAVING MAX(precio_actualizado) < ${haceDias(45)}
        ORDER BY MAX(precio_actualizado) LIMIT 1`,
  );
  if (proveedorId === undefined) return;
  const porcentaje = azar.elegir([2.5, 3, 3.5, 4]);
  const { redondeo = 'cincuenta' } = negocio;
  aumentoMasivo(db, { porcentaje, proveedorId, redondeo, incluirCosto: true }, dueno.id, true);
}

/** Somebody counts a shelf, and here and there something is missing. */
function contarEstante(t: Tienda): void {
  const { azar, db } = t;
  const { id: categoriaId } = azar.elegir(filas<{ id: number }>(db, sql`SELECT id FROM categorias`));
  const { id: quien } = quienPuede(t, 'productos');
  const recuento = crearRecuento(db, { categoriaId }, quien);
  const { id } = recuento;
  const aContar = filas<{ varianteId: number; sistema: number }>(
    db,
    sql`SELECT v.id AS varianteId, v.stock AS sistema ${delSector(recuento)} ORDER BY ${ORDEN_DE_GONDOLA} LIMIT 40`,
  );
  for (const { varianteId, sistema } of aContar) {
    // About one article in eight is short by one or two. The floor at zero also covers a stock
    // that is already negative.
    const hay = Math.max(0, sistema - (azar.pasa(0.12) ? azar.entre(1, 2) : 0));
    contar(db, id, { varianteId, cantidad: hay, modo: 'fijar' });
  }
  // With no articles in the category there is nothing to apply.
  if (aContar.length > 0) aplicarRecuento(db, id, {}, quien);
}

function abrirBolsas(t: Tienda): void {
  // Loose goods at or below their minimum, as long as a whole closed bag is in stock to open.
  const vacios = filas<{ id: number }>(
    t.db,
    sql`SELECT p.id FROM productos p
        JOIN variantes v ON v.producto_id = p.id JOIN variantes bolsa ON bolsa.id = p.suelto_de_variante_id
        WHERE v.stock <= p.stock_minimo AND bolsa.stock >= 1`,
  );
  for (const { id } of vacios) abrirBolsa(t.db, id, 1, quienPuede(t, 'productos').id);
}

function prestarPrendas(t: Tienda): void {
  const { azar, db } = t;
  // Only what is really on the shelf can be lent, and one of each, whatever quantity the basket
  // had.
  const items = llenarCanasto(t, 2)
    .filter(({ varianteId }) => leerStock(db, varianteId) >= 1)
    .map(({ varianteId }) => ({ varianteId, cantidad: 1 }));
  if (items.length === 0) return;
  const { nombre: cliente, telefono } = azar.elegir(t.clientes);
  crearPrueba(db, { cliente, telefono, horas: 48, items }, quienPuede(t, 'ventas').id);
}

function volverDePrueba(t: Tienda): void {
  // With no open trial, prueba is undefined and the loop runs over an empty list.
  const [prueba] = listarPruebas(t.db).abiertas;
  const quien = quienPuede(t, 'ventas');
  // Lines already settled are passed over, so one trial can be closed in several visits.
  for (const { id, varianteId, cantidad } of prueba?.items.filter((i) => i.estado === 'afuera') ?? []) {
    // Half come back; the others are sold, and pruebaItemId ties the sale to the line on trial.
    if (t.azar.pasa(0.5)) resolverItem(t.db, id, 'devuelta', quien.id);
    else registrar(t, quien, { items: [{ varianteId, cantidad, pruebaItemId: id }] });
  }
}
