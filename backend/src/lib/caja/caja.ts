import { formatearImporte, formatearMoneda, haceDias } from '#shared/formato.ts';
import { cuentaACiegas } from '#shared/permisos.ts';
import { type Conteo, sumarConteo } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { actualizar, dato, ejecutar, fila, filas, type Sql, sql, transaccion } from '../../db/sql.ts';
import { type Actividad, type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import {
  type Campos,
  campos,
  centavosDe,
  controlarMostrado,
  estaVacio,
  idDe,
  idOpcional,
  leerImporte,
  loEscrito,
  notaOpcional,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { funcionesActivas } from '../nucleo/funciones.ts';
import { puestoActual } from '../nucleo/peticion.ts';
import { conteoDe, type ResumenCaja, resumenCaja, resumenesCaja, ultimasCajas } from './resumenCaja.ts';

/**
 * The till's shifts. Each work-station has its own, and all money of the shop lands in the open one: nobody has to
 * open the till before selling. A closed shift was counted, so nothing in it changes any more.
 */

interface FilaCaja {
  id: number;
  abierta: string;
  cerrada: string | null;
  inicial_centavos: number;
  automatica: 0 | 1;
  puesto_id: number | null;
}

export function cajaAbierta(db: Base, puesto = puestoActual()): FilaCaja | undefined {
  return fila<FilaCaja>(
    db,
    sql`SELECT id, abierta, cerrada, inicial_centavos, automatica, puesto_id FROM cajas
        WHERE cerrada IS NULL AND puesto_id IS ${puesto} ORDER BY id DESC LIMIT 1`,
  );
}

/** The shift that money lands in, opened on the spot when there is none. Called inside the money's transaction. */
export function cajaParaVender(db: Base, usuarioId: number | null): number {
  const abierta = cajaAbierta(db);
  if (abierta) return abierta.id;
  return ejecutar(
    db,
    sql`INSERT INTO cajas (abierta, usuario_apertura, inicial_centavos, automatica, puesto_id)
        VALUES (${new Date().toISOString()}, ${usuarioId}, ${dejadoAnterior(db) ?? 0}, 1, ${puestoActual()})`,
  ).id;
}

/** What the last shift of this work-station left in the drawer. */
export function dejadoAnterior(db: Base): number | null {
  return (
    dato<number>(
      db,
      sql`SELECT dejado_centavos FROM cajas
          WHERE cerrada IS NOT NULL AND puesto_id IS ${puestoActual()} ORDER BY id DESC LIMIT 1`,
    ) ?? null
  );
}

/** What is open since then, nobody has counted. */
const DIAS_SIN_CERRAR = 2;

/** Of this work-station; the owner sees to all. */
export function contarSinCerrar(db: Base, esDueno: boolean): number {
  const suya = esDueno ? sql`TRUE` : sql`puesto_id IS ${puestoActual()}`;
  const desde = haceDias(DIAS_SIN_CERRAR);
  return (
    dato<number>(
      db,
      sql`SELECT COUNT(*) FROM cajas WHERE cerrada IS NULL AND abierta < ${desde} AND ${suya}`,
    ) ?? 0
  );
}

type ResumenVisible = ResumenCaja & { esperadoOculto?: true };

export interface EstadoCaja {
  actual: ResumenVisible | null;
  movimientos: MovimientoCaja[];
  anteriores: ResumenCaja[];
  /** The open shifts of the other work-stations; only the owner sees them. */
  otras: ResumenCaja[];
  dejado: number | null;
}

/** The till as this work-station's screen shows it. */
export function estadoCaja(db: Base, esDueno: boolean): EstadoCaja {
  const abierta = cajaAbierta(db);
  const actual = abierta ? resumenCaja(db, abierta.id) : null;
  return {
    actual: actual && comoLaVe(db, actual, esDueno),
    movimientos: abierta ? listarMovimientos(db, abierta.id) : [],
    anteriores: ultimasCajas(db, 15).filter((c) => c.cerrada !== null),
    otras: esDueno
      ? resumenesCaja(db, sql`WHERE c.cerrada IS NULL AND c.puesto_id IS NOT ${puestoActual()} ORDER BY c.id`)
      : [],
    dejado: dejadoAnterior(db),
  };
}

/** Whoever isn't the owner may have to count an open drawer without knowing what should be in it. */
export function comoLaVe(db: Base, caja: ResumenCaja, esDueno: boolean): ResumenVisible {
  const funciones = funcionesActivas(db);
  const aCiegas = caja.cerrada === null && cuentaACiegas({ esDueno }, (f) => funciones.has(f));
  return aCiegas ? sinEsperado(caja) : caja;
}

function sinEsperado({ dolares, ...resumen }: ResumenCaja): ResumenVisible {
  const { efectivo, efectivo_usd, ...porMedio } = resumen.porMedio;
  return {
    ...resumen,
    porMedio,
    efectivoEsperadoCentavos: 0,
    esperadoOculto: true,
    ...(dolares && { dolares: { ...dolares, cobradoCentavos: 0, esperadoCentavos: 0 } }),
  };
}

/** `datos` is {inicialCentavos, inicialUsdCentavos}: what is in the drawer. */
export function abrirCaja(db: Base, datos: Campos, autorId: number): ResumenCaja {
  return transaccion(db, () => {
    const abierta = cajaAbierta(db);
    const inicial = importe(datos.inicialCentavos, 'cuánto hay en el cajón');
    if (abierta?.automatica === 0) {
      throw new ErrorUsuario('La caja ya está abierta.', 'Para empezar otra, primero cerrá la actual.');
    }
    const dolares = importeOpcional(datos.inicialUsdCentavos, 'los dólares del cajón');

    // A shift that a sale opened on the spot goes on, now with the cash that somebody counted.
    const id = cajaParaVender(db, autorId);
    const inicialCentavos = dato(db, sql`SELECT inicial_centavos FROM cajas WHERE id = ${id}`);
    ejecutar(
      db,
      sql`UPDATE cajas
          SET automatica = 0, usuario_apertura = ${autorId}, inicial_centavos = ${inicial},
              recibido_centavos = ${inicial}, inicial_usd_centavos = COALESCE(${dolares}, inicial_usd_centavos)
          WHERE id = ${id}`,
    );
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'caja_apertura',
      entidadId: id,
      descripcion: `Abrió la caja con ${formatearImporte(inicial)}${compararConAnterior(db, inicial)}`,
      antes: { inicialCentavos },
    });
    return resumenCaja(db, id);
  });
}

function compararConAnterior(db: Base, inicial: number): string {
  const dejado = dejadoAnterior(db);
  if (dejado === null || dejado === inicial) return '';
  const diferencia = `${inicial > dejado ? 'sobran' : 'faltan'} ${formatearImporte(inicial - dejado)}`;
  return ` (el turno anterior dejó ${formatearImporte(dejado)}: ${diferencia})`;
}

const VERBO_MOVIMIENTO = { ingreso: 'Ingresó', retiro: 'Retiró', gasto: 'Pagó un gasto de' } as const;

type TipoMovimiento = keyof typeof VERBO_MOVIMIENTO;

const esTipoMovimiento = (tipo: unknown): tipo is TipoMovimiento =>
  typeof tipo === 'string' && Object.hasOwn(VERBO_MOVIMIENTO, tipo);

export interface MovimientoCaja {
  id: number;
  fecha: string;
  tipo: TipoMovimiento;
  importeCentavos: number;
  motivo: string | null;
  usuario: string;
  moneda?: 'USD';
}

/**
 * `datos` is {tipo, importeCentavos, motivo, moneda}: cash that goes into the drawer or out of it. With an `idLocal` of
 * its own, one that is sent again because the answer got lost is written down once.
 */
export function movimientoCaja(db: Base, datos: Campos, autorId: number): MovimientoCaja {
  return transaccion(db, () => {
    const idLocal = textoOpcional(datos.idLocal, 60);
    const anotado = idLocal && yaAnotado(db, idLocal, datos);
    if (anotado) return anotado;
    const movimiento = moverEfectivo(db, datos, autorId);
    const { id, tipo, importeCentavos, motivo, moneda = 'ARS' } = movimiento;
    actualizar(db, 'caja_movimientos', id, { id_local: idLocal });
    const plata = formatearMoneda(importeCentavos, moneda);
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'caja_movimiento',
      entidadId: id,
      descripcion: `${VERBO_MOVIMIENTO[tipo]} ${plata} de la caja${motivo ? ` (${motivo})` : ''}`,
      antes: { movimientoId: id },
    });
    return movimiento;
  });
}

/** One that was undone since may be written down anew. */
function yaAnotado(db: Base, idLocal: string, datos: Campos): MovimientoCaja | undefined {
  const [anotado] = leerMovimientos(db, sql`m.id_local = ${idLocal} AND m.activo = 1`);
  if (!anotado) return undefined;
  const { tipo, importeCentavos, motivo, moneda = 'ARS' } = anotado;
  const esElMismo =
    tipo === datos.tipo &&
    importeCentavos === centavosDe(datos.importeCentavos) &&
    motivo === textoOpcional(datos.motivo, 120) &&
    moneda === (datos.moneda ?? 'ARS');
  if (esElMismo) return anotado;
  throw new ErrorUsuario(
    `Ya se había anotado, por ${formatearMoneda(importeCentavos, moneda)}${motivo ? ` (${motivo})` : ''}.`,
    'Para cambiarlo, deshacelo desde Actividad y anotalo de nuevo.',
  );
}

/** The same, for what has its own line in the activity: undone, it takes its cash along. */
export function moverEfectivo(db: Base, datos: Campos, autorId: number): MovimientoCaja {
  const { tipo } = datos;
  if (!esTipoMovimiento(tipo)) throw new ErrorUsuario('Elegí si entra o sale plata.');
  const centavos = importe(datos.importeCentavos, 'el importe', 1);
  const motivo = textoOpcional(datos.motivo, 120);
  if (!motivo && tipo !== 'ingreso') {
    throw new ErrorUsuario(
      'Escribí el motivo.',
      'Por ejemplo: "Pago al proveedor de bebidas" o "Retiro del dueño".',
    );
  }
  const { id } = ejecutar(
    db,
    sql`INSERT INTO caja_movimientos (caja_id, fecha, tipo, importe_centavos, motivo, usuario_id, moneda)
        VALUES (${cajaParaVender(db, autorId)}, ${new Date().toISOString()}, ${tipo}, ${centavos}, ${motivo},
                ${autorId}, ${datos.moneda === 'USD' ? 'USD' : 'ARS'})`,
  );
  const [movimiento] = leerMovimientos(db, sql`m.id = ${id}`);
  if (!movimiento) throw new Error(`El movimiento de caja ${id} no se guardó`);
  return movimiento;
}

/**
 * Pesos that people took out by hand since the last closing: what they paid may still have to be entered. The owner sees
 * those of every till.
 */
export function sacadosAMano(db: Base, esDueno: boolean): MovimientoCaja[] {
  const suya = esDueno ? sql`TRUE` : sql`puesto_id IS ${puestoActual()}`;
  return leerMovimientos(
    db,
    sql`m.caja_id IN (SELECT id FROM cajas WHERE cerrada IS NULL AND ${suya}) AND m.activo = 1
        AND m.id_local IS NOT NULL AND m.tipo <> 'ingreso' AND m.moneda = 'ARS'`,
  );
}

/** Newest first, without those that were undone. */
export function listarMovimientos(db: Base, cajaId: number): MovimientoCaja[] {
  return leerMovimientos(db, sql`m.caja_id = ${cajaId} AND m.activo = 1`);
}

function leerMovimientos(db: Base, cuales: Sql): MovimientoCaja[] {
  return filas<MovimientoCaja & { enDolares: 0 | 1 }>(
    db,
    sql`SELECT m.id, m.fecha, m.tipo, m.importe_centavos AS importeCentavos, m.motivo,
               COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario, m.moneda = 'USD' AS enDolares
        FROM caja_movimientos m LEFT JOIN usuarios u ON u.id = m.usuario_id
        WHERE ${cuales} ORDER BY m.id DESC`,
  ).map(({ enDolares, ...movimiento }) => ({ ...movimiento, ...(enDolares && { moneda: 'USD' }) }));
}

/** Leaves a trace of a drawer that was opened to give change, for instance. */
export function anotarCajonAbierto(db: Base, autorId: number): void {
  registrar(db, {
    usuarioId: autorId,
    accion: 'modificar',
    entidad: 'caja_cajon',
    entidadId: cajaAbierta(db)?.id ?? null,
    descripcion: 'Abrió el cajón de dinero sin una venta',
  });
}

/**
 * `datos` is {billetes or contadoCentavos, contadoUsdCentavos, dejadoCentavos, notas}, with {cajaId, esperadoCentavos,
 * esperadoUsdCentavos} as the screen showed them. What should be in the drawer is written down with what was counted,
 * and stays.
 */
export function cerrarCaja(db: Base, datos: Campos, autorId: number, puesto = puestoActual()): ResumenCaja {
  return transaccion(db, () => {
    const abierta = cajaAbierta(db, puesto);
    const contada = idOpcional(datos.cajaId);
    if (contada !== null && contada !== abierta?.id) return yaCerrada(db, contada, datos, autorId);
    if (!abierta) throw new ErrorUsuario('No hay ninguna caja abierta.');
    const { contado, detalle } = leerConteo(datos);
    const contadoUsd = importeOpcional(datos.contadoUsdCentavos, 'los dólares que contaste');
    const dejado = importeOpcional(datos.dejadoCentavos, 'lo que queda en el cajón');
    if (dejado !== null && dejado > contado) {
      throw new ErrorUsuario(
        'No podés dejar más de lo que contaste.',
        'Lo que queda en el cajón tiene que ser igual o menor a lo contado.',
      );
    }

    const { efectivoEsperadoCentavos, dolares } = resumenCaja(db, abierta.id);
    const esperadoUsd = dolares?.esperadoCentavos ?? 0;
    const deberiaHaber = (plata: string) => `En el cajón ahora debería haber ${plata}.`;
    controlarMostrado(
      datos.esperadoCentavos,
      efectivoEsperadoCentavos,
      deberiaHaber(formatearImporte(efectivoEsperadoCentavos)),
    );
    controlarMostrado(
      datos.esperadoUsdCentavos,
      esperadoUsd,
      deberiaHaber(formatearMoneda(esperadoUsd, 'USD')),
    );
    const hayDolares = dolares !== undefined || contadoUsd !== null;
    ejecutar(
      db,
      sql`UPDATE cajas
          SET cerrada = ${new Date().toISOString()}, usuario_cierre = ${autorId},
              contado_centavos = ${contado}, esperado_centavos = ${efectivoEsperadoCentavos},
              detalle_conteo = ${detalle && JSON.stringify(detalle)}, notas = ${notaOpcional(datos.notas, 300)},
              dejado_centavos = ${dejado},
              contado_usd_centavos = ${hayDolares ? (contadoUsd ?? 0) : null},
              esperado_usd_centavos = ${hayDolares ? esperadoUsd : null}
          WHERE id = ${abierta.id}`,
    );
    const cerrada = resumenCaja(db, abierta.id);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'caja_cierre',
      entidadId: abierta.id,
      descripcion: `${CERRO}: ${describirCierre(cerrada)}`,
    });
    return cerrada;
  });
}

/** Whoever got no answer sends the same count again, and by now the next shift may be open. */
function yaCerrada(db: Base, id: number, datos: Campos, autorId: number): ResumenCaja {
  const { contado } = leerConteo(datos);
  const esSuCierre = dato(
    db,
    sql`SELECT 1 FROM cajas
        WHERE id = ${id} AND cerrada IS NOT NULL AND contado_centavos = ${contado} AND usuario_cierre = ${autorId}`,
  );
  if (esSuCierre) return resumenCaja(db, id);
  throw new ErrorUsuario('Esa caja ya se cerró.', 'Está entre los últimos cierres.');
}

/** Of a register that was removed with its shift open: the cash in its drawer still has to be counted, and none stays. */
export function cerrarCajaQuitada(db: Base, id: number, datos: Campos, autorId: number): ResumenCaja {
  const puesto = dato<number>(
    db,
    sql`SELECT p.id FROM cajas c JOIN puestos p ON p.id = c.puesto_id
        WHERE c.id = ${id} AND c.cerrada IS NULL AND p.activo = 0`,
  );
  if (puesto === undefined) throw new ErrorUsuario('Esa caja ya está cerrada, o se cierra desde su PC.');
  return cerrarCaja(db, { ...datos, dejadoCentavos: 0 }, autorId, puesto);
}

/** `detalle` is null when only the total was typed. */
function leerConteo(datos: Campos): { contado: number; detalle: Conteo | null } {
  const billetes = campos(datos.billetes);
  const porBilletes = billetes === datos.billetes;
  if (!porBilletes) return { contado: importe(datos.contadoCentavos, 'lo que contaste'), detalle: null };

  const detalle = conteoDe(billetes);
  return { contado: importe(sumarConteo(detalle), 'lo que contaste'), detalle };
}

const CERRO = 'Cerró la caja';

/** A line of the activity for whoever isn't told by how much a drawer was out. */
export const sinDiferencia = (cambio: Actividad): Actividad =>
  cambio.entidad === 'caja_cierre' ? { ...cambio, descripcion: CERRO } : cambio;

function describirCierre({ diferenciaCentavos, dolares }: ResumenCaja): string {
  const pesos = diferenciaCentavos ?? 0;
  const usd = dolares?.diferenciaCentavos ?? 0;
  const verbo = (diferencia: number) => (diferencia > 0 ? 'sobraron' : 'faltaron');
  const enPesos = pesos === 0 ? 'coincidió justo' : `${verbo(pesos)} ${formatearImporte(pesos)}`;
  return usd === 0
    ? enPesos
    : `${enPesos}; en dólares ${verbo(usd)} ${formatearMoneda(Math.abs(usd), 'USD')}`;
}

/** An empty field is nobody's count, and least of all zero. `que` completes "Revisá ". */
function importe(valor: unknown, que: string, minimo: 0 | 1 = 0): number {
  const ejemplo = 'Escribí sólo números, por ejemplo 15.000.';
  return leerImporte(loEscrito(valor), minimo, `Revisá ${que}.`, ejemplo);
}

function importeOpcional(valor: unknown, que: string): number | null {
  return estaVacio(valor) ? null : importe(valor, que);
}

/** Takes a movement out of its shift. false, and it stays, when that shift was counted. */
export function quitarMovimiento(db: Base, id: number): boolean {
  const cerrada = dato<string>(
    db,
    sql`SELECT c.cerrada FROM caja_movimientos m JOIN cajas c ON c.id = m.caja_id WHERE m.id = ${id}`,
  );
  if (!cerrada) ejecutar(db, sql`UPDATE caja_movimientos SET activo = 0 WHERE id = ${id}`);
  return !cerrada;
}

export const deshacerMovimiento: Deshacedor = (db, { antes }) => {
  if (!quitarMovimiento(db, idDe(campos(antes).movimientoId))) throw yaSeCerro();
};

/**
 * For an amount that was mistyped: the shift goes on as one that opened by itself, until somebody says again what there
 * was. One without any money yet never was.
 */
export const deshacerApertura: Deshacedor = (db, { entidadId, antes }) => {
  const id = idDe(entidadId);
  const abierta = dato(db, sql`SELECT inicial_centavos FROM cajas WHERE id = ${id} AND cerrada IS NULL`);
  if (abierta === undefined) throw yaSeCerro();
  const conPlata = sql`SELECT 1 FROM ventas WHERE caja_id = ${id}
    UNION ALL SELECT 1 FROM caja_movimientos WHERE caja_id = ${id}
    UNION ALL SELECT 1 FROM cobros WHERE caja_id = ${id}`;
  const { cambios } = ejecutar(db, sql`DELETE FROM cajas WHERE id = ${id} AND NOT EXISTS (${conPlata})`);
  if (cambios > 0) return;
  const { inicialCentavos = abierta } = campos(antes);
  actualizar(db, 'cajas', id, {
    automatica: 1,
    inicial_centavos: Number(inicialCentavos),
    recibido_centavos: null,
    inicial_usd_centavos: 0,
  });
};

const yaSeCerro = () => new ErrorUsuario('No se puede deshacer: esa caja ya se cerró.');
