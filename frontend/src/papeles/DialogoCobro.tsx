/*
 * Asks for an amount and a way of paying, and hands both to the `cobrar` it was given, which
 * decides what is done with them. The title, the subtitle and the closing pass straight to the
 * dialog.
 */
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import { formatearDinero } from '#shared/formato.ts';
import { useAccion } from '@/api/accion.ts';
import type { Api } from '@/api/cliente.ts';
import { CampoDinero } from '@/componentes/Campos.tsx';
import { Dialogo } from '@/componentes/Dialogo.tsx';
import { useFormulario } from '@/componentes/formulario.ts';
import { CampoMedio } from '@/venta/CampoMedio.tsx';
import { abrirCajonTras } from '@/venta/cajon.ts';

interface Cobro {
  importeCentavos: number;
  medio: MedioCobro;
}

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
  // An empty field counts as 0, which disables the button, so no charge of nothing is sent from
  // it.
  const importeCentavos = f.datos.importe ?? 0;
  const accion = useAccion((api) => cobrar(api, { importeCentavos, medio }), {
    aviso: `Cobraste ${formatearDinero(importeCentavos)}`,
    deshacer,
    enFormulario: true,
    // The cash drawer is told which way was used before the dialog closes.
    alTerminar() {
      abrirCajonTras([medio]);
      dialogo.alCerrar();
    },
  });
  return (
    <Dialogo {...dialogo} enviar={{ texto: 'Cobrar', deshabilitado: importeCentavos === 0, ...accion }}>
      <CampoDinero label="Cuánto deja" size="md" {...f.campo('importe')} />
      <CampoMedio conCheque {...f.campo('medio')} />
    </Dialogo>
  );
}
