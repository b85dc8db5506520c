import {
  type CobroDeParada,
  type EstadoHoja,
  type EstadoPedido,
  type InformeChofer,
  type MedioReparto,
  motivoDevolucion,
  NOMBRE_ESTADO_HOJA,
  type ResultadoParada,
  TOPE_DE_LISTA,
} from '#shared/distribuidora.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';
import { esClaveDe, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, dato, fila, filas, filasDeCada, type Sql, sql } from '../../../db/sql.ts';
import { FACTURA_VIGENTE } from '../../arca/tabla.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../../archivos/planilla/index.ts';
import { leerJson } from '../../nucleo/ajustes.ts';
import { enPieDespuesDe } from '../../nucleo/auditoria.ts';
import { campos, soloLas } from '../../nucleo/entrada.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import { devueltoDe } from '../../ventas/renglones.ts';
import { type SaldoEnvase, saldosDeEnvases } from '../envases.ts';

/** Route sheets as everybody reads them: one day, one truck, and its orders in the order in which it stops. */

export interface ResumenHoja {
  id: number;
  numero: number;
  fecha: string;
  vehiculo: string | null;
  estado: EstadoHoja;
  chofer: string | null;
  paradas: number;
  rendidas: number;
  totalCentavos: number;
  cobradoCentavos: number;
}

export interface HojaDeRuta extends ResumenHoja {
  choferId: number | null;
  salida: string | null;
  rendida: string | null;
  notas: string | null;
  usuario: string;
  lista: Parada[];
  /** What the driver brings back. */
  aRendir: {
    efectivoCentavos: number;
    transferenciaCentavos: number;
    chequeCentavos: number;
    cheques: number;
  };
  efectivoEntregadoCentavos: number | null;
  /** Handed in, less expected. */
  diferenciaCentavos: number | null;
  /** The audit row of its closing, by which that is undone. */
  cierreId: number | null;
}

interface ItemDeParada {
  /** A line of the stop's sale; of its order, before the load. */
  id: number;
  nombre: string;
  unidad: Unidad;
  cantidad: number;
  precioCentavos: number;
  totalCentavos: number;
  /** What has come back of it, here or at the till. */
  devuelto: number;
}

export interface Parada {
  id: number;
  orden: number;
  resultado: ResultadoParada | 'pendiente';
  notas: string | null;
  pedidoId: number;
  pedidoNumero: number;
  pedidoEstado: EstadoPedido;
  /** The number of another sheet that the order is on by now. */
  otraHoja: number | null;
  clienteId: number;
  cliente: string;
  clienteCodigo: string | null;
  direccion: string | null;
  telefono: string | null;
  zona: string | null;
  totalCentavos: number;
  /**
   * The customer's account without what is on its way to them; of a stop that is settled, as the driver found it. Of
   * several to come, only the first asks for it.
   */
  deudaAnteriorCentavos: number;
  ventaId: number | null;
  ventaNumero: number | null;
  ventaAnulada: boolean;
  facturada: boolean;
  cobros: CobroDeParada[];
  cobradoCentavos: number;
  devueltoCentavos: number;
  devolucionVentaNumero: number | null;
  items: ItemDeParada[];
  envases?: SaldoEnvase[];
  /** The empties that came back, as a settlement had them that was undone: no driver's report does. */
  vacios?: SaldoEnvase[];
  vueltas?: { nombre: string; cantidad: number; motivo: string }[];
  /** The audit row of its settlement, by which that is undone. */
  rendicionId: number | null;
  /** Until the stop is settled. */
  informe: InformeChofer | null;
  /** What the driver noted otherwise than it was settled, until somebody has looked at it. */
  correccion: InformeChofer | null;
  /**
   * Of such a stop: its money or its return is of a till that was closed since, so its settlement stays. Of one to
   * settle whose sale was annulled, that sale is, and the annulment stays.
   */
  cajaContada: boolean;
  ubicacion: { lat: number; lng: number; precision: number | null } | null;
}

/** Open ones from the oldest on; "rendidas" and "todas" from the newest back. Never an annulled one. */
export function listarHojas(db: Base, { ver }: { ver?: unknown } = {}): ResumenHoja[] {
  const pasadas = {
    rendidas: sql`estado = 'rendida'`,
    diferencias: conDiferencia(),
    corregidas: conCorreccion(),
    todas: sql`estado <> 'anulada'`,
  };
  const [cuales, orden] = esClaveDe(pasadas, ver)
    ? [pasadas[ver], sql`fecha DESC, numero DESC`]
    : // The + keeps SQLite on the index of the states: the open ones are few.
      [sql`estado IN ('armando', 'en_calle')`, sql`+fecha, numero DESC`];
  // The sums are made for the sheets of the list alone.
  return filas(
    db,
    sql`SELECT ${RESUMEN}
        FROM (SELECT * FROM hojas_ruta WHERE activo = 1 AND ${cuales} ORDER BY ${orden} LIMIT ${TOPE_DE_LISTA.hojas}) h
        LEFT JOIN usuarios u ON u.id = h.chofer_id ORDER BY ${orden}`,
  );
}

export function obtenerHoja(db: Base, id: number): HojaDeRuta {
  const hoja = fila<Omit<HojaDeRuta, 'lista' | 'aRendir'>>(
    db,
    sql`SELECT ${RESUMEN}, h.chofer_id AS choferId, h.salida, h.rendida, h.notas, COALESCE(armo.nombre, '') AS usuario,
               h.efectivo_entregado_centavos AS efectivoEntregadoCentavos,
               h.efectivo_entregado_centavos - h.efectivo_esperado_centavos AS diferenciaCentavos,
               (SELECT id FROM ${enPieDespuesDe(0, 'hoja_rendida')} AND entidad_id = h.id) AS cierreId
        FROM hojas_ruta h LEFT JOIN usuarios u ON u.id = h.chofer_id LEFT JOIN usuarios armo ON armo.id = h.usuario_id
        WHERE h.id = ${id} AND h.activo = 1`,
  );
  if (!hoja) throw noEncontrado('esa hoja de ruta');
  const lista = paradasDe(db, id);
  const cobros = lista.flatMap((p) => p.cobros);
  const en = (medio: MedioReparto) => cobros.filter((c) => c.medio === medio);
  const cuanto = (medio: MedioReparto) => sumarPor(en(medio), (c) => c.importeCentavos);
  const aRendir = {
    efectivoCentavos: cuanto('efectivo'),
    transferenciaCentavos: cuanto('transferencia'),
    chequeCentavos: cuanto('cheque'),
    cheques: en('cheque').length,
  };
  return { ...hoja, lista, aRendir };
}

/** Drivers who are no users, and vehicles, as earlier sheets named them. */
export function sugerenciasReparto(db: Base): { choferes: string[]; vehiculos: string[] } {
  const usados = (que: Sql) =>
    columna<string>(
      db,
      sql`SELECT DISTINCT ${que} FROM hojas_ruta WHERE activo = 1 AND ${que} <> '' ORDER BY 1`,
    );
  return { choferes: usados(sql`chofer`), vehiculos: usados(sql`vehiculo`) };
}

/** Sheets of earlier days that are still out, those of the last week whose cash didn't match, and those to look at. */
export function resumenReparto(db: Base): { sinRendir: number; diferencias: number; corregidas: number } {
  const contar = (cuales: Sql) =>
    dato<number>(db, sql`SELECT COUNT(*) FROM hojas_ruta WHERE activo = 1 AND ${cuales}`) ?? 0;
  return {
    sinRendir: contar(sql`estado = 'en_calle' AND fecha < ${dentroDe(0)}`),
    diferencias: contar(conDiferencia()),
    corregidas: contar(conCorreccion()),
  };
}

const conDiferencia = () =>
  sql`estado = 'rendida' AND rendida >= ${haceDias(7)} AND efectivo_entregado_centavos <> efectivo_esperado_centavos`;

/** A phone sends what it has as soon as it gets a signal: within days. */
const conCorreccion = () => sql`
  fecha >= ${dentroDe(-30)} AND estado IN ('en_calle', 'rendida') AND EXISTS (
    SELECT 1 FROM hoja_paradas s WHERE s.hoja_id = hojas_ruta.id
      AND IIF(json_valid(s.informe_chofer), s.informe_chofer ->> 'tarde' >= s.rendida, FALSE))`;

export function exportarHojas(db: Base, ver: unknown, solo?: unknown): HojaXlsx {
  return armarHoja(
    'Reparto',
    COLUMNAS,
    soloLas(solo, listarHojas(db, { ver }), (h) => h.id),
  );
}

const COLUMNAS: readonly Columna<ResumenHoja>[] = [
  ['N.º', 'numero', 7, (h) => h.numero],
  ['Fecha', 'fecha', 11, (h) => h.fecha],
  ['Chofer', 'texto', 22, (h) => h.chofer],
  ['Vehículo', 'texto', 18, (h) => h.vehiculo],
  ['Estado', 'texto', 18, (h) => NOMBRE_ESTADO_HOJA[h.estado]],
  ['Paradas', 'numero', 9, (h) => h.paradas],
  ['Rendidas', 'numero', 9, (h) => h.rendidas],
  ['Total', 'dinero', 14, (h) => pesosXlsx(h.totalCentavos)],
  ['Cobrado', 'dinero', 14, (h) => pesosXlsx(h.cobradoCentavos)],
];

/** Of a sheet `h` and its driver `u`. */
const RESUMEN = sql`
  h.id, h.numero, h.fecha, h.vehiculo, h.estado, COALESCE(u.nombre, h.chofer) AS chofer,
  (SELECT COUNT(*) FROM hoja_paradas WHERE hoja_id = h.id) AS paradas,
  (SELECT COUNT(*) FROM hoja_paradas WHERE hoja_id = h.id AND resultado <> 'pendiente') AS rendidas,
  (SELECT COALESCE(SUM(p.total_centavos), 0) FROM hoja_paradas s JOIN pedidos p ON p.id = s.pedido_id
   WHERE s.hoja_id = h.id) AS totalCentavos,
  (SELECT COALESCE(SUM(cobro.value ->> 'importeCentavos'), 0) FROM hoja_paradas s, json_each(s.cobros) cobro
   WHERE s.hoja_id = h.id AND json_valid(s.cobros)) AS cobradoCentavos`;

// --- Stops ---------------------------------------------------------------------------------------

/** As the stop keeps it: with the audit row of its payment. */
export type CobroGuardado = CobroDeParada & { cambioId: number };

export function cobrosDe({ cobros }: { cobros: string | null }): CobroGuardado[] {
  const guardados = leerJson(cobros);
  return Array.isArray(guardados) ? guardados : [];
}

export function informeDe(guardado: string | null): InformeChofer | null {
  const informe = leerJson(guardado);
  return campos(informe).resultado ? (informe as InformeChofer) : null;
}

/** What the driver noted otherwise than the stop was settled, unless that was undone since. */
export const correccionDe = (informe: InformeChofer | null, rendida: string | null) =>
  rendida !== null && informe?.tarde && informe.tarde >= rendida ? informe : null;

type Calculados =
  | 'ventaAnulada'
  | 'facturada'
  | 'deudaAnteriorCentavos'
  | 'cobros'
  | 'cobradoCentavos'
  | 'items'
  | 'informe'
  | 'correccion'
  | 'cajaContada'
  | 'ubicacion';

interface FilaParada extends Omit<Parada, Calculados> {
  ventaAnulada: 0 | 1;
  facturada: 0 | 1;
  rendida: string | null;
  /** The customer's account until the stop was settled; what its goods were in it, and those that came back. */
  cuenta: number;
  salio: number;
  volvio: number;
  cobros: string | null;
  informe: string | null;
  lat: number | null;
  lng: number | null;
  precision: number | null;
}

function paradasDe(db: Base, hojaId: number): Parada[] {
  const paradas = filas<FilaParada>(
    db,
    // An order that came back may be somebody else's by now; its sale says whose it was.
    sql`SELECT s.id, s.orden, s.resultado, s.notas, p.id AS pedidoId, p.numero AS pedidoNumero,
               p.estado AS pedidoEstado, c.id AS clienteId,
               (SELECT numero FROM hojas_ruta WHERE id = p.hoja_id AND id <> s.hoja_id) AS otraHoja,
               c.nombre AS cliente, c.codigo AS clienteCodigo, c.direccion, c.telefono, c.zona,
               COALESCE(v.total_centavos, p.total_centavos) AS totalCentavos,
               (SELECT COALESCE(SUM(importe_centavos), 0) FROM cuenta_movimientos
                WHERE cliente_id = c.id AND activo = 1 AND (s.rendida IS NULL OR fecha <= s.rendida)) AS cuenta,
               ${enLaCuenta(sql`v.id`)} AS salio, ${enLaCuenta(sql`d.id`)} AS volvio, s.rendida,
               v.id AS ventaId, v.numero AS ventaNumero, v.estado IS 'anulada' AS ventaAnulada,
               EXISTS (SELECT 1 FROM comprobantes c WHERE c.venta_id = v.id AND ${FACTURA_VIGENTE}) AS facturada,
               s.cobros, ABS(COALESCE(d.total_centavos, 0)) AS devueltoCentavos, d.numero AS devolucionVentaNumero,
               (SELECT id FROM ${enPieDespuesDe(0, 'rendicion_parada')} AND entidad_id = s.id) AS rendicionId,
               s.informe_chofer AS informe,
               c.ubicacion_lat AS lat, c.ubicacion_lng AS lng, c.ubicacion_precision AS precision
        FROM hoja_paradas s JOIN pedidos p ON p.id = s.pedido_id
        LEFT JOIN ventas v ON v.id = s.venta_id LEFT JOIN ventas d ON d.id = s.devolucion_venta_id
        JOIN clientes c ON c.id = COALESCE(v.cliente_id, p.cliente_id)
        WHERE s.hoja_id = ${hojaId} ORDER BY s.orden, s.id`,
  );
  const items = itemsDe(db, hojaId);
  const vueltas = vueltasDe(db, hojaId);
  const vacios = vaciosAnotados(db, hojaId);
  const envases = saldosDeEnvases(
    db,
    paradas.map((p) => p.clienteId),
  );
  return paradas.map((parada) => {
    const { lat, lng, precision, rendida, cuenta: _, salio: __, volvio: ___, ...p } = parada;
    const cobros = cobrosDe(p).map(({ cambioId: _, ...cobro }) => cobro);
    const tiene = envases.get(p.clienteId);
    const susVacios = vacios.get(p.id);
    const cobrado = sumarPor(cobros, (c) => c.importeCentavos);
    const informe = informeDe(p.informe);
    const correccion = correccionDe(informe, rendida);
    const volvio = vueltas.get(p.id)?.map(({ motivo, perdida, ...vuelta }) => ({
      ...vuelta,
      motivo: motivoDevolucion(motivo)?.nombre ?? perdida ?? 'Volvió sano',
    }));
    return {
      ...p,
      ventaAnulada: p.ventaAnulada === 1,
      facturada: p.facturada === 1,
      cobros,
      cobradoCentavos: cobrado,
      deudaAnteriorCentavos: cuentaAntesDe(parada, paradas) + cobrado,
      items: items.get(p.id) ?? [],
      ...(tiene && { envases: tiene }),
      ...(susVacios && { vacios: susVacios }),
      ...(volvio && { vueltas: volvio }),
      informe: rendida === null ? informe : null,
      correccion,
      cajaContada: (correccion !== null || p.ventaAnulada === 1) && seContoSuCaja(db, p.id),
      ubicacion: lat === null || lng === null ? null : { lat, lng, precision },
    };
  });
}

export function seContoSuCaja(db: Base, paradaId: number): boolean {
  const suya = sql`
    SELECT v.caja_id FROM hoja_paradas s JOIN ventas v ON v.id = s.devolucion_venta_id WHERE s.id = ${paradaId}
    UNION ALL
    SELECT c.caja_id FROM hoja_paradas s, json_each(s.cobros) cobro
    JOIN auditoria a ON a.id = cobro.value ->> 'cambioId' JOIN cobros c ON c.id = a.antes ->> 'cobroId'
    WHERE s.id = ${paradaId}
    UNION ALL
    SELECT v.caja_id FROM hoja_paradas s JOIN ventas v ON v.id = s.venta_id
    WHERE s.id = ${paradaId} AND s.rendida IS NULL AND v.estado = 'anulada'`;
  return dato(db, sql`SELECT 1 FROM cajas WHERE cerrada IS NOT NULL AND id IN (${suya})`) !== undefined;
}

const enLaCuenta = (ventaId: Sql) => sql`
  (SELECT COALESCE(SUM(importe_centavos), 0) FROM cuenta_movimientos WHERE venta_id = ${ventaId} AND +activo = 1)`;

function cuentaAntesDe(parada: FilaParada, todas: readonly FilaParada[]): number {
  const { clienteId, rendida, cuenta, salio, volvio } = parada;
  const suyas = todas.filter((otra) => otra.clienteId === clienteId);
  if (rendida === null && suyas.find((otra) => otra.rendida === null) !== parada) return 0;
  const seguian = suyas.filter(
    (otra) => otra !== parada && (otra.rendida === null || (rendida !== null && otra.rendida > rendida)),
  );
  return cuenta - salio - volvio - sumarPor(seguian, (otra) => otra.salio);
}

function itemsDe(db: Base, hojaId: number) {
  return filasDeCada<ItemDeParada>(
    db,
    sql`SELECT s.id AS de, i.id AS id, i.nombre, i.unidad, i.cantidad, i.precio_unitario_centavos AS precioCentavos,
               i.total_centavos AS totalCentavos, ${devueltoDe(sql`i.id`)} AS devuelto
        FROM hoja_paradas s JOIN venta_items i ON i.venta_id = s.venta_id
        WHERE s.hoja_id = ${hojaId} AND i.cantidad > 0
        UNION ALL
        SELECT s.id, i.id, i.nombre, p.unidad, i.cantidad, i.precio_centavos,
               MAX(0, ROUND(i.precio_centavos * i.cantidad) - i.descuento_centavos), 0
        FROM hoja_paradas s JOIN pedido_items i ON i.pedido_id = s.pedido_id
        JOIN variantes v ON v.id = i.variante_id JOIN productos p ON p.id = v.producto_id
        WHERE s.hoja_id = ${hojaId} AND s.venta_id IS NULL
        ORDER BY id`,
  );
}

/** Of each stop that is to be settled again. */
export function vaciosAnotados(db: Base, hojaId: number): ReadonlyMap<number, SaldoEnvase[]> {
  return filasDeCada<SaldoEnvase>(
    db,
    sql`SELECT s.id AS de, e.id AS envaseId, e.nombre, -m.cantidad AS saldo
        FROM hoja_paradas s
        JOIN auditoria a ON a.id = (
          SELECT MAX(id) FROM auditoria
          WHERE entidad = 'rendicion_parada' AND entidad_id = s.id AND accion <> 'deshacer')
        JOIN json_each(a.antes, '$.envases') suyo
        JOIN envase_movimientos m ON m.id = suyo.value JOIN envases e ON e.id = m.envase_id
        WHERE s.hoja_id = ${hojaId} AND s.rendida IS NULL ORDER BY m.id`,
  );
}

function vueltasDe(db: Base, hojaId: number) {
  return filasDeCada<{ nombre: string; cantidad: number; motivo: string | null; perdida: string | null }>(
    db,
    sql`SELECT s.id AS de, COALESCE(vendido.nombre, i.nombre) AS nombre, -i.cantidad AS cantidad,
               i.motivo_devolucion AS motivo, i.perdida
        FROM hoja_paradas s JOIN venta_items i ON i.venta_id = s.devolucion_venta_id
        LEFT JOIN venta_items vendido ON vendido.id = i.devuelve_item_id
        WHERE s.hoja_id = ${hojaId} AND i.cantidad < 0 ORDER BY i.id`,
  );
}
