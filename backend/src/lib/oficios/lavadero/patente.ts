import { ESTADOS_ABIERTOS, GRATIS, normalizarPatente } from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, ejecutar, sql } from '../../../db/sql.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { type Abono, listarAbonos } from '../abonos.ts';
import { ordenDelVehiculo, type Vehiculo, vehiculoConPatente } from '../vehiculos.ts';
import { leerConfigLavadero } from './config.ts';
import { EN_FILA, esDePaso } from './fila.ts';

/** All that a plate brings up at the entrance. */
export interface DatosPatente {
  patente: string;
  vehiculo: Pick<Vehiculo, 'id' | 'marca' | 'modelo' | 'color' | 'tamano'> | null;
  cliente: { id: number; nombre: string; telefono: string | null; dePaso: boolean } | null;
  /** The number of its order, when it is in the queue. */
  enFila: number | null;
  fidelidad: Fidelidad | null;
  abonos: Pick<Abono, 'id' | 'nombre' | 'servicioId' | 'quedan'>[];
  /** A product. */
  ultimoServicio: number | null;
}

export function datosPatente(db: Base, escrita: unknown): DatosPatente {
  const patente = normalizarPatente(escrita);
  if (patente === null) throw new ErrorUsuario('Escribí la patente.');
  const vehiculo = vehiculoConPatente(db, patente);
  if (!vehiculo) {
    return {
      patente,
      vehiculo: null,
      cliente: null,
      enFila: null,
      fidelidad: null,
      abonos: [],
      ultimoServicio: null,
    };
  }
  const { id, marca, modelo, color, tamano, clienteId } = vehiculo;
  const dePaso = esDePaso(db, clienteId);
  const abonos = dePaso ? [] : listarAbonos(db, { clienteId });
  return {
    patente,
    vehiculo: { id, marca, modelo, color, tamano },
    cliente: { id: clienteId, nombre: vehiculo.cliente, telefono: vehiculo.telefono, dePaso },
    enFila: ordenDelVehiculo(db, id, ESTADOS_ABIERTOS) ?? null,
    fidelidad: fidelidadDe(db, id),
    abonos: abonos.map(({ id, nombre, servicioId, quedan }) => ({ id, nombre, servicioId, quedan })),
    ultimoServicio: ultimoServicio(db, id),
  };
}

interface Fidelidad {
  lavados: number;
  cada: number;
  tocaGratis: boolean;
}

/**
 * The washes that a car paid for since its last free one. Nothing is stored, so a free wash that is cancelled gives
 * the right back. null while the shop gives none.
 */
export function fidelidadDe(db: Base, vehiculoId: number): Fidelidad | null {
  const { activo, cada } = leerConfigLavadero(db).gratis;
  if (!activo) return null;
  const suyos = sql`FROM ordenes_trabajo o WHERE o.vehiculo_id = ${vehiculoId} AND o.activo = 1 AND o.estado <> 'cancelada'`;
  const ultimoGratis = dato<string>(db, sql`SELECT MAX(o.creado) ${suyos} AND o.lavado_gratis = 1`) ?? '';
  // No more of them count than a free one takes.
  const lavados =
    dato<number>(
      db,
      sql`SELECT COUNT(*) FROM (
            SELECT 1 ${suyos} AND o.lavado_gratis = 0 AND o.venta_id IS NOT NULL AND o.creado > ${ultimoGratis}
              AND EXISTS (SELECT 1 FROM orden_items i INDEXED BY ix_orden_items_orden
                          WHERE i.orden_id = o.id AND i.activo = 1 AND i.tipo = 'trabajo' AND i.abono_id IS NULL
                            AND i.precio_centavos > 0)
            LIMIT ${cada})`,
    ) ?? 0;
  const gratisEnFila = dato(db, sql`SELECT 1 ${suyos} AND o.lavado_gratis = 1 AND ${EN_FILA}`) !== undefined;
  return { lavados, cada, tocaGratis: lavados === cada && !gratisEnFila };
}

export const noLeTocaGratis = () => new ErrorUsuario('A este auto todavía no le toca el lavado gratis.');

/** Of a cancelled order that comes back: the car may have had its free wash since. */
export function controlarGratisDeOrden(db: Base, ordenId: number): void {
  const vehiculoId = dato<number>(
    db,
    sql`SELECT vehiculo_id FROM ordenes_trabajo WHERE id = ${ordenId} AND lavado_gratis = 1`,
  );
  if (vehiculoId !== undefined && fidelidadDe(db, vehiculoId)?.tocaGratis === false) throw noLeTocaGratis();
}

/** Whoever took the free wash off an order pays for what is left, and keeps the right. */
export function soltarGratisQuitado(db: Base, ordenId: number): void {
  ejecutar(
    db,
    sql`UPDATE ordenes_trabajo SET lavado_gratis = 0
        WHERE id = ${ordenId} AND lavado_gratis = 1
          AND NOT EXISTS (SELECT 1 FROM orden_items
                          WHERE orden_id = ${ordenId} AND activo = 1 AND descripcion LIKE ${`%${GRATIS}`})`,
  );
}

function ultimoServicio(db: Base, vehiculoId: number): number | null {
  return (
    dato<number>(
      db,
      sql`SELECT v.producto_id FROM ordenes_trabajo o JOIN orden_items i ON i.orden_id = o.id
          JOIN variantes v ON v.id = i.variante_id
          WHERE o.vehiculo_id = ${vehiculoId} AND o.activo = 1 AND i.activo = 1 AND i.tipo = 'trabajo'
          ORDER BY o.creado DESC, o.id DESC, i.orden LIMIT 1`,
    ) ?? null
  );
}
