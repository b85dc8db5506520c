/*
 * Plays the working day of a wholesaler that delivers. Orders move through stages kept in the
 * database, and each function asks for the orders or sheets at its own stage and passes them on.
 * The mornings do most of it in a fixed order, while events during the day take new orders, settle
 * stops of a truck on the road and move cheques. Money collected at a stop comes from loQuePaga,
 * and the cheques among it are what moverCheques later deposits or hands on.
 */
import { columna, dato, filas, sql } from '#servidor/db/sql.ts';
import { obtenerCliente } from '#servidor/lib/clientes/ficha.ts';
import { guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import { cambiarEstadoCheque, listarCheques } from '#servidor/lib/distribucion/cheques.ts';
import { asignarEnvase, guardarEnvase } from '#servidor/lib/distribucion/envases.ts';
import { entregarPedido } from '#servidor/lib/distribucion/pedidos/entregar.ts';
import { obtenerPedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import { anotarPedido, autorizarPedido, cancelarPedido } from '#servidor/lib/distribucion/pedidos/guardar.ts';
import { listarPedidos } from '#servidor/lib/distribucion/pedidos/lista.ts';
import { cambiarEtapaPedido, prepararPedidos } from '#servidor/lib/distribucion/pedidos/preparar.ts';
import { listarHojas, obtenerHoja, type Parada } from '#servidor/lib/distribucion/reparto/ficha.ts';
import { cerrarCarga, guardarHoja } from '#servidor/lib/distribucion/reparto/hojas.ts';
import { cerrarRendicion, rendirParada } from '#servidor/lib/distribucion/reparto/rendicion.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { proximoDiaEntrega } from '#shared/distribuidora.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import type { Ala } from '../ala.ts';
import { quienPuede, type Tienda } from '../tienda.ts';
import { llenarCanasto } from '../venta.ts';

/**
 * An order is taken one day, prepared and put on a sheet the next, and goes out on the third. The first truck is
 * back by noon; the other one is settled the morning after.
 */
export const DISTRIBUCION: Ala = {
  preparar(t) {
    if (t.funciones.has('envases')) ponerEnvases(t);
    if (t.funciones.has('pedidos')) repartirClientes(t);
  },
  alAbrir(t) {
    if (!t.funciones.has('reparto')) return;
    // These steps run from the end of the chain to its beginning. Sheets on the road are settled
    // before today's leave, or today's would be settled at once; pick-ups are handed over before
    // new ones are set aside; and orders are prepared before the sheets that need them are made.
    cerrarRendiciones(t);
    salirARepartir(t);
    atenderDemorados(t);
    prepararLosDeAyer(t);
    armarHojas(t);
    tomarPedido(t);
    // If no order is waiting for the owner, one more is taken for a customer with a low limit, who
    // is the likeliest to exceed it.
    if (listarPedidos(t.db, { ver: 'espera' }).length === 0)
      tomarPedido(t, t.azar.elegir(conPocoCredito(t)).id);
  },
  sucesos: [
    { hacer: (t) => tomarPedido(t), porDia: 12, si: 'pedidos' },
    { hacer: rendirUnaParada, porDia: 6, si: 'reparto' },
    { hacer: moverCheques, porDia: 0.4, si: 'cheques' },
  ],
};

/** Of the two drivers, the one who is a user and carries the phone. */
export const CHOFER = 'RUBÉN QUIROGA';

/**
 * 0 if the driver isn't among the users.
 */
export const idDelChofer = ({ db }: Tienda) =>
  dato<number>(db, sql`SELECT id FROM usuarios WHERE nombre = ${CHOFER}`) ?? 0;

export const preventistas = ({ empleados }: Tienda) => empleados.filter((u) => u.permisos.preventa);

/**
 * An order goes on a truck only if its zone is listed here, so a new zone needs a place in one of
 * them.
 */
const CAMIONES = [
  { chofer: CHOFER, vehiculo: 'Camión AB 412 KL', zonas: ['Centro', 'Norte', 'Barrio Jardín'] },
  { chofer: 'El Tano Ferri', vehiculo: 'Furgón AD 907 PM', zonas: ['Sur', 'Ruta 5'] },
];

const ENVASES = {
  'Botella de cerveza 1 L': '%cerveza%botella 1 L%',
  'Sifón de soda': '%soda%',
  'Bidón de 6 L': '%bidón 6 L%',
};

function ponerEnvases({ db, dueno }: Tienda): void {
  for (const [nombre, articulo] of Object.entries(ENVASES)) {
    const { id: envaseId } = guardarEnvase(db, null, { nombre }, dueno.id);
    // The pattern finds the articles by their name, and the size of the pack says how many
    // containers each unit carries.
    const loLlevan = filas<{ id: number; porUnidad: number | null }>(
      db,
      sql`SELECT id, pack_cantidad AS porUnidad FROM productos WHERE nombre LIKE ${articulo}`,
    );
    for (const { id, porUnidad } of loLlevan) asignarEnvase(db, id, { envaseId, porUnidad }, dueno.id);
  }
}

/**
 * The first eight customers, always the same ones, as both the limits and the extra morning order
 * depend on it.
 */
const conPocoCredito = ({ clientes }: Tienda) => clientes.slice(0, 8);

/** Each has a preseller, and a few are trusted with little. */
function repartirClientes(t: Tienda): void {
  const { db, azar, clientes, dueno } = t;
  for (const conocido of clientes) {
    const cliente = obtenerCliente(db, conocido.id);
    // 20,000 pesos for those few; the others keep the limit they had.
    const topeCentavos = conPocoCredito(t).includes(conocido) ? 2_000_000 : cliente.topeCentavos;
    guardarCliente(
      db,
      cliente.id,
      { ...cliente, topeCentavos, preventistaId: azar.elegir(preventistas(t)).id },
      dueno.id,
    );
  }
}

// --- Orders --------------------------------------------------------------------------------------

function tomarPedido(t: Tienda, clienteId = t.azar.elegir(t.clientes).id): void {
  const { db, azar } = t;
  // Two baskets become one order. The Map keeps one line for each article, and if both baskets
  // have it, the line of the second stays. The delivery day is the one after the next: the inner
  // call gives the next, and the outer one counts on from it. Noon makes the text parse as local
  // time, well away from a change of date.
  const datos = {
    clienteId,
    items: [
      ...new Map(
        [...llenarCanasto(t, 5), ...llenarCanasto(t, 5)].map((item) => [item.varianteId, item]),
      ).values(),
    ],
    entrega: proximoDiaEntrega(new Date(`${proximoDiaEntrega()}T12:00`)),
    notas: azar.pasa(0.12)
      ? azar.elegir(['Cierra de 13 a 16.', 'Dejar en el depósito del fondo.', 'Llamar antes.'])
      : '',
  };
  anotarPedido(db, null, datos, quienPuede(t, 'pedidos'));
}

/** Those that wait for the owner, and those that somebody comes to pick up. */
function atenderDemorados(t: Tienda): void {
  const { db, azar, dueno, funciones } = t;
  for (const { id } of listarPedidos(db, { ver: 'espera' })) {
    // Seven in ten are approved; the others are cancelled for lack of payment.
    if (azar.pasa(0.7)) autorizarPedido(db, id, {}, dueno);
    else cancelarPedido(db, id, 'Primero tiene que pagar', dueno.id);
  }
  for (const { id, totalCentavos } of listarPedidos(db, { ver: 'retira' })) {
    // Either the whole total by transfer or no payment at all.
    const pagos = azar.pasa(0.5) ? [{ medio: 'transferencia', importeCentavos: totalCentavos }] : [];
    entregarPedido(db, id, { pagos }, quienPuede(t, 'pedidos'), funciones);
  }
}

function prepararLosDeAyer(t: Tienda): void {
  const { db, azar } = t;
  const ids = listarPedidos(db, { ver: 'armar' }).map((p) => p.id);
  if (ids.length === 0) return;
  // What the shelves lack goes short; the first line always turns up, so that no order is left empty.
  const faltas = ids.flatMap((id) => {
    const { items, faltantes } = obtenerPedido(db, id);
    // Gives pairs of line and quantity for the short lines only; a line with enough stock adds
    // nothing to preparado.
    return items.slice(1).flatMap(({ id: itemId, varianteId, cantidad, bulto }) => {
      // For a line sold by the pack, the shortage is recorded under the article inside it.
      const falta = faltantes.find((f) => f.varianteId === (bulto?.varianteId ?? varianteId));
      // The free stock is in single units and the order in packs: with 3 packs of 12 ordered and
      // 30 units free, 2 can go.
      return falta ? [[itemId, Math.min(cantidad, Math.floor(falta.libre / (bulto?.cantidad ?? 1)))]] : [];
    });
  });
  const quien = quienPuede(t, 'pedidos');
  prepararPedidos(db, { ids, preparado: Object.fromEntries(faltas) }, quien);
  // One of those just prepared is set aside to be picked up, which gives atenderDemorados
  // something to hand over the next morning.
  cambiarEtapaPedido(db, azar.elegir(ids), 'retira', quien);
}

// --- Routes --------------------------------------------------------------------------------------

/** The newest two don't fit, and wait for the next trip. */
function armarHojas(t: Tienda): void {
  // Sorted by id, oldest first, so the last two are the newest. With two or fewer prepared, no
  // truck is loaded.
  const salen = listarPedidos(t.db, { ver: 'preparados' })
    .sort((a, b) => a.id - b.id)
    .slice(0, -2);
  for (const { zonas, ...camion } of CAMIONES) {
    const deLaZona = (zona: string) => salen.filter((p) => p.zona === zona).map((p) => p.id);
    const pedidos = zonas.flatMap(deLaZona);
    if (pedidos.length === 0) continue;
    // Only the driver who is a user gets an id; the other is known just by name.
    const choferId = camion.chofer === CHOFER ? idDelChofer(t) : null;
    guardarHoja(
      t.db,
      null,
      { ...camion, choferId, pedidos, fecha: proximoDiaEntrega() },
      quienPuede(t, 'reparto').id,
    );
  }
}

function salirARepartir(t: Tienda): void {
  // Takes each sheet listed without looking at its state, and so counts on cerrarRendiciones
  // having settled those on the road.
  for (const { id, fecha } of listarHojas(t.db)) {
    const quien = quienPuede(t, 'reparto');
    // Its day was a holiday.
    if (fecha !== dentroDe(0)) guardarHoja(t.db, id, { fecha: dentroDe(0) }, quien.id);
    // Comes after the change of date, so the sheet leaves under the day on which it really goes
    // out.
    cerrarCarga(t.db, id, quien, t.funciones);
  }
}

const enLaCalle = ({ db }: Tienda) => listarHojas(db).filter((h) => h.estado === 'en_calle');

function rendirUnaParada(t: Tienda): void {
  // Only the first sheet on the road is looked at, one stop for each call and not before ten. The
  // stops of any other wait for cerrarRendiciones.
  const [hoja] = enLaCalle(t);
  const parada =
    hoja &&
    new Date().getHours() >= 10 &&
    obtenerHoja(t.db, hoja.id).lista.find((p) => p.resultado === 'pendiente');
  if (parada) rendir(t, hoja.id, parada);
}

function cerrarRendiciones(t: Tienda): void {
  const { db, azar } = t;
  for (const { id } of enLaCalle(t)) {
    // Stops left over from the day are settled first, since what they collect belongs in the cash
    // to hand over.
    for (const parada of obtenerHoja(db, id).lista)
      if (parada.resultado === 'pendiente') rendir(t, id, parada);
    const diferencia = azar.pasa(0.85) ? 0 : azar.elegir([-2000, -500, -100, 200]) * 100;
    // The sheet is read again here to include the payments just recorded. The difference is mostly
    // a shortage, and the floor keeps the cash from going negative.
    const efectivoEntregadoCentavos = Math.max(0, obtenerHoja(db, id).aRendir.efectivoCentavos + diferencia);
    cerrarRendicion(db, id, { efectivoEntregadoCentavos }, quienPuede(t, 'reparto').id);
  }
}

function rendir(t: Tienda, hojaId: number, parada: Parada): void {
  const { azar } = t;
  // The weights add up to 100, so they read as percentages.
  const resultado = azar.segun({ entregado: 82, parcial: 12, no_entregado: 6 });
  const item = azar.elegir(parada.items);
  // A failed stop gives just a reason and, four times in five, a new attempt. Any other sends
  // goods, payments and containers; no more of a line comes back than was ordered, and the
  // containers returned are a random part of the balance, rounded down.
  const datos =
    resultado === 'no_entregado'
      ? {
          reprogramar: azar.pasa(0.8),
          vuelven: [{ motivo: azar.elegir(['cerrado', 'cerrado', 'sin_plata']) }],
        }
      : {
          vuelven: [
            {
              itemId: item.id,
              cantidad: Math.min(item.cantidad, azar.entre(1, 4)),
              motivo: azar.elegir(['no_quiso', 'error', 'roto', 'vencido']),
            },
          ],
          cobros: loQuePaga(t, parada),
          envases: parada.envases?.map(({ envaseId, saldo }) => ({
            envaseId,
            cantidad: Math.max(0, Math.floor(saldo * azar.numero())),
          })),
        };
  rendirParada(t.db, hojaId, parada.id, { resultado, ...datos }, quienPuede(t, 'reparto'), t.funciones);
}

/** The order or the debt before it, in round pesos; some pay nothing today. */
function loQuePaga(
  { azar, funciones }: Tienda,
  { id, cliente, totalCentavos, deudaAnteriorCentavos }: Parada,
): Campos[] {
  // The larger of the order and the old debt, but no more than both together. An order of 500,000
  // with a debt of 1,200,000 gives 1,200,000. The sum matters when the customer has credit: with
  // -200,000 it gives 300,000.
  const debe = Math.min(
    totalCentavos + deudaAnteriorCentavos,
    Math.max(totalCentavos, deudaAnteriorCentavos),
  );
  const importeCentavos = Math.floor(debe / 100_000) * 100_000;
  // A weight of 0 takes cheques out of the draw in shops that don't handle them.
  const medio = azar.segun({
    efectivo: 50,
    transferencia: 20,
    nada: 20,
    cheque: funciones.has('cheques') ? 10 : 0,
  });
  if (medio === 'nada' || importeCentavos <= 0) return [];
  // Built for whichever medio was drawn and sent along with it. The number ends in the stop's id
  // after four random digits, so two stops can't produce the same one.
  const cheque = {
    tipo: azar.elegir(['fisico', 'fisico', 'echeq']),
    banco: azar.elegir(['Banco Nación', 'Banco Provincia', 'Banco Credicoop', 'Banco Macro']),
    numero: `${azar.entre(1000, 9999)}${String(id).padStart(4, '0')}`,
    emision: dentroDe(0),
    pago: dentroDe(azar.elegir([0, 7, 15, 30, 45])),
    librador: cliente,
    importeCentavos,
  };
  return [{ medio, importeCentavos, cheque }];
}

// --- Cheques -------------------------------------------------------------------------------------

/** A trip to the bank with most of those that are due; one goes to a supplier, and now and then one bounces. */
function moverCheques({ db, azar, dueno }: Tienda): void {
  const pasar = (id: number, datos: Campos) => cambiarEstadoCheque(db, id, datos, dueno.id);
  // Suppliers to whom something is still owed; only they can be handed a cheque.
  const proveedores = columna<number>(
    db,
    sql`SELECT proveedor_id FROM proveedor_movimientos WHERE activo = 1 GROUP BY 1 HAVING SUM(importe_centavos) > 0`,
  );
  // One deposited in the last ten days may bounce, with 8,500 pesos in bank charges.
  const [ultimo] = listarCheques(db, { estado: 'depositado', desde: haceDias(10).slice(0, 10) });
  if (ultimo && azar.pasa(0.06))
    pasar(ultimo.id, { estado: 'rechazado', motivo: 'Sin fondos', gastosCentavos: 850_000 });
  // From two days past its date a cheque goes to the bank or is cashed. Any other has a small
  // chance of being handed to a supplier, and otherwise stays where it is.
  for (const { id, dias } of listarCheques(db)) {
    if (dias <= -2) pasar(id, { estado: azar.pasa(0.85) ? 'depositado' : 'cobrado' });
    else if (proveedores.length > 0 && azar.pasa(0.03))
      pasar(id, { estado: 'entregado', proveedorId: azar.elegir(proveedores) });
  }
}
