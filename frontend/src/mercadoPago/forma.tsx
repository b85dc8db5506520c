import { tipoDeCobro } from '#shared/mercadoPago.ts';
import { sinConexion } from '@/api/cliente.ts';
import { useCelda } from '@/celda.ts';
import { diferido } from '@/componentes/diferido.tsx';
import { calcularPago, type Tarifas } from '@/pantallas/vender/cuentas/sumas.ts';
import type { Cobrando, FormaDePago } from '@/pantallas/vender/formas.ts';
import type { Pasos } from '@/pantallas/vender/pasos.ts';

const Nota = diferido(() => import('./Nota.tsx'));

const seguirCobro = async () => (await import('./cobro.tsx')).seguirCobro();

export const mercadoPago: Pasos = { pagoEnCamino: ({ porMercadoPago }) => porMercadoPago && seguirCobro };

/** What the connected account changes in the chosen way to pay: a QR, and cards where this till has its Point. */
export function useMercadoPago(cobro: Cobrando, tarifas: Tarifas): Partial<FormaDePago> {
  const { pago, botonDe, esperar } = cobro;
  const sinPrincipal = useCelda(sinConexion);
  // A sale that is entered again was paid already.
  const cuenta = cobro.venta.deNuevo ? undefined : tarifas.mercadoPago;
  const tipo = tipoDeCobro(pago.medio);
  if (!cuenta?.conectado || !tipo || (tipo === 'point' && !cuenta.tarjetasConPoint)) return {};

  const nota = <Nota cobro={cobro} tarifas={tarifas} tipo={tipo} sinPrincipal={sinPrincipal} />;
  if (sinPrincipal) return { nota };
  const { cobradoCentavos } = calcularPago(pago, tarifas);
  const cobrar = async () => (await import('./cobro.tsx')).empezarCobro(pago, cobradoCentavos);
  return { nota, enviar: { ...botonDe('Cobrar', pago), hacer: () => esperar(cobrar) } };
}
