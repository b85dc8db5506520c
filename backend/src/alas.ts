/**
 * Where the wings of `lib/` are put together. No module does anything by being imported: what a wing needs of those
 * above it, what it can undo and what it does by itself is named here, a line each.
 */

import type { Config } from './config.ts';
import type { Base } from './db/conexion.ts';
import { programarFacturacion } from './lib/arca/cola.ts';
import { registrarDeshacerArca } from './lib/arca/deshacer.ts';
import { FACTURACION } from './lib/arca/vecino.ts';
import { registrarDeshacerArchivos } from './lib/archivos/deshacer.ts';
import { registrarDeshacerCaja } from './lib/caja/deshacer.ts';
import { presentarAfuera } from './lib/catalogo/afuera.ts';
import { programarBusqueda } from './lib/catalogo/busqueda.ts';
import { registrarDeshacerCatalogo } from './lib/catalogo/deshacer.ts';
import { controlarSinLiquidaciones, programarLiquidaciones } from './lib/catalogo/liquidacion.ts';
import { registrarDeshacerClientes } from './lib/clientes/deshacer.ts';
import { presentarVecinosDeCuenta } from './lib/clientes/vecinos.ts';
import { registrarDeshacerCompras } from './lib/compras/deshacer.ts';
import { programarCopias } from './lib/copias/enEstaPc.ts';
import { programarCopiaNube } from './lib/copias/nube/programar.ts';
import { registrarDeshacerDistribucion } from './lib/distribucion/deshacer.ts';
import { programarPreventa } from './lib/distribucion/preventa/programar.ts';
import { enLaCalle } from './lib/distribucion/reparto/hojas.ts';
import { CHEQUES_Y_REPARTO, ENVASES, OBRAS, PEDIDOS } from './lib/distribucion/vecinos.ts';
import { programarCalcos } from './lib/enLinea/calcos/enviar.ts';
import { programarCelular } from './lib/enLinea/celular/enviar.ts';
import { presentarResumenSemanal } from './lib/enLinea/celular/resumen.ts';
import { programarCobrosAbiertos } from './lib/enLinea/mercadoPago/abiertos.ts';
import { configCobroMp } from './lib/enLinea/mercadoPago/ajuste.ts';
import {
  apartarCobroMp,
  atarCobroMp,
  pasarCobrosMp,
  validarPagoMp,
} from './lib/enLinea/mercadoPago/cobros.ts';
import { devolucionEnCamino } from './lib/enLinea/mercadoPago/devolver.ts';
import { programarReportes } from './lib/enLinea/programar.ts';
import { tiendasEnUso } from './lib/enLinea/tiendas/cuentas.ts';
import { devuelvenLasTiendas, siguioSinSuVenta } from './lib/enLinea/tiendas/despachar.ts';
import { programarTiendas } from './lib/enLinea/tiendas/programar.ts';
import { mostrarCuando } from './lib/nucleo/contexto.ts';
import { registrarDeshacerNucleo } from './lib/nucleo/deshacer.ts';
import { controlarAlDejar } from './lib/nucleo/funciones.ts';
import { abonosAlAnular, crearAbonosDeVenta } from './lib/oficios/abonos.ts';
import { tomarBiciUsada, usadasAlAnular, validarUsada } from './lib/oficios/bicis/usadas.ts';
import { bicisAlAnular, bicisDeVenta } from './lib/oficios/bicis/vendidas.ts';
import { descontarDelPlan, deudasDePlanes } from './lib/oficios/cuotasPropias/devueltas.ts';
import { debeCuotasPropias } from './lib/oficios/cuotasPropias/planes.ts';
import { crearPlanVenta, planesAlAnular, validarPlanVenta } from './lib/oficios/cuotasPropias/venta.ts';
import { registrarDeshacerOficios } from './lib/oficios/deshacer.ts';
import {
  abrirOrdenDevuelta,
  cerrarOrdenDevuelta,
  contenidoDeLaOrden,
  controlarOrdenCompleta,
  desmarcarOrdenCobrada,
  manoDeObraDelRenglon,
  marcarOrdenCobrada,
  puestoEnOrdenes,
  renglonDeOrden,
} from './lib/oficios/ordenes/cobro.ts';
import { desmarcarTurnoCobrado, marcarTurnoCobrado } from './lib/oficios/turnos.ts';
import { resumenSemanal } from './lib/reportes/semanal.ts';
import { registrarDeshacerRodados } from './lib/rodados/deshacer.ts';
import { debeDeUnidades } from './lib/rodados/operaciones/lista.ts';
import { registrarDeshacerVentas } from './lib/ventas/deshacer.ts';
import { senaDisponible } from './lib/ventas/senas.ts';
import { presentarVecinos, type Vecinos } from './lib/ventas/vecinos.ts';

/** Who joins a sale. */
const VECINOS: Vecinos = {
  ordenes: {
    renglonDeOrden,
    manoDeObraDelRenglon,
    controlarOrdenCompleta,
    marcarOrdenCobrada,
    desmarcarOrdenCobrada,
    abrirOrdenDevuelta,
    cerrarOrdenDevuelta,
    contenidoDeLaOrden,
  },
  turnos: { marcarTurnoCobrado, desmarcarTurnoCobrado },
  abonos: { crearAbonosDeVenta, abonosAlAnular },
  bicis: { bicisDeVenta, bicisAlAnular },
  usadas: { validarUsada, tomarBiciUsada, usadasAlAnular },
  planes: { validarPlanVenta, crearPlanVenta, planesAlAnular, deudasDePlanes, descontarDelPlan },
  obras: OBRAS,
  envases: ENVASES,
  pedidos: PEDIDOS,
  mercadoPago: {
    configCobroMp,
    validarPagoMp,
    atarCobroMp,
    pasarCobrosMp,
    apartarCobroMp,
    devolucionEnCamino,
  },
  tiendas: { siguioSinSuVenta, devuelvenLasTiendas },
  facturacion: FACTURACION,
};

/** Makes a database ready for the business: the service's, an example's, the simulation's or a test's. */
export function unirAlas(db: Base): void {
  // These two calls receive `db`; the rest of the function doesn't, so what they register isn't
  // tied to one database. As this runs for each database that is opened, those registrations must
  // bear being repeated in one process.
  presentarVecinos(db, VECINOS);
  // `deudasAparte` comes after the spread, so this list would win over one inside
  // `CHEQUES_Y_REPARTO`. It holds functions, not amounts: another kind of debt that a customer's
  // account should know of is added here as one more function.
  presentarVecinosDeCuenta(db, { ...CHEQUES_Y_REPARTO, deudasAparte: [debeCuotasPropias, debeDeUnidades] });
  // The catalogue gets these two as arguments, so it needn't import the workshop orders or the
  // deliveries, which sit above it. Importing them from there would turn the dependency around.
  presentarAfuera(puestoEnOrdenes, enLaCalle);
  // The same arrangement: the wing that sends the summary doesn't import the reports that write
  // it.
  presentarResumenSemanal(resumenSemanal);
  // The function is handed over without being called. A shop can connect or leave a store while
  // the service runs, and a value worked out here would stay as it was at the start.
  mostrarCuando('ventas-online', tiendasEnUso);
  // Ties a check to one feature by its key. The key must match the one the feature is known by,
  // and the check itself lives with the clearance sales it looks for.
  controlarAlDejar('temporadas', controlarSinLiquidaciones);
  // From here on, each wing registers what it can undo. Importing a `deshacer.ts` registers
  // nothing, so a new wing needs its own line here, or its changes have no handler.
  registrarDeshacerNucleo();
  registrarDeshacerArchivos();
  registrarDeshacerCatalogo();
  // The till needs to know what is left of a deposit, which the sales wing works out. It is passed
  // in so that the till doesn't import sales.
  registrarDeshacerCaja(senaDisponible);
  registrarDeshacerClientes();
  registrarDeshacerVentas();
  registrarDeshacerArca();
  registrarDeshacerCompras();
  registrarDeshacerOficios();
  registrarDeshacerRodados();
  registrarDeshacerDistribucion();
}

/** A job that must finish something first gives a promise, which never fails. */
type Detener = () => void | Promise<void>;

/** What the service does by itself, in the order in which it starts and stops. */
const TRABAJOS: readonly ((db: Base, config: Config) => Detener)[] = [
  programarBusqueda,
  programarLiquidaciones,
  programarCopias,
  programarCopiaNube,
  programarReportes,
  programarCelular,
  programarPreventa,
  programarCalcos,
  programarTiendas,
  programarCobrosAbiertos,
  programarFacturacion,
];

/**
 * Call it once the database has been through `unirAlas`, since the jobs work with what is
 * registered there. Whoever calls it must keep the function it returns: it is the only handle on
 * the running jobs.
 */
export function programarTrabajos(db: Base, config: Config): () => Promise<void> {
  // `map` starts the jobs one after another in the order of the list and keeps each one's stopper
  // at the same position.
  const enMarcha = TRABAJOS.map((programar) => programar(db, config));
  return async () => {
    // All the stoppers are called in order without one waiting for the one before; then the
    // slowest is awaited. Those that return nothing count as finished at once. A stopper that
    // rejected would end this wait early with others still busy, which is why `Detener` asks for
    // promises that never fail. Close the database only after this resolves.
    await Promise.all(enMarcha.map((detener) => detener()));
  };
}
