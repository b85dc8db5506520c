/*
 * Saves, changes, removes and restores expenses, and keeps the till's movements in step with them.
 * A request passes through `validar`, which gives a complete expense; then, inside one
 * transaction, the movement is settled, the row is written with its link, and the log gets a copy
 * of what was there before. `deshacerGasto` works from that copy and from the movement linked now,
 * as the two may differ by then. Whether the shift is closed decides in each path if a movement
 * may still be touched.
 */
import { MEDIOS_GASTO } from '#shared/compras.ts';
import { dentroDe, esDia, formatearDinero, LOCALE, texto } from '#shared/formato.ts';
import { IMPORTE_MAXIMO } from '#shared/limites.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, fila, sql, transaccion } from '../../../db/sql.ts';
import {
  apagarSalida,
  cambiarSalida,
  LARGO_MOTIVO,
  leerSalida,
  type SalidaDeCaja,
  salidaDeCaja,
} from '../../caja/salidas.ts';
import { adaptadorTabla, type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, leerEntero, numeroDe, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { cuitOpcional } from '../entrada.ts';
import { type Gasto, obtenerGasto } from './lista.ts';

/**
 * An expense paid in cash today comes out of the till. While that shift is open its movement follows the expense;
 * once it is closed the movement stays as it was counted. The movement in force, if any, is the one that it links to.
 */

export function crearGasto(db: Base, datos: Campos, autorId: number): Gasto {
  const gasto = validar(db, datos);
  return transaccion(db, () => {
    // The movement is made first because the row needs its id as the link. If a later step throws,
    // the transaction takes the movement back too.
    const salidaId = saleDeLaCaja(gasto) ? sacarDeLaCaja(db, gasto, autorId) : null;
    const ahora = new Date().toISOString();
    // The insert holds just a few columns; `escribir` fills in the rest, so creating and changing
    // share one list of fields.
    const { id } = ejecutar(
      db,
      sql`INSERT INTO gastos (fecha, importe_centavos, usuario_id, creado, actualizado)
          VALUES (${gasto.fecha}, ${gasto.importeCentavos}, ${autorId}, ${ahora}, ${ahora})`,
    );
    escribir(db, id, gasto, salidaId);
    // The null `gasto` tells `deshacerGasto` that there was nothing before, so it switches the
    // expense off instead of restoring a copy.
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'gasto',
      entidadId: id,
      descripcion: `Anotó un gasto de ${describir(gasto)}${salidaId ? ', pagado con plata de la caja' : ''}`,
      antes: { gasto: null },
    });
    return obtenerGasto(db, id);
  });
}

/** `datos` is the whole expense again. */
export function cambiarGasto(db: Base, id: number, datos: Campos, autorId: number): Gasto {
  return transaccion(db, () => {
    const anterior = obtenerGasto(db, id);
    const gasto = validar(db, datos);
    // Copied before anything is written, or the log would hold the new state and the undo would
    // restore nothing.
    const antes = copiar(db, id);
    const { salida } = antes;

    let salidaNuevaId: number | null = null;
    // A movement in force follows the expense. Without one, a new movement is made just when the
    // expense becomes cash of today; if it already was, editing it takes no more money out.
    if (salida?.activo) seguirAlGasto(db, salida, anterior, gasto);
    else if (saleDeLaCaja(gasto) && !saleDeLaCaja(anterior))
      salidaNuevaId = sacarDeLaCaja(db, gasto, autorId);
    // With no new movement the old link stays, even to one just switched off. Such a link doesn't
    // count as `enCaja`, which depends on the movement being in force.
    escribir(db, id, gasto, salidaNuevaId ?? salida?.id ?? null);

    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'gasto',
      entidadId: id,
      descripcion: `Cambió el gasto de ${describir(gasto)}`,
      antes: { ...antes, salidaNuevaId },
    });
    return obtenerGasto(db, id);
  });
}

/** `cajaCerrada`: its money stays out of a till that was counted already. */
export function quitarGasto(db: Base, id: number, autorId: number): { cajaCerrada: boolean } {
  return transaccion(db, () => {
    const gasto = obtenerGasto(db, id);
    // Must come before `apagar`: the copy has to show the movement as still in force for an undo
    // to switch it on again.
    const antes = copiar(db, id);
    const cajaCerrada = apagar(db, id, antes.salida);
    registrar(db, {
      usuarioId: autorId,
      accion: 'borrar',
      entidad: 'gasto',
      entidadId: id,
      descripcion: `Quitó el gasto de ${describir(gasto)}`,
      antes,
    });
    return { cajaCerrada };
  });
}

/** It writes over whatever was changed since, and goes ahead also when a shift was closed. */
export const deshacerGasto: Deshacedor = (db, { antes, entidadId }) => {
  const id = idDe(entidadId);
  const { gasto, salida } = campos(antes);
  // The movement linked now, not the one in the log: later changes may have replaced it, and it is
  // the one that holds the money today.
  const deAhora = copiar(db, id).salida;
  // With a copy of the row the expense goes back to it; without one the entry was a creation, and
  // undoing that means switching it off.
  const quedoComoEstaba = gasto
    ? restaurar(db, id, campos(gasto), campos(salida), deAhora)
    : apagar(db, id, deAhora);
  return quedoComoEstaba
    ? 'la caja de ese gasto ya se cerró: el movimiento de caja quedó como estaba'
    : undefined;
};

// --- What a request says -------------------------------------------------------------------------

type DatosGasto = Omit<Gasto, 'id' | 'enCaja' | 'usuario' | 'conArchivo'>;

const hoy = () => dentroDe(0);

function validar(db: Base, datos: Campos): DatosGasto {
  const fecha = leerFecha(datos.fecha);
  const importeCentavos = leerImporte(datos.importeCentavos);
  // An unknown id gives no row and isn't an error by itself: the expense has no category and then
  // needs `aQuien` or `detalle`. Whether the category is in use isn't asked, so an old expense can
  // be saved again with its own.
  const categoria = fila<{ id: number; nombre: string }>(
    db,
    sql`SELECT id, nombre FROM gasto_categorias WHERE id = ${idDe(datos.categoriaId)}`,
  );
  const cuit = cuitOpcional(datos.cuit, cuitInvalido);
  const aQuien = textoOpcional(datos.aQuien, 120);
  const detalle = textoOpcional(datos.detalle, 200);
  if (!categoria && !aQuien && !detalle) throw new ErrorUsuario('Elegí la categoría o escribí qué se pagó.');
  // An unknown or absent `medio` counts as cash, so with today's date the expense comes out of the
  // till.
  return {
    fecha,
    importeCentavos,
    medio: esClaveDe(MEDIOS_GASTO, datos.medio) ? datos.medio : 'efectivo',
    categoriaId: categoria?.id ?? null,
    categoria: categoria?.nombre ?? null,
    cuit,
    aQuien,
    detalle,
    comprobante: textoOpcional(datos.comprobante, 60),
  };
}

/**
 * Takes a full ISO moment as well, by its first ten characters. Days written year first sort as
 * text in date order, so a plain comparison with today is enough.
 */
function leerFecha(valor: unknown): string {
  const fecha = texto(valor).slice(0, 10);
  if (!esDia(fecha)) throw new ErrorUsuario('Elegí la fecha del gasto.');
  if (fecha > hoy()) {
    throw new ErrorUsuario(
      'La fecha no puede ser más adelante que hoy.',
      'Anotá el gasto el día que lo pagás.',
    );
  }
  return fecha;
}

function leerImporte(valor: unknown): number {
  // The range has no upper end here, so that an amount that is too large gets its own message
  // instead of "Escribí el importe."
  const centavos = leerEntero(valor, [1, Infinity], 'Escribí el importe.');
  if (centavos > IMPORTE_MAXIMO) throw new ErrorUsuario('El importe es demasiado grande. Revisalo.');
  return centavos;
}

const cuitInvalido = () =>
  new ErrorUsuario(
    'Revisá el CUIT.',
    'Son 11 números, por ejemplo 30-71234567-1. Si no lo tenés, dejalo vacío.',
  );

/** "$ 15.000,00 de luz (Cooperativa eléctrica)" */
function describir({ importeCentavos, categoria, aQuien, detalle }: DatosGasto): string {
  const deQue = categoria ? ` de ${categoria.toLocaleLowerCase(LOCALE)}` : '';
  const cual = aQuien ?? detalle;
  return `${formatearDinero(importeCentavos)}${deQue}${cual ? ` (${cual})` : ''}`;
}

// --- The till ------------------------------------------------------------------------------------

const saleDeLaCaja = (gasto: DatosGasto) => gasto.medio === 'efectivo' && gasto.fecha === hoy();

/**
 * For Luz, Cooperativa and Marzo it gives "Gasto: Luz: Cooperativa": the detail counts just when
 * there is no `aQuien`, and empty parts leave no stray colon. The cut keeps it within the length
 * allowed for a reason.
 */
const motivoDe = ({ categoria, aQuien, detalle }: DatosGasto) =>
  ['Gasto', categoria, aQuien ?? detalle].filter(Boolean).join(': ').slice(0, LARGO_MOTIVO);

function sacarDeLaCaja(db: Base, gasto: DatosGasto, autorId: number): number {
  return salidaDeCaja(db, gasto.importeCentavos, motivoDe(gasto), autorId);
}

/**
 * Called with a movement in force. In a closed shift it lets through changes that leave amount,
 * date and way of paying alone, without touching the movement's reason; others throw, which also
 * stops the write that would follow.
 */
function seguirAlGasto(db: Base, salida: SalidaDeCaja, anterior: Gasto, gasto: DatosGasto): void {
  const salioDeAhi = gasto.medio === anterior.medio && gasto.fecha === anterior.fecha;
  if (salida.cerrada) {
    if (salioDeAhi && gasto.importeCentavos === anterior.importeCentavos) return;
    throw new ErrorUsuario(
      'Ese gasto salió de una caja que ya se cerró.',
      'Podés cambiar la categoría o el detalle, pero no el importe, la fecha ni cómo se pagó.',
    );
  }
  // With another date or way of paying, the money didn't leave that till, so its movement goes off
  // instead of being corrected.
  if (!salioDeAhi) {
    apagarSalida(db, salida.id);
    return;
  }
  cambiarSalida(db, salida.id, comoElGasto(gasto));
}

/**
 * The keys are column names of the till's movements, as `cambiarSalida` receives them.
 */
const comoElGasto = (gasto: DatosGasto) => ({
  importe_centavos: gasto.importeCentavos,
  motivo: motivoDe(gasto),
});

// --- The row -------------------------------------------------------------------------------------

const TABLA = adaptadorTabla({
  nombreVisible: 'el gasto',
  tabla: 'gastos',
  columnas: [
    'fecha',
    'categoria_id',
    'a_quien',
    'cuit',
    'detalle',
    'comprobante',
    'importe_centavos',
    'medio',
    'caja_movimiento_id',
    'activo',
    'actualizado',
  ],
});

/**
 * Writes all these fields at once: a null clears what was there, the link included. `activo` isn't
 * among them, so it can't bring a removed expense back.
 */
function escribir(db: Base, id: number, gasto: DatosGasto, salidaId: number | null): void {
  ejecutar(
    db,
    sql`UPDATE gastos
        SET fecha = ${gasto.fecha}, categoria_id = ${gasto.categoriaId}, a_quien = ${gasto.aQuien}, cuit = ${gasto.cuit},
            detalle = ${gasto.detalle}, comprobante = ${gasto.comprobante}, importe_centavos = ${gasto.importeCentavos},
            medio = ${gasto.medio}, caja_movimiento_id = ${salidaId}, actualizado = ${new Date().toISOString()}
        WHERE id = ${id}`,
  );
}

/** The expense and its movement, as the log keeps them. */
function copiar(db: Base, id: number): { gasto: Campos | undefined; salida: SalidaDeCaja | undefined } {
  const gasto = TABLA.leer(db, id);
  return { gasto, salida: leerSalida(db, idDe(gasto?.caja_movimiento_id)) };
}

/** Gives whether a closed shift keeps its money. */
function apagar(db: Base, id: number, salida: SalidaDeCaja | undefined): boolean {
  ejecutar(db, sql`UPDATE gastos SET activo = 0, actualizado = ${new Date().toISOString()} WHERE id = ${id}`);
  // No movement, or one already off, means there is no money to give back, so no closed shift is
  // reported.
  if (!salida?.activo) return false;
  if (!salida.cerrada) apagarSalida(db, salida.id);
  return salida.cerrada === 1;
}

/** Writes a copy back. Gives whether a closed shift kept a movement from following. */
function restaurar(
  db: Base,
  id: number,
  gasto: Campos,
  copia: Campos,
  deAhora: SalidaDeCaja | undefined,
): boolean {
  // Money that a counted till is short of stays this expense's, and no older movement joins it.
  const contada = deAhora?.activo && deAhora.cerrada ? deAhora : undefined;
  // Say the copy links to movement 1, but movement 2 was made later and its shift closed: the row
  // gets its old fields back and the link stays on 2.
  const enlace = contada?.id ?? gasto.caja_movimiento_id;
  TABLA.escribir(
    db,
    id,
    { ...gasto, caja_movimiento_id: enlace, actualizado: new Date().toISOString() },
    true,
  );
  // Stopping here keeps the copy's movement off. Switching it on as well would take the same money
  // out twice.
  if (contada) return true;

  // In an open shift the present movement goes off first, even if it is the same one as in the
  // copy; the write below then sets it as the copy had it.
  if (deAhora?.activo) apagarSalida(db, deAhora.id);
  const deEntonces = leerSalida(db, idDe(copia.id));
  // The movement is read again because its shift may have closed since the copy was made. If there
  // was none, nothing held it back and the answer is false; if it is closed, it isn't touched and
  // the answer is true.
  if (!deEntonces || deEntonces.cerrada) return deEntonces !== undefined;
  // `activo` comes from the copy, so a movement that was off then stays off. Amount and reason
  // come from the expense just restored, which is why the row has to be written before this.
  cambiarSalida(db, deEntonces.id, {
    activo: numeroDe(copia.activo),
    ...comoElGasto(obtenerGasto(db, id)),
  });
  return false;
}
