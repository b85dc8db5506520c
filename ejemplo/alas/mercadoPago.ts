/*
 * Ends the kiosk's example with six sales charged through a simulated Mercado Pago service, one of
 * them refunded. It moves the clock on between customers, starting from the last sale or till
 * closing. For each, `venderPor` creates the charge, has the customer pay it and records the sale.
 */
import { type Cliente, conectarMp } from '#pruebas/mercadoPago.ts';
import { servicioSimulado } from '#pruebas/servicioSimulado.ts';
import { dato, sql } from '#servidor/db/sql.ts';
import { cajaAbierta } from '#servidor/lib/caja/caja.ts';
import { mediosPago } from '#servidor/lib/caja/medios.ts';
import { cobrarMp, consultarCobroMp } from '#servidor/lib/enLinea/mercadoPago/cobros.ts';
import { devolverVentaMp } from '#servidor/lib/enLinea/mercadoPago/devolver.ts';
import { leerRubro } from '#servidor/lib/nucleo/rubro.ts';
import { anularVenta } from '#servidor/lib/ventas/anular.ts';
import { registrarVenta } from '#servidor/lib/ventas/registrar.ts';
import { calcularPagos, type Medio } from '#shared/ventas.ts';
import type { Ala } from '../ala.ts';
import type { Tienda } from '../tienda.ts';
import { cotizar, llenarCanasto } from '../venta.ts';
import { CAJA } from './caja.ts';

const ULTIMOS_CLIENTES: readonly Medio[] = ['qr', 'debito', 'qr', 'qr', 'credito', 'qr'];

/** The kiosk has just linked its account. A charge has to be waited for, so these are its very last customers. */
export const MERCADO_PAGO: Ala = {
  sucesos: [],

  async alTerminar(t, ponerReloj) {
    const { db, dueno, hasta } = t;
    if (leerRubro(db) !== 'kiosco') return;
    const ultimo = sql`SELECT MAX(cuando) FROM (SELECT MAX(fecha) AS cuando FROM ventas UNION SELECT MAX(cerrada) FROM cajas)`;
    let ahora = Date.parse(dato<string>(db, ultimo) ?? '') || hasta;
    // Dividing by seven for six customers keeps the last one before `hasta`: with 7 minutes left
    // the step is 60 seconds. It is capped at two minutes.
    const paso = Math.min(120_000, Math.floor((hasta - ahora) / (ULTIMOS_CLIENTES.length + 1)));
    ponerReloj(ahora);
    await servicioSimulado(db);
    const cliente = await conectarMp(db);

    // Noted before the till is reopened, so that it is closed again afterwards just in that case.
    const yaHabiaCerrado = !cajaAbierta(db);
    if (yaHabiaCerrado) CAJA.alAbrir?.(t);
    for (const [i, medio] of ULTIMOS_CLIENTES.entries()) {
      ponerReloj((ahora += paso));
      const { id } = await venderPor(t, medio, cliente);
      // The third customer, who pays by QR, changes their mind: the sale is annulled first, then
      // the money returned.
      if (i !== 2) continue;
      anularVenta(db, id, 'Se arrepintió', dueno.id);
      await devolverVentaMp(db, id, dueno.id);
    }
    if (yaHabiaCerrado) CAJA.alCerrar?.(t);
  },
};

async function venderPor(t: Tienda, medio: Medio, cliente: Cliente) {
  const { db, dueno, funciones } = t;
  const items = llenarCanasto(t, 3);
  const pago = { medio, importeCentavos: cotizar(t, items) };
  // The charge is for the final total after the payment method's terms, while `pago` keeps the
  // quoted amount.
  const { totalFinal } = calcularPagos(pago.importeCentavos, [pago], mediosPago(db, funciones), []);
  const { id } = await cobrarMp(db, dueno.id, {
    tipo: medio === 'qr' ? 'qr' : 'point',
    importeCentavos: totalFinal,
  });
  // The payment has to be made and then consulted before the sale is recorded against the charge's
  // id.
  await cliente(id);
  await consultarCobroMp(db, id, true);
  const pagos = [{ ...pago, mercadoPago: { cobroId: id } }];
  return registrarVenta(db, { items, pagos }, dueno.id, dueno.permisos, funciones);
}
