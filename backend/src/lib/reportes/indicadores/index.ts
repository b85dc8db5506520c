/*
 * Gathers all the indicators of a period into one object, asking for each block only if the
 * business has the function it belongs to. The articles sold are read once and shared by the
 * general block and the clothing one. Blocks are worked out in turn, all over the same `momento`.
 */
import type { Funcion } from '#shared/funciones.ts';
import type { Base } from '../../../db/conexion.ts';
import { enUnMomento } from '../../nucleo/momento.ts';
import { articulosDelPeriodo } from '../desglose.ts';
import { type Cuentas, cuentas } from './cuentas.ts';
import { type Distribuidora, distribuidora } from './distribuidora.ts';
import { type Generales, generales } from './generales.ts';
import {
  type CajaVendida,
  cajas,
  type Presupuestos,
  type PromocionAplicada,
  presupuestos,
  promociones,
  type Ropa,
  ropa,
} from './mostrador.ts';
import { type Taller, taller } from './taller.ts';

/** The questions behind a period's sales. A block is null when the business lacks it or it has nothing to show. */
export interface Indicadores {
  generales: Generales;
  /**
   * Takes only the present moment, so it stays the same whichever period is chosen.
   */
  cuentas: Cuentas | null;
  distribuidora: Distribuidora | null;
  /**
   * Not tied to any function: it is null by itself unless more than one register sold.
   */
  cajas: CajaVendida[] | null;
  promociones: PromocionAplicada[] | null;
  taller: Taller | null;
  ropa: Ropa | null;
  presupuestos: Presupuestos | null;
}

export function indicadores(
  db: Base,
  desde: string,
  hasta: string,
  funciones: ReadonlySet<Funcion>,
): Promise<Indicadores> {
  const periodo = { desde, hasta };
  const hay = (funcion: Funcion) => funciones.has(funcion);
  return enUnMomento(db, async (momento) => {
    const articulos = await articulosDelPeriodo(momento, periodo);
    // A function that is off gives null without querying. One that is on can still give null when
    // its block finds nothing, so a null doesn't tell which of the two it was.
    return {
      generales: await generales(momento, periodo, articulos),
      cuentas: hay('cuenta_corriente') || hay('fiado') ? await cuentas(momento) : null,
      distribuidora: hay('pedidos') ? await distribuidora(momento, periodo, hay('envases')) : null,
      cajas: await cajas(momento, periodo),
      promociones: hay('promociones') ? await promociones(momento, periodo) : null,
      taller: hay('ordenes_trabajo') ? await taller(momento, periodo) : null,
      ropa: hay('variantes') ? await ropa(momento, articulos) : null,
      presupuestos: hay('presupuestos') ? presupuestos(momento, periodo) : null,
    };
  });
}
