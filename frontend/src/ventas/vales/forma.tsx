/*
 * Offers the voucher as a way to pay for a sale and as a way to give money back. To pay, a code
 * typed or scanned is looked up on the server and its voucher goes through usarVale into the sale.
 * Both forms are false where the permissions in CON_VALES are lacking.
 */
import { TextInput } from '@mantine/core';
import { useState } from 'react';
import type { Vale } from '#servidor/lib/ventas/vales.ts';
import { CON_VALES } from '#shared/funciones/grupos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Sesion, useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import type { Cobrando, FormaDePago, FormaDeReintegro } from '@/ventas/vender/formas.ts';
import { paraEstaVenta } from '@/ventas/vender/mostrador/estado.ts';
import { usarVale } from './pasos.tsx';

const VALE = { medio: 'vale', tecla: 'V' } as const;

/** A voucher is looked up first; then it pays as much as it can. */
export function useVale({ pago, seguir }: Cobrando): FormaDePago | false {
  const { tiene } = useSesion();
  const [codigo, setCodigo] = useState('');
  const usar = useAccion(
    async (api, cual: string) => {
      // Taken before the wait, so that the voucher goes to the sale that was open when it was
      // asked for, even if another is on the counter by the time the answer arrives.
      const cambiarla = paraEstaVenta();
      usarVale(await api.get<Vale>(`/vales/consultar/${encodeURIComponent(cual)}`), cambiarla);
    },
    {
      enFormulario: true,
      alTerminar() {
        setCodigo('');
        seguir();
      },
    },
  );
  // A scan is used at once, without passing through the field. The hook stands before the early
  // return because React needs the same hooks on each render.
  useLector(pago.medio === 'vale' ? usar.hacer : null);
  if (!tiene(...CON_VALES)) return false;
  return {
    ...VALE,
    campo: (
      <TextInput
        label="Código del vale"
        required
        description="Escribilo, o pasá el vale por el lector."
        size="md"
        autoFocus
        value={codigo}
        onChange={(evento) => setCodigo(evento.currentTarget.value)}
      />
    ),
    enviar: {
      ...usar,
      texto: 'Usar el vale',
      // Replaces the hacer spread from usar, which needs a code: the button gives it the typed
      // one.
      hacer: () => usar.hacer(codigo),
    },
  };
}

/** Anybody gives one. */
export function reintegroEnVale({ tiene }: Sesion): FormaDeReintegro | false {
  const explicacion = 'Se lleva un vale por ese importe, para usar en otra compra.';
  return tiene(...CON_VALES) && { ...VALE, explicacion, boton: 'Darle el vale' };
}
