import { fechaLocalISO, soloDigitos } from '#shared/formato.ts';
import type { EstadoEncargo } from '#shared/papeles.ts';
import type { Unidad } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { fila, filas, sql } from '../../db/sql.ts';
import { noEncontrado } from '../nucleo/errores.ts';
import type { Presupuesto } from '../ventas/presupuestos.ts';

export interface HistorialCliente {
  masComprados: ProductoComprado[];
  encargos: EncargoDelCliente[];
  presupuestos: PresupuestoDelCliente[];
}

interface ProductoComprado {
  productoId: number;
  nombre: string;
  unidad: Unidad;
  cantidad: number;
  /** In how many sales. */
  veces: number;
  ultima: string;
}

interface EncargoDelCliente {
  id: number;
  descripcion: string;
  cantidad: string | null;
  estado: EstadoEncargo;
  creado: string;
}

interface PresupuestoDelCliente {
  id: number;
  numero: number;
  fecha: string;
  totalCentavos: number;
  estado: Presupuesto['estado'];
  vencido: boolean;
}

/** What a customer usually buys, and what the shop and the customer have pending. */
export function historialCliente(db: Base, clienteId: number, hoy = new Date()): HistorialCliente {
  const cliente = fila<{ nombre: string; telefono: string | null }>(
    db,
    sql`SELECT nombre, telefono FROM clientes WHERE id = ${clienteId}`,
  );
  if (!cliente) throw noEncontrado('ese cliente');
  return {
    masComprados: masComprados(db, clienteId, hoy),
    encargos: encargosDe(db, cliente.nombre, cliente.telefono),
    presupuestos: presupuestosDe(db, clienteId, hoy),
  };
}

/** Over the last year, without what came back. */
function masComprados(db: Base, clienteId: number, hoy: Date): ProductoComprado[] {
  const haceUnAnio = new Date(hoy.getTime() - 365 * 86_400_000).toISOString();
  // A line that came back says so in its name: the product is called as it was when it went out.
  return filas<ProductoComprado>(
    db,
    sql`SELECT i.producto_id AS productoId, MAX(i.nombre) FILTER (WHERE i.cantidad > 0) AS nombre,
               MAX(i.unidad) AS unidad, ROUND(SUM(i.cantidad), 3) AS cantidad,
               COUNT(DISTINCT v.id) AS veces, MAX(v.fecha) AS ultima
        FROM ventas v JOIN venta_items i ON i.venta_id = v.id
        WHERE v.cliente_id = ${clienteId} AND v.estado = 'cerrada' AND v.fecha >= ${haceUnAnio}
        GROUP BY i.producto_id HAVING ROUND(SUM(i.cantidad), 3) > 0
        ORDER BY veces DESC, ROUND(SUM(i.cantidad), 3) DESC, i.producto_id LIMIT 12`,
  );
}

/** Orders don't say which customer they are for: they are known by the name, or by the end of the phone number. */
function encargosDe(db: Base, nombre: string, telefono: string | null): EncargoDelCliente[] {
  const digitos = soloDigitos(telefono ?? '');
  const mismoTelefono =
    digitos.length >= 6
      ? sql`OR REPLACE(REPLACE(REPLACE(telefono, ' ', ''), '-', ''), '+', '') LIKE ${`%${digitos.slice(-8)}`}`
      : sql``;
  return filas<EncargoDelCliente>(
    db,
    sql`SELECT id, descripcion, cantidad, estado, creado FROM encargos
        WHERE activo = 1 AND (normalizar(cliente) = normalizar(${nombre}) ${mismoTelefono})
        ORDER BY creado DESC, id DESC LIMIT 20`,
  );
}

function presupuestosDe(db: Base, clienteId: number, hoy: Date): PresupuestoDelCliente[] {
  const dia = fechaLocalISO(hoy);
  return filas<Omit<PresupuestoDelCliente, 'vencido'> & { vence: string }>(
    db,
    sql`SELECT id, numero, fecha, total_centavos AS totalCentavos, estado, vence FROM presupuestos
        WHERE cliente_id = ${clienteId} AND activo = 1 ORDER BY fecha DESC, id DESC LIMIT 20`,
  ).map(({ vence, ...presupuesto }) => ({
    ...presupuesto,
    vencido: presupuesto.estado === 'abierto' && vence.slice(0, 10) < dia,
  }));
}
