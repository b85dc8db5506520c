/*
 * Connects Mercado Pago charges to the selling screen: steps in the life of a sale, a notice under
 * the buyer, warnings for money that doesn't go back by itself, and a hook that alters the chosen
 * way to pay. The stored ids in `dejados` and `sinTerminar` tie the steps together, as they are
 * kept apart from the sale's own payments. Code that starts, follows or cancels a charge is
 * imported only when it runs.
 */
import { tipoDeCobro } from '#shared/mercadoPago.ts';
import { sinConexion } from '@/nucleo/api/cliente.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import type { Pago } from '@/ventas/vender/cuentas/borrador.ts';
import { calcularPago, type Tarifas } from '@/ventas/vender/cuentas/sumas.ts';
import type { Cobrando, FormaDePago } from '@/ventas/vender/formas.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';
import { dejados, sinTerminar } from './recordados.ts';
import { cobroDe } from './reglas.ts';

const Nota = diferido(() => import('./Nota.tsx'));
const AvisarSueltos = diferido(() => import('./AvisarSueltos.tsx'));

const seguirCobro = async () => (await import('./cobro.tsx')).seguirCobro();

export const mercadoPago: Pasos = {
  pagoEnCamino: ({ porMercadoPago }) => porMercadoPago && seguirCobro,
  // Adds to the ids already there, so several sales can be on hold at once. `ponerAlDia` takes
  // them out again when a sale has those payments.
  alDejarEnEspera: ({ pagos }) => dejados.poner([...dejados.leer(), ...cobrosDe(pagos)]),
  async ponerAlDia({ porMercadoPago, pagos }) {
    const suyos = cobrosDe(pagos);
    dejados.poner(dejados.leer().filter((id) => !suyos.includes(id)));
    // With 7 and 9 unfinished and the sale waiting on 9, only 7 is cancelled. If the sale waits on
    // no charge, or on one that has no id yet, both are.
    for (const id of sinTerminar.leer().filter((otro) => otro !== porMercadoPago?.cobroId)) {
      (await import('./cancelar.ts')).cancelarOlvidado(id);
    }
  },
  partes: { bajoElComprador: Sueltos },
};

/**
 * A payment without a charge id becomes an empty list, which `flatMap` drops, so the result holds
 * numbers only.
 */
const cobrosDe = (pagos: readonly Pago[]) => pagos.flatMap((pago) => cobroDe(pago) ?? []);

function Sueltos({ venta, config }: Lugares['bajoElComprador']) {
  const sinPrincipal = useCelda(sinConexion);
  return config.mercadoPago?.conectado && !sinPrincipal && <AvisarSueltos venta={venta} />;
}

/** Taking a payment out of a sale gives nobody their money back. */
export function avisarSinDevolver(quitados: readonly Pago[]): void {
  if (!quitados.some((pago) => cobroDe(pago) !== undefined)) return;
  avisar('Lo que el cliente pagó por Mercado Pago no se le devolvió.', {
    detalle:
      'Se puede usar en una venta de ese importe o más. Si no, devolvéselo desde la app de Mercado Pago.',
    falla: true,
  });
}

/** Money that a return sends out of the till is only written down. */
export const reintegroAMano = (medio: string, { mercadoPago: cuenta }: Tarifas) =>
  cuenta?.conectado && (medio === 'qr' || (cuenta.point && tipoDeCobro(medio)))
    ? ' Mercado Pago no se lo devuelve solo: hacelo desde su app.'
    : '';

/** What the connected account changes in the chosen way to pay: a QR, and cards where this till has its Point. */
export function useMercadoPago(cobro: Cobrando, tarifas: Tarifas): Partial<FormaDePago> {
  const { pago, botonDe, esperar } = cobro;
  const sinPrincipal = useCelda(sinConexion);
  // A sale that is entered again was paid already.
  const cuenta = cobro.venta.deNuevo ? undefined : tarifas.mercadoPago;
  const tipo = tipoDeCobro(pago.medio);
  if (!cuenta?.conectado || !tipo || (tipo === 'point' && !cuenta.tarjetasConPoint)) return {};

  const nota = <Nota cobro={cobro} tarifas={tarifas} tipo={tipo} sinPrincipal={sinPrincipal} />;
  // Without the connection the note is still shown, but no `enviar` is given, so no charge can be
  // started from here.
  if (sinPrincipal) return { nota };
  const { cobradoCentavos } = calcularPago(pago, tarifas);
  const enCamino = { pago, importeCentavos: cobradoCentavos, conCartel: cuenta.modo !== 'pantalla' };
  const cobrar = async () => (await import('./cobro.tsx')).empezarCobro(enCamino);
  return { nota, enviar: { ...botonDe('Cobrar', pago), hacer: () => esperar(cobrar, pago) } };
}
