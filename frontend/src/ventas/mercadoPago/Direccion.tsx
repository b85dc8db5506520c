/*
 * Asks for the address of the premises in a dialog and sends it along one of two routes. For an
 * account already linked it overwrites the stored address; otherwise it starts the linking, and
 * the URL that the service answers goes up to the parent, which carries on from there.
 */
import { NativeSelect, Text, TextInput } from '@mantine/core';
import { PROVINCIAS_AR } from '#shared/mercadoPago.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

interface Props {
  /** Of an account that is linked already. */
  corrige: boolean;
  /**
   * Gets the URL from the answer to the linking request; it isn't called when corrige is true.
   */
  alConectar(url: string): void;
  alCerrar(): void;
}

export function Direccion({ corrige, alConectar, alCerrar }: Props) {
  // The empty provincia matches the «Elegí una» option, whose empty value doesn't satisfy the
  // select's required mark.
  const { datos: direccion, texto } = useFormulario({ calle: '', numero: '', localidad: '', provincia: '' });
  const enviar = useAccion(
    async (api) => {
      // If the request is rejected, alConectar isn't reached, so the parent gets no URL and has
      // nothing to open.
      if (corrige) await api.put('/mercadopago/direccion', { direccion });
      else alConectar((await api.post<{ url: string }>('/mercadopago/conectar', { direccion })).url);
    },
    { aviso: corrige ? 'Se corrigió la dirección' : undefined, enFormulario: true, alTerminar: alCerrar },
  );
  return (
    <Dialogo
      titulo="Dirección del local"
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: corrige ? 'Guardar' : 'Conectar', ...enviar }}
    >
      <Text size="sm">Mercado Pago la pide para dar de alta el local y sus cajas.</Text>
      <Columnas>
        <TextInput label="Calle" required maxLength={120} {...texto('calle')} />
        <TextInput
          label="Número"
          required
          placeholder="S/N si no tiene"
          maxLength={20}
          {...texto('numero')}
        />
        <TextInput label="Localidad" required maxLength={120} {...texto('localidad')} />
        <NativeSelect
          label="Provincia"
          required
          data={[{ value: '', label: 'Elegí una' }, ...PROVINCIAS_AR.map(({ nombre }) => nombre)]}
          {...texto('provincia')}
        />
      </Columnas>
    </Dialogo>
  );
}
