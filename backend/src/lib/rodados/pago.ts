import type { Funcion } from '#shared/funciones.ts';
import { convertir, loQueCubre, type Moneda } from '#shared/rodados.ts';
import type { Base } from '../../db/conexion.ts';
import { type CobroNuevo, type MedioCobro, registrarCobro, validarCobro } from '../caja/cobros.ts';
import { type Campos, numeroDe } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { anotarCotizacion } from './config.ts';
import { ahora, moneda } from './entrada.ts';

/** Money in either currency for a debt in either: an operation's or a plan's. */

export interface Pago {
  medio: MedioCobro;
  moneda: Moneda;
  importe: number;
  /** null when no side is in dollars. */
  cotizacion: number | null;
  /** In the debt's currency. */
  equivalente: number;
  enPesos: number;
}

/** By how much, in the debt's currency, a payment may miss what is owed: nobody gives change in centavos. */
export const TOLERANCIA = 100;

export const monedaPermitida = (funciones: ReadonlySet<Funcion>, valor: unknown): Moneda =>
  funciones.has('moneda_dolar') ? moneda(valor) : 'ARS';

export interface Deuda {
  moneda: Moneda;
  /** The amounts that would settle it, or one instalment after another. */
  saldan: readonly number[];
}

/**
 * `datos` is {medio, moneda, importeCentavos, cotizacion}. Its quote becomes the day's, so it is called inside the
 * payment's transaction.
 */
export function validarPago(
  db: Base,
  funciones: ReadonlySet<Funcion>,
  datos: Campos,
  { moneda: deuda, saldan }: Deuda,
): Pago {
  const recibida = monedaPermitida(funciones, datos.moneda);
  const { medio, importe } = validarCobro(db, funciones, datos.medio ?? 'efectivo', datos.importeCentavos);
  const cotizacion = recibida === 'USD' || deuda === 'USD' ? tomarCotizacion(db, datos.cotizacion) : null;
  const enPesos = convertir(importe, recibida, 'ARS', cotizacion);
  // The till adds dollars up as pesos, and its ceiling holds for those too.
  if (recibida === 'USD') validarCobro(db, funciones, medio, enPesos);
  const equivalente = loQueCubre(importe, recibida, deuda, cotizacion, saldan) ?? 0;
  return { medio, moneda: recibida, importe, cotizacion, equivalente, enPesos };
}

/** What gives a stored payment back: exactly what it brought in, at its own quote. */
export function pagoDevuelto(
  pago: Pick<Pago, 'medio' | 'moneda' | 'cotizacion'> & {
    importeCentavos: number;
    equivalenteCentavos: number;
  },
): Pago {
  const { medio, moneda: recibida, cotizacion, importeCentavos: importe, equivalenteCentavos } = pago;
  const enPesos = convertir(importe, recibida, 'ARS', cotizacion);
  return { medio, moneda: recibida, importe, cotizacion, equivalente: equivalenteCentavos, enPesos };
}

function tomarCotizacion(db: Base, escrita: unknown): number {
  const cotizacion = numeroDe(escrita);
  if (!(Number.isFinite(cotizacion) && cotizacion > 0)) {
    throw new ErrorUsuario(
      'Escribí la cotización del dólar.',
      'Cuántos pesos vale un dólar hoy, por ejemplo 1.250.',
    );
  }
  anotarCotizacion(db, cotizacion);
  return cotizacion;
}

/** Books it in the till, and gives the columns that an operation's payment and a plan's receipt keep of it. */
export function pasarPorCaja(
  db: Base,
  pago: Pago,
  cobro: Pick<CobroNuevo, 'tipo' | 'refId' | 'concepto'>,
  autorId: number,
) {
  const signo = cobro.tipo === 'unidad_devolucion' ? -1 : 1;
  const plata = {
    medio: pago.medio,
    importe: signo * pago.enPesos,
    moneda: pago.moneda,
    importeMoneda: signo * pago.importe,
    cotizacion: pago.cotizacion ?? undefined,
  };
  return {
    fecha: ahora(),
    medio: pago.medio,
    moneda: pago.moneda,
    importe_centavos: pago.importe,
    cotizacion: pago.cotizacion,
    equivalente_centavos: pago.equivalente,
    cobro_id: registrarCobro(db, { ...cobro, ...plata }, autorId),
    usuario_id: autorId,
  };
}
