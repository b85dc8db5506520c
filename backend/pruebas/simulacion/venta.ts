/*
 * Builds a random sale and rings it up. Lines are chosen first, then each wing adds its fields,
 * and the payments come last because they depend on what the sale costs. Some sales are a centavo
 * off on purpose.
 */
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import type { OpcionesVenta } from '#servidor/lib/ventas/contexto.ts';
import { CAJERO, cuantoSale, DUENO, vender } from '../ventas.ts';
import type { Tienda } from './ala.ts';
import { ALAS } from './alas/index.ts';
import { importe, medio, segunPeso, unaDeCada } from './elegir.ts';

const RENGLONES = ALAS.flatMap(({ enLaVenta }) => enLaVenta?.renglones ?? []);
const PAGOS = ALAS.flatMap(({ enLaVenta }) => enLaVenta?.pagos ?? []);

/** A sale made of the lines, the fields and the payments that the wings offer. */
export function venderAlAzar(tienda: Tienda, sinConexion = unaDeCada(tienda.uno, 13)): void {
  const { db, uno } = tienda;
  const opciones = { sinConexion, sinPromociones: sinConexion };
  const entrada: Campos = { items: elegirRenglones(tienda) };
  // Wings run in order, each seeing the fields of those before it, and a later one overwrites a
  // field of the same name.
  for (const { enLaVenta } of ALAS) Object.assign(entrada, enLaVenta?.campos?.(tienda, entrada));
  const permisos = sinConexion ? DUENO : uno([DUENO, DUENO, DUENO, CAJERO]);
  vender(db, { ...entrada, pagos: elegirPagos(tienda, entrada, opciones) }, { ...opciones, permisos });
}

function elegirRenglones(tienda: Tienda): Campos[] {
  const { uno } = tienda;
  const items = Array.from({ length: uno([1, 1, 2, 3, 5]) }, () => segunPeso(uno, RENGLONES).elegir(tienda));
  // Now and then somebody passes the same thing twice.
  return unaDeCada(uno, 4) ? [...items, uno(items)] : items;
}

/** None, or some that make up the total, also by the same account, voucher or deposit twice. */
function elegirPagos(tienda: Tienda, entrada: Campos, opciones: OpcionesVenta): Campos[] {
  const { db, uno } = tienda;
  const cuantos = uno([0, 1, 1, 2, 3]);
  if (cuantos === 0) return [];
  const posibles = PAGOS.filter((pago) => pago.si?.(entrada) ?? true);
  let falta = Math.max(0, cuantoSale(db, entrada, opciones));
  const elegidos = Array.from({ length: cuantos }, () => {
    // With 1000 owed, a draw of 300 leaves 700; if the next takes all 700, a third gets 0 and is
    // filtered out.
    const importeCentavos = Math.min(falta, uno([falta, importe(uno)]));
    falta -= importeCentavos;
    return { ...segunPeso(uno, posibles).elegir(tienda, entrada), importeCentavos };
  }).filter((p) => p.importeCentavos > 0);
  const centavoErrado = unaDeCada(uno, 16) ? uno([1, -1]) : 0;
  const resto = {
    medio: medio(uno),
    importeCentavos: falta + centavoErrado,
    recibidoCentavos: importe(uno),
    cuotas: 6,
  };
  // The last payment carries whatever is still owed, even 0, so the sum matches the price unless
  // the stray centavo was added.
  return [...elegidos, resto];
}
