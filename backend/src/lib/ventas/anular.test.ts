import { beforeEach, expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, unica } from '../../../pruebas/catalogo.ts';
import { foto, rechazo, vender } from '../../../pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, filas, sql } from '../../db/sql.ts';
import { deshacer } from '../auditoria.ts';
import { cerrarCaja } from '../caja.ts';
import { bajaCliente, guardarCliente } from '../clientes/guardar.ts';
import { guardarEncargo } from '../encargos.ts';
import { configFrecuentes, guardarConfigFrecuentes } from '../frecuentes.ts';
import { modificarProducto } from '../productos/guardar.ts';
import { crearPrueba, resolverItem } from '../pruebas.ts';
import { cancelarSena, crearSena } from '../senas.ts';
import { anularVale, emitirVale } from '../vales.ts';
import { anularVenta } from './anular.ts';
import { obtenerVenta } from './ficha.ts';

let db: Base;
let remera: number;
let cliente: number;

beforeEach(() => {
  db = baseConDueno();
  remera = unica(producto(db, 'Remera', { precioCentavos: 1000_00, stockInicial: 10 }));
  cliente = guardarCliente(db, null, { nombre: 'Ana Paz' }, AUTOR).id;
});

/** Undoes the last change that can be undone. */
function deshacerUltimo(): void {
  const id = dato<number>(
    db,
    sql`SELECT MAX(id) FROM auditoria WHERE accion <> 'deshacer' AND deshecha_por IS NULL`,
  );
  deshacer(db, id ?? 0, AUTOR);
}

/** What customers, shelves and drawers have, without the history of how it came to be. */
const loQueHay = () =>
  filas(
    db,
    sql`SELECT 'stock' AS que, id, stock AS cuanto FROM variantes
        UNION ALL SELECT 'vale', id, saldo_centavos * activo FROM vales
        UNION ALL SELECT 'cuenta', cliente_id, SUM(importe_centavos) FROM cuenta_movimientos WHERE activo = 1
        UNION ALL SELECT 'puntos', cliente_id, SUM(puntos) FROM puntos_movimientos WHERE activo = 1
        UNION ALL SELECT 'encargo ' || estado, id, sena_centavos FROM encargos
        UNION ALL SELECT 'reserva ' || estado, id, total_centavos FROM senas
        UNION ALL SELECT 'a prueba ' || estado, id, cantidad FROM prueba_items`,
  );

test('an annulment takes back all that a sale did, and undoing it does it all again', () => {
  guardarConfigFrecuentes(db, { puntos: { ...configFrecuentes(db).puntos, activo: true } }, AUTOR);
  const funciones = TODAS;
  const gorra = unica(producto(db, 'Gorra', { precioCentavos: 500_00, stockInicial: 8 }));
  const pack = producto(db, 'Pack x3', { precioCentavos: 2500_00, packVarianteId: remera, packCantidad: 3 });
  const kit = producto(db, 'Conjunto', {
    precioCentavos: 1400_00,
    kit: [
      { varianteId: remera, cantidad: 1 },
      { varianteId: gorra, cantidad: 2 },
    ],
  });
  const anterior = vender(db, { items: [{ varianteId: gorra, cantidad: 2 }] });
  const { vale } = emitirVale(db, funciones, { importeCentavos: 900_00, medio: 'efectivo' }, AUTOR);
  const encargo = guardarEncargo(
    db,
    null,
    { cliente: 'Ana Paz', descripcion: 'Campera', sena_centavos: 300_00 },
    AUTOR,
    funciones,
  );
  const { sena } = crearSena(
    db,
    funciones,
    { cliente: 'Ana Paz', items: [{ varianteId: remera }], medio: 'efectivo', senaCentavos: 400_00 },
    AUTOR,
  );
  const prueba = crearPrueba(db, { cliente: 'Ana Paz', items: [{ varianteId: gorra, cantidad: 1 }] }, AUTOR);

  const antes = loQueHay();
  const venta = vender(db, {
    clienteId: cliente,
    items: [
      { varianteId: unica(pack), cantidad: 1 },
      { varianteId: unica(kit), cantidad: 2 },
      { varianteId: remera, cantidad: 1, senaItemId: sena.items[0]?.id },
      { varianteId: gorra, cantidad: 1, pruebaItemId: prueba.items[0]?.id },
      { varianteId: gorra, cantidad: 1, devuelveItemId: anterior.renglones[0]?.id, perdida: 'Manchada' },
    ],
    pagos: [
      { medio: 'vale', codigo: vale.codigo, importeCentavos: 700_00 },
      { medio: 'sena', refId: sena.id, importeCentavos: 400_00 },
      { medio: 'sena_encargo', refId: encargo.id, importeCentavos: 300_00 },
      { medio: 'cuenta', refId: cliente, importeCentavos: 1000_00 },
      { medio: 'efectivo', importeCentavos: 3900_00 },
    ],
  });
  const vendida = loQueHay();
  expect(vendida).not.toEqual(antes);

  // What the catalogue says by now doesn't matter.
  modificarProducto(db, pack.id, { packCantidad: 6 }, AUTOR, funciones);
  modificarProducto(db, kit.id, { kit: [{ varianteId: gorra, cantidad: 9 }] }, AUTOR, funciones);
  expect(anularVenta(db, venta.id, ' se  arrepintió ', AUTOR).anulada).toMatchObject({
    usuario: 'ANA',
    motivo: 'se arrepintió',
  });
  // The order was ready, as it turned out.
  expect(loQueHay()).toEqual(
    antes.map((q) => (JSON.stringify(q).includes('encargo') ? { ...Object(q), que: 'encargo avisado' } : q)),
  );
  deshacerUltimo();
  expect(loQueHay()).toEqual(vendida);
  expect(obtenerVenta(db, venta.id)).toEqual(venta);
});

test('a sale that others have built on, or whose till is counted, stays', () => {
  const items = [{ varianteId: remera, cantidad: 2 }];
  const original = vender(db, { items });
  const vuelve = { varianteId: remera, cantidad: 1, devuelveItemId: original.renglones[0]?.id };
  const cambio = vender(db, { items: [vuelve] });
  expect(rechazo(() => anularVenta(db, original.id, '', AUTOR))).toBe(
    'No se puede anular: parte de esta venta volvió en el cambio de la venta N.º 2. Anulá primero la venta N.º 2.',
  );
  const codigo = cambio.valeEmitido?.codigo;
  vender(db, {
    items,
    pagos: [
      { medio: 'vale', codigo, importeCentavos: 1 },
      { medio: 'qr', importeCentavos: 1999_99 },
    ],
  });
  expect(rechazo(() => anularVenta(db, cambio.id, '', AUTOR))).toBe(
    `No se puede anular: el vale ${codigo} de este cambio ya se usó.`,
  );
  const otra = vender(db, { items });
  anularVenta(db, otra.id, '', AUTOR);
  expect(rechazo(() => anularVenta(db, otra.id, '', AUTOR))).toBe('Esa venta ya está anulada.');
  cerrarCaja(db, { contadoCentavos: 0 }, AUTOR);
  expect(rechazo(deshacerUltimo)).toMatch(/./);
  expect(rechazo(() => anularVenta(db, original.id, '', AUTOR))).toMatch(
    /^Esa venta es de una caja que ya se cerró\./,
  );
});

test('an annulment can only be undone while what the sale used is still there', () => {
  const items = [{ varianteId: remera, cantidad: 1 }];
  const conVale = () => emitirVale(db, TODAS, { importeCentavos: 1000_00, medio: 'efectivo' }, AUTOR).vale;
  const pagaVale = (codigo: string) => ({
    items,
    pagos: [{ medio: 'vale', codigo, importeCentavos: 1000_00 }],
  });
  const original = vender(db, { items });
  const vuelve = { items: [{ varianteId: remera, cantidad: 1, devuelveItemId: original.renglones[0]?.id }] };
  const vale = conVale();
  const otroVale = conVale();
  const { sena } = crearSena(
    db,
    TODAS,
    { cliente: 'Ana Paz', items, medio: 'efectivo', senaCentavos: 1000_00 },
    AUTOR,
  );
  const retira = {
    items: [{ varianteId: remera, cantidad: 1, senaItemId: sena.items[0]?.id }],
    pagos: [{ medio: 'sena', refId: sena.id, importeCentavos: 1000_00 }],
  };
  const prueba = crearPrueba(db, { cliente: 'Ana Paz', items }, AUTOR);
  const pruebaItemId = prueba.items[0]?.id ?? 0;
  const encargo = guardarEncargo(
    db,
    null,
    { cliente: 'Ana Paz', descripcion: 'Campera', sena_centavos: 1000_00 },
    AUTOR,
    TODAS,
  );
  const retiraEncargo = {
    items,
    pagos: [{ medio: 'sena_encargo', refId: encargo.id, importeCentavos: 1000_00 }],
  };

  const casos: [venta: Parameters<typeof vender>[1], despues: () => unknown, mensaje: RegExp][] = [
    [vuelve, () => vender(db, vuelve), /ya se cambió en otra/],
    [pagaVale(vale.codigo), () => vender(db, pagaVale(vale.codigo)), /el vale con que se pagó ya se usó/],
    [
      pagaVale(otroVale.codigo),
      () => anularVale(db, otroVale.id, AUTOR),
      /el vale con que se pagó está anulado/,
    ],
    [
      { items: [{ varianteId: remera, cantidad: 1, pruebaItemId }] },
      () => resolverItem(db, pruebaItemId, 'devuelta', AUTOR),
      /la prenda cambió después/,
    ],
    [
      { items, pagos: [{ medio: 'cuenta', refId: cliente, importeCentavos: 1000_00 }] },
      () => bajaCliente(db, cliente, AUTOR),
      /ANA PAZ está dado de baja/,
    ],
    [
      retira,
      () => cancelarSena(db, TODAS, sena.id, { devolver: true }, AUTOR),
      /la reserva de esta venta ya se retiró/,
    ],
    [retiraEncargo, () => vender(db, retiraEncargo), /el encargo ya se entregó en otra venta/],
  ];
  for (const [entrada, despues, mensaje] of casos) {
    const { id } = vender(db, entrada);
    anularVenta(db, id, '', AUTOR);
    const anulacion = dato<number>(db, sql`SELECT MAX(id) FROM auditoria`) ?? 0;
    despues();
    const antes = foto(db);
    expect(rechazo(() => deshacer(db, anulacion, AUTOR))).toMatch(mensaje);
    expect(foto(db)).toBe(antes);
  }
});

test('annulling a sale gives a voucher back no more than it had paid', () => {
  const { vale } = emitirVale(db, TODAS, { importeCentavos: 500_00, medio: 'efectivo' }, AUTOR);
  const entrada = {
    items: [{ varianteId: remera, cantidad: 1 }],
    pagos: [{ medio: 'vale', codigo: vale.codigo, importeCentavos: 1000_00 }],
  };
  const { id } = vender(db, entrada, { sinConexion: true });
  anularVenta(db, id, '', AUTOR);
  expect(dato(db, sql`SELECT saldo_centavos FROM vales WHERE id = ${vale.id}`)).toBe(500_00);
  ejecutar(db, sql`DELETE FROM diferencias_sin_conexion`);
});
