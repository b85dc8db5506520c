/*
 * Keeps the orders that customers leave, from taking them down to listing, closing, deleting and
 * exporting them. A change made by a person runs in a transaction: the row is read as it was,
 * written, and then logged through `anotar` with both versions. A deposit that grows is checked
 * against the till before the row is written and collected after it, because the collection points
 * to the order's id. What is left of a deposit isn't stored: it is worked out at reading time from
 * the payments of closed sales. Lowering a deposit goes through `SENA_DE_ENCARGO`, not through
 * saving the order.
 */
import { formatearImporte, haceDias, nombrePersona } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { ESTADOS_ENCARGO, type EstadoEncargo } from '#shared/papeles.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, filas, type Sql, sql, transaccion } from '../../db/sql.ts';
import { fotoPrincipal, urlAdjunto } from '../archivos/adjuntos.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../archivos/planilla/index.ts';
import { CajaContada, registrarCobro, textoMedio, validarCobro } from '../caja/cobros.ts';
import type { Devolvible } from '../caja/devueltos.ts';
import { type Adaptador, adaptadorTabla, leerFila, registrar } from '../nucleo/auditoria.ts';
import { ambos, edita } from '../nucleo/derechos.ts';
import { type Campos, diaONada, enteroDe, numeroDe, soloLas, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { referencia } from '../nucleo/referencia.ts';

/**
 * What customers asked the shop to get for them. The deposit that somebody leaves is money of the till's shift; the
 * sale that delivers the order takes it as a payment.
 */

interface FilaEncargo {
  id: number;
  cliente: string;
  telefono: string | null;
  descripcion: string;
  cantidad: string | null;
  productoId: number | null;
  producto: string | null;
  proveedorId: number | null;
  proveedor: string | null;
  llega: string | null;
  /**
   * The whole deposit, whatever sales have used of it. The export shows this amount, not the
   * available one.
   */
  senaCentavos: number;
  /** What no sale has used of the deposit. */
  senaDisponibleCentavos: number;
  /** The last collection that made it grow. */
  cobroId: number | null;
  estado: EstadoEncargo;
  notas: string | null;
  creado: string;
  /**
   * Renewed by every write in here, so it also decides how long a closed order stays in the list.
   */
  actualizado: string;
  /** How many files it has. */
  fotos: number;
}

export interface Encargo extends FilaEncargo {
  /**
   * The address of the main photo, or null when the order has none.
   */
  foto: string | null;
}

export const ENTIDAD_ENCARGO: Adaptador = {
  ...adaptadorTabla({
    nombreVisible: 'el encargo',
    tabla: 'encargos',
    columnas: [
      'cliente',
      'telefono',
      'descripcion',
      'cantidad',
      'producto_id',
      'proveedor_id',
      'sena_centavos',
      'estado',
      'notas',
      'llega',
      'activo',
      'actualizado',
    ],
    columnaActivo: 'activo',
    // Refuses to undo a change when that would make collected money vanish from the order. With a
    // deposit of 8000 now and 5000 in the version to go back to, 5000 < 8000 and it throws. Going
    // back to another description with the same 8000 passes.
    validarDeshacer(db, resultado, actual, id) {
      const sena = numeroDe(actual?.sena_centavos);
      // True when the undo would turn an active order into an inactive one. That matters if there
      // is a deposit, since the money would stay in the till with no order to show for it.
      const seBorra = actual?.activo === 1 && resultado.activo !== 1;
      if (numeroDe(resultado.sena_centavos) < sena || (seBorra && sena > 0)) {
        throw new CajaContada(
          dato<number>(db, sql`SELECT ${ULTIMA_SENA} FROM encargos e WHERE e.id = ${id}`) ?? null,
          'Ese cambio cobró una seña: no se puede deshacer.',
          'Si hace falta devolver la plata, hacé un retiro de caja y corregí la seña del encargo.',
        );
      }
    },
  }),
  instantes: ['actualizado'],
};

// --- Reading -------------------------------------------------------------------------------------

/** The open ones, with those that arrived first; or those closed in the last 60 days, newest first. */
export function listarEncargos(db: Base, abiertos = true): Encargo[] {
  // Both lists stop at 300. The closed ones go by `actualizado`, not by a closing date, so
  // touching an old closed order brings it back to the top of the list for another 60 days.
  return leerEncargos(
    db,
    abiertos
      ? sql`e.estado IN ('llego', 'pendiente', 'pedido', 'avisado')
            ORDER BY CASE e.estado WHEN 'llego' THEN 0 WHEN 'pendiente' THEN 1 WHEN 'pedido' THEN 2 ELSE 3 END,
                     e.creado, e.id
            LIMIT 300`
      : sql`e.estado IN ('entregado', 'cancelado') AND e.actualizado >= ${haceDias(60)}
            ORDER BY e.actualizado DESC, e.id DESC LIMIT 300`,
  );
}

/**
 * A deleted order counts as not found too, because `leerEncargos` reads active rows.
 */
export function obtenerEncargo(db: Base, id: number): Encargo {
  const [encargo] = leerEncargos(db, sql`e.id = ${id}`);
  if (!encargo) throw noEncontrado('ese encargo');
  return encargo;
}

/** For the home screen. */
export function resumenEncargos(db: Base): { llegaron: number; sinPedir: number } {
  // Counts in the table itself, so the 300 rows at which the list stops don't limit these numbers.
  const cuantos = (estado: EstadoEncargo) =>
    dato<number>(db, sql`SELECT COUNT(*) FROM encargos WHERE estado = ${estado} AND activo = 1`) ?? 0;
  return { llegaron: cuantos('llego'), sinPedir: cuantos('pendiente') };
}

/** How much of its deposit an order can still pay with: a delivered one may be opened again. */
export function senaDelEncargo(db: Base, encargoId: number): number {
  // With 10000 left and 4000 used by a closed sale, it gives 6000; if sales had used 12000, the
  // floor makes it 0. Payments of a sale that isn't 'cerrada' don't count, so annulling one frees
  // its part again. An id without a row gives 0, and `activo` isn't looked at, so whoever needs a
  // live order has to check that apart.
  return dato<number>(db, sql`SELECT ${SENA_DISPONIBLE} FROM encargos e WHERE e.id = ${encargoId}`) ?? 0;
}

// Of an order `e`. A sale made without connection may have taken more than there was.
const SENA_DISPONIBLE = sql`
  CASE WHEN e.sena_centavos = 0 THEN 0 ELSE MAX(0, e.sena_centavos -
    (SELECT COALESCE(SUM(pago.importe_centavos), 0)
     FROM venta_pagos pago JOIN ventas v ON v.id = pago.venta_id
     WHERE pago.ref_id = e.id AND pago.medio = 'sena_encargo' AND v.estado = 'cerrada')) END`;

/**
 * The highest id stands for the latest collection. Inactive ones and those that aren't positive
 * are left out, and the result is NULL if none remains. Like the fragment above, it needs a query
 * where `encargos` is called `e`.
 */
const ULTIMA_SENA = sql`
  (SELECT MAX(c.id) FROM cobros c
   WHERE c.tipo = 'sena_encargo' AND c.ref_id = e.id AND c.activo = 1 AND c.importe_centavos > 0)`;

/**
 * What giving a deposit back needs to know about orders: how much there is, how to take it off and
 * how to put it back.
 */
export const SENA_DE_ENCARGO: Devolvible = {
  tipo: 'sena_encargo',
  derecho: ambos(edita('encargos'), edita('ventas')),
  efecto: 'El encargo sigue anotado, con menos seña.',
  disponible: senaDelEncargo,
  // The subtraction has no floor of its own, so the amount has to be within what `disponible`
  // gives.
  quitar: (db, { refId }, centavos) => sumarSena(db, refId, -centavos),
  reponer(db, { refId }, centavos) {
    // Money can't go back to a deleted order, where no list would show it. Its deletion has to be
    // undone first.
    if (leerFila(db, 'encargo', refId)?.activo !== 1) {
      throw new ErrorUsuario('Ese encargo está borrado.', 'Deshacé primero eso.');
    }
    sumarSena(db, refId, centavos);
  },
};

/**
 * Adds inside the UPDATE instead of writing a total worked out before, so it needs no earlier
 * reading. A negative amount lowers the deposit. It writes no log entry and opens no transaction:
 * both are up to the caller.
 */
function sumarSena(db: Base, id: number, centavos: number): void {
  ejecutar(
    db,
    sql`UPDATE encargos SET sena_centavos = sena_centavos + ${centavos}, actualizado = ${new Date().toISOString()}
        WHERE id = ${id}`,
  );
}

/** Of those not deleted; `cuales` is the rest of the query, from its condition on. */
function leerEncargos(db: Base, cuales: Sql): Encargo[] {
  // `cuales` lands right after an `AND`, so it can carry ORDER BY and LIMIT, but a condition with
  // `OR` would need its own brackets. The LEFT JOINs keep orders that have no product or supplier.
  // `fotoId` serves to build the address and is dropped from the result.
  return filas<FilaEncargo & { fotoId: number | null }>(
    db,
    sql`SELECT e.id, e.cliente, e.telefono, e.descripcion, e.cantidad, e.producto_id AS productoId,
               p.nombre AS producto, e.proveedor_id AS proveedorId, pr.nombre AS proveedor, e.llega,
               e.sena_centavos AS senaCentavos, ${SENA_DISPONIBLE} AS senaDisponibleCentavos, e.estado, e.notas,
               ${ULTIMA_SENA} AS cobroId,
               e.creado, e.actualizado, ${fotoPrincipal('encargo', sql`e.id`)} AS fotoId,
               (SELECT COUNT(*) FROM adjuntos a
                WHERE a.entidad = 'encargo' AND a.entidad_id = e.id AND a.activo = 1) AS fotos
        FROM encargos e
        LEFT JOIN productos p ON p.id = e.producto_id
        LEFT JOIN proveedores pr ON pr.id = e.proveedor_id
        WHERE e.activo = 1 AND ${cuales}`,
  ).map(({ fotoId, ...encargo }) => ({
    ...encargo,
    foto: fotoId === null ? null : urlAdjunto(fotoId, true),
  }));
}

// --- Changing ------------------------------------------------------------------------------------

/**
 * `id` is null for a new one. `datos` has the table's columns; a change leaves alone whatever is absent. What the
 * deposit grows by is collected on the spot, in `datos.medio`.
 */
export function guardarEncargo(
  db: Base,
  id: number | null,
  datos: Campos,
  autorId: number,
  funciones: ReadonlySet<Funcion>,
): Encargo {
  // One transaction for everything: if the collection fails, neither the order nor its larger
  // deposit stays written.
  return transaccion(db, () => {
    const antes = id === null ? undefined : leerExistente(db, id);
    // Later keys win, so a key that comes with null replaces the old value, while one that is
    // absent keeps it: `{ notas: null }` clears the notes and leaves the phone as it was. For a
    // new order `antes` is undefined and adds nothing.
    const nuevo = leerDatos(db, { ...antes, ...datos });
    const { cliente, sena_centavos: sena } = nuevo;
    // The part to collect now. From 5000 to 8000 it is 3000; saving with the same deposit gives 0
    // and touches no till.
    const crece = sena - numeroDe(antes?.sena_centavos ?? 0);
    // An unreadable or negative deposit arrives here as 0, so on an order that already has one it
    // is refused instead of wiping it.
    if (crece < 0) {
      throw new ErrorUsuario(
        'La seña no puede bajar.',
        'Si le devolviste plata al cliente, anotalo como retiro en la caja.',
      );
    }
    // The whole deposit, not only what it grows by: it stays within what an amount may be.
    const medio = crece > 0 && validarCobro(db, funciones, datos.medio ?? 'efectivo', sena).medio;

    // The collection below needs an id to point to, so a new order gets its row first; `escribir`
    // then fills in the rest, the same way as for a change.
    const suId = id ?? insertar(db, nuevo, autorId);
    escribir(db, suId, nuevo);
    // `medio` is false when the deposit didn't grow. The amount collected is the growth, not the
    // whole deposit.
    if (medio) {
      const concepto = `Seña del encargo de ${cliente}`;
      registrarCobro(db, { tipo: 'sena_encargo', refId: suId, concepto, medio, importe: crece }, autorId);
    }
    if (!antes) {
      const conSena = medio ? ` (seña de ${formatearImporte(sena)} en ${textoMedio(medio)})` : '';
      const descripcion = `Anotó un encargo de ${cliente}: ${nuevo.descripcion}${conSena}`;
      anotar(db, { accion: 'crear', id: suId, descripcion, autorId });
    } else if (Object.entries(nuevo).some(([columna, valor]) => antes[columna] !== valor)) {
      // `antes` is the raw row, with the same column names as `nuevo`, so they compare key by key.
      // Saving without a difference leaves no entry in the log, although `escribir` has already
      // renewed `actualizado`.
      anotar(db, {
        accion: 'modificar',
        id: suId,
        descripcion: `Cambió el encargo de ${cliente}`,
        autorId,
        antes,
      });
    }
    return obtenerEncargo(db, suId);
  });
}

/** Any state may follow any other, also on an order that was closed. */
export function cambiarEstadoEncargo(db: Base, id: number, estado: unknown, autorId: number): Encargo {
  // Narrows whatever came in to a known state before it gets near the query or is used as a key
  // below.
  if (!esClaveDe(ESTADOS_ENCARGO, estado)) throw new ErrorUsuario('Elegí en qué está el encargo.');
  return transaccion(db, () => {
    const antes = leerExistente(db, id);
    // Choosing the state that it already has writes nothing, so `actualizado` and the log stay as
    // they were.
    if (antes.estado !== estado) {
      const ahora = new Date().toISOString();
      ejecutar(db, sql`UPDATE encargos SET estado = ${estado}, actualizado = ${ahora} WHERE id = ${id}`);
      const descripcion = `Encargo de ${antes.cliente}: ${ESTADOS_ENCARGO[estado].nombre}`;
      anotar(db, { accion: 'modificar', id, descripcion, autorId, antes });
    }
    return obtenerEncargo(db, id);
  });
}

/** What was collected for it stays in the till. */
export function borrarEncargo(db: Base, id: number, autorId: number): void {
  transaccion(db, () => {
    const antes = leerExistente(db, id);
    const ahora = new Date().toISOString();
    // The row stays, with its deposit and its collections, and just stops being active. The log
    // gets the earlier version.
    ejecutar(db, sql`UPDATE encargos SET activo = 0, actualizado = ${ahora} WHERE id = ${id}`);
    const descripcion = `Borró el encargo de ${antes.cliente}`;
    anotar(db, { accion: 'borrar', id, descripcion, autorId, antes });
  });
}

/**
 * Gives the raw row, with column names, as the log and the comparison in `guardarEncargo` need it;
 * `obtenerEncargo` gives the readable one. Deleted orders are refused, so they can't be changed or
 * deleted twice.
 */
function leerExistente(db: Base, id: number): Campos {
  const encargo = leerFila(db, 'encargo', id);
  if (encargo?.activo !== 1) throw noEncontrado('ese encargo');
  return encargo;
}

/** What somebody may write of an order, as the table keeps it. */
interface DatosEncargo {
  cliente: string;
  telefono: string | null;
  descripcion: string;
  cantidad: string | null;
  producto_id: number | null;
  proveedor_id: number | null;
  sena_centavos: number;
  notas: string | null;
  llega: string | null;
}

/**
 * Checks and tidies what came in, and gives the full set of columns that `escribir` sets. The
 * state isn't among them: saving an order doesn't move it.
 */
function leerDatos(db: Base, datos: Campos): DatosEncargo {
  const cliente = nombrePersona(datos.cliente);
  // Measured after `nombrePersona` has done its work, so it is the name as it will be kept that
  // must reach three characters.
  if (cliente.length < 3) {
    throw new ErrorUsuario(
      'Escribí el nombre del cliente.',
      'Nombre y apellido, para avisarle cuando llegue.',
    );
  }
  const descripcion = textoOpcional(datos.descripcion, 300);
  if (!descripcion) {
    throw new ErrorUsuario(
      'Escribí qué encargó.',
      'Por ejemplo: "Canilla monocomando para cocina, como la de la foto".',
    );
  }
  // An absent deposit is 0. Below, `|| 0` turns a NaN into 0 and `Math.max` does the same with a
  // negative number.
  const sena = enteroDe(datos.sena_centavos ?? 0);
  return {
    cliente,
    telefono: textoOpcional(datos.telefono, 40),
    descripcion,
    cantidad: textoOpcional(datos.cantidad, 40),
    producto_id: referencia(db, 'productos', datos.producto_id),
    proveedor_id: referencia(db, 'proveedores', datos.proveedor_id),
    sena_centavos: Math.max(0, sena || 0),
    notas: textoOpcional(datos.notas, 500),
    llega: diaONada(datos.llega),
  };
}

/**
 * Writes just what a row needs to start; `escribir` must follow for the other fields. The state
 * isn't given, so it comes from the column's default.
 */
function insertar(db: Base, { cliente, descripcion }: DatosEncargo, autorId: number): number {
  const ahora = new Date().toISOString();
  return ejecutar(
    db,
    sql`INSERT INTO encargos (cliente, descripcion, creado, actualizado, usuario_id)
        VALUES (${cliente}, ${descripcion}, ${ahora}, ${ahora}, ${autorId})`,
  ).id;
}

/**
 * Sets these columns whatever changed, so `e` must be complete: a partial one would blank the
 * rest. That is why `guardarEncargo` merges with the old row first.
 */
function escribir(db: Base, id: number, e: DatosEncargo): void {
  ejecutar(
    db,
    sql`UPDATE encargos
        SET cliente = ${e.cliente}, telefono = ${e.telefono}, descripcion = ${e.descripcion},
            cantidad = ${e.cantidad}, producto_id = ${e.producto_id}, proveedor_id = ${e.proveedor_id},
            sena_centavos = ${e.sena_centavos}, notas = ${e.notas}, llega = ${e.llega},
            actualizado = ${new Date().toISOString()}
        WHERE id = ${id}`,
  );
}

interface CambioEncargo {
  accion: 'crear' | 'modificar' | 'borrar';
  id: number;
  descripcion: string;
  autorId: number;
  /**
   * Absent for a new order, which had no earlier version.
   */
  antes?: Campos;
}

/**
 * Reads the row again for the later version, so it has to be called after the write and within the
 * same transaction.
 */
function anotar(db: Base, { accion, id, descripcion, autorId, antes }: CambioEncargo): void {
  registrar(db, {
    usuarioId: autorId,
    accion,
    entidad: 'encargo',
    entidadId: id,
    descripcion,
    antes,
    despues: leerFila(db, 'encargo', id),
  });
}

// --- Downloading ---------------------------------------------------------------------------------

/** The same list as a sheet. */
export function exportarEncargos(db: Base, abiertos: boolean, solo?: unknown): HojaXlsx[] {
  // `solo` chooses by id among what the list gives, so an order that the list leaves out can't
  // reach the sheet either.
  return [
    armarHoja(
      'Encargos',
      COLUMNAS,
      soloLas(solo, listarEncargos(db, abiertos), (e) => e.id),
    ),
  ];
}

/**
 * Heading, kind, width and how to read the value. The product's name takes the place of the
 * description when the order has a product, and a deposit of 0 goes in as null.
 */
const COLUMNAS: readonly Columna<Encargo>[] = [
  ['Anotado', 'fechaHora', 16, (e) => e.creado],
  ['Cliente', 'texto', 26, (e) => e.cliente],
  ['Teléfono', 'texto', 16, (e) => e.telefono],
  ['Qué pidió', 'texto', 40, (e) => e.producto ?? e.descripcion],
  ['Cantidad', 'texto', 10, (e) => e.cantidad],
  ['Proveedor', 'texto', 22, (e) => e.proveedor],
  ['Llega', 'fecha', 11, (e) => e.llega],
  ['Seña', 'dinero', 13, (e) => pesosXlsx(e.senaCentavos || null)],
  ['Estado', 'texto', 18, (e) => ESTADOS_ENCARGO[e.estado].visible],
  ['Último cambio', 'fechaHora', 16, (e) => e.actualizado],
  ['Notas', 'texto', 30, (e) => e.notas],
];
