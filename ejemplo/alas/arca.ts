/*
 * Gives the example its invoicing. The tax data goes in before the first day, and in the last
 * weeks enLaVenta marks a share of the sales to be invoiced. Sending waits until alTerminar, which
 * turns on the simulator and issues whatever is pending with the clock set to each invoice's own
 * moment. It then credits a few authorised invoices, makes them again for other receptors and
 * sends those too, so the book ends with corrections in it.
 */
import { filas, sql } from '#servidor/db/sql.ts';
import { probarConexion } from '#servidor/lib/arca/conexion.ts';
import { guardarDatosArca, registrarFacturacion } from '#servidor/lib/arca/configuracion.ts';
import { emitir } from '#servidor/lib/arca/emitir.ts';
import { crearFactura } from '#servidor/lib/arca/facturas.ts';
import { pedirNotaCredito } from '#servidor/lib/arca/notas.ts';
import { SimuladorArca } from '#servidor/lib/arca/simulador.ts';
import { FACTURA_VIGENTE } from '#servidor/lib/arca/tabla.ts';
import { obtenerCliente } from '#servidor/lib/clientes/ficha.ts';
import { guardarComercio } from '#servidor/lib/nucleo/comercio.ts';
import { idDe } from '#servidor/lib/nucleo/entrada.ts';
import { leerRubro } from '#servidor/lib/nucleo/rubro.ts';
import { type Receptor, receptorDeFicha } from '#shared/arca.ts';
import type { Rubro } from '#shared/rubros.ts';
import type { Ala } from '../ala.ts';
import { type Azar, crearAzar } from '../azar.ts';
import { comercio, cuit } from '../gente.ts';
import type { Tienda } from '../tienda.ts';

/** The rest are monotributistas. */
const INSCRIPTOS: readonly (Rubro | undefined)[] = [
  'ferreteria',
  'supermercado',
  'distribuidora',
  'rodados',
  'chapa',
  'lubricentro',
];

const DIAS_FACTURANDO = 21;
const FACTURAS_POR_DIA = 20;

export const ARCA: Ala = {
  preparar({ db, dueno }) {
    const condicionIva = INSCRIPTOS.includes(leerRubro(db)) ? 'Responsable inscripto' : 'Monotributo';
    // A generator of its own, seeded with the length of the owner's name, so the draw takes
    // nothing from the shop's azar.
    const suCuit = cuit(crearAzar(dueno.nombre.length));
    guardarComercio(db, { cuit: suCuit, condicionIva }, dueno.id);
    guardarDatosArca(
      db,
      { razonSocial: dueno.nombre, iibb: suCuit, inicioActividades: '2016-04-01' },
      dueno.id,
    );
  },
  sucesos: [],

  enLaVenta(t, { clienteId }) {
    // By its instant, which leaves the other wings' luck as it is.
    const azar = crearAzar(Date.now());
    const yaFactura = Date.now() > t.hasta - DIAS_FACTURANDO * 86_400_000;
    // Aims at about 20 invoices a day: with 50 sales a day the chance is 0.4, and with 10 it stops
    // at 0.7.
    if (!yaFactura || !azar.pasa(Math.min(0.7, FACTURAS_POR_DIA / t.negocio.ventasPorDia))) return {};
    if (clienteId)
      return { facturar: true, receptor: receptorDeFicha(obtenerCliente(t.db, idDe(clienteId))) };
    return { facturar: true, receptor: azar.pasa(0.2) ? unComercio(azar) : undefined };
  },

  async alTerminar(t, ponerReloj) {
    const { db, dueno } = t;
    ponerReloj(t.hasta);
    registrarFacturacion(db, { desarrollo: true });
    guardarDatosArca(db, { ambiente: 'simulador', puntoVenta: 3 }, dueno.id);
    await mandar(t, ponerReloj);
    // mandar leaves the clock at the last invoice it sent, so it is put back before the
    // corrections are dated.
    ponerReloj(t.hasta);
    // Has to come between the two sendings: it picks from authorised invoices, and what it creates
    // is pending again.
    enmendar(t);
    await mandar(t, ponerReloj);
    await probarConexion(db);
  },
};

function unComercio(azar: Azar): Receptor {
  return receptorDeFicha(comercio(azar, azar.entre(0, 40)));
}

/** Each at the moment it was made, as the queue would have. */
async function mandar({ db }: Tienda, ponerReloj: (instante: number) => void): Promise<void> {
  const pendientes = filas<{ id: number; creado: string }>(
    db,
    sql`SELECT id, creado FROM comprobantes WHERE estado = 'pendiente' ORDER BY id`,
  );
  for (const comprobante of pendientes) {
    ponerReloj(Date.parse(comprobante.creado));
    await emitir(db, new SimuladorArca(db), comprobante);
  }
}

/** Three recent invoices should have gone to a shop. One of them is made again with a slip in its CUIT. */
function enmendar({ db, azar, dueno }: Tienda): void {
  // The offset passes over the newest two that qualify, and invoices that already have a document
  // associated with them are left out.
  const recientes = filas<{ id: number; ventaId: number }>(
    db,
    sql`SELECT c.id, c.venta_id AS ventaId FROM comprobantes c WHERE c.estado = 'autorizado' AND ${FACTURA_VIGENTE}
        AND NOT EXISTS (SELECT 1 FROM comprobantes WHERE asociado_id = c.id) ORDER BY c.id DESC LIMIT 3 OFFSET 2`,
  );
  // Only the newest of the three loses the first digit of its document number, which accounts for
  // the single rejected one the test expects.
  recientes.forEach(({ id, ventaId }, i) => {
    pedirNotaCredito(db, id, dueno.id);
    const receptor = unComercio(azar);
    crearFactura(
      db,
      ventaId,
      i === 0 ? { ...receptor, docNro: receptor.docNro.slice(1) } : receptor,
      dueno.id,
      true,
    );
  });
}
