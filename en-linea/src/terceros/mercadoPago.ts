/*
 * Keeps a pretend payment account and its charges for one installation, with the charges as rows
 * in sim_cobros. Of the calls that the shop makes, estado and conectar work at any time, while the
 * rest refuse until the account is linked. A charge starts as pendiente, then the shop cancels it
 * or a button of the page settles it through resolver. consultar turns the stored row into the
 * shop's answer, and cobrar, cancelar and devolver all reply through it. Expiry is worked out on
 * reading, so nothing has to run when the time is up.
 */
import {
  type CobroMp,
  type EstadoMp,
  MINIMO_MP,
  MINIMO_QR_MP,
  MP_SIN_CUENTA,
  type TerminalMp,
} from '#shared/mercadoPago.ts';
import { type Campos, campos } from '#shared/tablas.ts';
import { instante } from '../base.ts';
import { idDelCamino, leerEntero, leerNota, leerOpcion, leerTexto, noExiste, Rechazo } from '../entrada.ts';
import { CUENTA_SIMULADA, estaConectada, estadoDeCuenta, pedirConexion, type Simulacion } from './cuentas.ts';

/** Mercado Pago, simulated. No money moves, and every text that a person sees says so. */

// --- The account ---------------------------------------------------------------------------------

export function estado(sim: Simulacion): EstadoMp {
  // A request that still waits for its answer looks the same here as no account at all: not
  // connected, and no ultimoIntento.
  const cuenta = estadoDeCuenta(sim, 'mp');
  return {
    habilitado: true,
    conectado: cuenta === 'conectada',
    cuenta: cuenta === 'conectada' ? CUENTA_SIMULADA : null,
    prueba: true,
    ultimoIntento: cuenta === 'negada' ? 'Simulación: la conexión no se autorizó.' : null,
    problemaLocal: null,
  };
}

export function conectar(sim: Simulacion, datos: Campos) {
  // The address is only checked, not passed on. Checking it first means that a bad one stops the
  // call before any request is made.
  exigirDireccion(datos);
  return pedirConexion(sim, 'mp');
}

export function corregirDireccion(sim: Simulacion, datos: Campos): void {
  exigirCuenta(sim);
  exigirDireccion(datos);
}

const TERMINALES: TerminalMp[] = [
  { id: 'SIMULADO-1', nombre: 'Point simulado 1' },
  { id: 'SIMULADO-2', nombre: 'Point simulado 2' },
];

export function terminales(sim: Simulacion) {
  exigirCuenta(sim);
  return { terminales: TERMINALES };
}

export function prepararTerminal(sim: Simulacion, datos: Campos): TerminalMp {
  exigirCuenta(sim);
  // The id comes from the path when the route calls this, and from the charge's own fields when
  // cobrar does.
  const terminal = TERMINALES.find(({ id }) => id === datos.terminal);
  if (!terminal) throw new Rechazo(422, 'Ese Point no es de esta cuenta.');
  return terminal;
}

export function cartel(sim: Simulacion, datos: Campos) {
  exigirCuenta(sim);
  return { qr: `${sim.tablero}?caja=${idDelCamino(datos.caja)}` };
}

// --- Charges -------------------------------------------------------------------------------------

const MINUTOS_PARA_PAGAR = 10;

export function cobrar(sim: Simulacion, datos: Campos): CobroMp {
  exigirCuenta(sim);
  const tipo = leerOpcion(datos.tipo, 'tipo', ['qr', 'point']);
  // The least amount depends on the kind of charge, so tipo has to be read before importe.
  const importe = leerEntero(
    datos.importeCentavos,
    'importeCentavos',
    tipo === 'qr' ? MINIMO_QR_MP : MINIMO_MP,
  );
  const caja = leerNota(datos.cajaNombre, 'cajaNombre', 80) ?? 'Caja';
  if (tipo === 'point') prepararTerminal(sim, datos);
  // A shop keeps its charges under these ids, and may have met another simulation before this one.
  const id = Math.max(sim.db.cifra`SELECT COALESCE(MAX(id), 0) + 1 FROM sim_cobros`, Date.now());
  // The id is the larger of the next free number and the clock in milliseconds. With a highest id
  // of 1000 and a clock still at 1000, the new charge gets 1001, so two in one millisecond don't
  // collide.
  sim.db.ejecutar`
    INSERT INTO sim_cobros (id, instalacion_id, tipo, importe_centavos, caja, estado, vence)
    VALUES (${id}, ${sim.quien}, ${tipo}, ${importe}, ${caja}, 'pendiente', ${instante(MINUTOS_PARA_PAGAR)})`;
  return consultar(sim, { id: String(id) });
}

export function consultar(sim: Simulacion, datos: Campos): CobroMp {
  // caja is taken out because the shop's answer doesn't carry it. estado is kept unmapped for
  // detalle, which can therefore still say that the charge expired while the answer's estado reads
  // cancelado.
  const { caja: _, estado, ...cobro } = cobroDe(sim, datos);
  return {
    ...cobro,
    // The shop knows a charge to be over only by its own words for it.
    estado: estado === 'vencido' ? 'cancelado' : estado,
    qrData: cobro.tipo === 'qr' && estado === 'pendiente' ? `${sim.tablero}#cobro-${cobro.id}` : null,
    detalle: `Simulación, sin plata de verdad: ${EN_PALABRAS[estado]}.`,
  };
}

/** The customer may have been quicker: the answer is how the charge stands. */
export function cancelar(sim: Simulacion, datos: Campos): CobroMp {
  const cobro = cobroDe(sim, datos);
  // A charge past its time reads as vencido, so it isn't overwritten here.
  if (cobro.estado === 'pendiente') pasarA(sim, cobro, 'cancelado');
  return consultar(sim, datos);
}

/** Asked again, it answers the same and returns nothing more. */
export function devolver(sim: Simulacion, datos: Campos) {
  const cobro = cobroDe(sim, datos);
  if (cobro.estado !== 'pagado' && cobro.estado !== 'devuelto') {
    throw new Rechazo(400, 'Ese cobro no se pagó: no hay nada para devolver.');
  }
  // For a charge already refunded this writes the same state again. The amount given back is
  // always the whole charge.
  pasarA(sim, cobro, 'devuelto');
  return { ...consultar(sim, datos), devueltoCentavos: cobro.importeCentavos };
}

// --- The customer's side -------------------------------------------------------------------------

export const EN_PALABRAS = {
  pendiente: 'esperando el pago',
  pagado: 'pagado',
  rechazado: 'rechazado',
  cancelado: 'cancelado',
  vencido: 'venció sin que lo paguen',
  devuelto: 'devuelto',
};

export interface Cobro {
  id: number;
  tipo: CobroMp['tipo'];
  importeCentavos: number;
  caja: string;
  estado: keyof typeof EN_PALABRAS;
  vence: string;
}

/** Newest first, from an id down. */
export function ultimosCobros(
  { db, quien }: Simulacion,
  cuantos: number,
  desde = Number.MAX_SAFE_INTEGER,
): Cobro[] {
  // A row can stay stored as pendiente after its time; the query alone makes it vencido. A charge
  // made at 12:00 has already expired at 12:10 exactly, since the comparison includes the limit.
  return db.filas`
    SELECT id, tipo, importe_centavos AS importeCentavos, caja, vence,
      iif(estado = 'pendiente' AND vence <= ${instante()}, 'vencido', estado) AS estado
    FROM sim_cobros WHERE instalacion_id = ${quien} AND id <= ${desde} ORDER BY id DESC LIMIT ${cuantos}`;
}

export function resolver(sim: Simulacion, datos: Campos): void {
  const desenlace = leerOpcion(datos.desenlace, 'desenlace', ['pagado', 'rechazado', 'vencido'] as const);
  const cobro = cobroDe(sim, datos);
  // This also turns away a payment that comes after the time is up, because cobroDe already gives
  // that charge as vencido.
  if (cobro.estado !== 'pendiente') throw new Rechazo(409, 'Ese cobro ya no espera el pago.');
  pasarA(sim, cobro, desenlace);
}

function cobroDe(sim: Simulacion, datos: Campos): Cobro {
  exigirCuenta(sim);
  const id = idDelCamino(datos.id);
  // The query finds the nearest charge at or below the id: with charges 5 and 9, asking for 7
  // gives 5. Comparing the ids turns that into a not-found, as happens with another installation's
  // charge.
  const [cobro] = ultimosCobros(sim, 1, id);
  if (cobro?.id !== id) throw noExiste('ese cobro');
  return cobro;
}

function pasarA({ db }: Simulacion, { id }: Cobro, estado: Cobro['estado']): void {
  // Neither the owner nor the previous state is checked here, so callers must pass a charge from
  // cobroDe and decide first whether the change is allowed.
  db.ejecutar`UPDATE sim_cobros SET estado = ${estado} WHERE id = ${id}`;
}

function exigirCuenta(sim: Simulacion): void {
  if (!estaConectada(sim, 'mp')) throw new Rechazo(409, MP_SIN_CUENTA);
}

function exigirDireccion(datos: Campos): void {
  for (const campo of ['calle', 'numero', 'localidad', 'provincia'])
    leerTexto(campos(datos.direccion)[campo], campo, 200);
}
