/*
 * Covers what the shop spends: orders to suppliers, their delivery and payment, and its running
 * expenses. An order goes from pedir to recibirPedidos, which turns it into a purchase that is
 * either paid on the spot or left on account, and pagarCuentas later settles those accounts.
 * Monthly bills are checked at each opening. Whether something is paid in cash depends on the
 * till, through efectivoEnCaja, so an earlier expense can change how a later one is paid.
 */
import { columna, dato, filas, sql } from '#servidor/db/sql.ts';
import { cuentasProveedores, pagarProveedor } from '#servidor/lib/compras/cuentas.ts';
import { listarCompras, obtenerCompra } from '#servidor/lib/compras/ficha.ts';
import { listarCategorias } from '#servidor/lib/compras/gastos/categorias.ts';
import { crearGasto } from '#servidor/lib/compras/gastos/guardar.ts';
import { crearPedido } from '#servidor/lib/compras/pedidos.ts';
import { guardarProveedor, listarProveedores } from '#servidor/lib/compras/proveedores.ts';
import { recibirCompra } from '#servidor/lib/compras/recibir.ts';
import { MAXIMO_RENGLONES_COMPRA, totalComprado } from '#shared/compras.ts';
import { cuitValido, dentroDe, haceDias } from '#shared/formato.ts';
import type { Ala } from '../ala.ts';
import { persona } from '../gente.ts';
import { quienPuede, type Tienda } from '../tienda.ts';
import { efectivoEnCaja } from './caja.ts';

export const COMPRAS: Ala = {
  preparar(t) {
    conocerProveedores(t);
    deberUnaCompra(t);
  },
  alAbrir: pagarGastosDelMes,
  sucesos: [
    { hacer: pedir, porDia: 1.6 },
    // A wholesaler has somebody who does nothing else.
    { hacer: pedir, porDia: 5, si: 'reparto' },
    { hacer: recibirPedidos, porDia: 2 },
    { hacer: pagarCuentas, porDia: 0.5 },
    { hacer: gastarDeLaCaja, porDia: 0.4 },
  ],
};

// --- Suppliers -----------------------------------------------------------------------------------

/** The first one is always paid late. Of the others, every second gives credit. */
const PAGADO_TARDE = 1;
/**
 * The supplier that pays late has an odd id too, so its deliveries go on account and its debt
 * keeps being renewed.
 */
const daCredito = (proveedorId: number) => proveedorId % 2 === 1;

function conocerProveedores({ azar, db, dueno }: Tienda): void {
  for (const { id } of listarProveedores(db)) {
    const { nombre: contacto, telefono } = persona(azar, 500 + id);
    const sinControl = `30${azar.entre(60_000_000, 71_999_999)}`;
    // Tries the ten possible check digits behind the first ten digits and keeps the one that
    // cuitValido accepts. If none does, cuit stays undefined.
    const cuit = [...'0123456789'].map((digito) => sinControl + digito).find(cuitValido);
    guardarProveedor(db, id, { contacto, telefono, cuit }, dueno.id);
  }
}

/** From before the story begins. */
function deberUnaCompra({ db, dueno }: Tienda): void {
  // Up to six stocked articles that have a cost, two of each. If the supplier has none, there is
  // no old debt.
  const renglones = columna<number>(
    db,
    sql`SELECT v.id FROM productos p JOIN variantes v ON v.producto_id = p.id
        WHERE p.proveedor_id = ${PAGADO_TARDE} AND p.costo_centavos > 0 AND p.controla_stock = 1 ORDER BY v.id LIMIT 6`,
  ).map((varianteId) => ({ varianteId, cantidad: 2 }));
  if (renglones.length === 0) return;
  // Bought 35 days ago and due 5 days ago with nothing paid, so the example opens with an overdue
  // account.
  const aPagar = { pagoCentavos: 0, fecha: dentroDe(-35), vence: dentroDe(-5) };
  recibirCompra(db, { proveedorId: PAGADO_TARDE, renglones, ...aPagar }, dueno.id);
}

/** From the supplier of whom most is running out, unless an order is on its way. */
function pedir(t: Tienda): void {
  const { db } = t;
  // Shared by both queries below, so that the supplier is chosen by the same rule that lists its
  // articles. Goods sold loose are left out, as they are refilled from their bags and not ordered.
  const faltantes = sql`
    FROM productos p JOIN variantes v ON v.producto_id = p.id
    WHERE p.controla_stock = 1 AND v.stock <= p.stock_minimo AND p.suelto_de_variante_id IS NULL`;
  // A supplier with an open order is skipped, which keeps the same shortage from being ordered
  // twice. In SQLite the plus before proveedor_id keeps that term from using an index without
  // changing its value.
  const proveedorId = dato<number>(
    db,
    sql`SELECT p.proveedor_id ${faltantes}
          AND p.proveedor_id IS NOT NULL
          AND NOT EXISTS (SELECT 1 FROM compras WHERE estado = 'pedida' AND +proveedor_id = p.proveedor_id)
        GROUP BY p.proveedor_id ORDER BY COUNT(*) DESC, p.proveedor_id LIMIT 1`,
  );
  if (proveedorId === undefined) return;
  // Four times the minimum, or 1 if there is none, plus whatever was sold beyond the stock: a
  // minimum of 3 with a stock of -2 gives 14. Stock that is still there isn't subtracted.
  const faltan = filas<{ varianteId: number; minimo: number; stock: number }>(
    db,
    sql`SELECT v.id AS varianteId, p.stock_minimo AS minimo, v.stock ${faltantes} AND p.proveedor_id = ${proveedorId}`,
  ).map(({ varianteId, minimo, stock }) => ({
    varianteId,
    cantidad: Math.ceil((minimo * 4 || 1) - Math.min(stock, 0)),
  }));
  const { id: quien } = quienPuede(t, 'proveedores');
  // splice takes the lines out of faltan, so a long list becomes several orders and the loop ends
  // when it is empty.
  while (faltan.length > 0) {
    crearPedido(db, { proveedorId, renglones: faltan.splice(0, MAXIMO_RENGLONES_COMPRA) }, quien);
  }
}

/** An order takes a day or so. Now and then something is missing, or costs a little more. */
function recibirPedidos(t: Tienda): void {
  const { azar, db } = t;
  const conLotes = new Set(columna<number>(db, sql`SELECT id FROM productos WHERE controla_vencimiento = 1`));
  for (const { id, proveedorId, fecha } of listarCompras(db, { estado: 'pedida' })) {
    // Too recent to have arrived; a later run will find it again.
    if (fecha > haceDias(1)) continue;
    // The first line always comes complete, so no delivery is wholly empty. Now and then another
    // line comes with 0, or a cost is 1.5 percent higher.
    const renglones = obtenerCompra(db, id).renglones.map(({ varianteId, productoId, cantidad }, i) => {
      const costo = dato<number>(db, sql`SELECT costo_centavos FROM productos WHERE id = ${productoId}`) ?? 0;
      return {
        varianteId,
        cantidad: i > 0 && azar.pasa(0.04) ? 0 : cantidad,
        costoCentavos: azar.pasa(0.03) ? Math.round(costo * 1.015) : costo,
        // The expiry day is only written down now and then.
        vencimiento: conLotes.has(productoId) && azar.pasa(0.1) ? dentroDe(azar.entre(60, 300)) : null,
      };
    });
    const total = totalComprado(renglones);
    // Without a supplier the id counts as 0, which is even, and the goods are paid for at once.
    const aCredito = daCredito(proveedorId ?? 0);
    const pago = aCredito
      ? { pagoCentavos: 0, vence: dentroDe(azar.elegir([15, 30])) }
      : { medio: medioPara(t, total) };
    // The total includes 21 percent tax. Taking the tax as the difference makes both parts add up
    // in spite of the rounding: 121,000 gives 100,000 and 21,000.
    const neto21Centavos = Math.round(total / 1.21);
    const factura = aCredito
      ? { tipo: 'A', neto21Centavos, iva21Centavos: total - neto21Centavos }
      : { tipo: 'remito' };
    // The id makes the number different for each purchase: 12 gives 14,084, written as 00014084.
    const remito = `000${azar.entre(1, 4)}-${String(14_000 + id * 7).padStart(8, '0')}`;
    recibirCompra(db, { pedidoId: id, renglones, factura, remito, ...pago }, quienPuede(t, 'proveedores').id);
  }
}

function pagarCuentas(t: Tienda): void {
  for (const { proveedorId, saldoCentavos, vencidoCentavos, proximoVence } of cuentasProveedores(t.db)) {
    const seAcerca = vencidoCentavos > 0 || (proximoVence !== null && proximoVence <= dentroDe(4));
    // Half of what is overdue, in steps of 50,000 pesos: 34,000,000 centavos give 15,000,000.
    // Below 10,000,000 it is 0, so this supplier keeps some overdue debt.
    const laMitadDeLoVencido = Math.floor(vencidoCentavos / 10_000_000) * 5_000_000;
    // The others are paid in full once something is overdue or falls due within four days; until
    // then the amount is 0 and they are skipped.
    const importeCentavos = proveedorId === PAGADO_TARDE ? laMitadDeLoVencido : seAcerca ? saldoCentavos : 0;
    if (importeCentavos <= 0) continue;
    pagarProveedor(t.db, proveedorId, { importeCentavos, medio: medioPara(t, importeCentavos) }, t.dueno.id);
  }
}

/** The drawer keeps enough to give change. */
const medioPara = (t: Tienda, centavos: number) =>
  centavos < efectivoEnCaja(t) / 2 ? 'efectivo' : 'transferencia';

// --- Expenses ------------------------------------------------------------------------------------

/** From which day of the month, and about how many pesos. */
const DEL_MES = [
  { categoria: 'Alquiler', dia: 3, pesos: 420_000, aQuien: 'Inmobiliaria del Centro' },
  { categoria: 'Internet y teléfono', dia: 8, pesos: 32_000, aQuien: 'Cooperativa Telefónica' },
  { categoria: 'Luz', dia: 12, pesos: 96_000, aQuien: 'Cooperativa Eléctrica' },
  { categoria: 'Agua', dia: 15, pesos: 18_000, aQuien: 'Obras Sanitarias' },
  { categoria: 'Impuestos y tasas', dia: 20, pesos: 74_000, aQuien: 'Municipalidad' },
];

const DE_LA_CAJA = [
  { categoria: 'Mantenimiento y limpieza', detalle: 'Artículos de limpieza' },
  { categoria: 'Fletes', detalle: 'Flete' },
  { categoria: 'Fletes', detalle: 'Remís' },
  { categoria: 'Otros', detalle: 'Librería' },
  { categoria: 'Otros', detalle: 'Agua y café' },
];

function pagarGastosDelMes(t: Tienda): void {
  const hoy = dentroDe(0);
  const sueldos = t.empleados.map(({ nombre }) => ({
    categoria: 'Sueldos',
    dia: 4,
    pesos: 520_000,
    aQuien: nombre,
  }));
  for (const { dia, pesos, ...gasto } of [...DEL_MES, ...sueldos]) {
    // The first eight characters of the date are the year and month with the closing dash, which
    // sorts before any day of that month. The payee is what tells one bill from another, so
    // salaries are found by each employee's name.
    const pagado = sql`SELECT 1 FROM gastos WHERE activo = 1 AND fecha >= ${hoy.slice(0, 8)} AND a_quien = ${gasto.aQuien}`;
    // Checked by "on or after" the day, so a bill that falls on a day when the shop is closed is
    // paid at the next opening.
    if (Number(hoy.slice(8)) < dia || dato(t.db, pagado)) continue;
    // Pesos times about 100 are centavos, and the spread of 97 to 106 varies the bill: a rent of
    // 420,000 comes to between 407,400 and 445,200 pesos.
    anotar(t, { ...gasto, medio: 'transferencia', importeCentavos: pesos * t.azar.entre(97, 106) });
  }
}

function gastarDeLaCaja(t: Tienda): void {
  const importeCentavos = t.azar.entre(3, 30) * 100_000;
  // From 3,000 to 30,000 pesos, and only if the drawer has it; otherwise the expense doesn't
  // happen.
  if (importeCentavos <= efectivoEnCaja(t)) anotar(t, { ...t.azar.elegir(DE_LA_CAJA), importeCentavos });
}

function anotar<Gasto extends { categoria: string }>({ db, dueno }: Tienda, gasto: Gasto): void {
  // Found by name, so the names in the two lists above have to match the categories in the
  // database; otherwise the expense goes in without a category id.
  const categoriaId = listarCategorias(db).find((c) => c.nombre === gasto.categoria)?.id;
  crearGasto(db, { ...gasto, categoriaId, fecha: dentroDe(0) }, dueno.id);
}
