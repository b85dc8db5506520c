/*
 * Plays one day of the shop: it draws how many things happen and when, then runs them in order of
 * time with the clock set to each. Plain sales and the happenings of the shop's parts share one
 * agenda, so later ones find what earlier ones stored. Opening comes before all of it and closing
 * after, within one transaction.
 */
import { transaccion } from '#servidor/db/sql.ts';
import type { Suceso } from './ala.ts';
import type { Tienda } from './tienda.ts';
import { vender } from './venta.ts';

export interface Dia {
  abre: number;
  cierra: number;
  /** The hours between the two at which the shop is open. */
  tramos: readonly Tramo[];
  ventas: number;
  /** The day that the example ends in is still going on: its till stays open. */
  sigue: boolean;
}

export interface Tramo {
  desde: number;
  hasta: number;
}

export function vivirDia(t: Tienda, dia: Dia, ponerReloj: (instante: number) => void): void {
  const agenda = [...repetir(vender, dia.ventas), ...sucesosDeHoy(t, dia.ventas)]
    .map((hacer) => ({ instante: elegirInstante(t, dia), hacer }))
    .sort((a, b) => a.instante - b.instante);

  transaccion(t.db, () => {
    ponerReloj(dia.abre);
    for (const ala of t.alas) ala.alAbrir?.(t);
    for (const { instante, hacer } of agenda) {
      ponerReloj(instante);
      hacer(t);
    }
    ponerReloj(dia.cierra);
    // The last day skips the closing steps, which leaves its till open.
    if (!dia.sigue) for (const ala of t.alas) ala.alCerrar?.(t);
  });
}

function sucesosDeHoy({ alas, azar, funciones, negocio }: Tienda, ventas: number): Suceso['hacer'][] {
  const { cuenta = 0 } = negocio.pagan;
  // The sales expected on account, by weight: with 6, 3 and 1 for cuenta, 100 sales give 10.
  const fiadas = (ventas * cuenta) / Object.values(negocio.pagan).reduce((suma, peso) => suma + peso, 0);
  // Adding chance before rounding down keeps the average right: 0.6 happens once on 60 % of days,
  // and 2.3 gives two or three.
  return alas
    .flatMap(({ sucesos }) => sucesos)
    .filter(({ si }) => !si || funciones.has(si))
    .flatMap(({ hacer, porDia = 0, porVenta = 0, porFiado = 0 }) =>
      repetir(hacer, Math.floor(porDia + porVenta * ventas + porFiado * fiadas + azar.numero())),
    );
}

const repetir = (hacer: Suceso['hacer'], veces: number) => Array<Suceso['hacer']>(veces).fill(hacer);

/** People come all day long, and most of them at certain hours. */
function elegirInstante({ azar, negocio }: Tienda, { abre, tramos }: Dia): number {
  const pico = new Date(abre).setHours(azar.elegir(negocio.picos), 30) + azar.campana() * 3_600_000;
  const estaAbierto = tramos.some(({ desde, hasta }) => pico >= desde && pico < hasta);
  if (estaAbierto && azar.pasa(0.6)) return Math.round(pico);

  // Otherwise any open moment is equally likely: with stretches of 4 and 5 hours, a draw of 6
  // falls 2 hours into the second.
  let resto = azar.numero() * tramos.reduce((suma, { desde, hasta }) => suma + hasta - desde, 0);
  for (const { desde, hasta } of tramos) {
    if (resto < hasta - desde) return Math.round(desde + resto);
    resto -= hasta - desde;
  }
  return abre;
}
