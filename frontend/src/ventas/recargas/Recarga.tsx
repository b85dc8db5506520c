/*
 * Takes the payment of a top-up or a service bill in a dialog. The form holds the company, the
 * amount, an optional reference and the means of payment, and sends them in a single request.
 * Typing and the barcode reader fill the same form, and once the charge is saved the drawer step
 * runs and the dialog closes.
 */
import { Autocomplete, TextInput } from '@mantine/core';
import type { Cobro, MedioCobro } from '#servidor/lib/caja/cobros.ts';
import { formatearDinero } from '#shared/formato.ts';
import { CampoMedio } from '@/caja/CampoMedio.tsx';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useLector } from '@/nucleo/teclado/lector.ts';
import type { Cerrable } from '@/ventas/vender/mostrador/dialogo.ts';

interface Datos {
  empresa: string;
  /**
   * Null stands for an amount not entered yet, which is different from zero.
   */
  importeCentavos: number | null;
  referencia: string;
  medio: MedioCobro;
}

/** A phone top-up or a bill: money into the till, apart from the sale. */
export function Recarga({ alCerrar }: Cerrable) {
  // Undefined until the settings arrive, and also when they hold no section for top-ups; the field
  // then simply has no suggestions.
  const empresas = useConfigVentas().data?.recargas?.empresas;
  const f = useFormulario<Datos>({ empresa: '', importeCentavos: null, referencia: '', medio: 'efectivo' });
  // The notice is worded from the charge that the server returns, not from what was typed.
  const cobrar = useAccion((api) => api.post<Cobro>('/cobros/recarga', f.datos), {
    aviso: ({ concepto, importeCentavos }) => `Cobraste ${formatearDinero(importeCentavos)} de ${concepto}`,
    deshacer: true,
    enFormulario: true,
    // Runs only after the charge went through, and uses the means of payment it was saved with, so
    // a failed request leaves the dialog as it was.
    alTerminar({ medio }) {
      abrirCajonTras([medio]);
      alCerrar();
    },
  });
  // A bill carries its number in bars.
  useLector((referencia) => f.cambiar({ referencia }));
  // In the company field the first match is highlighted while typing and taken on leaving it, so a
  // few letters are enough to pick one from the list.
  return (
    <Dialogo
      titulo="Recarga o pago de un servicio"
      subtitulo="Se cobra aparte de la venta. La carga o el pago los hacés vos, en la terminal o la página de la empresa."
      ancho={34}
      alCerrar={alCerrar}
      enviar={{ texto: 'Cobrar', ...cobrar }}
    >
      <Columnas>
        <Autocomplete
          label="Empresa o servicio"
          required
          data={empresas}
          maxLength={40}
          maxDropdownHeight="11rem"
          selectFirstOptionOnChange
          autoSelectOnBlur
          value={f.datos.empresa}
          onChange={(empresa) => f.cambiar({ empresa })}
        />
        <CampoDinero label="Importe" required {...f.campo('importeCentavos')} />
      </Columnas>
      <TextInput
        label="Teléfono o número de cliente"
        placeholder="Si querés"
        data-ofrece
        maxLength={60}
        {...f.texto('referencia')}
      />
      <CampoMedio {...f.campo('medio')} />
    </Dialogo>
  );
}
