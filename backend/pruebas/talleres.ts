/*
 * Builds a workshop for tests: a shop from `comercioDePrueba` plus a customer, her vehicle and
 * shortcuts for orders, sales and undoing. Nearly everything goes through the owner's HTTP calls,
 * and `bien` unwraps the answers that a step needs to go on. The date is fixed before the shop
 * exists and stands still until a shortcut moves it, so dates can be compared exactly. `cobrar`
 * feeds an order's own lines to `vender`, and `rechazo` compares snapshots of the whole database
 * around one request.
 */
import { onTestFinished, vi } from 'vitest';
import type { Opciones } from '#servidor/config.ts';
import { dato, sql } from '#servidor/db/sql.ts';
import type { DatosProducto } from '#servidor/lib/catalogo/productos/datos.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import type { OrdenEnCaja } from '#servidor/lib/oficios/ordenes/cobro.ts';
import type { Rubro } from '#shared/rubros.ts';
import { sumarPor } from '#shared/tablas.ts';
import { totalRenglon } from '#shared/ventas.ts';
import { producto, unica } from './catalogo.ts';
import { cliente } from './clientes.ts';
import { comercioDePrueba, type Persona, type Respuesta } from './servidor.ts';
import { foto } from './ventas.ts';

/** The body of an answer that must not be a refusal. */
export async function bien(peticion: Promise<Respuesta>): Promise<Respuesta['cuerpo']> {
  const { estado, cuerpo } = await peticion;
  // Redirects count as failures too. Throwing here shows the service's own sentence in the test's
  // output, where a missing `id` would only fail later on.
  if (estado >= 300) throw new Error(`${estado}: ${cuerpo.error.mensaje}`);
  return cuerpo;
}

/** A shop that works on vehicles, at noon of 31 March 2026, with one customer and her Fiat. */
export async function tallerDePrueba(rubro: Rubro, opciones?: Opciones) {
  // Only `Date` is replaced. Real timers keep running, and the HTTP calls below may depend on
  // them. Months count from 0, so 2 is March.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 31, 12) });
  onTestFinished(() => void vi.useRealTimers());
  const comercio = await comercioDePrueba(rubro, opciones);
  const { db, dueno } = comercio;
  const articulo = (nombre: string, precioCentavos: number, datos: DatosProducto = {}) => {
    const ficha = producto(db, nombre, { precioCentavos, ...datos });
    return { productoId: ficha.id, varianteId: unica(ficha) };
  };
  const clienteId = cliente(db, 'CARLA NÚÑEZ');
  const fiat = { clienteId, patente: 'ab-123 cd', marca: 'Fiat', modelo: 'Cronos', anio: 2020, km: 50_000 };
  const vehiculoId: number = (await bien(dueno.post('/vehiculos', fiat))).id;
  // A total of 0 sends no payment at all. `datos` is spread last, so a `pagos` in it replaces the
  // cash one.
  const vender = (datos: Campos, total: number, quien = dueno) =>
    quien.post('/ventas', {
      pagos: total > 0 ? [{ medio: 'efectivo', importeCentavos: total }] : [],
      ...datos,
    });

  return {
    ...comercio,
    clienteId,
    vehiculoId,
    fiat,
    articulo,
    vender,
    servicio: (nombre: string, precio: number) => articulo(nombre, precio, { controlaStock: false }),
    abrir: (datos: Campos = {}) => dueno.post('/ordenes', { vehiculoId, ...datos }),
    pasar: (id: number, estado: string, datos: Campos = {}) =>
      dueno.post(`/ordenes/${id}/estado`, { estado, ...datos }),
    /** In cash, as the till would send it but for `cambios`. */
    async cobrar(ordenId: number, cambios: Campos = {}, quien: Persona = dueno) {
      const { items, clienteId }: OrdenEnCaja = await bien(quien.get(`/ordenes/${ordenId}/caja`));
      // Added up before `cambios` is applied: lines of 200000 and 50000 are paid with 250000 even
      // if `cambios` brings other items. A test that changes what is owed must send its own
      // `pagos`.
      const total = sumarPor(items, (i) => totalRenglon(i.precioCentavos, i.cantidad));
      return vender({ ordenId, clienteId, items, ...cambios }, total, quien);
    },
    anular: (ventaId: number) => dueno.post(`/ventas/${ventaId}/anular`, {}),
    deshacer: ({ cambio }: Pick<Respuesta, 'cambio'>) => dueno.post(`/actividad/${cambio}/deshacer`),
    // The last by id, not by date, so what was written inside `haceDias` still counts as the
    // latest.
    ultimoCambio: () => dato<string>(db, sql`SELECT descripcion FROM auditoria ORDER BY id DESC LIMIT 1`),
    /** Without ending anybody's sign-in for being idle. */
    haceDias: async <T>(dias: number, hacer: () => T | Promise<T>) => {
      const ahora = Date.now();
      vi.setSystemTime(ahora - dias * 86_400_000);
      try {
        // Without this `await` the `finally` would put the clock back while `hacer` was still
        // waiting for its answer.
        return await hacer();
      } finally {
        vi.setSystemTime(ahora);
      }
    },
    // Adds up and stays: 10 and then 5 leave the clock 15 minutes ahead.
    pasanMinutos: (minutos: number) => vi.setSystemTime(Date.now() + minutos * 60_000),
    /** The sentence of a refusal. Fails when there was none, or when it left something written. */
    async rechazo(pedir: () => Promise<Respuesta>): Promise<string> {
      // `pedir` is a function so that the request starts only after this snapshot.
      const antes = foto(db);
      const { estado, cuerpo } = await pedir();
      // A 500 is a fault, not a refusal, and must not pass for one.
      if (estado < 400 || estado >= 500) throw new Error(`No lo rechazó: ${estado}`);
      if (foto(db) !== antes) throw new Error(`Dejó algo escrito: ${cuerpo.error.mensaje}`);
      return estado === 400 ? cuerpo.error.mensaje : `${estado} ${cuerpo.error.mensaje}`;
    },
  };
}
