/*
 * Runs the till of the example, from opening the shift to counting it at closing time. In between,
 * cash is withdrawn, phone top-ups are charged and some card payments are turned into instalments.
 * The amount that cerrarTurno leaves in the drawer is what abrirTurno starts from next time.
 * Amounts are in centavos, and efectivoEnCaja is the figure that withdrawals, the closing count
 * and the purchases wing rely on.
 */
import {
  abrirCaja,
  cajaAbierta,
  cerrarCaja,
  dejadoAnterior,
  movimientoCaja,
} from '#servidor/lib/caja/caja.ts';
import { cobrarRecarga, guardarRecargas, leerRecargas } from '#servidor/lib/caja/cobros.ts';
import { guardarCuotas, leerCuotas } from '#servidor/lib/caja/cuotas.ts';
import { guardarMediosPago } from '#servidor/lib/caja/medios.ts';
import { resumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { listaDe } from '#servidor/lib/nucleo/entrada.ts';
import { BILLETES } from '#shared/ventas.ts';
import type { Ala } from '../ala.ts';
import { quienPuede, type Tienda } from '../tienda.ts';

export const CAJA: Ala = {
  preparar: configurarCobros,
  alAbrir: abrirTurno,
  sucesos: [
    { hacer: retirarEfectivo, porDia: 0.6 },
    { hacer: recargar, porVenta: 0.05, si: 'recargas_servicios' },
  ],
  enLaVenta: pagarEnCuotas,
  alCerrar: cerrarTurno,
};

function configurarCobros({ db, funciones }: Tienda): void {
  if (funciones.has('recargo_medio_pago')) guardarMediosPago(db, [{ id: 'credito', recargo: 10 }], funciones);
  if (funciones.has('precio_cuotas')) {
    guardarCuotas(db, [
      { cuotas: 3, recargo: 12 },
      { cuotas: 6, recargo: 25 },
    ]);
  }
  if (funciones.has('recargas_servicios')) guardarRecargas(db, { ...leerRecargas(db), comision: 3 });
}

export function abrirTurno(t: Tienda): void {
  // Without an earlier closing to go by, the drawer starts with 20,000 pesos.
  abrirCaja(t.db, { inicialCentavos: dejadoAnterior(t.db) ?? 2_000_000 }, quienPuede(t, 'caja').id);
}

function retirarEfectivo(t: Tienda): void {
  // Takes 60 percent, rounded down to tens of thousands of pesos: 4,800,000 centavos give
  // 2,880,000 and then 2,000,000. A drawer with little in it gives 0, and nothing is withdrawn.
  const importeCentavos = Math.floor((efectivoEnCaja(t) * 0.6) / 1_000_000) * 1_000_000;
  if (importeCentavos <= 0) return;
  const motivo = t.azar.elegir(['Retiro del dueño', 'Depósito en el banco', 'A la caja fuerte']);
  movimientoCaja(t.db, { tipo: 'retiro', importeCentavos, motivo }, t.dueno.id);
}

function recargar(t: Tienda): void {
  const { azar, db, funciones } = t;
  cobrarRecarga(
    db,
    funciones,
    {
      empresa: azar.elegir(leerRecargas(db).empresas),
      referencia: `11${azar.entre(20_000_000, 69_999_999)}`,
      medio: 'efectivo',
      importeCentavos: azar.elegir([1000, 2000, 3000, 5000, 10_000]) * 100,
    },
    quienPuede(t, 'caja').id,
  );
}

/** Most of those who pay it all by credit card. */
function pagarEnCuotas({ azar, db, funciones }: Tienda, { pagos }: Campos): Campos {
  const [pago, otro] = listaDe(pagos);
  // A second payment rules instalments out, since the one returned here replaces the whole list.
  const enCuotas = pago?.medio === 'credito' && !otro && funciones.has('precio_cuotas') && azar.pasa(0.6);
  return enCuotas ? { pagos: [{ ...pago, cuotas: azar.elegir(leerCuotas(db)).cuotas }] } : {};
}

export function cerrarTurno(t: Tienda): void {
  const { azar, db } = t;
  const esperado = Math.max(0, efectivoEnCaja(t));
  // Seven closings in ten match exactly; the others are off by an amount in pesos, turned into
  // centavos.
  const diferencia = azar.pasa(0.7) ? 0 : azar.elegir([-500, -200, -100, 50, 100, 300, -1000, -2500]) * 100;
  const contado = Math.max(0, esperado + diferencia);
  // The count is given either note by note or as one sum. At most 30,000 pesos stay for the next
  // shift, and the note about counting twice goes only with the 1,000 and 2,500 peso shortages, as
  // 500 is exactly the limit.
  cerrarCaja(
    db,
    {
      ...(azar.pasa(0.7) ? { billetes: enBilletes(contado) } : { contadoCentavos: contado }),
      contadoUsdCentavos: turno(t)?.dolares?.esperadoCentavos,
      dejadoCentavos: Math.min(contado, 3_000_000),
      ...(diferencia < -50_000 && { notas: 'Se contó dos veces.' }),
    },
    quienPuede(t, 'caja').id,
  );
}

function turno({ db }: Tienda) {
  const caja = cajaAbierta(db);
  return caja && resumenCaja(db, caja.id);
}

/**
 * With no till open this is 0, so callers see an empty drawer and not an error.
 */
export const efectivoEnCaja = (t: Tienda) => turno(t)?.efectivoEsperadoCentavos ?? 0;

function enBilletes(centavos: number): Record<string, number> {
  let queda = centavos;
  const conteo: Record<string, number> = {};
  // Notes are in pesos and queda in centavos, hence the 100. With a note of 1,000, 234,550
  // centavos give 2 and leave 34,550 for the next ones; what no note covers ends up in monedas.
  for (const billete of BILLETES) {
    conteo[billete] = Math.floor(queda / (billete * 100));
    queda %= billete * 100;
  }
  return { ...conteo, monedas: queda };
}
