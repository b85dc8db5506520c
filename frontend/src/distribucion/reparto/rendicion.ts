/*
 * Holds the arithmetic and the conversions behind the form that settles a stop. The form starts
 * from the driver's report or from defaults, is edited as a Rendicion, and is turned into the
 * request body when it is sent. Meanwhile the same Rendicion gives what the goods add to the
 * account and what was collected. An empty field is null, which the sums count as zero.
 */
import type { Parada } from '#servidor/lib/distribucion/reparto/ficha.ts';
import type { MedioReparto, MotivoDevolucion, ResultadoParada } from '#shared/distribuidora.ts';
import { redondear } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { entero } from '#shared/ventas.ts';
import { type ChequeEscrito, chequeNuevo } from '@/caja/CamposCheque.tsx';

/** A stop's settlement as its form holds it. */

export interface Vuelta {
  itemId: number;
  cantidad: number | null;
  motivo: MotivoDevolucion;
}

export interface Rendicion {
  resultado: ResultadoParada;
  /** At least one for each line. */
  vuelven: readonly Vuelta[];
  /** Why nothing was delivered. */
  motivo: MotivoDevolucion;
  reprogramar: boolean;
  efectivo: number | null;
  transferencia: number | null;
  cheques: readonly ChequeEscrito[];
  /** By kind. */
  envases: Readonly<Record<number, number | null>>;
  notas: string;
  /** The driver's report that it starts from. */
  vista: string | null;
}

/** Starts from what the driver noted, if anything. */
export function rendicionDe({ informe, items, cliente, ventaAnulada, vacios = [] }: Parada): Rendicion {
  const cobros = informe?.cobros ?? [];
  // Adds up the payments of one kind. A sum of 0 becomes null, so the field starts empty and not
  // with a zero.
  const en = (medio: MedioReparto) =>
    sumarPor(cobros, (c) => (c.medio === medio ? c.importeCentavos : 0)) || null;
  return {
    resultado: informe?.resultado ?? (ventaAnulada ? 'no_entregado' : 'entregado'),
    vuelven: items.flatMap(({ id: itemId }): Vuelta[] => {
      const anotadas = informe?.vuelven?.filter((v) => v.itemId === itemId) ?? [];
      // An item with several noted returns keeps a row for each; one with none gets a blank row to
      // type in.
      return anotadas.length > 0 ? anotadas : [{ itemId, cantidad: null, motivo: 'no_quiso' }];
    }),
    motivo: informe?.motivo ?? 'cerrado',
    reprogramar: !ventaAnulada,
    efectivo: en('efectivo'),
    transferencia: en('transferencia'),
    cheques: cobros
      .filter((c) => c.medio === 'cheque')
      .map(({ cheque, importeCentavos }) => ({ ...chequeNuevo(cliente), ...cheque, importeCentavos })),
    envases: Object.fromEntries(vacios.map((v) => [v.envaseId, v.saldo])),
    notas: informe?.notas ?? '',
    vista: informe?.fecha ?? null,
  };
}

/** As the service takes it. */
export function entradaDe({
  resultado,
  vuelven,
  motivo,
  reprogramar,
  efectivo,
  transferencia,
  cheques,
  envases,
  notas,
  vista,
}: Rendicion) {
  // A stop where nothing was delivered sends one reason and no items, whatever the rows hold.
  // Object.entries makes the container ids strings.
  return {
    resultado,
    vuelven: resultado === 'no_entregado' ? [{ motivo }] : vuelven,
    reprogramar,
    cobros: [
      { medio: 'efectivo', importeCentavos: efectivo },
      { medio: 'transferencia', importeCentavos: transferencia },
      ...cheques.map((cheque) => ({ medio: 'cheque', cheque })),
    ],
    envases: Object.entries(envases).map(([envaseId, cantidad]) => ({ envaseId, cantidad })),
    notas,
    vista,
  };
}

/** What the stop's goods add to the account once the returns are credited, each at its rounded unit price. */
export function seQueda({ resultado, vuelven }: Rendicion, { items, ventaAnulada }: Parada): number {
  if (resultado === 'no_entregado' || ventaAnulada) return 0;
  return sumarPor(items, ({ id, cantidad, devuelto, totalCentavos }) => {
    const suyas = resultado === 'parcial' ? vuelven.filter((v) => v.itemId === id) : [];
    const cantidades = [devuelto, ...suyas.map((v) => v.cantidad ?? 0)];
    // Everything came back, so nothing is left to charge. Without this, 3 units for 1000 would be
    // credited at 333 each and leave 1 centavo owing; with 1 unit back, 1000 - 333 = 667 stays.
    if (redondear(sumarPor(cantidades, (c) => c)) >= cantidad) return 0;
    return Math.max(
      0,
      totalCentavos - sumarPor(cantidades, (c) => entero(entero(totalCentavos / cantidad) * c)),
    );
  });
}

export function cobrado({ efectivo, transferencia, cheques }: Rendicion): number {
  return (efectivo ?? 0) + (transferencia ?? 0) + sumarPor(cheques, (c) => c.importeCentavos ?? 0);
}
