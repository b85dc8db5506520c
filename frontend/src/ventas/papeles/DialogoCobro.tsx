/*
 * Asks for an amount and a means of payment, and hands both to the `cobrar` of whoever opens it.
 * The form holds the values, `useAccion` runs the request, and the dialog's button triggers it.
 */
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import { formatearDinero } from '#shared/formato.ts';
import { CampoMedio } from '@/caja/CampoMedio.tsx';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import type { Api } from '@/nucleo/api/cliente.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';

interface Cobro {
  importeCentavos: number;
  medio: MedioCobro;
}

/**
 * `cobrar` does the request itself, so this dialog knows nothing of the paper it takes money for.
 */
interface Props {
  titulo: string;
  subtitulo: string;
  cobrar(api: Api, cobro: Cobro): Promise<unknown>;
  deshacer?: boolean;
  alCerrar(): void;
}

/** Takes more money on account of a paper. */
export function DialogoCobro({ cobrar, deshacer, ...dialogo }: Props) {
  const f = useFormulario<{ importe: number | null; medio: MedioCobro }>({
    importe: null,
    medio: 'efectivo',
  });
  const { medio } = f.datos;
  // An empty field is null in the form and counts as 0 here.
  const importeCentavos = f.datos.importe ?? 0;
  const accion = useAccion((api) => cobrar(api, { importeCentavos, medio }), {
    aviso: `Cobraste ${formatearDinero(importeCentavos)}`,
    deshacer,
    enFormulario: true,
    // The drawer is given the means just used, and then the dialog closes.
    alTerminar() {
      abrirCajonTras([medio]);
      dialogo.alCerrar();
    },
  });
  return (
    <Dialogo {...dialogo} enviar={{ texto: 'Cobrar', ...accion }}>
      <CampoDinero label="Cuánto deja" required size="md" {...f.campo('importe')} />
      <CampoMedio conCheque {...f.campo('medio')} />
    </Dialogo>
  );
}
