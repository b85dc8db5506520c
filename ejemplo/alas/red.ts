/*
 * Plays a shop with several registers, each opening and closing its own shift and taking a share
 * of the sales. One afternoon the last register is cut off: it gets no sales while the others go
 * on, and at closing its queued sales arrive together. Whether that has happened is read from the
 * received sales in the database, so the cut isn't repeated.
 */
import { randomUUID } from 'node:crypto';
import { columna, dato, sql } from '#servidor/db/sql.ts';
import { guardarMediosPago, mediosPago } from '#servidor/lib/caja/medios.ts';
import { conPuesto } from '#servidor/lib/nucleo/peticion.ts';
import { recibirVentaSinConexion } from '#servidor/lib/ventas/deCaja.ts';
import { nuevoPar } from '#servidor/red/cifrado.ts';
import { altaDePuesto, confirmarPuesto, guardarContacto } from '#servidor/red/principal/puestos.ts';
import { dentroDe } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { type Medio, totalRenglon } from '#shared/ventas.ts';
import type { Ala } from '../ala.ts';
import type { Tienda } from '../tienda.ts';
import { cotizar, leerPrecio, llenarCanasto, pagar } from '../venta.ts';
import { abrirTurno, cerrarTurno } from './caja.ts';

/** The shop's other PCs. Its network is left switched off: opening an example takes no port. */
export const RED: Ala = {
  preparar: conectarCajas,
  alAbrir: (t) => enCadaCaja(t, abrirTurno),
  sucesos: [],
  dondeSeVende,
  enElPresente(t) {
    for (const caja of cajas(t)) guardarContacto(t.db, caja, `192.168.0.${20 + caja}`);
  },
  alCerrar(t) {
    // Must come before the shifts close, so that the late sales find that register's shift open.
    if (estaCortada(t)) vuelveLaConexion(t);
    enCadaCaja(t, cerrarTurno);
  },
};

function conectarCajas({ db, negocio, dueno }: Tienda): void {
  for (const nombre of negocio.cajas ?? []) {
    // Only the public key is stored, and the private one is dropped, so no PC could link up as
    // this register.
    confirmarPuesto(db, altaDePuesto(db, '', nombre, nuevoPar().publica).puestoId, dueno.id);
  }
}

const cajas = ({ db }: Tienda) => columna<number>(db, sql`SELECT id FROM puestos ORDER BY id`);

function enCadaCaja(t: Tienda, hacer: (t: Tienda) => void): void {
  // What runs inside conPuesto is recorded as done at that register.
  for (const caja of cajas(t)) conPuesto(caja, () => hacer(t));
}

function dondeSeVende(t: Tienda): number | null {
  if (!t.negocio.cajas) return null;
  // While the cut lasts, slice(0, -1) drops the last register: with 1 and 2, the draw is between
  // null and 1. An undefined end keeps them all.
  return t.azar.elegir([null, ...cajas(t).slice(0, estaCortada(t) ? -1 : undefined)]);
}

const HORA_DEL_CORTE = 17;

/** One afternoon, some days ago, the last register loses its cable until closing time. */
function estaCortada({ db, negocio, hasta }: Tienda): boolean {
  if (!negocio.cajas || new Date().getHours() < HORA_DEL_CORTE) return false;
  const yaPaso = sql`SELECT 1 FROM puesto_ventas_recibidas LIMIT 1`;
  // Holds from three days before the end of the example, until the first received sale exists.
  return dentroDe(0) >= dentroDe(-3, new Date(hasta)) && dato(db, yaPaso) === undefined;
}

/** Its sales arrive. By then the owner had stopped taking transfers for the day, which that register never heard. */
function vuelveLaConexion(t: Tienda): void {
  const { db, azar, funciones } = t;
  // Kept as they were, to be put back once the sales are in.
  const medios = mediosPago(db, funciones);
  guardarMediosPago(
    db,
    medios.map((m) => (m.id === 'transferencia' ? { ...m, activo: false } : m)),
    funciones,
  );
  const corte = new Date().setHours(HORA_DEL_CORTE, 0, 0, 0);
  const cajero = azar.elegir(t.empleados).id;
  const VENTAS = 14;
  for (let i = 0; i < VENTAS; i++) {
    // Each sale has its own slot between the cut and now, so the dates never go backwards: for i =
    // 7 and a draw of 0.5, it falls 7.5 / 14 of the way, about 54%.
    const fecha = new Date(corte + ((i + azar.numero()) / VENTAS) * (Date.now() - corte)).toISOString();
    // The last but one is paid by transfer, which was switched off above; the others are in cash
    // or by debit.
    const entrada = comoSeCobro(
      t,
      i === VENTAS - 2 ? 'transferencia' : azar.segun({ efectivo: 3, debito: 2 }),
    );
    // The same register that dondeSeVende left out.
    conPuesto(cajas(t).at(-1) ?? null, () =>
      recibirVentaSinConexion(db, { idLocal: randomUUID(), usuarioId: cajero, fecha, entrada }),
    );
  }
  guardarMediosPago(db, medios, funciones);
}

/** As a register queues it: with its prices, and its promotions as a discount. */
function comoSeCobro(t: Tienda, medio: Medio) {
  const items = llenarCanasto(t, t.negocio.renglones).map((item) => ({
    ...item,
    precioUnitarioCentavos: leerPrecio(t.db, item.varianteId).precio,
  }));
  const total = cotizar(t, items);
  // Full prices minus the quoted total give the discount: 10,000 against 9,000 leaves 1,000, and
  // the payments add up to the 9,000.
  const sinPromociones = sumarPor(items, (i) => totalRenglon(i.precioUnitarioCentavos, i.cantidad));
  return { items, descuentoCentavos: sinPromociones - total, pagos: pagar(t, total, medio, undefined) };
}
