/*
 * Sets up service prices and prepaid washes for the example shop, then plays out the traffic of
 * its wash queue. The queue is kept in the database, so the steps read it afresh instead of
 * sharing variables. A car is entered by `entrar`, changes stage through `pasar`, and is handed to
 * `cobrarOrden` once it is ready. `preparar` belongs before the events, because it ties the
 * subscription products to the service they cover. The shop's functions decide how much of this
 * takes place.
 */
import { columna, dato, filas, sql } from '#servidor/db/sql.ts';
import { listarAbonos, marcarAvisoAbono, quedanEnAbono } from '#servidor/lib/oficios/abonos.ts';
import { guardarEsteticaProducto } from '#servidor/lib/oficios/estetica.ts';
import { guardarConfigLavadero } from '#servidor/lib/oficios/lavadero/config.ts';
import { entradaLavado } from '#servidor/lib/oficios/lavadero/entrada.ts';
import { cambiarEtapaLavado, cancelarLavado } from '#servidor/lib/oficios/lavadero/etapas.ts';
import { filaLavadero, type Lavado } from '#servidor/lib/oficios/lavadero/fila.ts';
import { datosPatente } from '#servidor/lib/oficios/lavadero/patente.ts';
import { guardarComisionPersona } from '#servidor/lib/oficios/manoDeObra.ts';
import { marcarAvisoListo } from '#servidor/lib/oficios/ordenes/estados.ts';
import { haceDias } from '#shared/formato.ts';
import { CLIENTE_DE_PASO, type Etapa, minutosDesde } from '#shared/lavadero.ts';
import type { Ala } from '../ala.ts';
import { auto } from '../autos.ts';
import { persona } from '../gente.ts';
import { precioRedondo } from '../lista.ts';
import { quienPuede, type Tienda } from '../tienda.ts';
import { cotizar, pagar, registrar } from '../venta.ts';
import { cobrarOrden } from './ordenes.ts';

/** Size prices and subscriptions, of a car wash and of a detailing shop, and the car wash's queue. */
export const LAVADERO: Ala = {
  preparar,
  sucesos: [
    { hacer: entrar, porDia: 26, si: 'fila_lavado' },
    { hacer: moverLaFila, porDia: 90, si: 'fila_lavado' },
    { hacer: venderUnAbono, porDia: 0.7, si: 'abonos_lavado' },
    { hacer: avisarUnAbono, porDia: 0.15, si: 'abonos_lavado' },
  ],
  // Cars still waiting or being washed jump straight to 'listo' before they are charged, so none
  // is charged in an earlier stage.
  alCerrar(t) {
    if (!t.funciones.has('fila_lavado')) return;
    for (const lavado of filaLavadero(t.db).lavados) {
      if (lavado.etapa !== 'listo') pasar(t, lavado, 'listo');
      cobrarOrden(t, lavado.id);
    }
  },
  // Enters three cars and leaves one at each stage. The finished one comes in first, so the order
  // of arrival agrees with the stages.
  enElPresente(t) {
    if (!t.funciones.has('fila_lavado')) return;
    for (const etapa of ['listo', 'lavando', 'espera'] as const) {
      const lavado = entrar(t);
      if (lavado && etapa !== 'espera') pasar(t, lavado, etapa);
    }
  },
};

/**
 * The length of this list is also the number of cars that `moverLaFila` lets be washed at once.
 */
const LAVADORES = ['Brian', 'Kevin', 'Lautaro', 'Maxi'];

/** The list's price is that of a middle-sized car. */
const POR_TAMANO =
  /^(Lavado (exterior|completo|con)|Pulido y|Corrección|Tratamiento acrílico|Limpieza de tapizados)/;
/**
 * Factors on the list price. At 10000 pesos, chico gives 8700, which rounds to 9000, and grande
 * gives 12400, which rounds to 12000, both before `precioRedondo`.
 */
const TAMANOS = { chico: 0.87, mediano: 1, grande: 1.24 };
/**
 * Subscription product to the service it covers. Both are matched by exact name against the
 * catalogue.
 */
const ABONOS = {
  'Abono 4 lavados exteriores': 'Lavado exterior',
  'Abono 4 lavados completos': 'Lavado completo',
};

/**
 * Yields one row per variant, with the price in pesos, not centavos.
 */
function servicios({ db }: Tienda) {
  return filas<{ id: number; varianteId: number; nombre: string; precio: number }>(
    db,
    sql`SELECT p.id, v.id AS varianteId, p.nombre, p.precio_centavos / 100 AS precio
        FROM productos p JOIN variantes v ON v.producto_id = p.id WHERE p.controla_stock = 0 AND p.activo = 1`,
  );
}

/**
 * The steps are nested by function: without 'precios_tamano' nothing is set, not even the
 * subscriptions, and without 'fila_lavado' it stops before the queue's settings and the washers'
 * commissions.
 */
function preparar(t: Tienda): void {
  const { db, funciones, dueno } = t;
  if (!funciones.has('precios_tamano')) return;
  const todos = servicios(t);
  for (const { id, precio } of todos.filter((s) => POR_TAMANO.test(s.nombre))) {
    const precios = Object.entries(TAMANOS).map(([tamano, veces]) => [
      tamano,
      precioRedondo(Math.round((precio * veces) / 1000) * 1000) * 100,
    ]);
    guardarEsteticaProducto(db, id, { preciosTamano: Object.fromEntries(precios) }, dueno.id);
  }
  for (const nombres of Object.entries(ABONOS)) {
    // Looks up both names of the pair. A missing subscription is skipped, while a missing service
    // leaves `servicioId` undefined.
    const [abono, servicio] = nombres.map((nombre) => todos.find((s) => s.nombre === nombre));
    if (abono)
      guardarEsteticaProducto(db, abono.id, { abono: { lavados: 4, servicioId: servicio?.id } }, dueno.id);
  }
  if (!funciones.has('fila_lavado')) return;
  guardarConfigLavadero(
    db,
    { gratis: { activo: true, cada: 6, topeCentavos: 2_500_000 }, tele: true },
    dueno.id,
  );
  for (const nombre of LAVADORES) guardarComisionPersona(db, { nombre, porcentaje: 30 }, dueno.id);
}

/** Most are regulars, and the first that came are the most faithful. */
function quienLlega(t: Tienda) {
  // The power of 2.5 pulls the draw towards low ids: with 200 vehicles, a draw of 0.5 gives 200 ×
  // 0.177, rounded up to id 36. Whoever had an order in the last five days isn't found, and a new
  // car comes instead.
  const { db, azar, clientes } = t;
  const cuantos = dato<number>(db, sql`SELECT COUNT(*) FROM vehiculos`) ?? 0;
  const patente = dato<string>(
    db,
    sql`SELECT patente FROM vehiculos v WHERE id = ${Math.ceil(cuantos * azar.numero() ** 2.5)}
          AND NOT EXISTS (SELECT 1 FROM ordenes_trabajo WHERE vehiculo_id = v.id AND creado > ${haceDias(5)})`,
  );
  if (patente && azar.pasa(0.9)) return { patente };
  // The vehicle count doubles as an index into the clients; past the end of that list a person is
  // made up. Four in ten newcomers leave no name or phone.
  const { nombre, telefono } = clientes[cuantos] ?? persona(azar, cuantos + 300);
  return { ...auto(azar, cuantos), ...(azar.pasa(0.6) && { nombre, telefono }) };
}

function entrar(t: Tienda): Lavado | undefined {
  const { db, azar, funciones } = t;
  const llega = quienLlega(t);
  const { abonos, fidelidad, ultimoServicio } = datosPatente(db, llega.patente);
  const todos = servicios(t);
  const lavados = todos.filter((s) => /^Lavado (exterior|completo|con)/.test(s.nombre));
  if (lavados.length === 0) return undefined;
  // A subscription counts while it has washes left, and the last such one in the list wins.
  const abono = abonos.findLast((a) => quedanEnAbono(db, a.id, 0) > 0);
  // The subscription's service goes first, then, four times in five, the previous one. If neither
  // is among the washes on offer, one is drawn at random.
  const deSiempre = abono?.servicioId ?? (azar.pasa(0.8) ? ultimoServicio : null);
  const { varianteId } = lavados.find((s) => s.id === deSiempre) ?? azar.elegir(lavados);
  const adicionales = todos.filter(
    (s) => /^(Aspirado|Perfumado|Renovado|Lavado de motor)/.test(s.nombre) && azar.pasa(0.07),
  );
  // A free wash isn't claimed when a subscription already pays.
  const lavado = {
    servicios: [{ varianteId, abonoId: abono?.id }, ...adicionales],
    gratis: !abono && fidelidad?.tocaGratis,
  };
  return entradaLavado(db, { ...llega, ...lavado }, quienPuede(t, 'ordenes').id, funciones);
}

function moverLaFila(t: Tienda): void {
  const { db, azar, funciones } = t;
  const { lavados } = filaLavadero(db);
  // Counted before anything moves, so a place freed in this pass is filled in a later one. The
  // stages come from the same reading, which keeps a car from moving twice in a pass.
  const libres = LAVADORES.length - lavados.filter((l) => l.etapa === 'lavando').length;
  for (const lavado of lavados) {
    if (lavado.etapa === 'listo' && minutosDesde(lavado.terminado) > 12) cobrarOrden(t, lavado.id);
    if (lavado.etapa === 'lavando' && minutosDesde(lavado.inicio) > 35) pasar(t, lavado, 'listo');
  }
  // `enElPresente` and chance can't be relied on to keep within the limit; without the floor at 0,
  // five cars washing would make `slice(0, -1)` let in all but the last one waiting.
  for (const lavado of lavados.filter((l) => l.etapa === 'espera').slice(0, Math.max(0, libres))) {
    if (azar.pasa(0.01)) cancelarLavado(db, lavado.id, quienPuede(t, 'ordenes').id, funciones);
    else pasar(t, lavado, 'lavando');
  }
}

/**
 * A washer is drawn just when the car has none, so whoever starts it stays with it.
 */
function pasar(t: Tienda, { id, lavador, telefono }: Lavado, etapa: Etapa): void {
  const datos = { etapa, ...(!lavador && { lavador: t.azar.elegir(LAVADORES) }) };
  cambiarEtapaLavado(t.db, id, datos, quienPuede(t, 'ordenes').id);
  if (etapa === 'listo' && telefono && t.azar.pasa(0.6)) marcarAvisoListo(t.db, id);
}

/** To somebody who comes often and has none going. */
function venderUnAbono(t: Tienda): void {
  const { db, azar } = t;
  const abonos = servicios(t).filter((s) => s.nombre in ABONOS);
  // The limit applies before the filter: the candidates come from the first 30 matching vehicles,
  // and once their owners all have a subscription nothing is sold.
  const habituales = columna<number>(
    db,
    sql`SELECT v.cliente_id FROM vehiculos v JOIN clientes c ON c.id = v.cliente_id
        WHERE v.id % 4 = 0 AND c.nombre <> ${CLIENTE_DE_PASO} ORDER BY v.id LIMIT 30`,
  ).filter((clienteId) => listarAbonos(db, { clienteId }).length === 0);
  if (abonos.length === 0 || habituales.length === 0) return;
  const items = [{ varianteId: azar.elegir(abonos).varianteId, cantidad: 1 }];
  const pagos = pagar(t, cotizar(t, items), azar.elegir(['transferencia', 'efectivo'] as const), undefined);
  registrar(t, quienPuede(t, 'ventas'), { clienteId: azar.elegir(habituales), items, pagos });
}

function avisarUnAbono({ db }: Tienda): void {
  // Takes the second match, so one subscription with a single wash left stays without its notice.
  const [, otro] = listarAbonos(db, {}).filter((a) => a.quedan === 1 && !a.avisado);
  if (otro) marcarAvisoAbono(db, otro.id);
}
