import { beforeEach, expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { CAJERO, DUENO, rechazo, vender } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import { cajaAbierta } from '../caja/caja.ts';
import { resumenCaja } from '../caja/resumenCaja.ts';
import { obtenerCliente } from '../clientes/ficha.ts';
import { guardarCliente } from '../clientes/guardar.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import type { Campos } from '../nucleo/entrada.ts';
import { cambiarEstadoEncargo, guardarEncargo } from './encargos.ts';
import { emitirVale, obtenerVale } from './vales.ts';
import { presentarVecinos, vecinosDe } from './vecinos.ts';

let db: Base;
let remera: number;

beforeEach(() => {
  db = baseConDueno();
  remera = unica(producto(db, 'Remera', { precioCentavos: 1000_00, stockInicial: 20 }));
});

const items = () => [{ varianteId: remera, cantidad: 1 }];
const con = (...pagos: Campos[]) => ({ items: items(), pagos });

test('what the shop owes after an exchange goes back as a voucher, in money or to the account', () => {
  const cliente = guardarCliente(db, null, { nombre: 'Ana Paz' }, AUTOR).id;
  const { renglones } = vender(db, { items: [{ varianteId: remera, cantidad: 5 }] });
  const cambio = (mas: Campos, permisos = DUENO) =>
    vender(
      db,
      { items: [{ varianteId: remera, cantidad: 1, devuelveItemId: renglones[0]?.id }], ...mas },
      { permisos },
    );
  const esperado = () => resumenCaja(db, cajaAbierta(db)?.id ?? 0).efectivoEsperadoCentavos;

  expect(cambio({}, CAJERO)).toMatchObject({ pagos: [], valeEmitido: { importeCentavos: 1000_00 } });
  expect(esperado()).toBe(5000_00);
  expect(cambio({ reintegro: { medio: 'efectivo' } })).toMatchObject({
    pagos: [{ medio: 'efectivo', importeCentavos: -1000_00 }],
    valeEmitido: null,
  });
  expect(esperado()).toBe(4000_00);
  cambio({ reintegro: { medio: 'cuenta' }, clienteId: cliente });
  expect(obtenerCliente(db, cliente).saldoCentavos).toBe(-1000_00);

  guardarAjuste(db, 'medios_pago', [{ id: 'qr', activo: false }]);
  const casos: [Campos, typeof DUENO, string][] = [
    [{ reintegro: { medio: 'cuenta' } }, DUENO, 'Elegí cómo se le devuelve la plata.'],
    [{ reintegro: { medio: 'qr' } }, DUENO, 'Elegí cómo se le devuelve la plata.'],
    [
      { reintegro: { medio: 'efectivo' } },
      CAJERO,
      'Devolver la plata lo hace el dueño o quien puede anular ventas. Dale un vale de cambio, o pedile al dueño que haga la devolución.',
    ],
    [
      { reintegro: { medio: 'cuenta' }, clienteId: cliente },
      CAJERO,
      'Acreditarlo en la cuenta lo hace el dueño o quien maneja la cuenta corriente.',
    ],
  ];
  for (const [entrada, permisos, mensaje] of casos) {
    expect(rechazo(() => cambio(entrada, permisos))).toBe(mensaje);
  }
});

test('a customer’s limit counts what the same sale has charged already', () => {
  const ana = guardarCliente(db, null, { nombre: 'Ana Paz', topeCentavos: 900_00 }, AUTOR).id;
  const fiado = (importeCentavos: number, mas = {}) => ({
    medio: 'cuenta',
    refId: ana,
    importeCentavos,
    ...mas,
  });
  const enDosVeces = con(fiado(500_00), fiado(500_00));
  expect(rechazo(() => vender(db, enDosVeces))).toBe(
    'Con esta compra, ANA PAZ pasa su tope por $ 100,00. Debe $ 500,00 y su tope es $ 900,00. Cobrá una parte con otro medio, o fiá igual si tenés permiso.',
  );
  const igual = con(fiado(500_00), fiado(500_00, { superarTope: true }));
  expect(rechazo(() => vender(db, igual, { permisos: { ventas: 'ver', fiado: 'ver' } }))).toMatch(
    /^No tenés permiso para fiar por encima del tope\./,
  );
  expect(rechazo(() => vender(db, igual, { permisos: CAJERO }))).toMatch(/^No tenés permiso para fiar\./);
  expect(vender(db, igual)).toMatchObject({ cliente: 'ANA PAZ', clienteId: ana });
  expect(obtenerCliente(db, ana).saldoCentavos).toBe(1000_00);
});

test('a voucher is found by its code alone, and pays what it has', () => {
  const { vale } = emitirVale(db, TODAS, { importeCentavos: 600_00, medio: 'efectivo' }, AUTOR);
  const pagar = (codigo: unknown, importeCentavos: number) =>
    vender(
      db,
      con(
        { medio: 'vale', codigo, importeCentavos },
        { medio: 'qr', importeCentavos: 1000_00 - importeCentavos },
      ),
    );
  expect(rechazo(() => pagar(vale.id, 100))).toMatch(/^No encontramos ese vale\./);
  expect(rechazo(() => pagar(' ', 100))).toBe('Escribí el código del vale.');
  expect(rechazo(() => pagar(vale.codigo, 600_01))).toBe(
    `Al vale ${vale.codigo} le quedan $ 600,00. Cobrá el resto con otro medio.`,
  );
  pagar(vale.codigo.replace('-', ' ').toLowerCase(), 600_00);
  expect(obtenerVale(db, vale.codigo).saldoCentavos).toBe(0);
});

test('the deposit of an order pays once, also when the order is opened again', () => {
  const datos = { cliente: 'Ana Paz', descripcion: 'Canilla', sena_centavos: 700_00 };
  const { id: refId } = guardarEncargo(db, null, datos, AUTOR, TODAS);
  const pagar = (importeCentavos: number) =>
    vender(
      db,
      con(
        { medio: 'sena_encargo', refId, importeCentavos },
        { medio: 'qr', importeCentavos: 1000_00 - importeCentavos },
      ),
    );
  expect(rechazo(() => pagar(700_01))).toBe('La seña es más de lo que dejó el cliente.');
  pagar(400_00);
  expect(rechazo(() => pagar(1))).toBe('Ese encargo ya se entregó.');
  cambiarEstadoEncargo(db, refId, 'avisado', AUTOR);
  expect(rechazo(() => pagar(300_01))).toBe('La seña es más de lo que dejó el cliente.');
  pagar(300_00);
});

test('an insurer doesn’t pay what its customer took on', () => {
  const aseguradora = guardarCliente(db, null, { nombre: 'Sur Seguros' }, AUTOR).id;
  const ahora = '2026-12-26T12:00:00.000Z';
  ejecutar(
    db,
    sql`INSERT INTO vehiculos (id, cliente_id, marca, modelo, creado, actualizado)
        VALUES (1, ${aseguradora}, 'Sur', 'Uno', ${ahora}, ${ahora})`,
  );
  const { id: ordenId } = ejecutar(
    db,
    sql`INSERT INTO ordenes_trabajo
          (numero, vehiculo_id, cliente_id, aseguradora_id, franquicia_centavos, creado, actualizado)
        VALUES (1, 1, ${aseguradora}, ${aseguradora}, 30000, ${ahora}, ${ahora})`,
  );
  const nada = () => {};
  const ordenes = {
    manoDeObraDelRenglon: () => undefined,
    renglonDeOrden: () => ({ cantidad: 1, precio: 1000_00, nombre: 'Pintura' }),
    controlarOrdenCompleta: nada,
    marcarOrdenCobrada: nada,
    desmarcarOrdenCobrada: nada,
    abrirOrdenDevuelta: () => '',
    cerrarOrdenDevuelta: nada,
    contenidoDeLaOrden: () => undefined,
  };
  presentarVecinos(db, { ...vecinosDe(db), ordenes });
  const cobrar = (importeCentavos: number) =>
    vender(
      db,
      {
        ordenId,
        items: [{ varianteId: remera, ordenItemId: 1 }],
        pagos: [
          { medio: 'cuenta', refId: aseguradora, importeCentavos },
          { medio: 'efectivo', importeCentavos: 1000_00 - importeCentavos },
        ],
      },
      { permisos: CAJERO },
    );
  expect(rechazo(() => cobrar(700_01))).toBe(
    'La aseguradora no paga la franquicia. La franquicia de $ 300,00 la paga el cliente.',
  );
  expect(cobrar(700_00).renglones).toMatchObject([{ nombre: 'Pintura' }]);
  // A cheap repair is the customer's alone.
  ejecutar(db, sql`UPDATE ordenes_trabajo SET franquicia_centavos = 500000`);
  cobrar(0);
});
