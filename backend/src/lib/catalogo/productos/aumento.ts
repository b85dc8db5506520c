import { cuantos, leerNumero } from '#shared/formato.ts';
import {
  cambiaDeMas,
  desvio,
  esPorcentajeDeAumento,
  esRedondeo,
  precioConPorcentaje,
} from '#shared/redondeos.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, conjunto, filas, type Sql, sql, transaccion, unir } from '../../../db/sql.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { idDe, idsDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { dinero } from './datos.ts';
import { cambiarPrecios, PRECIO_NORMAL } from './precios.ts';

/** What a request for a mass price change says; nobody has checked it. */
export interface DatosAumento {
  /** 8 for 8 % more, -10 for 10 % less. */
  porcentaje?: unknown;
  categoriaId?: unknown;
  proveedorId?: unknown;
  /** The ids of some that somebody marked. */
  productos?: unknown;
  redondeo?: unknown;
  incluirCosto?: unknown;
}

export interface Aumento {
  cantidad: number;
  /** How many change by much more than was asked, since a small price is rounded. */
  cambianDeMas: number;
  /** In centavos, those that change most beside what was asked first. */
  ejemplos: { id: number; nombre: string; antes: number; despues: number }[];
}

/** Changes many prices by one percentage; without `escribir` it only tells what would come out. */
export function aumentoMasivo(db: Base, datos: DatosAumento, autorId: number, escribir = false): Aumento {
  const porcentaje = leerPorcentaje(datos.porcentaje);
  const redondeo = esRedondeo(datos.redondeo) ? datos.redondeo : 'nada';
  const conCosto = datos.incluirCosto === true;
  const cambios = elegirProductos(db, datos).map((p) => ({
    producto: p,
    nuevoCosto: conCosto
      ? dinero(precioConPorcentaje(p.costo, porcentaje), `el precio de compra de ${p.nombre}`)
      : undefined,
    nuevoPrecio: dinero(
      precioConPorcentaje(p.precio, porcentaje, redondeo),
      `el precio de venta de ${p.nombre}`,
    ),
  }));
  if (escribir && cambios.length > 0) aplicar(db, cambios, porcentaje, autorId);
  return {
    cantidad: cambios.length,
    cambianDeMas: cambios.filter((c) => cambiaDeMas(c.producto.precio, c.nuevoPrecio, porcentaje)).length,
    ejemplos: cambios
      .map(({ producto: { id, nombre, precio }, nuevoPrecio }) => ({
        id,
        nombre,
        antes: precio,
        despues: nuevoPrecio,
      }))
      .sort((a, b) => desvio(b.antes, b.despues, porcentaje) - desvio(a.antes, a.despues, porcentaje))
      .slice(0, 8),
  };
}

function leerPorcentaje(valor: unknown): number {
  const porcentaje = leerNumero(valor);
  if (esPorcentajeDeAumento(porcentaje)) return porcentaje;
  throw new ErrorUsuario(
    'Escribí el porcentaje de aumento.',
    'Por ejemplo 8 para subir un 8 %, o -10 para bajar un 10 %.',
  );
}

interface Producto {
  id: number;
  nombre: string;
  costo: number;
  precio: number;
}

function elegirProductos(db: Base, { categoriaId, proveedorId, productos }: DatosAumento): Producto[] {
  const condiciones: Sql[] = [sql`p.activo = 1`];
  // An id that is none matches nothing: a damaged request must not change the whole catalogue.
  if (categoriaId) condiciones.push(sql`p.categoria_id = ${idDe(categoriaId)}`);
  if (proveedorId) condiciones.push(sql`p.proveedor_id = ${idDe(proveedorId)}`);
  if (productos !== undefined) condiciones.push(sql`p.id IN ${conjunto(idsDe(productos))}`);
  return filas<Producto>(
    db,
    sql`SELECT p.id, p.nombre, p.costo_centavos AS costo, ${PRECIO_NORMAL} AS precio FROM productos p
        WHERE ${unir(condiciones, ' AND ')} ORDER BY ${alfabetico(sql`p.nombre`)}, p.id`,
  );
}

interface Cambio {
  producto: Producto;
  nuevoCosto: number | undefined;
  nuevoPrecio: number;
}

function aplicar(db: Base, cambios: readonly Cambio[], porcentaje: number, autorId: number): void {
  transaccion(db, () => {
    const { antes, despues } = cambiarPrecios(
      db,
      new Map(cambios.map((c) => [c.producto.id, { costo: c.nuevoCosto, precio: c.nuevoPrecio }])),
    );
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'aumento_precios',
      descripcion: `${porcentaje > 0 ? 'Aumentó' : 'Bajó'} un ${Math.abs(porcentaje)} % los precios de ${cuantos(cambios.length, '{producto}')}`,
      antes: { precios: antes },
      despues: { precios: despues },
    });
  });
}
