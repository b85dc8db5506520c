import {
  BICIS_POR_LISTA,
  bicisDelRenglon,
  type ConfigBicis,
  DIAS_VENTANA_SERVICE,
  type ModoBici,
  numeroDeCuadro,
} from '#shared/bicis.ts';
import {
  dentroDe,
  diasEntreFechas,
  fechaLocalISO,
  inicioDiaLocal,
  normalizarBusqueda,
  normalizarEspacios,
  sumarDias,
} from '#shared/formato.ts';
import { agruparPor, esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import {
  columna,
  conjunto,
  dato,
  ejecutar,
  filas,
  type Sql,
  sql,
  transaccion,
  unir,
} from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { contiene } from '../../nucleo/comparar.ts';
import { type Campos, campos, idDe, listaDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { enTandas } from '../../nucleo/respiro.ts';
import { devueltoDe } from '../../ventas/renglones.ts';
import { leerConfigBicis } from './config.ts';

/** One record for each bike sold: to find it by its frame number, and to call it in for its free service. */

export type EstadoService = 'sin_service' | 'falta' | 'avisar' | 'avisado' | 'hecho' | 'vencido';

export interface BiciVendida {
  id: number;
  ventaId: number;
  ventaNumero: number;
  fecha: string;
  clienteId: number | null;
  cliente: string | null;
  telefono: string | null;
  productoId: number;
  articulo: string;
  conCuadro: boolean;
  cuadro: string | null;
  serviceDesde: string | null;
  serviceAvisado: string | null;
  serviceHecho: string | null;
  estadoService: EstadoService;
}

/**
 * `indicadas` is the sale's list: {varianteId, cuadro} for each unit that goes out, and {biciId} for one that comes back.
 * A frame number that it lacks is written down later.
 */
export function bicisDeVenta(db: Base, ventaId: number, indicadas: unknown): void {
  const lista = listaDe(indicadas);
  const salen = lista.filter((b) => b.biciId === undefined);
  anotar(
    db,
    sql`i.venta_id = ${ventaId}`,
    agruparPor(salen, (b) => idDe(b.varianteId)),
  );
  ejecutar(
    db,
    sql`UPDATE bicis_vendidas AS b SET volvio_item_id = i.id FROM venta_items i
        WHERE b.id IN ${conjunto(lista.map((b) => idDe(b.biciId)))}
          AND i.venta_id = ${ventaId} AND i.devuelve_item_id = b.venta_item_id`,
  );
}

/** What was sold of a product before anybody said that it is a bike, as far as its free service is still to come. */
export function anotarYaVendidas(db: Base, productoId: number): void {
  const { service } = leerConfigBicis(db);
  if (!service.activo) return;
  const porVenir = sql`i.venta_id IN (SELECT id FROM ventas WHERE fecha >= ${primeraPorAvisar(service.dias)})`;
  const sinAnotar = sql`NOT EXISTS (SELECT 1 FROM bicis_vendidas WHERE venta_item_id = i.id)`;
  anotar(db, sql`i.producto_id = ${productoId} AND ${porVenir} AND ${sinAnotar}`);
}

/** The bikes of the sold lines `i`. `cuadros` has, for each variant, what was said of each unit. */
function anotar(db: Base, cuales: Sql, cuadros: ReadonlyMap<number, Campos[]> = new Map()): void {
  const renglones = filas<{ id: number; varianteId: number; cantidad: number; modo: ModoBici }>(
    db,
    sql`SELECT i.id, i.variante_id AS varianteId, i.cantidad, p.bici AS modo
        FROM venta_items i JOIN productos p ON p.id = i.producto_id
        WHERE ${cuales} AND i.cantidad > 0 AND p.bici IN ('si', 'cuadro') ORDER BY i.id`,
  );
  const bicis = renglones.flatMap(({ id, varianteId, cantidad, modo }) =>
    Array.from({ length: bicisDelRenglon(cantidad) }, () => ({
      id,
      conCuadro: modo === 'cuadro' ? 1 : 0,
      cuadro: modo === 'cuadro' ? numeroDeCuadro(cuadros.get(varianteId)?.shift()?.cuadro) : null,
    })),
  );
  const ahora = new Date().toISOString();
  ejecutar(
    db,
    sql`INSERT INTO bicis_vendidas (venta_id, venta_item_id, producto_id, variante_id, articulo, con_cuadro,
                                    cuadro, cliente_id, fecha, activo, creado, actualizado)
        SELECT v.id, i.id, i.producto_id, i.variante_id, i.nombre, b.value ->> 'conCuadro', b.value ->> 'cuadro',
               v.cliente_id, v.fecha, v.estado = 'cerrada', ${ahora}, ${ahora}
        FROM json_each(${JSON.stringify(bicis)}) b
        CROSS JOIN venta_items i ON i.id = b.value ->> 'id' CROSS JOIN ventas v ON v.id = i.venta_id
        ORDER BY b.key`,
  );
}

export function bicisAlAnular(db: Base, ventaId: number, reaplicar: boolean): void {
  ejecutar(
    db,
    sql`UPDATE bicis_vendidas SET activo = ${reaplicar ? 1 : 0}, actualizado = ${new Date().toISOString()}
        WHERE venta_id = ${ventaId}`,
  );
}

interface FiltroBicis {
  /** A frame number, a customer, a phone, an article or a sale's number. */
  q?: string;
  /** `sin_cuadro` or `avisar`. */
  filtro?: string;
  clienteId?: number;
  /** The line of the sale that they left in. */
  ventaItemId?: number;
}

/** The newest that match, out of every bike ever sold. */
export async function listarBicis(
  db: Base,
  { q = '', filtro, clienteId, ventaItemId }: FiltroBicis = {},
): Promise<BiciVendida[]> {
  const buscado = normalizarBusqueda(normalizarEspacios(q));
  const condiciones = [
    SIGUE_VENDIDA,
    ...(clienteId ? [sql`b.cliente_id = ${clienteId}`] : []),
    ...(ventaItemId ? [sql`b.venta_item_id = ${ventaItemId}`] : []),
    ...(filtro === 'sin_cuadro' ? [SIN_CUADRO] : []),
    ...(filtro === 'avisar' ? [porAvisar(db)] : []),
  ];
  const ids = columna<number>(
    db,
    sql`SELECT id FROM bicis_vendidas b WHERE ${unir(condiciones, ' AND ')}
        ORDER BY fecha DESC, id DESC LIMIT ${buscado ? -1 : BICIS_POR_LISTA}`,
  );
  const halladas: BiciVendida[] = [];
  for await (const tanda of enTandas(ids, 1000)) {
    halladas.push(...leerBicis(db, sql`b.id IN ${conjunto(tanda)} ${buscado ? coincide(buscado) : sql``}`));
    if (halladas.length >= BICIS_POR_LISTA) break;
  }
  return halladas.slice(0, BICIS_POR_LISTA);
}

function obtenerBici(db: Base, id: number): BiciVendida {
  const [bici] = leerBicis(db, sql`b.id = ${id}`);
  if (!bici) throw noEncontrado('esa bici');
  return bici;
}

export function resumenBicis(db: Base): { servicePorAvisar: number; sinCuadro: number } {
  const contar = (cuales: Sql) =>
    dato<number>(db, sql`SELECT COUNT(*) FROM bicis_vendidas b WHERE ${cuales} AND ${SIGUE_VENDIDA}`) ?? 0;
  return { servicePorAvisar: contar(porAvisar(db)), sinCuadro: contar(SIN_CUADRO) };
}

export function guardarCuadro(db: Base, id: number, escrito: unknown, usuarioId: number): BiciVendida {
  return transaccion(db, () => {
    const { articulo, ventaNumero, cuadro: anterior } = obtenerBici(db, id);
    const cuadro = numeroDeCuadro(escrito);
    cambiar(db, id, sql`cuadro = ${cuadro}, con_cuadro = MAX(con_cuadro, ${cuadro ? 1 : 0})`);
    const que = cuadro ? `Anotó el número de cuadro ${cuadro}` : 'Borró el número de cuadro';
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'bici_cuadro',
      entidadId: id,
      descripcion: `${que} de ${articulo} (venta N.º ${ventaNumero})`,
      antes: { cuadro: anterior },
    });
    return obtenerBici(db, id);
  });
}

export const deshacerCuadro: Deshacedor = (db, { antes, entidadId }) => {
  cambiar(db, entidadId, sql`cuadro = ${numeroDeCuadro(campos(antes).cuadro)}`);
  return undefined;
};

const MARCAS = {
  avisado: (ahora: string) => sql`service_avisado = ${ahora}`,
  hecho: (ahora: string) => sql`service_hecho = ${ahora}`,
  deshacer: () => sql`service_avisado = NULL, service_hecho = NULL`,
};

export type MarcaService = keyof typeof MARCAS;

export function marcarService(db: Base, id: number, que: unknown): BiciVendida {
  obtenerBici(db, id);
  if (!esClaveDe(MARCAS, que)) throw new ErrorUsuario('No entendimos qué marcar.');
  cambiar(db, id, MARCAS[que](new Date().toISOString()));
  return obtenerBici(db, id);
}

export function estadoService(
  bici: Pick<BiciVendida, 'fecha' | 'clienteId' | 'serviceAvisado' | 'serviceHecho'>,
  { service }: ConfigBicis,
  hoy: string,
): { estado: EstadoService; desde: string | null } {
  if (!service.activo) return { estado: 'sin_service', desde: null };
  const desde = sumarDias(fechaLocalISO(new Date(bici.fecha)), service.dias);
  if (bici.serviceHecho) return { estado: 'hecho', desde };
  if (bici.serviceAvisado) return { estado: 'avisado', desde };
  if (diasEntreFechas(desde, hoy) > DIAS_VENTANA_SERVICE) return { estado: 'vencido', desde };
  return { estado: hoy >= desde && bici.clienteId !== null ? 'avisar' : 'falta', desde };
}

/** Whether somebody said that the bike came back in a sale that stands. */
const dicenQueVolvio = (volvioItemId: Sql) => sql`
  EXISTS (SELECT 1 FROM venta_items d JOIN ventas dv ON dv.id = d.venta_id
          WHERE d.id = ${volvioItemId} AND dv.estado = 'cerrada')`;

/**
 * Of several in one line, those came back of which somebody said so, and then the last ones. An article that turned out
 * to be no bike leaves those that somebody has written something about.
 */
const SIGUE_VENDIDA = sql`b.activo = 1 AND ${devueltoDe(sql`b.venta_item_id`)} <
  (SELECT COUNT(*) FROM bicis_vendidas o
   WHERE o.venta_item_id = b.venta_item_id AND o.activo = 1
     AND (${dicenQueVolvio(sql`o.volvio_item_id`)}, o.id) >= (${dicenQueVolvio(sql`b.volvio_item_id`)}, b.id))
  AND (COALESCE(b.cuadro, b.service_avisado, b.service_hecho) IS NOT NULL
       OR EXISTS (SELECT 1 FROM productos WHERE id = b.producto_id AND bici IN ('si', 'cuadro')))`;

/** Sold with its frame number, unless its article turned out to have none. */
const CON_CUADRO = sql`(b.con_cuadro = 1 AND EXISTS (
  SELECT 1 FROM productos WHERE id = b.producto_id AND bici = 'cuadro'))`;

const SIN_CUADRO = sql`COALESCE(b.cuadro, '') = '' AND ${CON_CUADRO}`;

/** What was sold before that instant is called in no more, so many days after its sale. */
const primeraPorAvisar = (dias: number) => inicioDiaLocal(dentroDe(-dias - DIAS_VENTANA_SERVICE));

/** The bikes in state `avisar`, told by the day on which they were sold. */
function porAvisar(db: Base): Sql {
  const { service } = leerConfigBicis(db);
  return sql`${service.activo ? 1 : 0} AND b.cliente_id IS NOT NULL
    AND b.service_avisado IS NULL AND b.service_hecho IS NULL
    AND b.fecha >= ${primeraPorAvisar(service.dias)}
    AND b.fecha < ${inicioDiaLocal(dentroDe(1 - service.dias))}`;
}

/** A frame number is found however its groups are spaced. */
function coincide(buscado: string): Sql {
  return sql`AND (
    ${contiene(sql`replace(b.cuadro, ' ', '')`, buscado.replaceAll(' ', ''))}
    OR ${contiene(sql`concat(c.nombre, ' ', b.articulo, ' ', c.telefono)`, buscado)}
    OR CAST(v.numero AS TEXT) = ${buscado})`;
}

type FilaBici = Omit<BiciVendida, 'conCuadro' | 'serviceDesde' | 'estadoService'> & { conCuadro: 0 | 1 };

function leerBicis(db: Base, cuales: Sql): BiciVendida[] {
  const config = leerConfigBicis(db);
  const hoy = dentroDe(0);
  return filas<FilaBici>(
    db,
    sql`SELECT b.id, b.venta_id AS ventaId, v.numero AS ventaNumero, b.fecha, b.cliente_id AS clienteId,
               c.nombre AS cliente, c.telefono, b.producto_id AS productoId, b.articulo, ${CON_CUADRO} AS conCuadro,
               b.cuadro, b.service_avisado AS serviceAvisado, b.service_hecho AS serviceHecho
        FROM bicis_vendidas b JOIN ventas v ON v.id = b.venta_id LEFT JOIN clientes c ON c.id = b.cliente_id
        WHERE ${cuales} AND ${SIGUE_VENDIDA} ORDER BY b.fecha DESC, b.id DESC`,
  ).map((bici) => {
    const { estado, desde } = estadoService(bici, config, hoy);
    return { ...bici, conCuadro: bici.conCuadro === 1, serviceDesde: desde, estadoService: estado };
  });
}

function cambiar(db: Base, id: number | null, cambios: Sql): void {
  ejecutar(
    db,
    sql`UPDATE bicis_vendidas SET ${cambios}, actualizado = ${new Date().toISOString()} WHERE id = ${id}`,
  );
}
