import { cuantos, leerNumero } from '#shared/formato.ts';
import { esPorcentajeDeAumento, esRedondeo, precioConPorcentaje } from '#shared/redondeos.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, ejecutar, filas, type Sql, sql, transaccion, unir } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { campos, idDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { dinero } from './datos.ts';
import { actualizarCostoKits } from './kit.ts';
import { leerPrecios, type Precios, siguenIgual } from './precios.ts';

/** What a request for a mass price change says; nobody has checked it. */
export interface DatosAumento {
  /** 8 for 8 % more, -10 for 10 % less. */
  porcentaje?: unknown;
  categoriaId?: unknown;
  proveedorId?: unknown;
  redondeo?: unknown;
  incluirCosto?: unknown;
}

export interface Aumento {
  cantidad: number;
  /** The first ones by name, in centavos. */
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
      : p.costo,
    nuevoPrecio: dinero(
      precioConPorcentaje(p.precio, porcentaje, redondeo),
      `el precio de venta de ${p.nombre}`,
    ),
  }));
  if (escribir && cambios.length > 0) aplicar(db, cambios, porcentaje, autorId);
  return {
    cantidad: cambios.length,
    ejemplos: cambios.slice(0, 8).map(({ producto: { id, nombre, precio }, nuevoPrecio }) => ({
      id,
      nombre,
      antes: precio,
      despues: nuevoPrecio,
    })),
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

function elegirProductos(db: Base, { categoriaId, proveedorId }: DatosAumento): Producto[] {
  const condiciones: Sql[] = [sql`activo = 1`];
  // An id that is none matches nothing: a damaged request must not change the whole catalogue.
  if (categoriaId) condiciones.push(sql`categoria_id = ${idDe(categoriaId)}`);
  if (proveedorId) condiciones.push(sql`proveedor_id = ${idDe(proveedorId)}`);
  return filas<Producto>(
    db,
    sql`SELECT id, nombre, costo_centavos AS costo, precio_centavos AS precio FROM productos
        WHERE ${unir(condiciones, ' AND ')} ORDER BY ${alfabetico(sql`nombre`)}, id`,
  );
}

interface Cambio {
  producto: Producto;
  nuevoCosto: number;
  nuevoPrecio: number;
}

function aplicar(db: Base, cambios: readonly Cambio[], porcentaje: number, autorId: number): void {
  const ids = cambios.map((c) => c.producto.id);
  transaccion(db, () => {
    const antes = Object.fromEntries(cambios.map(({ producto: p }) => [p.id, [p.costo, p.precio]]));
    escribirPrecios(
      db,
      Object.fromEntries(cambios.map((c) => [c.producto.id, [c.nuevoCosto, c.nuevoPrecio]])),
    );
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'aumento_precios',
      descripcion: `${porcentaje > 0 ? 'Aumentó' : 'Bajó'} un ${Math.abs(porcentaje)} % los precios de ${cuantos(ids.length, 'producto')}`,
      antes: { precios: antes },
      despues: { precios: leerPrecios(db, ids) },
    });
  });
}

export const deshacerAumento: Deshacedor = (db, { antes, despues }) => {
  const anteriores = campos(campos(antes).precios);
  const intactos = siguenIgual(db, campos(campos(despues).precios));
  escribirPrecios(db, Object.fromEntries(intactos.map((id) => [id, anteriores[id]])));
  const cambiados = Object.keys(anteriores).length - intactos.length;
  return cambiados > 0 ? `${cambiados} no se tocaron porque se cambiaron después` : undefined;
};

/** In one statement, however many they are. */
function escribirPrecios(db: Base, precios: Precios): void {
  const ahora = new Date().toISOString();
  ejecutar(
    db,
    sql`UPDATE productos
        SET costo_centavos = par.value ->> 0, precio_centavos = par.value ->> 1,
            precio_actualizado = ${ahora}, actualizado = ${ahora}
        FROM json_each(${JSON.stringify(precios)}) par WHERE productos.id = CAST(par.key AS INTEGER)`,
  );
  actualizarCostoKits(db);
}
