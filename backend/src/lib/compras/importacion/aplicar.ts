import type { Funcion } from '#shared/funciones.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, sql, transaccion } from '../../../db/sql.ts';
import { indexarProducto } from '../../catalogo/busqueda.ts';
import { obtenerOCrearCategoria, obtenerOCrearProveedor } from '../../catalogo/catalogos.ts';
import type { DatosProducto } from '../../catalogo/productos/datos.ts';
import { altaDeProducto, cambiarColumnas, retirarProducto } from '../../catalogo/productos/guardar.ts';
import {
  devolverColumnas,
  ENTIDAD_PRODUCTO,
  type FotoProducto,
  fotosDeProductos,
} from '../../catalogo/productos/historia.ts';
import { actualizarCostoKits } from '../../catalogo/productos/kit.ts';
import { activarPerdidas, type Causa, fijarStock, moverStock } from '../../catalogo/stock.ts';
import { primeraVariante } from '../../catalogo/variantes.ts';
import { type Deshacedor, registrar, sigueIgual } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, idsDe, listaDe, numeroDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { deCorrido } from '../../nucleo/trabajo.ts';
import { type Importado, mapeoEnUso, seAplica } from '../planillas/revision.ts';
import { ANALISIS } from './analisis.ts';
import { CAMPOS, type DatosFila } from './campos.ts';
import { type FilaDelPlan, planificar } from './plan.ts';

/** `datos` is {id, mapeo, actualizarStock, excluir}. All of it or nothing, planned afresh. */
export function aplicarImportacion(db: Base, datos: Campos, autorId: number): Importado {
  const analisis = ANALISIS.obtener(datos.id);
  const { archivo, lectura } = analisis;
  const mapeo = mapeoEnUso(analisis, datos.mapeo, CAMPOS);
  const plan = deCorrido(planificar(db, analisis, mapeo, Boolean(datos.actualizarStock)));
  const excluidas = new Set(idsDe(datos.excluir));
  const elegidas = plan.filter((fila) => seAplica(fila, excluidas));

  const importado = transaccion(db, () => {
    const { id } = ejecutar(
      db,
      sql`INSERT INTO importaciones (fecha, usuario_id, archivo)
          VALUES (${new Date().toISOString()}, ${autorId}, ${archivo})`,
    );
    const existentes = elegidas.flatMap(({ productoId }) => productoId ?? []);
    const antes = fotosDeProductos(db, existentes);
    const escrito = escribirFilas(db, elegidas, { id, archivo, autorId });
    actualizarCostoKits(db);

    const creados = escrito.creados.length;
    const actualizados = antes.size;
    const omitidos = plan.length - elegidas.length;
    ejecutar(
      db,
      sql`UPDATE importaciones SET creados = ${creados}, actualizados = ${actualizados}, omitidos = ${omitidos}
          WHERE id = ${id}`,
    );
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'importacion',
      entidadId: id,
      descripcion: `Importó ${lectura ? 'leyendo con IA ' : ''}${archivo}: ${creados} nuevos y ${actualizados} actualizados`,
      antes: {
        creados: escrito.creados,
        actualizados: Object.fromEntries(antes),
        stock: escrito.stock,
      },
      despues: { actualizados: Object.fromEntries(fotosDeProductos(db, existentes)) },
    });
    return { creados, actualizados, omitidos };
  });
  ANALISIS.soltar(analisis.id);
  return importado;
}

/** All that a sheet can change of a product. */
const COLUMNAS_IMPORTADAS = [
  'precio_centavos',
  'costo_centavos',
  'stock_minimo',
  'marca',
  'categoria_id',
  'proveedor_id',
  'unidad',
  'precio_actualizado',
];

/** Those of them that a product is found by. */
const SE_BUSCAN = ['marca', 'categoria_id', 'proveedor_id'];

const referencia = (id: number) => `importacion:${id}` as const;

export const deshacerImportacion: Deshacedor = (db, { antes, despues, entidadId }, quien) => {
  const { creados, actualizados, stock } = campos(antes);
  for (const id of idsDe(creados)) retirarProducto(db, id);

  const dejados = campos(campos(despues).actualizados);
  const actualizado = new Date().toISOString();
  const actuales = fotosDeProductos(db, idsDe(Object.keys(dejados)));
  let cambiados = 0;
  for (const [clave, anterior] of Object.entries(campos(actualizados))) {
    const id = Number(clave);
    if (!sigueComoQuedo(campos(dejados[clave]), actuales.get(id))) {
      cambiados++;
      continue;
    }
    devolverColumnas(db, id, { ...campos(anterior), actualizado }, [...COLUMNAS_IMPORTADAS, 'actualizado']);
    if (SE_BUSCAN.some((columna) => campos(anterior)[columna] !== actuales.get(id)?.[columna]))
      indexarProducto(db, id);
  }
  actualizarCostoKits(db);

  const causa: Causa = { tipo: 'ajuste', motivo: 'Deshacer importación', usuarioId: quien };
  for (const { varianteId, delta } of listaDe(stock)) {
    moverStock(db, idDe(varianteId), -numeroDe(delta), causa);
  }
  activarPerdidas(db, sql`referencia = ${referencia(Number(entidadId))}`, false);
  return cambiados > 0 ? `${cambiados} no se tocaron porque se cambiaron después` : undefined;
};

/** A later change that was itself undone leaves other instants, and the cost of a kit follows its parts. */
function sigueComoQuedo(dejado: Campos, actual: FotoProducto | undefined): boolean {
  const noCuentan = [...(ENTIDAD_PRODUCTO.instantes ?? []), ...(dejado.es_kit ? ['costo_centavos'] : [])];
  return sigueIgual(dejado, actual, noCuentan);
}

interface Importacion {
  id: number;
  archivo: string;
  autorId: number;
}

function escribirFilas(db: Base, elegidas: readonly FilaDelPlan[], { id, archivo, autorId }: Importacion) {
  const funciones = funcionesActivas(db);
  const categoriaDe = unaVez((nombre) => obtenerOCrearCategoria(db, nombre, autorId));
  const proveedorDe = unaVez((nombre) => obtenerOCrearProveedor(db, nombre, autorId));
  const causa: Causa = {
    tipo: 'ajuste',
    motivo: `Importación de ${archivo}`,
    usuarioId: autorId,
    referencia: referencia(id),
    perdida: true,
  };
  const creados: number[] = [];
  const stock: { varianteId: number; delta: number }[] = [];

  function escribir({ datos, productoId, nuevaUnidad, nuevoStock }: FilaDelPlan): void {
    const valores: DatosProducto = {
      precioCentavos: datos.precio,
      costoCentavos: datos.costo,
      stockMinimo: datos.minimo,
      marca: datos.marca,
      categoriaId: categoriaDe(datos.categoria),
      proveedorId: proveedorDe(datos.proveedor),
    };
    if (productoId === undefined) {
      creados.push(altaDeProducto(db, { ...valores, ...loDeUnoNuevo(datos, funciones) }, autorId, funciones));
      return;
    }
    cambiarColumnas(db, productoId, { ...valores, unidad: nuevaUnidad }, autorId, funciones);
    if (datos.marca || datos.categoria || datos.proveedor) indexarProducto(db, productoId);
    if (nuevoStock === undefined) return;
    const varianteId = primeraVariante(db, productoId) ?? 0;
    const movido = fijarStock(db, varianteId, nuevoStock, causa);
    if (movido) stock.push({ varianteId, delta: movido.delta });
  }

  for (const fila of elegidas) {
    try {
      escribir(fila);
    } catch (error) {
      if (!(error instanceof ErrorUsuario)) throw error;
      throw new ErrorUsuario(
        error.message,
        `Fila ${fila.fila}. ${error.comoSeguir ?? ''}`.trim(),
        error.estado,
      );
    }
  }
  return { creados, stock };
}

/** Thousands of rows name the same few. */
function unaVez(buscar: (nombre: string) => number): (nombre: string | undefined) => number | undefined {
  const ids = new Map<string, number>();
  return (nombre) => {
    if (nombre === undefined) return undefined;
    if (!ids.has(nombre)) ids.set(nombre, buscar(nombre));
    return ids.get(nombre);
  };
}

/** With several sizes or colours, nobody could tell whose the stock and the code are. */
function loDeUnoNuevo(datos: DatosFila, funciones: ReadonlySet<Funcion>): DatosProducto {
  const { nombre, unidad, stock, codigo } = datos;
  const codigos = [{ codigo, tipo: 'barras' }];
  const oNinguno = (lista: readonly string[] = []) =>
    funciones.has('variantes') && lista.length > 0 ? lista : [null];
  const variantes = oNinguno(datos.talles).flatMap((talle) =>
    oNinguno(datos.colores).map((color) => ({ talle, color })),
  );
  if (variantes.length > 1) return { nombre, unidad, variantes };
  return { nombre, unidad, stockInicial: stock, codigos, variantes: [{ ...variantes[0], stock, codigos }] };
}
