/*
 * Sets up a small wholesale shop in a database and hands tests short calls to order, prepare, undo
 * and look at the result. Products and customer are created first, and the returned functions
 * close over their ids and the same `db`, so what one call changes the next one sees. Readings go
 * to the database afresh at every call.
 */
import { expect } from 'vitest';
import type { Base } from '#servidor/db/conexion.ts';
import { dato, sql } from '#servidor/db/sql.ts';
import { obtenerCliente } from '#servidor/lib/clientes/ficha.ts';
import { obtenerPedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import { guardarPedido, type Quien } from '#servidor/lib/distribucion/pedidos/guardar.ts';
import { prepararPedidos } from '#servidor/lib/distribucion/pedidos/preparar.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { AUTOR, baseConDueno, producto, ultimoCambio, unica } from './catalogo.ts';
import { cliente } from './clientes.ts';
import { CAJERO, DUENO, foto, rechazo } from './ventas.ts';

export const JEFA: Quien = { id: AUTOR, esDueno: true, permisos: DUENO };
/**
 * Shares its id with `JEFA`: only `esDueno` and the permissions tell the two apart, not who signs
 * a change.
 */
export const EMPLEADO: Quien = { id: AUTOR, esDueno: false, permisos: CAJERO };

/** A cheque as a request gives it. */
export const CHEQUE = {
  banco: 'Nación',
  numero: '123',
  pago: '2026-12-01',
  librador: 'Juan Paz',
  importeCentavos: 5000,
};

/** A wholesaler with beer by the bottle and by the pack of 12, cheese by the kilo, and a customer. */
export function mayorista(db: Base = baseConDueno()) {
  const cerveza = unica(producto(db, 'Cerveza', { precioCentavos: 1000, stockInicial: 100 }));
  // Needs the bottle's variant id, so the bottle comes first. Twelve loose bottles cost 12,000
  // centavos, the pack 11,000.
  const pack = unica(
    producto(db, 'Cerveza x12', { precioCentavos: 11_000, packVarianteId: cerveza, packCantidad: 12 }),
  );
  const queso = unica(producto(db, 'Queso', { precioCentavos: 5000, unidad: 'kg', stockInicial: 20 }));
  const almacen = cliente(db, 'ALMACÉN DON JOSÉ');
  /** Ten bottles for the customer, unless said. */
  const pedir = (datos: Campos = {}, quien = JEFA) =>
    guardarPedido(
      db,
      null,
      { clienteId: almacen, items: [{ varianteId: cerveza, cantidad: 10 }], ...datos },
      quien,
    );
  return {
    db,
    cerveza,
    pack,
    queso,
    almacen,
    pedir,
    // Saves the order as `JEFA` and prepares it at once, giving back its id.
    preparado(datos: Campos = {}) {
      const { id } = pedir(datos);
      prepararPedidos(db, { ids: [id] }, JEFA);
      return id;
    },
    pedido: (id: number) => obtenerPedido(db, id),
    stock: (varianteId: number) =>
      dato<number>(db, sql`SELECT stock FROM variantes WHERE id = ${varianteId}`),
    deuda: (clienteId = almacen) => obtenerCliente(db, clienteId).saldoCentavos,
    ultimoCambio: () => ultimoCambio(db),
    /** What the activity list says of the last change. */
    dicho: () => dato<string>(db, sql`SELECT descripcion FROM auditoria ORDER BY id DESC LIMIT 1`),
    // The default is worked out at each call, so without an id it undoes whatever changed last.
    deshacer: (cambioId = ultimoCambio(db)) => deshacer(db, cambioId, AUTOR),
    /** What the refusal says, having checked that it left nothing. */
    rechaza(hacer: () => unknown): string {
      const antes = foto(db);
      const dice = rechazo(hacer);
      // The refusal's text doubles as the assertion's message, so a failure shows which refusal
      // left something behind.
      expect(foto(db), dice).toBe(antes);
      return dice;
    },
  };
}
