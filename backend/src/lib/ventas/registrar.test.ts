/*
 * Vitest checks of registering sales from the outside: each test sends requests through vender, or
 * through registrarVentaDeCaja, and compares the returned sale, the refusal text or rows read
 * straight from the database. The base and two products are rebuilt before each test, so numbers
 * and ids start over and the tests can write literal ones such as product 1 or till 1. Between
 * them they cover the arithmetic of totals and payments, refusals that must undo everything, what
 * a cashier may charge, repeated sends and sales booked after having been made without connection.
 */
import { beforeEach, expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, unica } from '#pruebas/catalogo.ts';
import { CAJERO, foto, rechazo, vender } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, dato, ejecutar, filas, sql } from '../../db/sql.ts';
import { cajaAbierta } from '../caja/caja.ts';
import { leerStock } from '../catalogo/stock.ts';
import { guardarCliente } from '../clientes/guardar.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import type { Campos } from '../nucleo/entrada.ts';
import { conPuesto } from '../nucleo/peticion.ts';
import { obtenerUsuario } from '../nucleo/usuarios.ts';
import { registrarVentaDeCaja } from './deCaja.ts';
import { listarVentas } from './ficha.ts';
import { crearPresupuesto } from './presupuestos.ts';
import { guardarPromocion } from './promociones.ts';

let db: Base;
/**
 * Variant ids, not product ids: sale lines and stock go by variant, while promotions and price
 * lists go by product.
 */
let alfajor: number;
let cable: number;

beforeEach(() => {
  db = baseConDueno();
  // Must stay the first product created, since tests below write productoId 1, varianteId 1 and
  // producto_id 1 for it.
  alfajor = unica(
    producto(db, 'Alfajor', { precioCentavos: 1000_00, costoCentavos: 600_00, stockInicial: 10 }),
  );
  // Sold by the metre at a price of 333 centavos, so that fractions of a unit and rounding come
  // into play.
  cable = unica(producto(db, 'Cable', { precioCentavos: 333, unidad: 'm', stockInicial: 100 }));
});

test('a sale keeps what was charged, moves the stock and lands in a till opened on the spot', () => {
  // A negative surcharge is a discount: whoever pays in cash pays 10% less of the part that they
  // settle in cash.
  guardarAjuste(db, 'medios_pago', [{ id: 'efectivo', recargo: -10 }]);
  guardarPromocion(
    db,
    null,
    { nombre: '2x1', tipo: 'nxm', lleva: 2, paga: 1, productos: [{ productoId: 1 }] },
    AUTOR,
  );
  // The cable comes to 2.5 × 333 = 832.5, rounded to 833, less its own 33 = 800. With three
  // alfajores the subtotal is 3008_00; one 2x1 takes 1000_00 and the discount 800_00, which leaves
  // 1208_00. The payments state amounts before surcharges, so 1000_00 + 208_00 cover it exactly.
  const venta = vender(db, {
    items: [
      { varianteId: alfajor, cantidad: 3 },
      { varianteId: cable, cantidad: 2.5, descuentoCentavos: 33 },
    ],
    descuentoCentavos: 800_00,
    pagos: [
      { medio: 'credito', importeCentavos: 1000_00, cuotas: 6 },
      { medio: 'efectivo', importeCentavos: 200_00 + 800, recibidoCentavos: 500_00 },
    ],
    cliente: ' ana  paz ',
  });

  // Credit in six instalments adds 15%, 150_00; cash takes 10% off 208_00, 20_80, and so charges
  // 187_20. Change is counted from the reduced amount: 500_00 − 187_20 = 312_80. The subtotal
  // keeps the line discount inside it, while the promotion and the general discount stand apart.
  expect(venta).toMatchObject({
    numero: 1,
    cliente: 'ANA PAZ',
    subtotalCentavos: 3000_00 + 800,
    promos: [{ nombre: '2x1', veces: 1, descuentoCentavos: 1000_00 }],
    descuentoCentavos: 800_00,
    recargoCentavos: 150_00 - 20_80,
    totalCentavos: 1200_00 + 800 + 150_00 - 20_80,
    pagos: [
      { medio: 'credito', cobradoCentavos: 1150_00, cuotas: 6, vueltoCentavos: 0 },
      { medio: 'efectivo', cobradoCentavos: 187_20, recibidoCentavos: 500_00, vueltoCentavos: 312_80 },
    ],
  });
  // The free unit of the promotion leaves the stock too: 10 − 3 = 7, and 100 − 2.5 = 97.5.
  expect([leerStock(db, alfajor), leerStock(db, cable)]).toEqual([7, 97.5]);
  expect(cajaAbierta(db)).toMatchObject({ id: 1, automatica: 1 });
  // The list must give back the very same shape as the registration does, and a limit of 0 doesn't
  // empty it.
  expect(listarVentas(db, { cajaId: 1, limite: 0 })).toEqual([venta]);
});

// The cases run one after another on the same base, so each also shows that the one before it left
// the data usable.
test('what it refuses leaves nothing behind, not even the till that it opened', () => {
  const items = [{ varianteId: 1, cantidad: 1 }];
  // Takes unknown so that amounts out of range can be sent as a request could bring them.
  const efectivo = (importeCentavos: unknown) => ({ items, pagos: [{ medio: 'efectivo', importeCentavos }] });
  const linea = (campos: Campos) => ({ items: [{ varianteId: 1, cantidad: 1, ...campos }] });
  // Each entry breaks one rule, and the text pins which check speaks first. A price of 1e11 passes
  // its own check, but times 1e5 units it comes to 1e16, more than a number holds exactly, and the
  // refusal then names the quantity. An unknown means such as 'cheque' counts for nothing: with
  // one centavo in cash, 999,99 of 1000,00 is still missing.
  const casos: [Campos, string][] = [
    [{ items: 'nada' }, 'La venta está vacía. Pasá el lector por un {producto} o buscalo por el nombre.'],
    [
      linea({ varianteId: 99 }),
      'No encontramos ese {producto}. Puede que alguien lo haya cambiado. Actualizá la pantalla.',
    ],
    [linea({ cantidad: 0.0001 }), 'Revisá la cantidad de Alfajor.'],
    [linea({ cantidad: 100_001 }), 'Revisá la cantidad de Alfajor.'],
    [linea({ cantidad: 1.5 }), 'Alfajor se vende por unidad. Escribí una cantidad sin decimales.'],
    [linea({ precioUnitarioCentavos: -1 }), 'Revisá el precio de Alfajor.'],
    [linea({ precioUnitarioCentavos: 1e11 + 1 }), 'Revisá el precio de Alfajor.'],
    [linea({ precioUnitarioCentavos: 1e11, cantidad: 1e5 }), 'Revisá la cantidad de Alfajor.'],
    [linea({ descuentoCentavos: 'x' }), 'Revisá el descuento de Alfajor.'],
    [
      { ...efectivo(1), ...linea({ pruebaItemId: 99 }) },
      'Alfajor ya no figura como prenda a prueba. Sacala de la venta y pasala de nuevo con el lector.',
    ],
    [{ items, descuentoCentavos: 'x' }, 'Revisá el descuento.'],
    [efectivo(999_99), 'Falta cobrar una parte. Faltan $ 0,01.'],
    [
      efectivo(1000_01),
      'Los pagos suman más que el total. Si te pagaron de más en efectivo, ponelo en "Pagó con" y te calculamos el vuelto.',
    ],
    [efectivo(2 ** 60), 'Revisá los importes del cobro.'],
    [
      { items, pagos: [{ medio: 'tienda', importeCentavos: 1000_00 }] },
      'Ese medio de pago no está habilitado.',
    ],
    [
      { items, pagos: [{ medio: 'cheque', importeCentavos: 1000_00 }, ...efectivo(1).pagos] },
      'Falta cobrar una parte. Faltan $ 999,99.',
    ],
    [
      { items, clienteId: 99, cliente: 'Ana' },
      'No encontramos ese cliente. Puede que alguien lo haya cambiado. Actualizá la pantalla.',
    ],
    [{ items, pedidoId: 4 }, 'Ese pedido ya se entregó o se canceló. Buscalo en Pedidos.'],
  ];
  // One snapshot serves the whole list, since whatever a refused sale wrote would still show in
  // the comparison at the end.
  const antes = foto(db);
  for (const [entrada, esperado] of casos) expect(rechazo(() => vender(db, entrada))).toBe(esperado);
  expect(foto(db)).toBe(antes);
});

test('a request can say nothing that only the system may say', () => {
  // The date and the offline mark are read from the options that the calling code passes, never
  // from the request, so the same names sent among its fields change nothing.
  const venta = vender(db, {
    items: [{ varianteId: alfajor, cantidad: 1 }],
    fecha: '2001-01-01T00:00:00.000Z',
    sinConexion: true,
    desdeTienda: true,
  });
  expect(venta.sinConexion).toBe(false);
  // A range instead of an exact time, as the clock moves on between the registration and the
  // check.
  expect(Date.now() - Date.parse(venta.fecha)).toBeLessThan(60_000);
});

test('a seller without the right charges only prices and lists that somebody else has settled', () => {
  // A second list, not the principal one, at 700_00 for the alfajor against its usual 1000_00.
  const mayorista = ejecutar(
    db,
    sql`INSERT INTO listas_precio (nombre, principal, orden, activo) VALUES ('Mayorista', 0, 9, 1)`,
  ).id;
  ejecutar(
    db,
    sql`INSERT INTO precios (producto_id, lista_id, precio_centavos) VALUES (1, ${mayorista}, 70000)`,
  );
  const ana = guardarCliente(db, null, { nombre: 'Ana Paz', listaId: mayorista }, AUTOR).id;
  const gratis = unica(producto(db, 'Bolsa', {}));
  // The owner settles 800_00 in a quote, which is what later lets a cashier charge that price.
  const { id: presupuestoId } = crearPresupuesto(
    db,
    { items: [{ varianteId: alfajor, cantidad: 1, precioUnitarioCentavos: 800_00 }] },
    AUTOR,
    true,
  ).presupuesto;
  const items = [{ varianteId: alfajor, cantidad: 1 }];
  const a800 = { items: [{ varianteId: alfajor, cantidad: 1, precioUnitarioCentavos: 800_00 }] };
  // Sells with the cashier's rights and gives back just the total, which tells which price was
  // applied.
  const cajero = (entrada: Campos) => vender(db, entrada, { permisos: CAJERO }).totalCentavos;

  // The same price and the same list are refused here and accepted further down; the only
  // difference is the quote or the customer that comes with them.
  expect(rechazo(() => cajero(a800))).toMatch(/^No tenés permiso para cambiar el precio de Alfajor\./);
  expect(rechazo(() => cajero({ items, listaId: mayorista }))).toMatch(
    /^No tenés permiso para elegir otra lista/,
  );
  // A single centavo is enough, as the check compares the discount with that of a benefit, here 0.
  expect(rechazo(() => cajero({ items, descuentoCentavos: 1 }))).toBe(
    'No tenés permiso para hacer descuentos.',
  );
  // Nothing goes out that a discount could come off.
  expect(cajero({ items: [{ varianteId: gratis, cantidad: 1 }], descuentoCentavos: 500 })).toBe(0);

  // A product without a price has none to change, so the cashier may type one: 2 × 50_00 = 100_00.
  expect(cajero({ items: [{ varianteId: gratis, cantidad: 2, precioUnitarioCentavos: 50_00 }] })).toBe(
    100_00,
  );
  expect(cajero({ items, listaId: mayorista, clienteId: ana })).toBe(700_00);
  expect(cajero({ ...a800, presupuestoId })).toBe(800_00);
  // Sold once, the quote frees nothing more.
  expect(rechazo(() => cajero({ ...a800, presupuestoId }))).toMatch(
    /^No tenés permiso para cambiar el precio/,
  );
});

test('a connected register that sends a sale twice sells once', () => {
  ejecutar(db, sql`INSERT INTO puestos (id, nombre, clave, creado) VALUES (7, 'Caja 2', '', '2026-01-01')`);
  const ana = obtenerUsuario(db, AUTOR);
  if (!ana) throw new Error('Falta la dueña');
  // Both calls carry the same key, 'v-1', as a register does that got no answer and tries again.
  const enviar = () =>
    registrarVentaDeCaja(db, { items: [{ varianteId: alfajor, cantidad: 1 }] }, ana, 'v-1').numero;
  // Within a register the second send finds the first sale and answers with its number.
  expect(conPuesto(7, () => [enviar(), enviar()])).toEqual([1, 1]);
  // Outside any register the key identifies nothing, so each call is a new sale. Three were made
  // in all, which is why the stock ends at 10 − 3 = 7.
  expect([enviar(), enviar()]).toEqual([2, 3]);
  expect(leerStock(db, alfajor)).toBe(7);
  // One till for the register and one for sales without a register, each opened by its first sale.
  expect(columna(db, sql`SELECT puesto_id FROM cajas ORDER BY id`)).toEqual([7, null]);
});

test('a sale made without connection is booked as it was, and what the shop lost by it is noted', () => {
  // A credit limit of 100 centavos, far below the 1000_00 charged to the account later: offline,
  // the limit doesn't stop the sale, nor is it noted as a difference.
  const ana = guardarCliente(db, null, { nombre: 'Ana Paz', topeCentavos: 100 }, AUTOR).id;
  ejecutar(
    db,
    sql`INSERT INTO vales (codigo, tipo, importe_centavos, saldo_centavos, emitido)
        VALUES ('K7QM-9X2C', 'regalo', 50000, 50000, '2026-01-01')`,
  );
  const fecha = '2026-12-20T12:00:00.000Z';
  // The five payments add up to the 3000_00 of three alfajores. The voucher holds 500_00 of the
  // 800_00 asked of it, and the other voucher and both deposits don't exist; connected, such
  // things would be refused.
  const venta = vender(
    db,
    {
      items: [{ varianteId: alfajor, cantidad: 3 }],
      pagos: [
        { medio: 'vale', codigo: 'k7qm 9x2c', importeCentavos: 800_00 },
        { medio: 'vale', codigo: 'XXXX-XXXX', importeCentavos: 200_00 },
        { medio: 'sena', refId: 9, importeCentavos: 500_00 },
        { medio: 'sena_encargo', refId: 9, importeCentavos: 500_00 },
        { medio: 'cuenta', refId: ana, importeCentavos: 1000_00 },
      ],
    },
    { sinConexion: true, sinPromociones: true, fecha },
  );
  expect(venta).toMatchObject({ fecha, sinConexion: true, totalCentavos: 3000_00 });
  // The voucher is emptied, not taken below zero; the missing 800_00 − 500_00 = 300_00 goes to the
  // differences.
  expect(dato(db, sql`SELECT saldo_centavos FROM vales`)).toBe(0);
  expect(
    filas(db, sql`SELECT detalle, importe_centavos AS importe FROM diferencias_sin_conexion ORDER BY id`),
  ).toEqual([
    { detalle: 'Al vale K7QM 9X2C no le alcanzaba el saldo (se usó en otra caja).', importe: 300_00 },
    { detalle: 'El vale XXXX-XXXX no existe en la PC principal.', importe: 200_00 },
    { detalle: 'Se cobró con la seña de una reserva que ya no estaba vigente.', importe: 500_00 },
    { detalle: 'Se cobró con la seña de un encargo que ya estaba entregado.', importe: 500_00 },
  ]);
});
