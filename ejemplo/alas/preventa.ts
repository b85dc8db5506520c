/*
 * Plays what presellers and drivers send from their phones, and the office's work on it. During
 * the day presellers send orders, sometimes with a new customer inside, and the driver reports on
 * stops of the sheet that is out. On opening, the customers that came by phone get a zone and the
 * driver's reports are confirmed. Both kinds of message go in under the name of a stored user, so
 * the driver's account must be created before the first report.
 */
import { listarClientes, obtenerCliente } from '#servidor/lib/clientes/ficha.ts';
import { guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import { guardarDatosCliente } from '#servidor/lib/distribucion/preventa/clientes.ts';
import { guardarInformeChofer } from '#servidor/lib/distribucion/preventa/informes.ts';
import { cargarPedidoCelular } from '#servidor/lib/distribucion/preventa/pedidos.ts';
import type { Remitente } from '#servidor/lib/distribucion/preventa/remitente.ts';
import { listarHojas, obtenerHoja } from '#servidor/lib/distribucion/reparto/ficha.ts';
import { confirmarInformeChofer } from '#servidor/lib/distribucion/reparto/rendicion.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { cambiarMiPin, crearUsuario, obtenerFilaUsuario } from '#servidor/lib/nucleo/usuarios.ts';
import { proximoDiaEntrega } from '#shared/distribuidora.ts';
import type { Ala } from '../ala.ts';
import { comercio } from '../gente.ts';
import { PIN_EMPLEADOS, PIN_PROVISORIO, quienPuede, type Tienda } from '../tienda.ts';
import { llenarCanasto } from '../venta.ts';
import { CHOFER, idDelChofer, preventistas } from './distribucion.ts';

/**
 * What the phones bring, as it is once opened: an example has no online service, and so no phone stays linked. Each
 * morning the office sees to what came the day before.
 */
export const PREVENTA: Ala = {
  preparar({ db, dueno, funciones }) {
    if (!funciones.has('reparto')) return;
    // The account may only see the driver's part. It starts with a provisional PIN and then
    // changes it as the user would, ending with the one employees share.
    const { id } = crearUsuario(
      db,
      { nombre: CHOFER, pin: PIN_PROVISORIO, permisos: { chofer: 'ver' } },
      dueno.id,
    );
    cambiarMiPin(db, id, PIN_EMPLEADOS);
  },
  alAbrir(t) {
    if (t.funciones.has('preventistas')) revisarClientes(t);
    if (t.funciones.has('reparto')) confirmarLosDeAyer(t);
  },
  sucesos: [
    { hacer: visitarUnCliente, porDia: 4, si: 'preventistas' },
    { hacer: conseguirUnCliente, porDia: 0.2, si: 'preventistas' },
    { hacer: anotarUnaParada, porDia: 3, si: 'reparto' },
  ],
  // Run once more at the end, so that a new customer and a report are left for the office to see
  // to.
  enElPresente(t) {
    if (t.funciones.has('preventistas')) conseguirUnCliente(t);
    if (t.funciones.has('reparto')) anotarUnaParada(t);
  },
};

/** No link of a real service has such an id. */
function desde({ db }: Tienda, usuarioId: number): Remitente {
  // A missing user stops everything here instead of sending a message without a sender.
  const persona = obtenerFilaUsuario(db, usuarioId);
  if (!persona) throw new Error(`El ejemplo no tiene al usuario ${usuarioId}`);
  return { vinculoId: 0, persona, mensajeId: 0 };
}

/**
 * A random number in base 36, where 35 is written "z"; it tells one message from another.
 */
const referencia = ({ azar }: Tienda) => azar.entre(0, 2 ** 31).toString(36);

/**
 * Up to a sixtieth of a degree either way, less than 2 km from north to south.
 */
const ubicacion = ({ azar }: Tienda) => ({
  lat: -34.897 + (azar.numero() - 0.5) / 30,
  lng: -60.019 + (azar.numero() - 0.5) / 30,
  precision: azar.entre(5, 40),
});

// --- Presellers ----------------------------------------------------------------------------------

function visitarUnCliente(t: Tienda): void {
  const cliente = obtenerCliente(t.db, t.azar.elegir(t.clientes).id);
  // The customer's own preseller makes the visit; if there is none, or they are no longer on the
  // list, another is drawn.
  const suyo = preventistas(t).find((u) => u.id === cliente.preventistaId);
  const de = desde(t, (suyo ?? t.azar.elegir(preventistas(t))).id);
  // The position is taken on the first visit and kept afterwards.
  if (!cliente.ubicacion) guardarDatosCliente(t.db, de, { clienteId: cliente.id, ubicacion: ubicacion(t) });
  pedir(t, de, { clienteId: cliente.id });
}

function conseguirUnCliente(t: Tienda): void {
  // The phone's form calls the visiting days dias, hence the new name.
  const { diasVisita: dias, ...datos } = comercio(t.azar, t.azar.entre(0, 111));
  const cliente = { ...datos, dias, ref: referencia(t), ubicacion: ubicacion(t) };
  // The whole customer travels in place of an id, with a reference apart from the order's.
  pedir(t, desde(t, t.azar.elegir(preventistas(t)).id), { cliente });
}

function pedir(t: Tienda, de: Remitente, paraQuien: Campos): void {
  // The next delivery day is fed back in as the starting date. Noon, read as local time, keeps it
  // far from midnight and so on the same calendar day.
  const entrega = proximoDiaEntrega(new Date(`${proximoDiaEntrega()}T12:00`));
  cargarPedidoCelular(t.db, de, { ...paraQuien, ref: referencia(t), items: llenarCanasto(t, 5), entrega });
}

/** Without a zone no truck would take their orders. */
function revisarClientes(t: Tienda): void {
  for (const cliente of listarClientes(t.db, { celular: true })) {
    // The zone is borrowed from a random customer of the shop, so that it is one already in use
    // there.
    const { zona } = obtenerCliente(t.db, t.azar.elegir(t.clientes).id);
    guardarCliente(t.db, cliente.id, { ...cliente, zona }, t.dueno.id);
  }
}

// --- The driver ----------------------------------------------------------------------------------

const susHojas = ({ db }: Tienda) => listarHojas(db).filter((h) => h.chofer === CHOFER);

function confirmarLosDeAyer(t: Tienda): void {
  const quien = quienPuede(t, 'reparto');
  for (const { id } of susHojas(t)) {
    for (const parada of obtenerHoja(t.db, id).lista) {
      if (parada.informe) confirmarInformeChofer(t.db, id, parada.id, quien, t.funciones);
    }
  }
}

function anotarUnaParada(t: Tienda): void {
  const { db, azar } = t;
  // Only a sheet that is out counts, and its first pending stop without a report is taken, so
  // repeated calls go down the list in order.
  const hoja = susHojas(t).find((h) => h.estado === 'en_calle');
  const parada =
    hoja && obtenerHoja(db, hoja.id).lista.find((p) => p.resultado === 'pendiente' && !p.informe);
  if (!parada) return;
  const resultado = azar.segun({ entregado: 80, parcial: 14, no_entregado: 6 });
  const item = azar.elegir(parada.items);
  // Rounded down to 1,000 pesos: 1,234,567 cents are collected as 1,200,000. A failed delivery
  // collects nothing.
  const importeCentavos =
    resultado === 'no_entregado' ? 0 : Math.floor(parada.totalCentavos / 100_000) * 100_000;
  const anotado = {
    hojaId: hoja.id,
    paradaId: parada.id,
    resultado,
    vuelven: [
      { itemId: item.id, cantidad: Math.min(item.cantidad, 1), motivo: azar.elegir(['roto', 'no_quiso']) },
    ],
    cobros: [{ medio: azar.segun({ efectivo: 3, transferencia: 1 }), importeCentavos }],
  };
  // Only the report is saved; confirmarLosDeAyer confirms it on a later opening.
  guardarInformeChofer(db, desde(t, idDelChofer(t)), anotado, new Date().toISOString());
}
