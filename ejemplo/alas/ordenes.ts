/*
 * Plays the days of a workshop, from a vehicle coming in to the order being paid. A table by type
 * of business sets the pace, the mechanics and the jobs, and a business without an entry opens no
 * orders. Someone is received with a vehicle, an order is built from products found in the price
 * list, and orders that have stood long enough move through their states until they are charged as
 * a sale. Everything is kept in the database, which each event queries afresh. The preparation has
 * to come first, because the collision claims and the collections pick from the insurers it
 * creates.
 */
import { columna, conjunto, dato, filas, sql } from '#servidor/db/sql.ts';
import { registrarPagoCliente } from '#servidor/lib/clientes/cuenta.ts';
import { guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { leerRubro } from '#servidor/lib/nucleo/rubro.ts';
import { listarAbonos, quedanEnAbono } from '#servidor/lib/oficios/abonos.ts';
import { biciParaOrden } from '#servidor/lib/oficios/bicis/taller.ts';
import { guardarComisionPersona, guardarValorHora, leerValorHora } from '#servidor/lib/oficios/manoDeObra.ts';
import { crearAseguradora, listarAseguradoras } from '#servidor/lib/oficios/ordenes/aseguradoras.ts';
import { ordenParaCaja } from '#servidor/lib/oficios/ordenes/cobro.ts';
import { cambiarEstadoOrden, marcarAvisoListo } from '#servidor/lib/oficios/ordenes/estados.ts';
import type { Orden } from '#servidor/lib/oficios/ordenes/ficha.ts';
import { crearOrden } from '#servidor/lib/oficios/ordenes/guardar.ts';
import { loDeLaUltimaVez } from '#servidor/lib/oficios/ordenes/ultimaVez.ts';
import { avisosDe, marcarAvisoService, serviceSugerido } from '#servidor/lib/oficios/service.ts';
import { guardarVehiculo, obtenerVehiculo, type Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import { CLIENTE_DE_PASO } from '#shared/lavadero.ts';
import type { Rubro } from '#shared/rubros.ts';
import { sumarPor } from '#shared/tablas.ts';
import { type EstadoOrden, NIVELES_COMBUSTIBLE, POR_HORA, RECEPCION_POR_DEFECTO } from '#shared/vehiculos.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Ala } from '../ala.ts';
import { auto, kmPorDia } from '../autos.ts';
import { persona } from '../gente.ts';
import { quienPuede, type Tienda } from '../tienda.ts';
import { pagar, registrar } from '../venta.ts';

/** How a type of business works on what is brought to it. */
interface Oficio {
  /**
   * Must not go above INTENTOS_POR_DIA, since it is divided by it to get a probability.
   */
  ordenesPorDia: number;
  /** How long an order stays in each state. */
  horas: number;
  /** In pesos. */
  valorHora?: number;
  /**
   * Empty also has a meaning in abrirOrden: a vehicle that has been here before gets the same as
   * last time. Otherwise one name is drawn for the whole order.
   */
  mecanicos: readonly string[];
  garantia?: { garantiaDias: number; garantiaKm?: number };
  /** What people ask for, and the names that its jobs and parts start with. */
  trabajos: readonly (readonly [pedido: string, ...lleva: string[]])[];
}

// biome-ignore format: one job to a line
const OFICIOS: Partial<Record<Rubro, Oficio>> = {
  lubricentro: {
    ordenesPorDia: 9, horas: 0.4, mecanicos: [],
    trabajos: [
      ['Cambio de aceite y filtro', 'Mano de obra cambio', 'Aceite semisintético%4 L', 'Filtro de aceite'],
      ['Aceite y todos los filtros', 'Mano de obra cambio', 'Aceite sintético%4 L', 'Filtro de aceite', 'Filtro de aire', 'Filtro de habitáculo'],
      ['Cambio de aceite y revisión', 'Mano de obra cambio', 'Aceite mineral%4 L', 'Filtro de aceite', 'Revisión de 20'],
      ['No arranca', 'Colocación de batería', 'Batería'],
    ],
  },
  taller: {
    ordenesPorDia: 4, horas: 5, valorHora: 38_000, mecanicos: ['Jorge', 'Leandro', 'Matías'],
    garantia: { garantiaDias: 90, garantiaKm: 5000 },
    trabajos: [
      ['Hace ruido al frenar', 'Cambio de pastillas', 'Pastillas de freno delanteras'],
      ['Service', 'Service completo', 'Aceite sintético%4 L', 'Filtro de aceite', 'Filtro de aire'],
      ['Le toca la distribución', 'Cambio de correa', 'Kit de distribución', 'Bomba de agua'],
      ['Golpea adelante en los pozos', 'Alineación', 'Rótula', 'Bieleta'],
      ['Patina el embrague', 'Cambio de embrague', 'Kit de embrague'],
      ['Tironea y prende la luz del motor', 'Diagnóstico', 'Bobina de encendido'],
    ],
  },
  chapa: {
    ordenesPorDia: 1.6, horas: 40, valorHora: 42_000, mecanicos: ['Diego', 'Ariel'],
    garantia: { garantiaDias: 365 },
    trabajos: [
      ['Paragolpes delantero', 'Pintura de paragolpes', 'Paragolpes delantero', 'Óptica'],
      ['Puerta delantera izquierda', 'Pintura de puerta', 'Sacabollos', 'Moldura de puerta'],
      ['Guardabarros delantero derecho', 'Pintura de guardabarros', 'Guardabarros', 'Desarme y armado'],
      ['Capot', 'Pintura de capot', 'Sacabollos'],
    ],
  },
  estetica: {
    ordenesPorDia: 5, horas: 2.5, valorHora: 25_000, mecanicos: ['Franco', 'Iván'],
    garantia: { garantiaDias: 30 },
    trabajos: [
      ['Lavado', 'Lavado completo'],
      ['Lavado y motor', 'Lavado completo', 'Lavado de motor'],
      ['Lavado por fuera', 'Lavado exterior'],
      ['Lo quiere vender', 'Pulido y abrillantado', 'Limpieza de tapizados'],
      ['Proteger la pintura', 'Descontaminado', 'Tratamiento cerámico'],
    ],
  },
  bicicleteria: {
    ordenesPorDia: 3, horas: 14, valorHora: 18_000, mecanicos: ['Nico', 'Tomás'],
    garantia: { garantiaDias: 30 },
    trabajos: [
      ['Pinchó atrás', 'Cambio de cámara', 'Cámara'],
      ['Los cambios saltan', 'Regulación de cambios', 'Cadena'],
      ['Estuvo un año parada', 'Service completo'],
      ['La rueda baila', 'Centrado de rueda', 'Regulación de frenos'],
    ],
  },
};

/**
 * A fixed number of tries, because the event list is the same for all trades. Each try succeeds
 * with ordenesPorDia / 10: 0.9 for 9 orders a day, 0.16 for 1.6.
 */
const INTENTOS_POR_DIA = 10;

export const ORDENES: Ala = {
  preparar,
  sucesos: [
    { hacer: recibirAAlguien, porDia: INTENTOS_POR_DIA, si: 'ordenes_trabajo' },
    { hacer: seguirLasOrdenes, porDia: 16, si: 'ordenes_trabajo' },
    { hacer: avisarUnService, porDia: 0.8, si: 'aviso_service' },
    { hacer: cobrarleAUnaAseguradora, porDia: 0.1, si: 'siniestros' },
  ],
  enElPresente: unaEnCadaEstado,
};

/**
 * Undefined for a trade that isn't in the table, so callers have to allow for it.
 */
const oficioDe = ({ db }: Tienda) => OFICIOS[leerRubro(db) ?? 'general'];

function preparar(t: Tienda): void {
  const { db, dueno, funciones } = t;
  const { valorHora = 0, mecanicos = [] } = oficioDe(t) ?? {};
  // The table is in pesos and the database in cents: 38,000 is stored as 3,800,000.
  if (valorHora) guardarValorHora(db, valorHora * 100);
  // Commissions go down by position: 35%, 30%, 25%. A much longer list would reach zero at the
  // eighth name.
  for (const [i, nombre] of mecanicos.entries())
    guardarComisionPersona(db, { nombre, porcentaje: 35 - 5 * i }, dueno.id);
  // deUnChoque and cobrarleAUnaAseguradora draw from these insurers and don't check for an empty
  // list.
  if (!funciones.has('siniestros')) return;
  for (const nombre of ['La Previsora del Plata', 'Austral Seguros', 'Mutual El Resguardo'])
    crearAseguradora(db, { nombre }, dueno.id);
}

function recibirAAlguien(t: Tienda): void {
  // The vehicle is chosen only once the try succeeds, as choosing one may create a vehicle and a
  // customer.
  if (t.azar.pasa((oficioDe(t)?.ordenesPorDia ?? 0) / INTENTOS_POR_DIA)) abrirOrden(t, unVehiculo(t));
}

const BICIS = [
  'Rodado 29 negra',
  'Playera celeste',
  'De ruta, blanca y roja',
  'Plegable gris',
  'Rodado 20 verde',
];

/** One that isn't in the workshop: mostly a new one, or one that came a while ago. */
export function unVehiculo(t: Tienda): Vehiculo {
  const { db, azar, funciones, clientes } = t;
  // MAX(creado) demands that the latest order be old enough, and MIN over the 0 or 1 of each state
  // demands that all of them be closed. One open order gives 0 and leaves the vehicle out. Washes
  // with a subscription come back after 8 days instead of 35.
  const conocidos = columna<number>(
    db,
    sql`SELECT vehiculo_id FROM ordenes_trabajo GROUP BY vehiculo_id
        HAVING MAX(creado) < ${haceDias(funciones.has('abonos_lavado') ? 8 : 35)} AND MIN(estado IN ('entregada', 'cancelada'))`,
  );
  const abonados = listarAbonos(db, {}).map((a) => a.clienteId);
  // Subscribers' vehicles, kept only if they also passed the test above.
  const conAbono = columna<number>(
    db,
    sql`SELECT id FROM vehiculos WHERE cliente_id IN ${conjunto(abonados)}`,
  ).filter((id) => conocidos.includes(id));
  // Two draws in a row: 60% of the time the candidates narrow to subscribers, if there are some,
  // and then 45% of the time one of the candidates returns. Otherwise the vehicle is new.
  const vuelven = conAbono.length > 0 && azar.pasa(0.6) ? conAbono : conocidos;
  if (vuelven.length > 0 && azar.pasa(0.45)) return obtenerVehiculo(db, azar.elegir(vuelven));

  const quien = quienPuede(t, 'clientes').id;
  // The count of vehicles doubles as an index into the customers, so new vehicles go to them in
  // turn: with 12 stored, the next belongs to clientes[12]. Past the end of the list a new
  // customer is saved.
  const cuantos = dato<number>(db, sql`SELECT COUNT(*) FROM vehiculos`) ?? 0;
  const clienteId = clientes[cuantos]?.id ?? guardarCliente(db, null, persona(azar, cuantos + 300), quien).id;
  if (funciones.has('taller_bicis')) return biciParaOrden(db, { clienteId, descripcion: azar.elegir(BICIS) });
  // The size is taken out here and put back only where prices depend on it.
  const { tamano, ...datos } = auto(azar, cuantos);
  return guardarVehiculo(
    db,
    null,
    { ...datos, clienteId, ...(funciones.has('precios_tamano') && { tamano }) },
    quien,
  );
}

/**
 * Returns undefined when the trade isn't in the table. What comes in cambios is spread last and so
 * overrides whatever was worked out here.
 */
export function abrirOrden(t: Tienda, vehiculo: Vehiculo, cambios: Campos = {}): Orden | undefined {
  const { db, azar, funciones } = t;
  const oficio = oficioDe(t);
  if (!oficio) return undefined;
  // A subscriber asks for the subscription's service instead of a random job; only the first
  // subscription counts.
  const deSuAbono = listarAbonos(db, { clienteId: vehiculo.clienteId })[0]?.servicio;
  const [pedido, ...lleva] = deSuAbono
    ? (['El lavado del abono', deSuAbono] as const)
    : azar.elegir(oficio.trabajos);
  // This wins over the subscription too: both the request and the lines come from the last visit.
  const repite = oficio.mecanicos.length === 0 && vehiculo.ultimaVisita !== null;
  // Long jobs get a promised date: 14 hours give ceil(14 / 12) = 2 days, plus 0 or 1; jobs of up
  // to 4 hours get none. The collision data must come after pedido, because it replaces it with
  // its own wording.
  const datos = {
    vehiculoId: vehiculo.id,
    pedido: repite ? 'Lo de siempre' : pedido,
    km: kmDeHoy(vehiculo),
    prometido: oficio.horas > 4 ? dentroDe(Math.ceil(oficio.horas / 12) + azar.entre(0, 1)) : null,
    renglones: repite
      ? loDeLaUltimaVez(db, vehiculo.id).renglones
      : renglonesPara(t, oficio, vehiculo, lleva),
    ...(funciones.has('aprobacion_orden') && { recepcion: comoLlego(t) }),
    ...(funciones.has('piezas_orden') && deUnChoque(t, pedido)),
    ...cambios,
  };
  return crearOrden(db, datos, quienPuede(t, 'ordenes').id, funciones);
}

function kmDeHoy({ id, km, ultimaVisita }: Vehiculo): number | null {
  // A first visit counts as 0 days and leaves the reading as it is. With 50,000 km, 100 days and
  // 30 km a day it gives 53,000; a null or zero reading is returned untouched.
  const dias = ultimaVisita ? (Date.now() - Date.parse(ultimaVisita)) / 86_400_000 : 0;
  return km && km + Math.round(dias * kmPorDia(id));
}

function renglonesPara(
  t: Tienda,
  { mecanicos, valorHora }: Oficio,
  { clienteId }: Vehiculo,
  lleva: readonly string[],
): Campos[] {
  const { db, azar } = t;
  const mecanico = mecanicos.length > 0 ? azar.elegir(mecanicos) : null;
  // Used-up subscriptions are dropped, so that they don't cover one more job.
  const abonos = listarAbonos(db, { clienteId }).filter((a) => quedanEnAbono(db, a.id, 0) > 0);
  const renglones: Campos[] = lleva.flatMap((nombre) => {
    // Names match by their beginning, and a % inside one lets anything stand between, such as a
    // brand before "4 L". Parts need at least one in stock; a product without stock control counts
    // as labour.
    const hay = filas<{ varianteId: number; productoId: number; esTrabajo: 0 | 1 }>(
      db,
      sql`SELECT v.id AS varianteId, p.id AS productoId, NOT p.controla_stock AS esTrabajo
          FROM productos p JOIN variantes v ON v.producto_id = p.id
          WHERE p.nombre LIKE ${`${nombre}%`} AND p.activo = 1 AND (v.stock >= 1 OR NOT p.controla_stock)`,
    );
    // A job or part that the shop doesn't carry is left out of the order without failing.
    if (hay.length === 0) return [];
    const { varianteId, productoId, esTrabajo } = azar.elegir(hay);
    // Labour is charged to the last subscription that covers this very product, if there is one.
    // Parts carry neither mechanic nor subscription, and 4% of them are brought by the customer.
    const abonoId = abonos.findLast((a) => a.servicioId === productoId)?.id;
    return esTrabajo ? { varianteId, mecanico, abonoId } : { varianteId, delCliente: azar.pasa(0.04) };
  });
  // A short price list may have none of it.
  if (renglones.every((r) => r.delCliente) || (valorHora && azar.pasa(0.3))) {
    // Also reached when there are no lines, as every() holds for an empty list, so an order always
    // has something of the shop's to charge. A missing or zero hourly rate falls back to 18,000
    // pesos.
    const precioCentavos = leerValorHora(db) || 1_800_000;
    renglones.push({
      descripcion: `Desarme y revisión${POR_HORA}`,
      cantidad: azar.entre(1, 5) / 2,
      precioCentavos,
      mecanico,
    });
  }
  return renglones;
}

function comoLlego({ azar }: Tienda): Campos {
  return {
    combustible: azar.elegir(NIVELES_COMBUSTIBLE),
    llaves: 1,
    elementos: RECEPCION_POR_DEFECTO.elementos.filter(() => azar.pasa(0.6)),
    danios: {
      [azar.elegir(RECEPCION_POR_DEFECTO.zonas.slice(0, 5))]: azar.elegir(['Rayón', 'Abolladura chica', '']),
    },
  };
}

function deUnChoque({ db, azar }: Tienda, pieza: string): Campos {
  // Drawn even when the 60% below then leaves it out, so at least one insurer must exist. The
  // excess is 0, 150,000 or 200,000 pesos, in cents.
  const siniestro = {
    aseguradoraId: azar.elegir(listarAseguradoras(db)).id,
    numero: `${azar.entre(10, 99)}-${azar.entre(100_000, 999_999)}`,
    perito: azar.elegir(['Ing. Barreiro', 'Marcela Toledo', 'Hugo Paredes']),
    inspeccion: dentroDe(azar.entre(0, 2)),
    franquiciaCentavos: azar.elegir([0, 15, 20]) * 1_000_000,
  };
  return {
    pedido: `Choque: ${pieza.toLowerCase()}`,
    piezas: [{ pieza, accion: azar.elegir(['reparar', 'cambiar']), pintar: true }],
    ...(azar.pasa(0.6) && { siniestro }),
  };
}

/** Each one that has stood long enough goes one step on. */
function seguirLasOrdenes(t: Tienda): void {
  const { db, azar } = t;
  const oficio = oficioDe(t);
  if (!oficio) return;
  // The wait is in hours and the query takes days: 40 hours are about 1.67 days. The states are
  // read once, before the loop, so an order can't take two steps in one call.
  const paradas = filas<Pick<Orden, 'id' | 'estado' | 'km' | 'vehiculoId' | 'avisadoListo'>>(
    db,
    sql`SELECT id, estado, km, vehiculo_id AS vehiculoId, avisado_listo AS avisadoListo FROM ordenes_trabajo
        WHERE estado IN ('presupuesto', 'en_taller', 'esperando', 'terminada') AND actualizado < ${haceDias(oficio.horas / 24)}`,
  );
  // Leaving out 40% at random keeps orders that came in together from moving in step.
  for (const orden of paradas.filter(() => azar.pasa(0.6))) {
    const { id, estado } = orden;
    // The last two branches are reached only by orders in en_taller: 15% of those in long trades
    // stop to wait, and the others are finished.
    if (estado === 'terminada') cobrarOrden(t, id);
    else if (estado === 'presupuesto') pasar(t, id, azar.pasa(0.1) ? 'cancelada' : 'en_taller');
    else if (estado === 'esperando') pasar(t, id, 'en_taller');
    else if (oficio.horas > 4 && azar.pasa(0.15)) pasar(t, id, 'esperando');
    else terminar(t, orden);
  }
}

/**
 * The way of approval goes with every change of state, and datos can replace it.
 */
function pasar(t: Tienda, id: number, estado: EstadoOrden, datos: Campos = {}): void {
  const aprobadoComo = t.azar.elegir(['En persona', 'Por WhatsApp', 'Por teléfono']);
  cambiarEstadoOrden(t.db, id, { estado, aprobadoComo, ...datos }, quienPuede(t, 'ordenes').id, t.funciones);
}

function terminar(t: Tienda, { id, km }: Pick<Orden, 'id' | 'km'>): void {
  const { db, azar } = t;
  // In 12% of cases a date of 30 to 120 days takes the place of the suggested one, because it is
  // spread later.
  const service = {
    ...serviceSugerido(db, km),
    ...(azar.pasa(0.12) && { proximaFecha: dentroDe(azar.entre(30, 120)) }),
  };
  pasar(t, id, 'terminada', { ...service, proximoDetalle: 'Aceite y filtros', ...oficioDe(t)?.garantia });
  // Must follow the change to terminada. The 30% without the mark remain as finished orders nobody
  // was told about.
  if (azar.pasa(0.7)) marcarAvisoListo(db, id);
}

/** As the till would: the insurer's share to its account, and the rest in any way. */
export function cobrarOrden(t: Tienda, ordenId: number): void {
  const { db, azar, funciones, negocio } = t;
  // The owner or the first employee; slice keeps this working in a shop without employees.
  const quien = azar.elegir([t.dueno, ...t.empleados.slice(0, 1)]);
  const { items, cliente, aseguradora, ...orden } = ordenParaCaja(db, ordenId, quien.id, funciones);
  // A passing customer has no account to charge, so the sale goes without a customer.
  const clienteId = cliente === CLIENTE_DE_PASO ? undefined : orden.clienteId;
  const resto =
    sumarPor(items, (i) => totalRenglon(i.precioCentavos, i.cantidad)) - (aseguradora?.importeCentavos ?? 0);
  // Credit gets a weight of 2 only for a known customer in a shop that gives it, and otherwise 0.
  const medio = azar.segun({ ...negocio.pagan, cuenta: clienteId && negocio.pagan.cuenta ? 2 : 0 });
  // Nothing is collected when the insurer covers it all. On a total of 500,000 with 350,000 from
  // the insurer, the customer pays 150,000.
  const pagos = resto > 0 ? pagar(t, resto, medio, clienteId) : [];
  // refId points to the insurer's own customer account, so its debt doesn't land on the vehicle's
  // owner.
  if (aseguradora) {
    const { importeCentavos, clienteId: refId } = aseguradora;
    pagos.unshift({ medio: 'cuenta', importeCentavos, refId, superarTope: true });
  }
  registrar(t, quien, { ordenId, clienteId, items, pagos });
}

function avisarUnService({ db }: Tienda): void {
  // One vehicle per run, out of those not yet notified.
  const aviso = avisosDe(
    db,
    columna(db, sql`SELECT id FROM vehiculos WHERE avisado IS NULL`),
    dentroDe(0),
  )[0];
  if (aviso) marcarAvisoService(db, aviso.vehiculoId);
}

/** They pay late, and never all of it. */
function cobrarleAUnaAseguradora({ db, azar, funciones, dueno }: Tienda): void {
  const { id, saldoCentavos } = azar.elegir(listarAseguradoras(db));
  // About half the balance, in steps of 1,000 pesos: 1,250,000 cents give 6 steps, or 600,000.
  // Below 200,000 cents the result is 0 and nothing is paid.
  const importeCentavos = Math.floor(saldoCentavos / 200_000) * 100_000;
  if (importeCentavos > 0)
    registrarPagoCliente(db, funciones, id, { medio: 'transferencia', importeCentavos }, dueno.id);
}

function unaEnCadaEstado(t: Tienda): void {
  const abrir = (cambios?: Campos) => abrirOrden(t, unVehiculo(t), cambios);
  if (!oficioDe(t)) return;
  // terminada goes through terminar so that the order also gets its warranty and next service. The
  // one that waits was promised for yesterday and shows as late. An order that already opens in
  // the wanted state isn't moved.
  for (const estado of ['cancelada', 'terminada', 'esperando', 'en_taller'] as const) {
    const orden = abrir(estado === 'esperando' ? { prometido: dentroDe(-1) } : {});
    if (orden && estado === 'terminada') terminar(t, orden);
    else if (orden && orden.estado !== estado) pasar(t, orden.id, estado);
  }
  // One more that stays in the state it was opened in.
  if (t.funciones.has('aprobacion_orden')) abrir();
}
