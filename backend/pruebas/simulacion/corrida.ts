import assert from 'node:assert/strict';
import { closeSync, mkdtempSync, openSync, readSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { unirAlas } from '#servidor/alas.ts';
import { type Base, registrarFunciones } from '#servidor/db/conexion.ts';
import { columna, dato, filas, type Sql, sql, transaccion } from '#servidor/db/sql.ts';
import { abrirCaja, cerrarCaja, movimientoCaja } from '#servidor/lib/caja/caja.ts';
import { cobrarRecarga } from '#servidor/lib/caja/cobros.ts';
import { aplicarLiquidacion, terminarLiquidacion } from '#servidor/lib/catalogo/liquidacion.ts';
import { aumentoMasivo } from '#servidor/lib/catalogo/productos/aumento.ts';
import { abrirBolsa } from '#servidor/lib/catalogo/productos/bolsas.ts';
import type { DatosProducto } from '#servidor/lib/catalogo/productos/datos.ts';
import { cambiarActivo, crearProducto, modificarProducto } from '#servidor/lib/catalogo/productos/guardar.ts';
import { pasarARetazo } from '#servidor/lib/catalogo/productos/retazos.ts';
import { crearPrueba, resolverItem } from '#servidor/lib/catalogo/pruebas.ts';
import { aplicarRecuento, contar, crearRecuento } from '#servidor/lib/catalogo/recuentos.ts';
import { agregarLote, ajustarStock } from '#servidor/lib/catalogo/stock.ts';
import { ajusteCliente, registrarPagoCliente } from '#servidor/lib/clientes/cuenta.ts';
import { ajustarPuntos } from '#servidor/lib/clientes/frecuentes.ts';
import { bajaCliente, guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import { guardarAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { type Campos, idDe } from '#servidor/lib/nucleo/entrada.ts';
import { ErrorUsuario } from '#servidor/lib/nucleo/errores.ts';
import { conPuesto } from '#servidor/lib/nucleo/peticion.ts';
import { anularVenta } from '#servidor/lib/ventas/anular.ts';
import { listaDe, type OpcionesVenta } from '#servidor/lib/ventas/contexto.ts';
import { borrarEncargo, cambiarEstadoEncargo, guardarEncargo } from '#servidor/lib/ventas/encargos.ts';
import { crearPresupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import { guardarPromocion } from '#servidor/lib/ventas/promociones.ts';
import { cancelarSena, crearSena, pagarSena } from '#servidor/lib/ventas/senas.ts';
import { anularVale, emitirVale } from '#servidor/lib/ventas/vales.ts';
import { eleccion } from '../azar.ts';
import { AUTOR, baseConDueno, TODAS } from '../catalogo.ts';
import { CAJERO, DUENO, loQueHay, vender } from '../ventas.ts';
import { desordenes } from './orden.ts';

/** A shop in which people do anything at any time, through the real operations, the same way for every seed. */

type Uno = ReturnType<typeof eleccion>;

export interface Falla {
  paso: number;
  que: unknown;
}

/**
 * Runs those steps of the seed. A step's choices depend on its own number and on what it finds, so any of them can
 * be left out and the rest still runs.
 */
export function simular(
  semilla: number,
  pasos: readonly number[],
  cadaCuanto = 20,
): Falla | { hechos: number } {
  const carpeta = mkdtempSync(join(tmpdir(), 'simulacion-'));
  const negocio = abrir(join(carpeta, 'negocio.db'));
  try {
    return correr(negocio, semilla, pasos, cadaCuanto);
  } finally {
    negocio.cerrar();
    rmSync(carpeta, { recursive: true });
  }
}

/** A second work-station, with shifts of its own. */
const OTRA_CAJA = 7;

interface Negocio {
  db: Base;
  /** Grows with each transaction that wrote something. */
  escrituras(): number;
  cerrar(): void;
}

/** A file, since its header counts the writes; nobody misses it if the power goes. */
function abrir(archivo: string): Negocio {
  writeFileSync(archivo, baseConDueno().serialize());
  const db = new Database(archivo);
  db.pragma('journal_mode = MEMORY');
  db.pragma('synchronous = OFF');
  db.pragma('foreign_keys = ON');
  registrarFunciones(db);
  unirAlas(db);
  guardarAjuste(db, 'clientes_frecuentes', { puntos: { activo: true }, descuentoFijo: { activo: true } });
  guardarAjuste(db, 'medios_pago', [
    { id: 'efectivo', recargo: -7.5 },
    { id: 'credito', recargo: 12.5 },
  ]);
  db.exec(
    `INSERT INTO puestos (id, nombre, clave, creado) VALUES (${OTRA_CAJA}, 'Caja 2', '', '2026-01-01')`,
  );
  const contador = Buffer.alloc(4);
  const abierto = openSync(archivo, 'r');
  return {
    db,
    escrituras() {
      readSync(abierto, contador, 0, 4, 24);
      return contador.readUInt32BE();
    },
    cerrar() {
      closeSync(abierto);
      db.close();
    },
  };
}

function correr(
  { db, escrituras }: Negocio,
  semilla: number,
  pasos: readonly number[],
  cadaCuanto: number,
): Falla | { hechos: number } {
  let hechos = 0;
  for (const [i, paso] of pasos.entries()) {
    const antes = escrituras();
    try {
      const uno = eleccion(semilla * 1_000_003 + paso);
      conPuesto(uno([null, null, null, OTRA_CAJA]), () => uno(PASOS)(db, uno));
      hechos++;
    } catch (error) {
      if (!(error instanceof ErrorUsuario)) return { paso, que: error };
      if (escrituras() !== antes) return { paso, que: `Rechazó y dejó algo escrito: ${error.message}` };
    }
    if (i % cadaCuanto === 0 || i === pasos.length - 1) {
      const mal = desordenes(db);
      if (mal.length > 0) return { paso, que: mal };
    }
  }
  return { hechos };
}

/** Leaves out whatever the failure doesn't need: halves, quarters... of the steps, as long as it still fails. */
function achicar(semilla: number, pasos: readonly number[], hasta: number): readonly number[] {
  let quedan = pasos;
  for (let tramo = Math.ceil(quedan.length / 2); tramo >= 1; tramo = tramo === 1 ? 0 : Math.ceil(tramo / 2)) {
    for (let desde = 0; desde < quedan.length && Date.now() < hasta; ) {
      const sin = [...quedan.slice(0, desde), ...quedan.slice(desde + tramo)];
      if (sin.length > 0 && 'que' in simular(semilla, sin, sin.length)) quedan = sin;
      else desde += tramo;
    }
  }
  return quedan;
}

/** Sales that can still be annulled. */
const DE_HOY = sql`ventas v WHERE estado = 'cerrada' AND caja_id IN (SELECT id FROM cajas WHERE cerrada IS NULL)`;

/**
 * An annulment can be undone at once, unless the garments went to the shelves since their layaway is gone, or a sale
 * without connection used more of a voucher or a deposit than there was.
 */
const SE_PUEDE_REHACER = sql`
  NOT EXISTS (SELECT 1 FROM sena_items i JOIN senas s ON s.id = i.sena_id
              WHERE i.retirado_venta_id = v.id AND s.estado = 'cancelada')
  AND NOT EXISTS (SELECT 1 FROM venta_pagos p JOIN venta_pagos otro ON otro.medio = p.medio AND otro.ref_id = p.ref_id
                  JOIN ventas o ON o.id = otro.venta_id
                  WHERE p.venta_id = v.id AND p.medio <> 'cuenta' AND o.sin_conexion = 1)`;

/** What people must always be able to do. */
function sinRechazos(hacer: () => unknown): void {
  try {
    hacer();
  } catch (error) {
    throw error instanceof ErrorUsuario ? new Error(`Lo rechazó: ${error.message}`) : error;
  }
}

const ids = (db: Base, tabla: Sql) => columna<number>(db, sql`SELECT id FROM ${tabla}`);
const variantes = (db: Base) => ids(db, sql`variantes`);
const productos = (db: Base) => ids(db, sql`productos`);
const clientes = (db: Base) => ids(db, sql`clientes`);
const ultimas = (db: Base, tabla: Sql) => ids(db, sql`${tabla} ORDER BY id DESC LIMIT 15`);
const ultimoId = (db: Base, tabla: Sql) => dato<number>(db, sql`SELECT MAX(id) FROM ${tabla}`) ?? 0;
const con = (db: Base, que: Sql) => ids(db, sql`productos WHERE ${que} IS NOT NULL`);
const recuentos = (db: Base) => ids(db, sql`recuentos WHERE estado = 'abierto'`);

const importe = (uno: Uno) => uno([1, 99, 12_345, 50_000, 100_000, 999_999]);
const cantidad = (uno: Uno) => uno([0, 1, 1, 2, 3, 5, 12, 0.5, 2.125]);
const medio = (uno: Uno) => uno(['efectivo', 'efectivo', 'debito', 'credito', 'qr']);
const persona = (uno: Uno) => uno(['Ana Paz', 'Beto Ruiz', 'Caro Sosa', 'Dani Gil', 'Eva Luna']);

const PASOS: readonly ((db: Base, uno: Uno) => unknown)[] = [
  // Selling, most of the time.
  ...Array(24).fill((db: Base, uno: Uno) => venta(db, uno)),
  ...Array(3).fill((db: Base, uno: Uno) =>
    anularVenta(db, uno(ultimas(db, uno([sql`ventas`, DE_HOY, DE_HOY]))), 'Error', AUTOR),
  ),
  ...Array(6).fill((db: Base, uno: Uno) => {
    const recientes = sql`auditoria WHERE accion <> 'deshacer' ORDER BY id DESC LIMIT 12`;
    deshacer(db, uno(ids(db, recientes)), AUTOR);
  }),

  ...Array(3).fill((db: Base, uno: Uno) => {
    const anulaciones = sql`auditoria WHERE entidad = 'venta_anulada' AND deshecha_por IS NULL`;
    deshacer(db, uno(ids(db, sql`${anulaciones} ORDER BY id DESC LIMIT 6`)), AUTOR);
  }),
  // Whoever thinks better of it finds everything as it was.
  ...Array(3).fill((db: Base, uno: Uno) => {
    const antes = loQueHay(db);
    venta(db, uno, false);
    sinRechazos(() => anularVenta(db, ultimoId(db, sql`ventas`), '', AUTOR));
    assert.deepEqual(loQueHay(db), antes);
  }),
  ...Array(3).fill((db: Base, uno: Uno) => {
    const antes = loQueHay(db);
    anularVenta(db, uno(ultimas(db, sql`${DE_HOY} AND ${SE_PUEDE_REHACER}`)), '', AUTOR);
    sinRechazos(() => deshacer(db, ultimoId(db, sql`auditoria`), AUTOR));
    assert.deepEqual(loQueHay(db), antes);
  }),

  // The till.
  (db, uno) => abrirCaja(db, { inicialCentavos: importe(uno) }, AUTOR),
  (db, uno) => cerrarCaja(db, { contadoCentavos: importe(uno), dejadoCentavos: uno([0, 1, 12_345]) }, AUTOR),
  (db, uno) =>
    movimientoCaja(
      db,
      { tipo: uno(['ingreso', 'retiro', 'gasto']), importeCentavos: importe(uno), motivo: 'Cambio' },
      AUTOR,
    ),
  (db, uno) =>
    cobrarRecarga(db, TODAS, { empresa: 'Luz', medio: medio(uno), importeCentavos: importe(uno) }, AUTOR),

  // Customers.
  (db, uno) =>
    guardarCliente(
      db,
      null,
      {
        nombre: persona(uno),
        topeCentavos: uno([null, 50_000, 500_000]),
        descuentoPorcentaje: uno([null, 12.5]),
      },
      AUTOR,
    ),
  ...Array(2).fill((db: Base, uno: Uno) =>
    bajaCliente(db, uno(ids(db, sql`clientes WHERE activo = 1`)), AUTOR),
  ),
  (db, uno) =>
    registrarPagoCliente(
      db,
      TODAS,
      uno(clientes(db)),
      { medio: medio(uno), importeCentavos: importe(uno) },
      AUTOR,
    ),
  (db, uno) =>
    ajusteCliente(
      db,
      uno(ids(db, sql`clientes WHERE activo = 1`)),
      { importeCentavos: uno([1, -1]) * importe(uno), detalle: 'Cuaderno' },
      AUTOR,
    ),
  (db, uno) => ajustarPuntos(db, uno(clientes(db)), { puntos: uno([500, -50]), detalle: 'Tarjeta' }, AUTOR),
  (db, uno) =>
    emitirVale(
      db,
      TODAS,
      {
        tipo: uno(['regalo', 'cambio']),
        importeCentavos: importe(uno),
        medio: medio(uno),
        notas: 'Cambio',
      },
      AUTOR,
    ),
  (db, uno) => anularVale(db, uno(ultimas(db, sql`vales`)), AUTOR),

  // What customers leave money for.
  ...Array(4).fill((db: Base, uno: Uno) =>
    crearSena(
      db,
      TODAS,
      {
        cliente: persona(uno),
        items: Array.from({ length: uno([1, 2, 3]) }, () => ({
          varianteId: uno(variantes(db)),
          cantidad: cantidad(uno),
        })),
        medio: medio(uno),
        senaCentavos: importe(uno),
      },
      AUTOR,
    ),
  ),
  (db, uno) =>
    pagarSena(
      db,
      TODAS,
      uno(ultimas(db, sql`senas`)),
      { medio: medio(uno), importeCentavos: importe(uno) },
      AUTOR,
    ),
  ...Array(2).fill((db: Base, uno: Uno) =>
    cancelarSena(
      db,
      TODAS,
      uno(ultimas(db, sql`senas WHERE estado = 'apartada'`)),
      { devolver: uno([true, false]) },
      AUTOR,
    ),
  ),
  (db, uno) =>
    guardarEncargo(
      db,
      uno([null, null, ...ultimas(db, sql`encargos`)]),
      { cliente: persona(uno), descripcion: 'Canilla', sena_centavos: importe(uno), medio: medio(uno) },
      AUTOR,
      TODAS,
    ),
  ...Array(3).fill((db: Base, uno: Uno) =>
    cambiarEstadoEncargo(
      db,
      uno(ids(db, sql`encargos WHERE activo = 1 ORDER BY id DESC LIMIT 3`)),
      uno(['pendiente', 'llego', 'entregado', 'cancelado']),
      AUTOR,
    ),
  ),
  (db, uno) => borrarEncargo(db, uno(ultimas(db, sql`encargos`)), AUTOR),
  (db, uno) =>
    crearPresupuesto(
      db,
      {
        clienteId: uno([null, ...clientes(db)]),
        items: [
          {
            varianteId: uno(variantes(db)),
            cantidad: cantidad(uno),
            precioUnitarioCentavos: importe(uno),
          },
        ],
      },
      AUTOR,
      true,
    ),
  (db, uno) =>
    guardarPromocion(
      db,
      null,
      {
        nombre: 'Promo',
        tipo: uno(['nxm', 'segunda', 'cantidad', 'combo']),
        lleva: uno([2, 3]),
        paga: 1,
        porcentaje: 50,
        precioCentavos: importe(uno),
        productos: [{ productoId: uno(productos(db)), cantidad: 2 }, { productoId: uno(productos(db)) }],
      },
      AUTOR,
    ),

  // The catalogue and its stock.
  ...Array(3).fill((db: Base, uno: Uno) =>
    crearProducto(
      db,
      { nombre: 'Nuevo', stockInicial: cantidad(uno), precioCentavos: importe(uno), ...datos(db, uno) },
      AUTOR,
      TODAS,
    ),
  ),
  ...Array(3).fill((db: Base, uno: Uno) =>
    modificarProducto(db, uno(productos(db)), datos(db, uno), AUTOR, TODAS),
  ),
  (db, uno) => cambiarActivo(db, uno(productos(db)), uno([true, true, false]), AUTOR),
  (db, uno) => ajustarStock(db, uno(variantes(db)), cantidad(uno), '', AUTOR),
  (db, uno) => agregarLote(db, uno(variantes(db)), '2027-03-31', cantidad(uno), AUTOR),
  (db, uno) => abrirBolsa(db, uno(con(db, sql`suelto_de_variante_id`)), 1, AUTOR),
  (db, uno) =>
    pasarARetazo(db, uno(con(db, sql`rollo_largo`)), { destino: uno(['baja', 'retazos']) }, AUTOR, TODAS),
  (db, uno) =>
    aumentoMasivo(
      db,
      { porcentaje: uno([10, -10, 7.5]), redondeo: uno(['nada', 'diez']), incluirCosto: uno([true, false]) },
      AUTOR,
      true,
    ),
  (db) => aplicarLiquidacion(db, { tramos: [{ dias: 0, porcentaje: 20 }] }, AUTOR),
  (db) => terminarLiquidacion(db, null, AUTOR),
  ...Array(2).fill((db: Base, uno: Uno) =>
    crearPrueba(
      db,
      { cliente: persona(uno), items: [{ varianteId: uno(variantes(db)), cantidad: uno([1, 2]) }] },
      AUTOR,
    ),
  ),
  (db, uno) => resolverItem(db, uno(ultimas(db, sql`prueba_items`)), uno(['devuelta', 'vendida']), AUTOR),
  (db) => crearRecuento(db, {}, AUTOR),
  (db, uno) => contar(db, uno(recuentos(db)), { varianteId: uno(variantes(db)), cantidad: cantidad(uno) }),
  (db, uno) => aplicarRecuento(db, uno(recuentos(db)), { sinContarEnCero: uno([true, false, false]) }, AUTOR),
];

/** Most requests name a few fields. */
function datos(db: Base, uno: Uno): DatosProducto {
  const todos: DatosProducto = {
    nombre: uno(['Cola', 'Remera', 'Cable', 'Alimento', 'Canasta']),
    marca: uno(['Sur', 'Norte', null]),
    categoriaNueva: uno(['Almacén', 'Ropa', '']),
    unidad: uno(['u', 'u', 'm', 'kg']),
    costoCentavos: importe(uno),
    precioCentavos: importe(uno),
    controlaStock: uno([true, true, false]),
    teclaRapida: uno([true, false]),
    codigos: [{ codigo: String(uno([1, 2, 3, 4, 5, 6, 7, 8])) }],
    variantes: uno([[], [], [{ talle: uno(['S', 'M', 'L']), stock: cantidad(uno) }]]),
    packVarianteId: uno([null, ...variantes(db)]),
    packCantidad: uno([6, 12]),
    sueltoDeVarianteId: uno([null, ...variantes(db)]),
    sueltoCantidad: 15,
    kit: uno([null, null, [{ varianteId: uno([0, ...variantes(db)]), cantidad: cantidad(uno) }]]),
    rollo: uno([null, { largo: 10, retazoMinimo: 4 }]),
  };
  return Object.fromEntries(Object.entries(todos).filter(() => uno([true, false, false, false])));
}

function venta(db: Base, uno: Uno, sinConexion = uno([...Array(12).fill(false), true])): void {
  const opciones = { sinConexion, sinPromociones: sinConexion };
  const items = Array.from({ length: uno([1, 1, 2, 3, 5]) }, () => renglon(db, uno));
  const beneficio = uno([null, null, null, null, { tipo: 'puntos', canjes: 1 }, { tipo: 'fijo' }]);
  const entrada: Campos = {
    // Now and then somebody passes the same thing twice.
    items: uno([items, items, items, [...items, uno(items)]]),
    clienteId: uno([beneficio ? 1 : null, ...clientes(db)]),
    listaId: uno([null, null, null, ...ids(db, sql`listas_precio`)]),
    beneficio,
    descuentoCentavos: beneficio ? 1_000_000 : uno([0, 0, 0, 0, 333, 1_000_000]),
    presupuestoId: uno([null, null, null, ...ultimas(db, sql`presupuestos`)]),
    reintegro: uno([null, { medio: 'efectivo' }, { medio: 'cuenta' }]),
  };
  const permisos = sinConexion ? DUENO : uno([DUENO, DUENO, DUENO, CAJERO]);
  vender(db, { ...entrada, pagos: pagos(db, uno, entrada, opciones) }, { ...opciones, permisos });
}

/** None, or some that make up the total, also by the same account, voucher or deposit twice. */
function pagos(db: Base, uno: Uno, entrada: Campos, opciones: OpcionesVenta): Campos[] {
  const cuantos = uno([0, 1, 1, 2, 3]);
  if (cuantos === 0) return [];
  let falta = Math.max(0, cuantoSale(db, entrada, opciones));
  const elegidos = Array.from({ length: cuantos }, () => {
    const importeCentavos = Math.min(falta, uno([falta, importe(uno)]));
    falta -= importeCentavos;
    return { ...pagoEspecial(db, uno, entrada), importeCentavos };
  }).filter((p) => p.importeCentavos > 0);
  const resto = {
    medio: medio(uno),
    importeCentavos: falta + uno([...Array(30).fill(0), 1, -1]),
    recibidoCentavos: importe(uno),
    cuotas: 6,
  };
  return [...elegidos, resto];
}

function renglon(db: Base, uno: Uno): Campos {
  const simple = { varianteId: uno(variantes(db)), cantidad: uno([1, 1, 2, 3, 12]) };
  // Mostly what can be: now and then what was taken home, came back or was cancelled already.
  const vigentes = uno([true, true, true, false]);
  const vendidas = vigentes
    ? sql`venta_items WHERE cantidad > 0 AND venta_id IN (SELECT id FROM ventas WHERE estado = 'cerrada')`
    : sql`venta_items`;
  const reservadas = vigentes
    ? sql`sena_items WHERE retirado_venta_id IS NULL
            AND sena_id IN (SELECT id FROM senas WHERE estado = 'apartada')`
    : sql`sena_items`;
  const aPrueba = vigentes ? sql`prueba_items WHERE estado = 'afuera'` : sql`prueba_items`;
  return uno<() => Campos>([
    () => simple,
    () => simple,
    () => simple,
    () => simple,
    () => ({ ...simple, descuentoCentavos: importe(uno) }),
    () => ({ ...simple, precioUnitarioCentavos: importe(uno) }),
    () => ({ ...simple, sinTicket: true }),
    () => deUnaFila(db, uno, vendidas, 'devuelveItemId', { perdida: uno([null, null, 'Roto']) }),
    () => deUnaFila(db, uno, vendidas, 'devuelveItemId', { cantidad: 1 }),
    () => deUnaFila(db, uno, reservadas, 'senaItemId'),
    () => deUnaFila(db, uno, reservadas, 'senaItemId'),
    () => deUnaFila(db, uno, reservadas, 'senaItemId'),
    () => deUnaFila(db, uno, aPrueba, 'pruebaItemId'),
  ])();
}

/** A line that goes on with something: it comes back, or was put aside or taken home on trial. */
function deUnaFila(db: Base, uno: Uno, cuales: Sql, campo: string, mas: Campos = {}): Campos {
  const hay = filas<{ id: number; varianteId: number; cantidad: number }>(
    db,
    sql`SELECT id, variante_id AS varianteId, cantidad FROM ${cuales} ORDER BY id DESC LIMIT 8`,
  );
  if (hay.length === 0) return { varianteId: uno(variantes(db)), cantidad: 1 };
  const item = uno(hay);
  return { varianteId: item.varianteId, cantidad: item.cantidad, [campo]: item.id, ...mas };
}

function pagoEspecial(db: Base, uno: Uno, { items }: Campos): Campos {
  const reservada = listaDe(items).find((i) => i.senaItemId);
  const suSena =
    reservada &&
    columna<number>(db, sql`SELECT sena_id FROM sena_items WHERE id = ${idDe(reservada.senaItemId)}`);
  return uno<() => Campos>([
    () => ({ medio: medio(uno) }),
    () => ({ medio: medio(uno) }),
    () => ({ medio: 'cuenta', refId: uno(clientes(db)), superarTope: uno([true, false]) }),
    () => ({
      medio: 'vale',
      codigo: uno(columna<string>(db, sql`SELECT codigo FROM vales ORDER BY id DESC LIMIT 4`)),
    }),
    () => ({ medio: 'sena', refId: uno(ultimas(db, sql`senas`)) }),
    ...(suSena ? Array(6).fill(() => ({ medio: 'sena', refId: uno(suSena) })) : []),
    () => ({
      medio: 'sena_encargo',
      refId: uno(ids(db, sql`encargos WHERE activo = 1 ORDER BY id DESC LIMIT 3`)),
    }),
  ])();
}

/** Sells it, looks at the total and takes everything back. */
function cuantoSale(db: Base, entrada: Campos, opciones: OpcionesVenta): number {
  const soloProbaba = new Error();
  let total = 0;
  try {
    transaccion(db, () => {
      const { totalCentavos, recargoCentavos } = vender(db, entrada, opciones);
      total = totalCentavos - recargoCentavos;
      throw soloProbaba;
    });
  } catch (error) {
    if (error !== soloProbaba) throw error;
  }
  return total;
}

/** Simulates, and tells of a failure with the command that repeats it in as few steps as it could find. */
export function informar(corrida: {
  semilla: number;
  pasos: number;
  solo?: readonly number[];
  segundosParaAchicar: number;
}): string | undefined {
  const { semilla, segundosParaAchicar } = corrida;
  const pasos = corrida.solo ?? Array.from({ length: corrida.pasos }, (_, i) => i);
  const resultado = simular(semilla, pasos);
  if (!('que' in resultado)) return undefined;
  const hasta = pasos.slice(0, pasos.indexOf(resultado.paso) + 1);
  const cortos = achicar(semilla, hasta, Date.now() + segundosParaAchicar * 1000);
  const falla = simular(semilla, cortos, 1);
  const que = 'que' in falla ? falla.que : resultado.que;
  return [
    `Falló la simulación con la semilla ${semilla}.`,
    que instanceof Error ? que.stack : JSON.stringify(que, null, 2),
    `Para repetirlo: npm run simular -- --semilla ${semilla} --solo ${cortos.join(',')}`,
  ].join('\n');
}
