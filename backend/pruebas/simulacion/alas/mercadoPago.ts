import assert from 'node:assert/strict';
import type { Base } from '#servidor/db/conexion.ts';
import { conjunto, dato, fila, filas, sql } from '#servidor/db/sql.ts';
import { mediosPago } from '#servidor/lib/caja/medios.ts';
import { cancelarCobroMp, cobrarMp, consultarCobroMp } from '#servidor/lib/enLinea/mercadoPago/cobros.ts';
import { elegirPointMp } from '#servidor/lib/enLinea/mercadoPago/cuenta.ts';
import { devolverVentaMp } from '#servidor/lib/enLinea/mercadoPago/devolver.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { ErrorUsuario } from '#servidor/lib/nucleo/errores.ts';
import { anularVenta } from '#servidor/lib/ventas/anular.ts';
import type { CobroMp } from '#shared/mercadoPago.ts';
import { calcularPagos, type Medio } from '#shared/ventas.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import { type Cliente, conectarMp } from '../../mercadoPago.ts';
import { type ServicioSimulado, servicioSimulado } from '../../servicioSimulado.ts';
import { type Intervenir, retener } from '../../suplente.ts';
import { vender } from '../../ventas.ts';
import type { Ala, Tienda } from '../ala.ts';
import { ultimos, unaDeCada, variantes } from '../elegir.ts';

/** Against the online service itself, over a line on which answers come late, twice, garbled or never. */

interface Afuera {
  servicio: ServicioSimulado;
  cliente: Cliente;
}

const conectadas = new WeakMap<Base, Afuera>();

const IMPORTES = [2000, 12_345, 50_000];

export const MERCADO_PAGO: Ala = {
  recordarAfuera(db) {
    const afuera = conectadas.get(db)?.servicio.db;
    if (!afuera) return () => {};
    const cobros = afuera.filas<{ id: number; estado: string }>`SELECT id, estado FROM sim_cobros`;
    return () => {
      for (const { id, estado } of cobros)
        afuera.ejecutar`UPDATE sim_cobros SET estado = ${estado} WHERE id = ${id}`;
    };
  },

  pasos: [
    { nombre: 'cobrar con Mercado Pago', peso: 3, hacer: (tienda) => conLaLinea(tienda, cobrar) },
    {
      nombre: 'vender con un cobro de Mercado Pago de antes',
      peso: 1,
      hacer: (tienda) => venderCon(tienda, tienda.uno([0, ...ultimos(tienda.db, sql`mp_cobros`, 5)])),
    },
    { nombre: 'devolver por Mercado Pago', peso: 3, hacer: (tienda) => conLaLinea(tienda, devolver) },
  ],

  invariantes: {
    'un cobro de Mercado Pago paga a lo sumo un pago, por su importe': sql`
      SELECT p.mp_cobro_id, p.venta_id FROM venta_pagos p LEFT JOIN mp_cobros c ON c.id = p.mp_cobro_id
      WHERE p.mp_cobro_id IS NOT NULL GROUP BY p.mp_cobro_id
      HAVING COUNT(*) > 1 OR c.venta_id IS NOT p.venta_id OR c.estado NOT IN ('pagado', 'devuelto')
        OR c.importe_centavos <> p.importe_centavos + p.recargo_centavos`,
    'ninguna venta vigente tiene un pago devuelto, lo sepa o no el comercio': (db) =>
      filas(
        db,
        sql`SELECT v.id, p.mp_cobro_id FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
            WHERE v.estado = 'cerrada' AND (p.mp_marca = 'devuelto' OR p.mp_cobro_id IN ${conjunto(devueltos(db))})`,
      ),
    'un pago devuelto lo fue por todo su cobro': sql`
      SELECT c.id FROM venta_pagos p JOIN mp_cobros c ON c.id = p.mp_cobro_id
      WHERE p.mp_marca = 'devuelto' AND (c.estado <> 'devuelto' OR c.devuelto_centavos <> c.importe_centavos)`,
  },
};

/** As Mercado Pago has them. */
function devueltos(db: Base): number[] {
  const afuera = conectadas.get(db)?.servicio.db;
  if (!afuera) return [];
  return afuera.filas<{ id: number }>`SELECT id FROM sim_cobros WHERE estado = 'devuelto'`.map(
    ({ id }) => id,
  );
}

async function conLaLinea(
  tienda: Tienda,
  hacer: (tienda: Tienda, afuera: Afuera) => Promise<void>,
): Promise<void> {
  const { db } = tienda;
  const afuera = conectadas.get(db) ?? {
    servicio: await servicioSimulado(db),
    cliente: await conectarMp(db),
  };
  conectadas.set(db, afuera);
  try {
    await hacer(tienda, afuera);
  } finally {
    afuera.servicio.intervenir = undefined;
  }
}

async function cobrar(tienda: Tienda, { servicio, cliente }: Afuera): Promise<void> {
  const { db, uno } = tienda;
  const medio = uno<Medio>(['qr', 'qr', 'debito', 'credito']);
  if (medio !== 'qr') await elegirPointMp(db, { id: 'SIMULADO-1' });
  const datos = {
    tipo: medio === 'qr' ? 'qr' : 'point',
    importeCentavos: conRecargo(db, medio, uno(IMPORTES)),
  };
  const { id } = await cobrarMp(db, AUTOR, datos);

  const vieja = retener(servicio);
  const tardia = consultarCobroMp(db, id, false);
  await vieja.llego;
  if (!unaDeCada(uno, 6))
    await cliente(id, uno(['pagado', 'pagado', 'pagado', 'pagado', 'rechazado'] as const));
  servicio.intervenir = uno(LINEAS);
  const preguntar = uno([cancelarCobroMp, consultarCobroMp, consultarCobroMp]);
  await Promise.all([siSale(() => preguntar(db, id, true)), siSale(() => preguntar(db, id, true))]);
  servicio.intervenir = undefined;
  const { estado } = await consultarCobroMp(db, id, false);
  vieja.soltar();
  assert.equal((await tardia).estado, estado);
  if (!unaDeCada(uno, 4)) await siSale(() => venderCon(tienda, id));
}

/** Mostly by the amount and in the way that it was charged. */
function venderCon({ db, uno }: Tienda, cobroId: number): void {
  const cobro = cobroDe(db, cobroId);
  const todas = (['qr', 'debito', 'credito', 'efectivo'] as const).flatMap((medio) =>
    IMPORTES.map((importeCentavos) => ({ medio, importeCentavos, mercadoPago: { cobroId } })),
  );
  const suya = todas.find(
    ({ medio, importeCentavos }) =>
      (medio === 'qr') === (cobro?.tipo === 'qr') &&
      conRecargo(db, medio, importeCentavos) === cobro?.importeCentavos,
  );
  const pago = (!unaDeCada(uno, 6) && suya) || uno(todas);
  const pagos = unaDeCada(uno, 5) ? [pago, uno([pago, { ...pago, mercadoPago: { aMano: true } }])] : [pago];
  const item = {
    varianteId: uno(variantes(db)),
    cantidad: pagos.length,
    precioUnitarioCentavos: pago.importeCentavos,
  };
  vender(db, { items: [item], pagos });
}

/** Of a sale just made, or of an earlier one. Two ask at once, and somebody tries to undo the annulment. */
async function devolver(tienda: Tienda, afuera: Afuera): Promise<void> {
  const { db, uno } = tienda;
  await cobrar(tienda, afuera);
  const conCobro = sql`ventas WHERE id IN (SELECT venta_id FROM venta_pagos WHERE mp_marca = 'pagado')`;
  const ventaId = ultimos(db, conCobro, uno([1, 1, 3])).at(-1) ?? 0;
  await siSale(() => anularVenta(db, ventaId, '', AUTOR));
  const anulacion = sql`SELECT MAX(id) FROM auditoria WHERE entidad = 'venta_anulada' AND entidad_id = ${ventaId}`;
  const arrepentirse = () => siSale(() => deshacer(db, dato<number>(db, anulacion) ?? 0, AUTOR));
  const pedir = () => siSale(() => devolverVentaMp(db, ventaId, AUTOR));
  afuera.servicio.intervenir = uno(LINEAS);
  await Promise.all([pedir(), pedir(), arrepentirse()]);
  await arrepentirse();
}

/** Sound; refused; done, with its answer lost or garbled; done twice. */
const LINEAS: readonly Intervenir[] = [
  ...Array<Intervenir>(3).fill(() => undefined),
  () => ({ estado: 502 }),
  (_, pasar) => pasar().then(() => 'corte'),
  (_, pasar) => pasar().then(() => ({ cuerpo: Buffer.from('<html>') })),
  (_, pasar) => pasar().then(pasar),
];

/** A step here is several things, each of which may be refused after the one before it was written. */
async function siSale(hacer: () => unknown): Promise<void> {
  try {
    await hacer();
  } catch (error) {
    if (!(error instanceof ErrorUsuario)) throw error;
  }
}

const conRecargo = (db: Base, medio: Medio, importeCentavos: number) =>
  calcularPagos(importeCentavos, [{ medio, importeCentavos }], mediosPago(db, TODAS), []).totalFinal;

const cobroDe = (db: Base, id: number) =>
  fila<Pick<CobroMp, 'tipo' | 'importeCentavos' | 'estado'>>(
    db,
    sql`SELECT tipo, importe_centavos AS importeCentavos, estado FROM mp_cobros WHERE id = ${id}`,
  );
