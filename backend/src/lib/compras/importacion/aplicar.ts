import { unidadDe } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, dato, ejecutar, nombre, sql, transaccion } from '../../../db/sql.ts';
import { indexarProducto } from '../../catalogo/busqueda.ts';
import { buscadorPorNombre, olvidarSinUso } from '../../catalogo/catalogos.ts';
import { soltarCodigosDeBorrados } from '../../catalogo/codigos.ts';
import { decirCuantosHay, decirDeUnaVez, deshacerSeguidos, type Seguido } from '../../catalogo/cuantosHay.ts';
import { costosPropios } from '../../catalogo/productos/costos.ts';
import type { DatosProducto } from '../../catalogo/productos/datos.ts';
import {
  agregarVariante,
  altaDeProducto,
  cambiarColumnas,
  sumarCodigos,
} from '../../catalogo/productos/guardar.ts';
import {
  devolverColumnas,
  devolverVariantes,
  ENTIDAD_PRODUCTO,
  type FotoProducto,
  fotosDeProductos,
  retirarSinUso,
} from '../../catalogo/productos/historia.ts';
import {
  cambiarPrecios,
  devolverPrecios,
  type PrecioNuevo,
  separarPrecios,
} from '../../catalogo/productos/precios.ts';
import { type Causa, desdecir } from '../../catalogo/stock.ts';
import { claveVariante } from '../../catalogo/variantes.ts';
import { type Deshacedor, mismoValor, registrar, sigueIgual } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idsDe, listaDe } from '../../nucleo/entrada.ts';
import { cambiadoDespues, ErrorUsuario } from '../../nucleo/errores.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { deCorrido } from '../../nucleo/trabajo.ts';
import { type Importado, mapeoEnUso, quedaronAfuera, seAplica } from '../planillas/revision.ts';
import { ANALISIS, recordarElIva } from './analisis.ts';
import { camposDe } from './campos.ts';
import { type FilaDelPlan, planificar, type Valores, type VarianteNueva } from './plan.ts';

/** `datos` is what the review was made of, and {excluir}. All of it or nothing, planned afresh. */
export function aplicarImportacion(db: Base, datos: Campos, autorId: number): Importado {
  const analisis = ANALISIS.obtener(datos.id);
  const { archivo, lectura, titulos } = analisis;
  const mapeo = mapeoEnUso(analisis, datos.mapeo, camposDe(db).ofrecidos);
  const { filas: plan } = deCorrido(planificar(db, analisis, mapeo, datos));
  const excluidas = new Set(idsDe(datos.excluir));
  const elegidas = plan.filter((fila) => seAplica(fila, excluidas));
  const quedaron = quedaronAfuera(plan, elegidas, (fila) => fila.datos.nombre ?? fila.datos.codigo);

  const importado = transaccion(db, () => {
    const { id } = ejecutar(
      db,
      sql`INSERT INTO importaciones (fecha, usuario_id, archivo)
          VALUES (${new Date().toISOString()}, ${autorId}, ${archivo})`,
    );
    const existentes = elegidas.flatMap(({ productoId }) => productoId ?? []);
    const antes = fotosDeProductos(db, existentes);
    const ultimos = TABLAS_CON_NOMBRE.map((tabla) => ultimoId(db, tabla));
    const escrito = escribirFilas(db, elegidas, { id, archivo, autorId });
    const conCosto = plan.flatMap(({ productoId, datos }) =>
      datos.costo === undefined ? [] : (productoId ?? []),
    );
    for (const [id, costo] of costosPropios(db, conCosto))
      escrito.precios.set(id, { costo, ...escrito.precios.get(id) });
    const precios = cambiarPrecios(db, escrito.precios);
    if (!lectura && Object.values(mapeo).includes('costo'))
      recordarElIva(db, titulos, datos.sumarIva === true);

    const creados = escrito.creados.length;
    const actualizados = antes.size;
    ejecutar(
      db,
      sql`UPDATE importaciones
          SET creados = ${creados}, actualizados = ${actualizados}, omitidos = ${quedaron.omitidos} WHERE id = ${id}`,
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
        seguidos: escrito.seguidos,
        precios: precios.antes,
        ...Object.fromEntries(
          TABLAS_CON_NOMBRE.map((tabla, i) => [tabla, idsDesde(db, tabla, ultimos[i] ?? 0)]),
        ),
      },
      despues: {
        actualizados: Object.fromEntries(fotosDeProductos(db, existentes)),
        precios: precios.despues,
      },
    });
    return { creados, actualizados, ...quedaron, aCompletar: escrito.aCompletar };
  });
  ANALISIS.soltar(analisis.id);
  return importado;
}

/** What a sheet creates by naming it. */
const TABLAS_CON_NOMBRE = ['categorias', 'proveedores'] as const;

const ultimoId = (db: Base, tabla: string) =>
  dato<number | null>(db, sql`SELECT MAX(id) FROM ${nombre(tabla)}`) ?? 0;

const idsDesde = (db: Base, tabla: string, ultimo: number) =>
  columna<number>(db, sql`SELECT id FROM ${nombre(tabla)} WHERE id > ${ultimo}`);

/** All that a sheet can change of a product, besides its cost and price. */
const COLUMNAS_IMPORTADAS = ['stock_minimo', 'marca', 'categoria_id', 'proveedor_id', 'unidad'];

/** Those of them that a product is found by. */
const SE_BUSCAN = ['marca', 'categoria_id', 'proveedor_id', 'codigos', 'variantes'];

const MOTIVO_DESHACER = 'Deshacer importación';

const referencia = (id: number) => `importacion:${id}` as const;

export const deshacerImportacion: Deshacedor = (db, { antes, despues, entidadId, fecha: ocurrio }, quien) => {
  const { creados, actualizados, stock, seguidos, ...conNombre } = campos(antes);
  const precios = { ...preciosGuardados(antes) };
  let cambiados = retirarSinUso(db, idsDe(creados));

  const dejados = campos(campos(despues).actualizados);
  const actualizado = new Date().toISOString();
  const actuales = fotosDeProductos(db, idsDe(Object.keys(dejados)));
  for (const [clave, foto] of Object.entries(campos(actualizados))) {
    const id = Number(clave);
    const actual = actuales.get(id);
    const dejado = campos(dejados[clave]);
    // A purchase may have told since whom it is bought from.
    const suProveedor = dejado.proveedor_id === null && { proveedor_id: actual?.proveedor_id };
    const anterior: Campos = { ...campos(foto), ...suProveedor };
    if (
      !sigueComoQuedo({ ...dejado, ...suProveedor }, actual) ||
      !devolverVariantes(db, id, anterior, actual)
    ) {
      cambiados++;
      delete precios[clave];
      continue;
    }
    deshacerSeguidos(db, campos(seguidos)[clave], MOTIVO_DESHACER, quien);
    const cambio = (columna: string) => !mismoValor(anterior[columna], actual?.[columna]);
    if (COLUMNAS_IMPORTADAS.some(cambio))
      devolverColumnas(db, id, { ...anterior, actualizado }, [...COLUMNAS_IMPORTADAS, 'actualizado']);
    if (SE_BUSCAN.some(cambio)) indexarProducto(db, id);
  }
  cambiados += devolverPrecios(db, precios, preciosGuardados(despues)).length;
  // What was created and used since stays, whatever is undone first.
  const soloCambio = idsDe(creados).length + listaDe(stock).length === 0;
  if (soloCambio && cambiados > 0 && cambiados === Object.keys(campos(actualizados)).length)
    throw cambiadoDespues('Lo que trajo ese archivo');

  const porque = { motivo: MOTIVO_DESHACER, usuarioId: quien, ocurrio };
  desdecir(db, referencia(Number(entidadId)), porque);
  for (const tabla of TABLAS_CON_NOMBRE) olvidarSinUso(db, tabla, idsDe(conNombre[tabla]));
  return cambiados > 0 ? `${cambiados} no se tocaron porque se usaron o cambiaron después` : undefined;
};

/** The log of earlier versions has them among the products' columns alone. */
function preciosGuardados(lado: unknown): Campos {
  const { precios, actualizados } = campos(lado);
  if (precios !== undefined) return campos(precios);
  return Object.fromEntries(
    Object.entries(campos(actualizados)).map(([id, foto]) => {
      const { costo_centavos, precio_centavos, precio_actualizado } = campos(foto);
      return [id, [costo_centavos, precio_centavos, precio_actualizado]];
    }),
  );
}

/** A later change that was itself undone leaves other instants; costs and prices are looked at by themselves. */
function sigueComoQuedo(dejado: Campos, actual: FotoProducto | undefined): boolean {
  const { instantes = [] } = ENTIDAD_PRODUCTO;
  return sigueIgual(dejado, actual, [...instantes, 'costo_centavos', 'precio_centavos']);
}

interface Importacion {
  id: number;
  archivo: string;
  autorId: number;
}

function escribirFilas(db: Base, elegidas: readonly FilaDelPlan[], { id, archivo, autorId }: Importacion) {
  const funciones = funcionesActivas(db);
  const categoriaDe = buscadorPorNombre(db, 'categorias', autorId);
  const proveedorDe = buscadorPorNombre(db, 'proveedores', autorId);
  const causa: Causa = {
    tipo: 'ajuste',
    motivo: `Importación de ${archivo}`,
    usuarioId: autorId,
    referencia: referencia(id),
    perdida: true,
  };
  const creados: number[] = [];
  const stock: { varianteId: number; delta: number }[] = [];
  const seguidos: Record<number, Seguido[]> = {};
  const precios = new Map<number, PrecioNuevo>();
  const aCompletar = new Set<number>();

  const comoDatos = ({
    precio,
    costo,
    minimo,
    marca,
    categoria,
    proveedor,
    unidad,
  }: Valores): DatosProducto => ({
    precioCentavos: precio,
    costoCentavos: costo,
    stockMinimo: minimo,
    marca,
    categoriaId: categoria && categoriaDe(categoria),
    proveedorId: proveedor && proveedorDe(proveedor),
    unidad,
  });

  function crear(filas: readonly FilaDelPlan[]): number {
    const { datos, valores = {}, esServicio } = filas[0] ?? { datos: {} };
    const variantes = juntarIguales(filas.flatMap((fila) => fila.variantes ?? []));
    const [unica, otra] = variantes;
    const deUna = unica && !otra ? { stockInicial: unica.stock, codigos: unica.codigos } : {};
    const producto = {
      ...comoDatos(valores),
      nombre: datos.nombre,
      controlaStock: !esServicio,
      variantes,
      ...deUna,
    };
    return altaDeProducto(db, producto, autorId, funciones);
  }

  function cambiar(
    productoId: number,
    { valores = {}, variantes = [], codigos = [], stock: suStock }: FilaDelPlan,
  ) {
    if (Object.keys(valores).length > 0) {
      const { nuevos, resto } = separarPrecios(comoDatos(valores));
      precios.set(productoId, { ...precios.get(productoId), ...nuevos });
      if (Object.values(resto).some((valor) => valor !== undefined))
        cambiarColumnas(db, productoId, resto, autorId, funciones);
    }
    const unidad =
      variantes.length > 0
        ? unidadDe(dato(db, sql`SELECT unidad FROM productos WHERE id = ${productoId}`))
        : 'u';
    const dichos = variantes.map((variante) => ({
      varianteId: agregarVariante(db, productoId, { ...variante, stock: 0 }, unidad, autorId, funciones),
      real: variante.stock,
    }));
    const siguieron = decirDeUnaVez(
      db,
      dichos.filter((d) => d.real > 0),
      { ...causa, tipo: 'inicial' },
    );
    for (const { varianteId, nuevos } of codigos) sumarCodigos(db, varianteId, nuevos);
    const { marca, categoria, proveedor } = valores;
    if (marca || categoria || proveedor || codigos.length + variantes.length > 0)
      indexarProducto(db, productoId);
    if (suStock) {
      const dicho = decirCuantosHay(db, [suStock], causa);
      siguieron.push(...dicho.seguidos);
      stock.push(...dicho.resto.filter((d) => d.movimientoId !== undefined));
    }
    if (siguieron.length > 0) (seguidos[productoId] ??= []).push(...siguieron);
  }

  soltarCodigosDeBorrados(db, elegidas.flatMap(codigosNuevos));
  for (const [primera, filas] of juntarTalles(elegidas)) {
    try {
      const { productoId } = primera;
      const suyo = productoId ?? crear(filas);
      if (productoId === undefined) creados.push(suyo);
      else cambiar(productoId, primera);
      if (filas.some((fila) => fila.faltan)) aCompletar.add(suyo);
    } catch (error) {
      if (!(error instanceof ErrorUsuario)) throw error;
      throw new ErrorUsuario(
        error.message,
        `Fila ${primera.fila}. ${error.comoSeguir ?? ''}`.trim(),
        error.estado,
      );
    }
  }
  ejecutar(db, sql`UPDATE productos SET para_completar = 1 WHERE id IN ${conjunto([...aCompletar])}`);
  return { creados, stock, seguidos, precios, aCompletar: aCompletar.size };
}

/** Several rows may bring a code of the whole article. */
function juntarIguales(variantes: readonly VarianteNueva[]): readonly VarianteNueva[] {
  if (variantes.length < 2) return variantes;
  const distintas = new Map<string, VarianteNueva>();
  for (const variante of variantes) {
    const clave = claveVariante(variante.talle, variante.color);
    const otra = distintas.get(clave);
    distintas.set(clave, otra ? { ...otra, codigos: [...otra.codigos, ...variante.codigos] } : variante);
  }
  return [...distintas.values()];
}

const codigosNuevos = ({ variantes = [], codigos = [] }: FilaDelPlan) =>
  [...variantes.flatMap((v) => v.codigos), ...codigos.flatMap((c) => c.nuevos)].map(({ codigo }) => codigo);

/** Each row with those that bring other sizes of the same new article. */
function juntarTalles(elegidas: readonly FilaDelPlan[]): Map<FilaDelPlan, FilaDelPlan[]> {
  const juntas = new Map<FilaDelPlan, FilaDelPlan[]>();
  const primeras = new Map<number, FilaDelPlan>();
  for (const fila of elegidas) {
    const { nuevoDe } = fila;
    const primera = (nuevoDe !== undefined && primeras.get(nuevoDe)) || fila;
    if (nuevoDe !== undefined && primera === fila) primeras.set(nuevoDe, fila);
    const suyas = juntas.get(primera);
    if (suyas) suyas.push(fila);
    else juntas.set(primera, [fila]);
  }
  return juntas;
}
