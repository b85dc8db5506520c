/*
 * Fills an example shop's days with what happens around its plain sales: promotions, voided sales,
 * exchanges, vouchers, reservations, orders and quotes. VENTAS pairs these functions with their
 * expected rates, and the day's scheduler decides how often and when each runs. State is passed on
 * through the database: what follows up on a reservation, an order or a quote reads back what
 * earlier happenings stored, and does nothing if there is none. Whatever ends as a sale goes
 * through registrar, with choices drawn from the shop's seeded chance.
 */
import { filas, sql } from '#servidor/db/sql.ts';
import { cajaAbierta } from '#servidor/lib/caja/caja.ts';
import { nombreVariante, primeraVariante } from '#servidor/lib/catalogo/variantes.ts';
import { anularVenta } from '#servidor/lib/ventas/anular.ts';
import { cambiarEstadoEncargo, guardarEncargo, listarEncargos } from '#servidor/lib/ventas/encargos.ts';
import { listarVentas } from '#servidor/lib/ventas/ficha.ts';
import { crearPresupuesto, listarPresupuestos } from '#servidor/lib/ventas/presupuestos.ts';
import { guardarPromocion } from '#servidor/lib/ventas/promociones.ts';
import { cancelarSena, crearSena, extenderSena, listarSenas, pagarSena } from '#servidor/lib/ventas/senas.ts';
import { emitirVale, listarVales } from '#servidor/lib/ventas/vales.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import type { Ala } from '../ala.ts';
import { precioRedondo } from '../lista.ts';
import { elegirArticulo, quienPuede, type Tienda } from '../tienda.ts';
import { conParte, cotizar, leerPrecio, llenarCanasto, registrar } from '../venta.ts';

/**
 * The rates of a pair have to fit each other. An order needs three changes of state and then an
 * ending, four steps, and 0.07 against 0.02 gives each about 3.5, so some remain under way.
 */
export const VENTAS: Ala = {
  preparar: armarPromociones,
  sucesos: [
    { hacer: anularVentaDeHoy, porVenta: 0.006 },
    { hacer: cambiarPrenda, porVenta: 0.05, si: 'cambios_devoluciones' },
    { hacer: regalarVale, porVenta: 0.012, si: 'vales_regalo' },
    { hacer: gastarVale, porVenta: 0.03, si: 'vales_regalo' },
    { hacer: reservarPrendas, porVenta: 0.04, si: 'senas_apartados' },
    { hacer: seguirReserva, porVenta: 0.05, si: 'senas_apartados' },
    { hacer: anotarEncargo, porVenta: 0.02, si: 'encargos' },
    { hacer: seguirEncargo, porVenta: 0.07, si: 'encargos' },
    { hacer: presupuestar, porDia: 0.8, si: 'presupuestos' },
    { hacer: venderPresupuesto, porDia: 0.4, si: 'presupuestos' },
  ],
};

/** With what sells most and earns enough, so that they show in the tickets. */
function armarPromociones({ db, funciones, articulos, dueno }: Tienda): void {
  if (!funciones.has('promociones')) return;
  // Sorting a copy leaves the shop's own list in its order. The rank has to survive into the
  // query, which gets the ids as a JSON array.
  const masVendidos = articulos.toSorted((a, b) => b.peso - a.peso).map((a) => a.varianteId);
  // The key of json_each is the position in the array, so ordering by it keeps the best sellers
  // first, and DISTINCT folds the variants of one product together. The margin bears the largest
  // discount: a price above 1.25 times the cost, less 20 %, still stays above the cost, as 1.25 ×
  // 0.8 = 1.
  const [uno, dos, tres, cuatro] = filas<{ id: number; precio: number }>(
    db,
    sql`SELECT DISTINCT p.id, p.precio_centavos / 100 AS precio
        FROM json_each(${JSON.stringify(masVendidos.slice(0, 80))}) elegida
        JOIN variantes v ON v.id = elegida.value JOIN productos p ON p.id = v.producto_id
        WHERE p.unidad = 'u' AND p.pack_variante_id IS NULL
          AND p.precio_centavos > p.costo_centavos * 1.25 AND p.controla_stock = 1
        ORDER BY elegida.key LIMIT 4`,
  );
  // All or nothing: with fewer than four suitable products no promotion is written.
  if (!uno || !dos || !tres || !cuatro) return;
  // Prices are worked out in pesos and stored in centavos. Two products of 1000 and 2000 make a
  // combo of 2700 before rounding, and the last × 100 turns pesos into centavos.
  const promociones = [
    {
      nombre: 'La segunda, 20 % menos',
      tipo: 'segunda',
      porcentaje: 20,
      productos: [{ productoId: uno.id }],
    },
    {
      nombre: 'Llevando 3 sale menos',
      tipo: 'cantidad',
      lleva: 3,
      precioCentavos: precioRedondo(dos.precio * 0.9) * 100,
      productos: [{ productoId: dos.id }],
    },
    {
      nombre: 'Combo de la semana',
      tipo: 'combo',
      precioCentavos: precioRedondo((tres.precio + cuatro.precio) * 0.9) * 100,
      productos: [{ productoId: tres.id }, { productoId: cuatro.id }],
    },
  ];
  for (const promocion of promociones) guardarPromocion(db, null, promocion, dueno.id);
}

function anularVentaDeHoy(t: Tienda): void {
  const { azar, db } = t;
  const deHoy = listarVentas(db, { cajaId: cajaAbierta(db)?.id, limite: 5 });
  // Sales with a returned line are left out, and so is what was paid by other means than cash. A
  // sale without payments passes, because every holds for an empty list.
  const sueltas = deHoy.filter(
    (v) =>
      v.estado === 'cerrada' &&
      v.pagos.every((p) => p.medio === 'efectivo') &&
      v.renglones.every((r) => !r.devolucion && !r.devueltoCantidad),
  );
  if (sueltas.length === 0) return;
  const motivo = azar.elegir(['Se arrepintió', 'Se marcó otro artículo', 'No le alcanzó la plata']);
  anularVenta(db, azar.elegir(sueltas).id, motivo, quienPuede(t, 'ventas').id);
}

/** One article comes back, and mostly another one goes out; what is left over becomes a voucher. */
function cambiarPrenda(t: Tienda): void {
  const { azar, db } = t;
  const recientes = listarVentas(db, { desde: haceDias(20), limite: 40 }).filter(
    (v) => v.estado === 'cerrada',
  );
  // Skipping lines that are returns, or that had something returned, keeps one article from coming
  // back twice.
  const cambiables = recientes.flatMap((v) =>
    v.renglones.filter((r) => !r.devolucion && !r.devueltoCantidad),
  );
  if (cambiables.length === 0) return;
  const { id, varianteId } = azar.elegir(cambiables);
  // One unit comes back, however many the line sold, and devuelveItemId ties it to that line.
  const vuelve = { varianteId, cantidad: 1, devuelveItemId: id };
  registrar(t, quienPuede(t, 'ventas'), { items: [vuelve, ...(azar.pasa(0.8) ? llenarCanasto(t, 1) : [])] });
}

function regalarVale(t: Tienda): void {
  const { azar, db, funciones } = t;
  // The figures are thousands of pesos: 20 × 100,000 is 2,000,000 centavos, or 20,000 pesos.
  const importeCentavos = azar.elegir([20, 30, 50, 80]) * 100_000;
  const cliente = azar.elegir(t.clientes).nombre;
  emitirVale(
    db,
    funciones,
    { tipo: 'regalo', importeCentavos, medio: 'debito', cliente, meses: 6 },
    t.dueno.id,
  );
}

function gastarVale(t: Tienda): void {
  const vales = listarVales(t.db).filter((v) => !v.vencido);
  if (vales.length === 0) return;
  const { codigo, saldoCentavos } = t.azar.elegir(vales);
  const items = llenarCanasto(t, 1.5);
  // The basket is quoted before it is registered, because the voucher's part has to be set against
  // a known total.
  const total = cotizar(t, items);
  registrar(t, quienPuede(t, 'ventas'), {
    items,
    pagos: conParte(total, { medio: 'vale', codigo, importeCentavos: saldoCentavos }),
  });
}

function reservarPrendas(t: Tienda): void {
  const { azar, db, funciones } = t;
  const { nombre: cliente, telefono } = azar.elegir(t.clientes);
  const items = llenarCanasto(t, 1.4);
  // Thirty percent, rounded to whole thousands of pesos. A total of 1,234,000 centavos gives
  // 370,200 and so 400,000; one of 120,000 gives 36,000, which rounds to 0 and falls back to the
  // minimum of 100,000.
  const senaCentavos = Math.round((cotizar(t, items) * 0.3) / 100_000) * 100_000 || 100_000;
  const datos = { cliente, telefono, dias: azar.elegir([15, 30]), items, medio: 'efectivo', senaCentavos };
  crearSena(db, funciones, datos, quienPuede(t, 'ventas').id);
}

function seguirReserva(t: Tienda): void {
  const { azar, db, funciones } = t;
  const reservas = listarSenas(db).filter((s) => s.fecha < haceDias(4));
  if (reservas.length === 0) return;
  const { id, items, totalCentavos, pagadoCentavos, faltaCentavos } = azar.elegir(reservas);
  const quien = quienPuede(t, 'ventas');
  // The weights add up to 100, so they read as percentages. Someone drawn to pay who owes nothing
  // more falls through to the last branch and takes the goods.
  const que = azar.segun({ retirar: 60, pagar: 22, extender: 10, cancelar: 8 });
  if (que === 'extender') extenderSena(db, id, 7, quien.id);
  else if (que === 'cancelar') cancelarSena(db, funciones, id, { devolver: azar.pasa(0.5) }, quien.id);
  else if (que === 'pagar' && faltaCentavos > 0) {
    // Rounding up keeps the payment above zero even when a single centavo is owed.
    const importeCentavos = Math.ceil(faltaCentavos / 2);
    pagarSena(db, funciones, id, { medio: 'transferencia', importeCentavos }, quien.id);
  } else {
    // Each line carries the id of the reserved one that it fulfils, and what was already paid
    // enters as a payment that refers to the reservation.
    registrar(t, quien, {
      items: items.map(({ id: senaItemId, varianteId, cantidad }) => ({ varianteId, cantidad, senaItemId })),
      pagos: conParte(totalCentavos, { medio: 'sena', refId: id, importeCentavos: pagadoCentavos }),
    });
  }
}

/** Something that the shop has to get, with a deposit or without. */
function anotarEncargo(t: Tienda): void {
  const { azar, db, funciones } = t;
  const { nombre: cliente, telefono } = azar.elegir(t.clientes);
  const { productoId, etiqueta } = nombreVariante(db, elegirArticulo(t).varianteId);
  // The repeated zero makes half of the orders come without a deposit; the others leave 5,000 or
  // 10,000 pesos.
  guardarEncargo(
    db,
    null,
    {
      cliente,
      telefono,
      descripcion: etiqueta,
      cantidad: String(azar.entre(1, 4)),
      producto_id: productoId,
      llega: dentroDe(azar.entre(3, 12)),
      sena_centavos: azar.elegir([0, 0, 500_000, 1_000_000]),
      medio: azar.elegir(['efectivo', 'transferencia']),
    },
    quienPuede(t, 'encargos').id,
    funciones,
  );
}

/**
 * The state that follows each one. After avisado there is no next: the order ends, delivered,
 * cancelled or sold.
 */
const SIGUE = { pendiente: 'pedido', pedido: 'llego', llego: 'avisado' } as const;

function seguirEncargo(t: Tienda): void {
  const { azar, db } = t;
  const encargos = listarEncargos(db);
  if (encargos.length === 0) return;
  const { id, estado, productoId, senaCentavos } = azar.elegir(encargos);
  const quien = quienPuede(t, 'encargos');
  // An order knows its product but not a size or colour, so the first variant stands for it.
  const varianteId = productoId === null ? undefined : primeraVariante(db, productoId);
  if (estado === 'pendiente' || estado === 'pedido' || estado === 'llego') {
    cambiarEstadoEncargo(db, id, SIGUE[estado], quien.id);
  } else if (senaCentavos === 0 || varianteId === undefined) {
    // Without a deposit to settle, or without a variant to sell, the order ends by its state alone
    // and no sale is registered.
    cambiarEstadoEncargo(db, id, azar.pasa(0.9) ? 'entregado' : 'cancelado', quien.id);
  } else {
    const items = [{ varianteId, cantidad: 1 }];
    const pagos = conParte(cotizar(t, items), {
      medio: 'sena_encargo',
      refId: id,
      importeCentavos: senaCentavos,
    });
    registrar(t, quien, { items, pagos });
  }
}

function presupuestar(t: Tienda): void {
  const { azar, db } = t;
  const { id: clienteId, nombre: cliente, telefono } = azar.elegir(t.clientes);
  // The quote keeps the price of its day in each line, and venderPresupuesto later sells at that
  // price.
  const items = llenarCanasto(t, 5).map((item) => ({
    ...item,
    precioUnitarioCentavos: leerPrecio(db, item.varianteId).precio,
  }));
  crearPresupuesto(db, { clienteId, cliente, telefono, dias: azar.elegir([7, 15]), items }, t.dueno.id, true);
}

function venderPresupuesto(t: Tienda): void {
  const abiertos = listarPresupuestos(t.db).filter((p) => !p.vencido);
  if (abiertos.length === 0) return;
  const { id: presupuestoId, items } = t.azar.elegir(abiertos);
  registrar(t, quienPuede(t, 'ventas'), {
    presupuestoId,
    items: items.map(({ varianteId, cantidad, precioCentavos }) => ({
      varianteId,
      cantidad,
      precioUnitarioCentavos: precioCentavos,
    })),
  });
}
