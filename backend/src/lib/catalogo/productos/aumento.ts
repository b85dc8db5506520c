import { precioSugeridoPorCosto } from '#shared/compras.ts';
import { cuantos, leerNumero } from '#shared/formato.ts';
import {
  cambiaDeMas,
  desvio,
  esPorcentajeDeAumento,
  esRedondeo,
  precioConPorcentaje,
  type Redondeo,
} from '#shared/redondeos.ts';
import type { Tamano } from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, conjunto, ejecutar, filas, type Sql, sql, transaccion, unir } from '../../../db/sql.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { idDe, idsDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { enSuTurno } from '../../nucleo/respiro.ts';
import { conLosQueSiguen } from './costos.ts';
import { dinero } from './datos.ts';
import { type ConPrecios, cambiarPrecios, type PrecioNuevo, SUS_PRECIOS } from './precios.ts';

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
  /** With those that follow. */
  cantidad: number;
  /** How many change by much more than was asked, since a small price is rounded. */
  cambianDeMas: number;
  /** Those that change most beside what was asked first. */
  ejemplos: CambioDePrecio[];
  /** What is made of the chosen ones, and so gets dearer with them: packs, kits and what is sold loose. */
  siguen: CambioDePrecio[];
  /** What any of them costs by size of vehicle. */
  porTamano: CambioPorTamano[];
}

/** In centavos. */
export interface CambioDePrecio {
  id: number;
  nombre: string;
  antes: number;
  despues: number;
}

export interface CambioPorTamano extends CambioDePrecio {
  tamano: Tamano;
}

/** Changes many prices by one percentage; without `escribir` it only tells what would come out. */
export function aumentoMasivo(db: Base, datos: DatosAumento, autorId: number, escribir = false): Aumento {
  return aumentar(db, datos, elegirProductos(db, datos), autorId, escribir);
}

/** What it would change. Reading a whole catalogue is a turn's work by itself. */
export async function verAumento(db: Base, datos: DatosAumento, autorId: number): Promise<Aumento> {
  const elegidos = await enSuTurno(() => elegirProductos(db, datos));
  return aumentar(db, datos, elegidos, autorId, false);
}

function aumentar(
  db: Base,
  datos: DatosAumento,
  elegidos: readonly Producto[],
  autorId: number,
  escribir: boolean,
): Aumento {
  const porcentaje = leerPorcentaje(datos.porcentaje);
  const redondeo = esRedondeo(datos.redondeo) ? datos.redondeo : 'nada';
  const costos =
    datos.incluirCosto === true ? costosCon(db, elegidos, porcentaje) : new Map<number, number>();
  const cambios = elegidos.map((p): Cambio => {
    const costo = costos.get(p.id);
    return {
      id: p.id,
      nombre: p.nombre,
      precio: p.precio,
      nuevoPrecio: dinero(
        precioConPorcentaje(p.precio, porcentaje, redondeo),
        `el precio de venta de ${p.nombre}`,
      ),
      // It is no new profit: what costs as much more from now on asks for no more than this.
      costoDelPrecio: Math.max(costo ?? p.costo, precioConPorcentaje(p.costoDelPrecio, porcentaje)),
      porcentaje,
    };
  });
  const siguen = losQueSiguen(db, costos, elegidos, redondeo);
  const todos = [...cambios, ...siguen];
  const porTamano = cambiosPorTamano(db, todos, redondeo);
  if (escribir && cambios.length > 0)
    aplicar(db, { costos, cambios: todos, porTamano, porcentaje, redondeo }, autorId);
  return {
    cantidad: cambios.length + siguen.length,
    cambianDeMas: cambios.filter((c) => cambiaDeMas(c.precio, c.nuevoPrecio, porcentaje)).length,
    ejemplos: cambios
      .map((cambio) => ({ cambio, lejos: desvio(cambio.precio, cambio.nuevoPrecio, porcentaje) }))
      .sort((a, b) => b.lejos - a.lejos)
      .slice(0, 8)
      .map(({ cambio }) => comoEjemplo(cambio)),
    siguen: siguen.map(comoEjemplo),
    porTamano,
  };
}

const comoEjemplo = ({ id, nombre, precio, nuevoPrecio }: Cambio): CambioDePrecio => ({
  id,
  nombre,
  antes: precio,
  despues: nuevoPrecio,
});

function leerPorcentaje(valor: unknown): number {
  const porcentaje = leerNumero(valor);
  if (esPorcentajeDeAumento(porcentaje)) return porcentaje;
  throw new ErrorUsuario(
    'Escribí el porcentaje de aumento.',
    'Por ejemplo 8 para subir un 8 %, o -10 para bajar un 10 %.',
  );
}

interface Producto extends ConPrecios {
  id: number;
  nombre: string;
}

const PRODUCTOS = sql`SELECT p.id, p.nombre, ${SUS_PRECIOS} FROM productos p`;

const POR_NOMBRE = sql`ORDER BY ${alfabetico(sql`p.nombre`)}, p.id`;

function elegirProductos(db: Base, { categoriaId, proveedorId, productos }: DatosAumento): Producto[] {
  const condiciones: Sql[] = [sql`p.activo = 1`];
  // An id that is none matches nothing: a damaged request must not change the whole catalogue.
  if (categoriaId) condiciones.push(sql`p.categoria_id = ${idDe(categoriaId)}`);
  if (proveedorId) condiciones.push(sql`p.proveedor_id = ${idDe(proveedorId)}`);
  if (productos !== undefined) condiciones.push(sql`p.id IN ${conjunto(idsDe(productos))}`);
  return filas<Producto>(db, sql`${PRODUCTOS} WHERE ${unir(condiciones, ' AND ')} ${POR_NOMBRE}`);
}

/** With the costs that follow from them. */
function costosCon(db: Base, elegidos: readonly Producto[], porcentaje: number): Map<number, number> {
  const nuevos = elegidos.map(({ id, nombre, costo }): [number, number] => [
    id,
    dinero(precioConPorcentaje(costo, porcentaje), `el precio de compra de ${nombre}`),
  ]);
  return conLosQueSiguen(db, new Map(nuevos), 'aumento');
}

/** Each gets dearer by as much as its cost does. */
function losQueSiguen(
  db: Base,
  costos: ReadonlyMap<number, number>,
  elegidos: readonly Producto[],
  redondeo: Redondeo,
): Cambio[] {
  const yaEstan = new Set(elegidos.map((p) => p.id));
  const otros = [...costos.keys()].filter((id) => !yaEstan.has(id));
  return filas<Producto>(
    db,
    sql`${PRODUCTOS} WHERE +p.activo = 1 AND p.id IN ${conjunto(otros)} ${POR_NOMBRE}`,
  )
    .map(({ costoDelPrecio, ...p }): Cambio => {
      const costo = costos.get(p.id) ?? p.costo;
      // What the rounding added to a price that follows its cost isn't rounded anew.
      const sigue = precioSugeridoPorCosto(costoDelPrecio, p.precio, p.costo, redondeo) === p.precio;
      return {
        ...p,
        nuevoPrecio: precioSugeridoPorCosto(sigue ? costoDelPrecio : p.costo, p.precio, costo, redondeo),
        costoDelPrecio: sigue ? undefined : Math.max(costo, (costoDelPrecio * costo) / p.costo),
        porcentaje: ((costo - p.costo) * 100) / p.costo,
      };
    })
    .filter((p) => p.nuevoPrecio !== p.precio);
}

interface Cambio extends Pick<Producto, 'id' | 'nombre' | 'precio'> {
  nuevoPrecio: number;
  costoDelPrecio: number | undefined;
  /** Of those that follow, by how much their cost changes. */
  porcentaje: number;
}

function cambiosPorTamano(db: Base, cambios: readonly Cambio[], redondeo: Redondeo): CambioPorTamano[] {
  const porId = new Map(cambios.map((cambio) => [cambio.id, cambio]));
  // Only services have such prices: there are few.
  return filas<{ id: number; tamano: Tamano; antes: number }>(
    db,
    sql`SELECT producto_id AS id, tamano, precio_centavos AS antes FROM precios_tamano
        ORDER BY producto_id, precio_centavos`,
  ).flatMap(({ id, tamano, antes }) => {
    const cambio = porId.get(id);
    if (!cambio) return [];
    const { nombre, porcentaje } = cambio;
    const despues = precioConPorcentaje(antes, porcentaje, redondeo);
    return { id, nombre, tamano, antes, despues: dinero(despues, `el precio de venta de ${nombre}`) };
  });
}

interface PorAplicar {
  costos: ReadonlyMap<number, number>;
  cambios: readonly Cambio[];
  porTamano: readonly CambioPorTamano[];
  porcentaje: number;
  redondeo: Redondeo;
}

function aplicar(
  db: Base,
  { costos, cambios, porTamano, porcentaje, redondeo }: PorAplicar,
  autorId: number,
): void {
  transaccion(db, () => {
    const nuevos = new Map<number, PrecioNuevo>(Array.from(costos, ([id, costo]) => [id, { costo }]));
    for (const { id, nuevoPrecio: precio, costoDelPrecio } of cambios)
      nuevos.set(id, { ...nuevos.get(id), precio, costoDelPrecio });
    const { antes, despues } = cambiarPrecios(db, nuevos, redondeo);
    for (const { id, tamano, despues } of porTamano) {
      ejecutar(
        db,
        sql`UPDATE precios_tamano SET precio_centavos = ${despues} WHERE producto_id = ${id} AND tamano = ${tamano}`,
      );
    }
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'aumento_precios',
      descripcion: `${porcentaje > 0 ? 'Aumentó' : 'Bajó'} un ${Math.abs(porcentaje)} % los precios de ${cuantos(cambios.length, '{producto}')}`,
      antes: { precios: antes },
      despues: { precios: despues, porTamano },
    });
  });
}
