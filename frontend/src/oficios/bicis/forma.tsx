/*
 * Lets a customer's used bike count as payment in a sale. The hook offers a payment form whose
 * amount is what the bike is taken for; its button opens a dialog instead of collecting, and the
 * bike described there is added to the payment as `usado` before the real button action runs.
 */
import { TextInput } from '@mantine/core';
import { useState } from 'react';
import type { BiciUsada } from '#servidor/lib/ventas/vecinos.ts';
import { formatearDinero } from '#shared/formato.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import type { Cobrando, FormaDePago } from '@/ventas/vender/formas.ts';

/** First what the customer's bike counts for, then which bike it is. */
export function useBiciUsada({ pago, anterior, botonDe }: Cobrando): FormaDePago | false {
  const { tiene, puede } = useSesion();
  const [tomando, setTomando] = useState(false);
  // Stays below the hooks, which must run on each render in the same order. False means that this
  // form of payment is not offered.
  if (!tiene('bici_usada') || !puede('ventas', 'editar')) return false;
  // Asks botonDe for a new button, because the one behind "Seguir" was made from a payment that
  // did not have the bike yet, and fires it at once.
  const tomar = (usado: BiciUsada) => {
    setTomando(false);
    botonDe('Tomar', { ...pago, usado }).hacer();
  };
  // Spreading botonDe's result keeps whatever else it sets for this payment; just the text and the
  // action are replaced.
  return {
    medio: 'usado',
    tecla: 'U',
    importe: 'En cuánto la tomás',
    enviar: { ...botonDe('Seguir', pago), texto: 'Seguir', hacer: () => setTomando(true) },
    nota: tomando && (
      <CualBici
        valor={pago.importeCentavos}
        inicial={anterior?.usado}
        tomar={tomar}
        alCerrar={() => setTomando(false)}
      />
    ),
  };
}

interface Props {
  valor: number;
  inicial: BiciUsada | undefined;
  tomar(usado: BiciUsada): void;
  alCerrar(): void;
}

/**
 * Starts from the bike of the earlier payment when there is one, so going back does not mean
 * typing it again. A code from the reader fills the frame number and leaves the description alone.
 * Only the description is required.
 */
function CualBici({ valor, inicial, tomar, alCerrar }: Props) {
  const f = useFormulario<BiciUsada>(inicial ?? { descripcion: '', cuadro: '' });
  useLector((cuadro) => f.cambiar({ cuadro }));
  return (
    <Dialogo
      titulo={`Bici usada por ${formatearDinero(valor)}`}
      subtitulo="Entra al stock con ese costo. Después ponele el precio de venta."
      ancho={30}
      alCerrar={alCerrar}
      enviar={{ texto: 'Tomarla', hacer: () => tomar(f.datos) }}
    >
      <TextInput
        label="Qué bici es"
        required
        minLength={2}
        placeholder="Playera rodado 26 roja"
        maxLength={90}
        {...f.texto('descripcion')}
      />
      <TextInput label="Número de cuadro" data-ofrece maxLength={40} {...f.texto('cuadro')} />
    </Dialogo>
  );
}
