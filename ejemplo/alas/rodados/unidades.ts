/*
 * Runs the lot and the people who ask about it. Units come in priced and, if consigned, with a
 * contract; later calls pick stored ones by state and date to spend on them, put them up for sale,
 * withdraw them or settle with their owners. Interested people are noted and called back
 * separately. Nothing is kept in memory between calls: each one looks in the database for a
 * candidate, and most do nothing when there is none.
 */
import { sql } from '#servidor/db/sql.ts';
import { guardarContrato, liquidacion, pagarLiquidacion } from '#servidor/lib/rodados/consignaciones.ts';
import { guardarInteresado } from '#servidor/lib/rodados/interesados.ts';
import { cambiarEstadoUnidad } from '#servidor/lib/rodados/unidades/estado.ts';
import { obtenerUnidad } from '#servidor/lib/rodados/unidades/ficha.ts';
import { agregarGasto } from '#servidor/lib/rodados/unidades/gastos.ts';
import { guardarUnidad } from '#servidor/lib/rodados/unidades/guardar.ts';
import { listarUnidades, SIN_LIQUIDAR } from '#servidor/lib/rodados/unidades/lista.ts';
import { ESTADOS_INTERESADO_ABIERTOS, ORIGENES } from '#shared/agencia.ts';
import { dentroDe } from '#shared/formato.ts';
import { persona } from '../../gente.ts';
import { quienPuede, type Tienda } from '../../tienda.ts';
import { efectivoEnCaja } from '../caja.ts';
import { alguno, dolar, faltanDias, proximoId, todos } from './comun.ts';
import { MODELOS, precioRedondo, vehiculo } from './modelos.ts';

/** The lot: what comes in, what is done to it, and who asks for it. */

export function recibirUnidad(t: Tienda, haceDias = 0): void {
  const { db, azar, dueno } = t;
  // The next id feeds both the plate and the previous owner, so it has to be read before the unit
  // is saved.
  const numero = proximoId(t, sql`unidades`);
  const origen = azar.segun({ compra: 5, consignacion: 3, fabrica: 2 });
  const { datos, dolares } = vehiculo(azar, numero, origen === 'fabrica');
  const moneda = dolares > 20_000 ? 'USD' : 'ARS';
  // A fraction of the value becomes centavos and then a round price. For 26,238 dollars, 0.84
  // gives 2,203,992 centavos, rounded to 2,200,000.
  const valor = (parte: number) =>
    precioRedondo(dolares * parte * 100 * (moneda === 'USD' ? 1 : dolar(t)), moneda);
  const anterior = persona(azar, 500 + numero);
  // A consigned unit costs nothing, as it still belongs to its owner. A purchase received today
  // passes false as its state, which leaves the choice to guardarUnidad; the others go straight on
  // sale.
  const unidad = {
    ...datos,
    origen,
    origenNombre: origen === 'fabrica' ? `Distribuidora ${datos.marca} Oeste` : anterior.nombre,
    origenDocumento: origen === 'fabrica' ? null : anterior.documento,
    moneda,
    costoCentavos: origen === 'consignacion' ? 0 : valor(0.84),
    precioCentavos: valor(1),
    precioMinimoCentavos: valor(0.94),
    ingreso: dentroDe(-haceDias),
    estado: (haceDias > 0 || origen !== 'compra') && 'disponible',
  };
  const { id } = guardarUnidad(db, null, unidad, dueno.id, true);
  if (origen !== 'consignacion') return;
  // The same field holds a rate in the first case and an amount in centavos in the second, 5% of
  // the price, told apart by comisionTipo.
  const comision = azar.pasa(0.7)
    ? { comisionValor: azar.elegir([4, 5, 6.5]) }
    : { comisionTipo: 'fija', comisionValor: valor(0.05) };
  guardarContrato(db, id, { ...comision, vence: dentroDe(azar.elegir([30, 45, 60])) }, dueno.id);
}

/**
 * The bounds are in thousands: 60 times 100,000 centavos is 60,000 pesos.
 */
const TRABAJOS = [
  ['Lavado y pulido', 60, 120],
  ['Service completo', 180, 420],
  ['Dos cubiertas', 280, 520],
  ['Chapa y pintura de un paragolpes', 250, 600],
  ['Batería', 140, 220],
  ['Verificación policial', 30, 45],
] as const;

export function gastarEnUnidad(t: Tienda): void {
  const { db, azar, dueno } = t;
  const id = alguno(t, sql`unidades WHERE condicion = 'usada' AND estado IN ('preparacion', 'disponible')`);
  if (!id) return;
  const [detalle, desde, hasta] = azar.elegir(TRABAJOS);
  const importeCentavos = azar.entre(desde, hasta) * 100_000;
  // What is spent on a consigned unit is charged to its owner.
  const descuentaDueno = obtenerUnidad(db, id, true).origen === 'consignacion';
  // The drawer pays only if it holds the whole amount, so its cash doesn't go below zero.
  agregarGasto(
    db,
    id,
    { detalle, importeCentavos, descuentaDueno, deCaja: importeCentavos <= efectivoEnCaja(t) },
    dueno.id,
  );
}

/** A trade-in gets its price then. */
export function ponerALaVenta(t: Tienda): void {
  const { db, dueno } = t;
  const id = alguno(t, sql`unidades WHERE estado = 'preparacion' AND ingreso < ${dentroDe(-6)}`);
  // Towards the end no more units are moved on, which leaves some in preparation.
  if (!id || !faltanDias(t, 18)) return;
  const { precioCentavos, costoCentavos, moneda } = obtenerUnidad(db, id, true);
  // A price already set is kept; otherwise it is the cost plus 20%, so 1,000,000 centavos in
  // dollars becomes 1,200,000. It is saved before the state changes, so that the unit goes on sale
  // with its price.
  guardarUnidad(
    db,
    id,
    { precioCentavos: precioCentavos || precioRedondo((costoCentavos ?? 0) * 1.2, moneda) },
    dueno.id,
    true,
  );
  cambiarEstadoUnidad(db, id, { estado: 'disponible' }, dueno.id);
}

export function sacarDelLocal(t: Tienda): void {
  const { db, dueno } = t;
  // An owner takes the unit back once the contract has been over for more than 20 days, and no
  // more than two units end this way.
  const vencida = alguno(t, sql`unidades WHERE estado = 'disponible' AND consig_vence < ${dentroDe(-20)}`);
  if (vencida && todos(t, sql`unidades WHERE estado = 'devuelta'`).length < 2)
    cambiarEstadoUnidad(db, vencida, { estado: 'devuelta', detalle: 'El dueño la retiró' }, dueno.id);
  // One write-off is enough: once there is a unit in that state this is false and no other is
  // looked for.
  const rota =
    todos(t, sql`unidades WHERE estado = 'baja'`).length === 0 &&
    alguno(t, sql`unidades WHERE estado = 'preparacion' AND origen = 'compra'`);
  if (rota)
    cambiarEstadoUnidad(
      db,
      rota,
      { estado: 'baja', detalle: 'Motor fundido: se vendió como chatarra' },
      dueno.id,
    );
}

export function pagarleAlDueno(t: Tienda): void {
  // Those ready to be settled are filtered first and the newest of them is dropped, so one payment
  // stays pending. With one or none, nobody is paid.
  const [, ...anteriores] = todos(t, sql`unidades u WHERE ${SIN_LIQUIDAR} ORDER BY id DESC`).filter(
    (id) => liquidacion(t.db, id).lista,
  );
  for (const id of anteriores) pagarLiquidacion(t.db, id, { medio: 'transferencia' }, t.dueno.id);
}

/** Some come for the last one that was advertised. */
export function anotarInteresado(t: Tienda, porElAviso = t.azar.pasa(0.3)): void {
  const { db, azar } = t;
  const [reciente] = porElAviso ? listarUnidades(db, { estado: 'disponible' }, false) : [];
  // The model is compared in capitals, as the listing gives it. Without a match the person asks
  // for a model drawn at random.
  const visto = MODELOS.find(([, , modelo]) => modelo.toUpperCase() === reciente?.modelo);
  const [tipo, marca, modelo, , dolares] = visto ?? azar.elegir(MODELOS);
  const { nombre, telefono } = persona(azar, 1200 + proximoId(t, sql`interesados`));
  const moneda = dolares > 25_000 ? 'USD' : 'ARS';
  // Someone who saw the advert names brand and model and brings the full price new; the rest give
  // only a brand or a minimum year, and 80%. For a 52,000 dollar pickup that is 4,160,000
  // centavos, or 41,600 dollars.
  const datos = {
    nombre,
    telefono,
    tipo,
    ...(visto ? { marca, modelo } : azar.elegir([{ marca }, { anioDesde: new Date().getFullYear() - 5 }])),
    moneda,
    presupuestoCentavos: precioRedondo(
      dolares * (visto ? 100 : 80) * (moneda === 'USD' ? 1 : dolar(t)),
      moneda,
    ),
    ...(azar.pasa(0.3) && {
      entregaUsado: true,
      usado: azar.elegir(['Corsa 2011', 'Palio 2014', 'Clio 2012']),
    }),
    origen: azar.elegir(ORIGENES),
    proximoContacto: dentroDe(azar.entre(1, 5)),
  };
  guardarInteresado(db, null, datos, quienPuede(t, 'interesados').id);
}

export function llamarInteresado(t: Tienda): void {
  const { db, azar } = t;
  // In the last days only calls at least three days overdue are made, so the more recent ones stay
  // on the list of pending calls.
  const id = alguno(t, sql`interesados WHERE proximo_contacto <= ${dentroDe(faltanDias(t, 3) ? 0 : -3)}`);
  if (!id) return;
  const estado = azar.segun({ contacto: 5, visito: 3, reservo: 1, compro: 1, perdido: 2 });
  // A closed outcome clears the date, so this query doesn't pick that person again.
  const proximoContacto = ESTADOS_INTERESADO_ABIERTOS.includes(estado) ? dentroDe(azar.entre(3, 12)) : null;
  guardarInteresado(db, id, { estado, proximoContacto }, quienPuede(t, 'interesados').id);
}
