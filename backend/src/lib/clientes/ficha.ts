import type { Base } from '../../db/conexion.ts';
import { alfabetico, columna, conjunto, dato, filas, filasDeCada, Sql, sql, unir } from '../../db/sql.ts';
import { noEncontrado } from '../nucleo/errores.ts';
import { buscarClientes } from './busqueda.ts';
import { debenDesde } from './deuda.ts';

/** A customer as every other area reads it. Money in centavos. */
export interface Cliente {
  id: number;
  codigo: string | null;
  nombre: string;
  telefono: string | null;
  documento: string | null;
  condicionIva: number | null;
  direccion: string | null;
  /** The most that may be sold on credit; null for no limit. */
  topeCentavos: number | null;
  notas: string | null;
  /** Positive: the customer owes it. */
  saldoCentavos: number;
  ultimoMovimiento: string | null;
  activo: boolean;
  /** YYYY-MM-DD, or MM-DD when nobody said the year. */
  nacimiento: string | null;
  descuentoPorcentaje: number | null;
  frecuente: boolean;
  talle: string | null;
  puntos: number;
  ultimaCompra: string | null;
  compras: number;
  mascotas: Mascota[];
  listaId: number | null;
  zona: string | null;
  /** 1 is Monday. */
  diasVisita: number[];
  preventistaId: number | null;
  facturaSiempre: boolean;
  /** Created on a preseller's phone, and nobody has looked at it yet. */
  celularRevisar: boolean;
  ubicacion: { lat: number; lng: number; precision: number | null; fecha: string | null } | null;
  /** The day of the oldest charge that isn't paid. Only in lists and with the account, and of those who owe. */
  debeDesde?: string;
  /** Only in a search that found nobody: the name is nearly what was typed. */
  parecido?: true;
}

interface Mascota {
  nombre: string;
  especie: string;
}

export interface FiltroClientes {
  /** Only this one. */
  id?: number;
  /** A number, words of the name, digits of the phone or the document. */
  q?: string;
  conDeuda?: boolean;
  /** Only those waiting to be reviewed. */
  celular?: boolean;
  /** One of `ORDENES`. Another one counts as none: by balance for debtors, by name for the rest. */
  orden?: string;
  limite?: number;
}

/** Also a switched-off one. */
export function obtenerCliente(db: Base, id: number): Cliente {
  const [cliente] = leerClientes(db, [id]);
  if (!cliente) throw noEncontrado('ese cliente');
  return cliente;
}

export function listarClientes(db: Base, filtro: FiltroClientes = {}): Cliente[] {
  return conSuDeuda(db, buscar(db, filtro));
}

export function conSuDeuda(db: Base, clientes: readonly Cliente[]): Cliente[] {
  const desde = debenDesde(
    db,
    clientes.map((c) => c.id),
  );
  return clientes.map((c) => {
    const debeDesde = desde.get(c.id);
    return debeDesde === undefined ? c : { ...c, debeDesde };
  });
}

/** More than anybody reads through while choosing, and no way to copy the list. */
const A_ELEGIR = 50;

/** For whoever only picks one for a form: who they are, and not what the shop knows of them. */
export function buscarParaElegir(db: Base, { id, q }: FiltroClientes, conCuenta: boolean): Cliente[] {
  return buscar(db, { id, q, limite: A_ELEGIR }).map((cliente) => ({
    ...cliente,
    ...RESERVADO,
    ...(!conCuenta && SIN_CUENTA),
  }));
}

const RESERVADO = {
  notas: null,
  nacimiento: null,
  puntos: 0,
  ultimaCompra: null,
  compras: 0,
  ubicacion: null,
} satisfies Partial<Cliente>;

const SIN_CUENTA = {
  saldoCentavos: 0,
  topeCentavos: null,
  ultimoMovimiento: null,
} satisfies Partial<Cliente>;

function buscar(db: Base, filtro: FiltroClientes): Cliente[] {
  const clientes = leerClientes(db, elegirClientes(db, filtro));
  const { q = '' } = filtro;
  if (clientes.length === 0 || q.trim() === '' || !buscarClientes(db, q).parecidos) return clientes;
  return clientes.map((cliente) => ({ ...cliente, parecido: true }));
}

/** How many customers from the presellers' phones nobody has reviewed. */
export function clientesCelularSinRevisar(db: Base): number {
  return dato<number>(db, sql`SELECT COUNT(*) FROM clientes WHERE activo = 1 AND celular_revisar = 1`) ?? 0;
}

// --- Which ones, in which order ------------------------------------------------------------------

// Of a customer `c`.
const NOMBRE = sql`${alfabetico(sql`c.nombre`)}, c.id`;
export const SALDO = sql`COALESCE((SELECT saldo_centavos FROM saldos WHERE cliente_id = c.id), 0)`;
const ULTIMO_MOVIMIENTO = sql`
  (SELECT MAX(fecha) FROM cuenta_movimientos WHERE cliente_id = c.id AND activo = 1)`;
const COMPRAS = sql`COALESCE((SELECT compras FROM compras_de_clientes WHERE cliente_id = c.id), 0)`;
const ULTIMA_COMPRA = sql`(SELECT MAX(fecha) FROM ventas WHERE cliente_id = c.id AND estado = 'cerrada')`;

const ORDENES = new Map([
  ['nombre', NOMBRE],
  ['saldo', sql`${SALDO} DESC, ${NOMBRE}`],
  ['movimiento', sql`${ULTIMO_MOVIMIENTO} DESC NULLS LAST, ${NOMBRE}`],
  ['compra', sql`${ULTIMA_COMPRA} DESC NULLS LAST, ${NOMBRE}`],
  ['compras', sql`${COMPRAS} DESC, ${NOMBRE}`],
]);

/** The ids of the list, so that the rest is read for those that are on it alone. */
export function elegirClientes(db: Base, filtro: FiltroClientes): number[] {
  const { id, q = '', conDeuda, celular, orden = '', limite = 500 } = filtro;
  const [cuales, deEntrada] = q.trim() === '' ? [sql`clientes c`, NOMBRE] : masCercaPrimero(db, q);
  const condiciones = [
    sql`c.activo = 1`,
    id !== undefined && sql`c.id = ${id}`,
    celular && sql`c.celular_revisar = 1`,
    conDeuda && sql`${SALDO} > 0`,
  ].filter((condicion) => condicion instanceof Sql);
  const porOrden = ORDENES.get(orden) ?? (conDeuda ? sql`${SALDO} DESC, ${NOMBRE}` : deEntrada);
  return columna<number>(
    db,
    sql`SELECT c.id FROM ${cuales} WHERE ${unir(condiciones, ' AND ')} ORDER BY ${porOrden} LIMIT ${limite}`,
  );
}

function masCercaPrimero(db: Base, q: string): [cuales: Sql, orden: Sql] {
  const lejos = JSON.stringify(Object.fromEntries(buscarClientes(db, q).lejos));
  return [
    sql`json_each(${lejos}) hallado JOIN clientes c ON c.id = hallado.key`,
    sql`hallado.value, ${NOMBRE}`,
  ];
}

// --- The record ----------------------------------------------------------------------------------

interface FilaCliente {
  id: number;
  codigo: string | null;
  nombre: string;
  telefono: string | null;
  documento: string | null;
  condicion_iva: number | null;
  direccion: string | null;
  tope_centavos: number | null;
  notas: string | null;
  activo: 0 | 1;
  nacimiento: string | null;
  descuento_porcentaje: number | null;
  frecuente: 0 | 1;
  talle: string | null;
  lista_id: number | null;
  zona: string | null;
  dias_visita: string | null;
  preventista_id: number | null;
  factura_siempre: 0 | 1;
  celular_revisar: 0 | 1;
  ubicacion_lat: number | null;
  ubicacion_lng: number | null;
  ubicacion_precision: number | null;
  ubicacion_fecha: string | null;
  saldo: number;
  ultimo_movimiento: string | null;
  puntos: number;
  compras: number;
  ultima_compra: string | null;
}

/** In the order of the ids. */
export function leerClientes(db: Base, ids: readonly number[]): Cliente[] {
  const mascotas = filasDeCada<Mascota>(
    db,
    sql`SELECT cliente_id AS de, nombre, especie FROM mascotas
        WHERE cliente_id IN ${conjunto(ids)} AND activo = 1 ORDER BY id`,
  );
  return filas<FilaCliente>(
    db,
    sql`SELECT c.id, c.codigo, c.nombre, c.telefono, c.documento, c.condicion_iva, c.direccion, c.tope_centavos,
               c.notas, c.activo, c.nacimiento, c.descuento_porcentaje, c.frecuente, c.talle, c.lista_id, c.zona,
               c.dias_visita, c.preventista_id, c.factura_siempre, c.celular_revisar,
               c.ubicacion_lat, c.ubicacion_lng, c.ubicacion_precision, c.ubicacion_fecha,
               ${SALDO} AS saldo, ${ULTIMO_MOVIMIENTO} AS ultimo_movimiento,
               (SELECT COALESCE(SUM(puntos), 0) FROM puntos_movimientos
                WHERE cliente_id = c.id AND activo = 1) AS puntos,
               ${COMPRAS} AS compras, ${ULTIMA_COMPRA} AS ultima_compra
        FROM json_each(${JSON.stringify(ids)}) buscado JOIN clientes c ON c.id = buscado.value
        ORDER BY buscado.key`,
  ).map((c) => aCliente(c, mascotas.get(c.id) ?? []));
}

function aCliente(c: FilaCliente, mascotas: Mascota[]): Cliente {
  return {
    id: c.id,
    codigo: c.codigo,
    nombre: c.nombre,
    telefono: c.telefono,
    documento: c.documento,
    condicionIva: c.condicion_iva,
    direccion: c.direccion,
    topeCentavos: c.tope_centavos,
    notas: c.notas,
    saldoCentavos: c.saldo,
    ultimoMovimiento: c.ultimo_movimiento,
    activo: c.activo === 1,
    nacimiento: c.nacimiento,
    descuentoPorcentaje: c.descuento_porcentaje,
    frecuente: c.frecuente === 1,
    talle: c.talle,
    puntos: c.puntos,
    ultimaCompra: c.ultima_compra,
    compras: c.compras,
    mascotas,
    listaId: c.lista_id,
    zona: c.zona,
    diasVisita: diasDeVisita(c.dias_visita),
    preventistaId: c.preventista_id,
    facturaSiempre: c.factura_siempre === 1,
    celularRevisar: c.celular_revisar === 1,
    ubicacion:
      c.ubicacion_lat === null || c.ubicacion_lng === null
        ? null
        : {
            lat: c.ubicacion_lat,
            lng: c.ubicacion_lng,
            precision: c.ubicacion_precision,
            fecha: c.ubicacion_fecha,
          },
  };
}

/** As the table keeps them: "1,4". */
export function diasDeVisita(guardados: string | null): number[] {
  return (guardados ?? '')
    .split(',')
    .map(Number)
    .filter((dia) => dia >= 1 && dia <= 6);
}
