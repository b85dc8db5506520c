/*
 * Connects vouchers to the sale in progress. A code read at the counter becomes an advance on the
 * draft, advances already there are checked again against the server, and the finished sale shows
 * what its vouchers have left. The first two go through usarVale, which throws when a voucher
 * can't be spent.
 */
import { Alert } from '@mantine/core';
import type { Vale } from '#servidor/lib/ventas/vales.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { CON_VALES } from '#shared/funciones/grupos.ts';
import { valesConSaldo } from '@/caja/venta/cuentas.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import { conAnticipo } from '@/ventas/vender/cuentas/borrador.ts';
import { leer, siNoEsta } from '@/ventas/vender/mostrador/cola.ts';
import { cambiar } from '@/ventas/vender/mostrador/estado.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';

export const vales: Pasos = {
  async tomarCodigo(codigo) {
    // The apostrophe is accepted because a reader set to a US keyboard types it for the hyphen
    // under a Spanish layout. It is dropped before the lookup: AB12'CD34 is asked for as AB12CD34.
    if (!tiene(...CON_VALES) || !/^[a-z\d]{4}[-']?[a-z\d]{4}$/i.test(codigo)) return false;
    const vale = await leer<Vale>(`/vales/consultar/${codigo.replace("'", '')}`).catch(siNoEsta);
    if (vale) usarVale(vale, cambiar);
    // False only when no voucher has the code. One that exists but can't be used has already
    // thrown in usarVale.
    return vale !== undefined;
  },
  async ponerAlDia({ anticipos }) {
    // The filter makes a list of its own, so advances can leave the draft during the loop.
    for (const usado of anticipos.filter(({ medio }) => medio === 'vale')) {
      const vale = await leer<Vale>(`/vales/consultar/${usado.codigo}`).catch(siNoEsta);
      try {
        if (vale) usarVale(vale, cambiar);
      } catch (error) {
        // Only the voucher that was refused goes, and the loop continues with the others. The list
        // is filtered from the current draft, which may have changed during the wait.
        cambiar((b) => ({ ...b, anticipos: b.anticipos.filter(({ codigo }) => codigo !== usado.codigo) }));
        avisarFalla(error);
      }
    }
  },
  partes: { bajoLoCobrado: SusVales },
};

/** `cambiarla` is the way into the sale that it is for. */
export function usarVale(
  { codigo, activo, vence, vencido, saldoCentavos }: Vale,
  cambiarla: typeof cambiar,
): void {
  if (!activo) throw new ErrorApi(`El vale ${codigo} está anulado.`);
  if (vencido) throw new ErrorApi(`El vale ${codigo} venció el ${formatearDia(vence ?? '')}.`);
  if (saldoCentavos <= 0) throw new ErrorApi(`El vale ${codigo} ya se usó.`);
  // The whole balance is handed over, not the part that this sale needs.
  cambiarla((b) => conAnticipo(b, { medio: 'vale', codigo, nombre: `Vale ${codigo}`, saldoCentavos }));
}

function SusVales({ venta }: Lugares['bajoLoCobrado']) {
  const { valeEmitido } = venta;
  return (
    <>
      {valesConSaldo(venta).map(({ codigo, saldoCentavos, vence }) => (
        <Alert key={codigo} p="xs" ta="center">
          Al vale <b>{codigo}</b> le quedan <b>{formatearDinero(saldoCentavos)}</b>
          {vence && `, hasta el ${formatearDia(vence)}`}.
        </Alert>
      ))}
      {valeEmitido && (
        <Alert p="xs" ta="center">
          Su vale es el <b>{valeEmitido.codigo}</b>. Va en el ticket: dáselo al cliente.
        </Alert>
      )}
    </>
  );
}
