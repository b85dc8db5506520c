/*
 * Keeps the shop supplied with suppliers' price lists, made from its own products and costs. On
 * opening, the dates of the stored lists decide whether a new one is due, so opening again soon
 * after adds nothing. Usual suppliers take turns, and the previous list is applied before the next
 * is loaded; two outside suppliers have theirs loaded without being applied here. All of them go
 * through `cargar`, which builds a sheet and passes it through the import's analysis before saving
 * it.
 */
import { dato, filas, type Sql, sql } from '#servidor/db/sql.ts';
import type { Fila } from '#servidor/lib/archivos/planilla/index.ts';
import { obtenerOCrearProveedor } from '#servidor/lib/catalogo/catalogos.ts';
import { analizarFilasCompra } from '#servidor/lib/compras/importacionCompras/analisis.ts';
import { aplicarLista, cambiosDeCosto } from '#servidor/lib/compras/listasProveedor/aplicar.ts';
import { guardarLista } from '#servidor/lib/compras/listasProveedor/listas.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { deCorrido } from '#servidor/lib/nucleo/trabajo.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import { redondearPrecio } from '#shared/redondeos.ts';
import type { Ala } from '../ala.ts';
import type { Tienda } from '../tienda.ts';

export const LISTAS: Ala = {
  alAbrir(t) {
    if (!t.funciones.has('listas_proveedor')) return;
    recibirLista(t);
    escucharAOtros(t);
  },
  sucesos: [],
};

/** What a supplier sells as such: no packs, kits, loose goods or work. */
const SE_COMPRA = sql`
  p.activo = 1 AND p.controla_stock = 1 AND p.costo_centavos > 0 AND p.suelto_de_variante_id IS NULL`;

/**
 * Usual means that some product names the supplier, which keeps an outsider's newer list from
 * being taken for the latest here.
 */
const DE_LOS_HABITUALES = sql`proveedor_id IN (SELECT proveedor_id FROM productos)`;

/** Every ten days one of the usual suppliers sends its new prices. The latest list always waits to be looked at. */
function recibirLista(t: Tienda): void {
  const { azar, db } = t;
  const [ultima] = filas<{ proveedorId: number; fecha: string }>(
    db,
    sql`SELECT proveedor_id AS proveedorId, fecha FROM proveedor_listas WHERE ${DE_LOS_HABITUALES} ORDER BY id DESC LIMIT 1`,
  );
  if (ultima && ultima.fecha > haceDias(10)) return;
  if (ultima) aplicar(t, ultima.proveedorId);
  // A supplier without a list has a null MAX(id), which SQLite sorts first; then comes the one
  // whose latest list is oldest. Among those without one, the supplier with most products goes
  // ahead.
  const proveedorId = dato<number>(
    db,
    sql`SELECT proveedor_id FROM productos p WHERE ${SE_COMPRA} AND proveedor_id IS NOT NULL GROUP BY proveedor_id
        ORDER BY (SELECT MAX(id) FROM proveedor_listas WHERE proveedor_id = p.proveedor_id), COUNT(*) DESC LIMIT 1`,
  );
  if (proveedorId === undefined) return;
  const suba = azar.elegir([1.03, 1.04, 1.05]);
  // Products whose id is a multiple of 4 keep their cost, so the list mixes unchanged lines with
  // rises of one common rate.
  cargar(t, proveedorId, sql`p.proveedor_id = ${proveedorId}`, (productoId) =>
    productoId % 4 === 0 ? 1 : suba,
  );
}

/**
 * Takes over just the costs that went up, for products that already have a price. The suggested
 * price is rounded the shop's way, or to 'cincuenta' if it has none set.
 */
function aplicar({ db, dueno, negocio }: Tienda, proveedorId: number): void {
  const elegidos = deCorrido(cambiosDeCosto(db, proveedorId))
    .filter(
      (cambio) => cambio.costoNuevoCentavos > cambio.costoActualCentavos && cambio.precioActualCentavos > 0,
    )
    .map(({ productoId, precioSugeridoCentavos }) => ({
      productoId,
      costo: true,
      precioCentavos: redondearPrecio(precioSugeridoCentavos, negocio.redondeo ?? 'cincuenta'),
    }));
  if (elegidos.length > 0) aplicarLista(db, proveedorId, elegidos, dueno.id);
}

/** Two who would like to sell here: one leaves its list every month, the other quotes when its last quote ran out. */
function escucharAOtros(t: Tienda): void {
  const { azar, db, dueno } = t;
  // Drawn anew for each product, from 0.92 to 1.08, so the rival is cheaper on some and dearer on
  // others.
  const parecido = () => azar.entre(92, 108) / 100;
  const rival = obtenerOCrearProveedor(db, 'Mayorista El Puente', dueno.id);
  const cotiza = obtenerOCrearProveedor(db, 'Comercial Tres Arroyos', dueno.id);
  const sinLista = (id: number, vigente: Sql) =>
    !dato(db, sql`SELECT 1 FROM proveedor_listas WHERE proveedor_id = ${id} AND ${vigente}`);
  if (sinLista(rival, sql`fecha > ${haceDias(30)}`)) cargar(t, rival, sql`p.id % 2 = 1`, parecido);
  // The comparison is strict: a quote whose last day is today counts as run out. Each new one
  // lasts 20 days, which sets the rhythm.
  if (sinLista(cotiza, sql`vale_hasta > ${dentroDe(0)}`)) {
    cargar(t, cotiza, sql`p.id % 5 = 1`, parecido, { tipo: 'presupuesto', valeHasta: dentroDe(20) });
  }
}

/** A sheet with those products at today's cost times `por`, and a few presentations that the shop doesn't sell. */
function cargar(
  { db, dueno }: Tienda,
  proveedorId: number,
  cuales: Sql,
  por: (productoId: number) => number,
  queEs: Campos = {},
): void {
  // Grouping with MIN(codigo) gives one line to a product with several codes; one without a code
  // is left out by the join.
  const articulos = filas<{ id: number; nombre: string; costo: number; codigo: string }>(
    db,
    sql`SELECT p.id, p.nombre, p.costo_centavos AS costo, MIN(c.codigo) AS codigo
        FROM productos p JOIN variantes v ON v.producto_id = p.id JOIN codigos c ON c.variante_id = v.id
        WHERE ${SE_COMPRA} AND ${cuales} GROUP BY p.id ORDER BY p.id`,
  );
  if (articulos.length === 0) return;
  const renglones = articulos.flatMap(({ id, nombre, costo, codigo }, i): Fila[] => {
    // Rounds in centavos and then turns to pesos: 123450 × 1.04 is 128388, written as 1283.88.
    const pesos = Math.round(costo * por(id)) / 100;
    const suyo = [`${proveedorId}-${1000 + id}`, codigo, nombre.toUpperCase(), pesos];
    // The 4th, 16th, 28th product and so on bring a second line with its own code and no EAN, so
    // no barcode ties it to a product. Six units go at five times the price: 1283.88 becomes 6419.
    return i % 12 === 3
      ? [suyo, [`${suyo[0]}B`, null, `${suyo[2]} ECONÓMICO X 6`, Math.round(pesos * 5)]]
      : [suyo];
  });
  const hoja = [['Código', 'EAN', 'Descripción', 'Precio'], ...renglones];
  const archivo = `Precios ${dentroDe(0)}.xlsx`;
  // The analysis comes first because it gives the id under which the list is then saved.
  const { id, encabezados } = deCorrido(
    analizarFilasCompra(db, { filas: hoja, archivo, proveedorId, lista: true }),
  );
  // Spreading the array gives an object keyed by column position, from 0 up, with the field
  // recognised for that column.
  const mapeo = { ...encabezados.map(({ campo }) => campo) };
  deCorrido(guardarLista(db, { id, mapeo, ...queEs }, dueno.id));
}
