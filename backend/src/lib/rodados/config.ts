import { texto } from '#shared/formato.ts';
import {
  convertirSiSePuede,
  LARGO_TEXTOS_RODADOS,
  type Moneda,
  TEXTOS_RODADOS_POR_DEFECTO,
  type TextosRodados,
} from '#shared/rodados.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, sql, transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, leerEntero, notaOpcional, numeroDe } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { conCambios, hoy } from './entrada.ts';

/** The dealership's settings: the day's quote, the texts of its papers, and when a unit has waited too long. */

export interface ConfigRodados {
  cotizacion: Cotizacion | null;
  textos: TextosRodados;
  diasAviso: number;
}

export function configRodados(db: Base): ConfigRodados {
  return { cotizacion: cotizacionDolar(db), textos: textosRodados(db), diasAviso: diasAvisoStock(db) };
}

export interface Cotizacion {
  /** Pesos for a dollar. */
  valor: number;
  fecha: string;
}

/** The last one stored, however old. A sale keeps its own: that of its last payment, or of its contract's day. */
export function cotizacionDolar(db: Base): Cotizacion | null {
  const { valor, fecha } = campos(leerAjuste(db, 'rodados_cotizacion'));
  return typeof valor === 'number' && valor > 0 ? { valor, fecha: texto(fecha) } : null;
}

/** As the day's. The sales whose contract is of today go by it too: what was typed wrong is put right. */
export function guardarCotizacion(db: Base, escrita: unknown): Cotizacion {
  return transaccion(db, () => {
    const cotizacion = anotarCotizacion(db, escrita);
    ejecutar(
      db,
      sql`UPDATE operaciones SET cotizacion = ${cotizacion.valor}
          WHERE boleto_fecha = ${cotizacion.fecha} OR (cotizacion IS NULL AND boleto_fecha IS NOT NULL)`,
    );
    return cotizacion;
  });
}

/** That of a payment, which other sales have nothing to do with. */
export function anotarCotizacion(db: Base, escrita: unknown): Cotizacion {
  const pesos = numeroDe(escrita);
  const cotizacion = { valor: Math.round(pesos * 100) / 100, fecha: hoy() };
  if (!(cotizacion.valor > 0 && pesos <= 1_000_000)) {
    throw new ErrorUsuario('Revisá la cotización.', 'Cuántos pesos vale un dólar, por ejemplo 1.250.');
  }
  guardarAjuste(db, 'rodados_cotizacion', cotizacion);
  return cotizacion;
}

/** At the quote of then, or else the day's, for an amount that can't be done without. */
export function convertirAlDia(
  db: Base,
  centavos: number,
  de: Moneda,
  a: Moneda,
  deEntonces?: number | null,
): number {
  const convertido = convertirSiSePuede(centavos, de, a, deEntonces ?? cotizacionDolar(db)?.valor);
  if (convertido !== null) return convertido;
  throw new ErrorUsuario('Falta la cotización del dólar.', 'Cargá la del día y probá de nuevo.');
}

function textosRodados(db: Base): TextosRodados {
  return leerTextos(campos(leerAjuste(db, 'rodados_textos')));
}

/** A text that doesn't come stays; one that comes empty goes back to its default. */
export function guardarTextosRodados(db: Base, datos: Campos, autorId: number): TextosRodados {
  return transaccion(db, () => {
    const textos = leerTextos(conCambios(textosRodados(db), datos));
    guardarAjuste(db, 'rodados_textos', textos);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'configuracion',
      descripcion: 'Cambió los textos del boleto y los recibos',
    });
    return textos;
  });
}

function leerTextos(escritos: Campos): TextosRodados {
  const leer = (cual: keyof TextosRodados) =>
    notaOpcional(escritos[cual], LARGO_TEXTOS_RODADOS[cual]) ?? TEXTOS_RODADOS_POR_DEFECTO[cual];
  return { boleto: leer('boleto'), sena: leer('sena'), entrega: leer('entrega') };
}

export function diasAvisoStock(db: Base): number {
  const dias = leerAjuste(db, 'rodados_dias_aviso');
  return typeof dias === 'number' ? dias : 60;
}

export function guardarDiasAviso(db: Base, valor: unknown): number {
  const dias = leerEntero(valor, [7, 720], 'Revisá los días.', 'Entre 7 y 720.');
  guardarAjuste(db, 'rodados_dias_aviso', dias);
  return dias;
}
