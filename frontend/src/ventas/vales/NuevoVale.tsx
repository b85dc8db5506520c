/*
 * Sells a gift card or hands out an exchange voucher through one form. The kind held in the form
 * decides the texts, the fields shown and whether the cash drawer opens, while both kinds go to
 * the server through the same POST with the same set of data. Once the server answers, the new
 * voucher is passed to alCrear.
 */
import { TextInput } from '@mantine/core';
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import type { Vale } from '#servidor/lib/ventas/vales.ts';
import { NOMBRE_DE_CLIENTE_MAXIMO } from '#shared/limites.ts';
import { TIPOS_VALE, type TipoVale } from '#shared/papeles.ts';
import { CampoMedio } from '@/caja/CampoMedio.tsx';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { CampoDinero, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { PropsNuevo } from '@/ventas/papeles/Redaccion.tsx';

/**
 * The object is the body of the POST as it stands, so a field added here also reaches the server.
 */
interface Datos {
  tipo: TipoVale;
  /**
   * Null while the field is empty. Whole cents otherwise: 1500 pesos are 150000.
   */
  importeCentavos: number | null;
  medio: MedioCobro;
  cliente: string;
  /**
   * Null means that the voucher doesn't expire, which is what the empty field says in its
   * placeholder.
   */
  meses: number | null;
  notas: string;
}

export function NuevoVale({ alCrear, alCerrar }: PropsNuevo<Vale>) {
  const { puede } = useSesion();
  const f = useFormulario<Datos>({
    tipo: 'regalo',
    importeCentavos: null,
    medio: 'efectivo',
    cliente: '',
    meses: 6,
    notas: '',
  });
  // Worked out again on each render, so a change of kind switches title, button, notice and fields
  // together.
  const esRegalo = f.datos.tipo === 'regalo';
  const emitir = useAccion((api) => api.post<Vale>('/vales', f.datos), {
    aviso: esRegalo ? 'Tarjeta de regalo vendida' : 'Vale de cambio listo',
    deshacer: true,
    enFormulario: true,
    alTerminar(vale) {
      // An exchange voucher takes no payment, so it leaves the drawer alone. Its data still carry
      // the initial medio, which is why the kind is asked and not the medio.
      if (esRegalo) abrirCajonTras([f.datos.medio]);
      alCrear(vale);
    },
  });
  // Shared by two inputs of which one is drawn at a time: "Motivo" for an exchange, "Nota" for a
  // gift card. What was typed in one is still there after switching to the other.
  const notas = { maxLength: 200, ...f.texto('notas') };
  return (
    <Dialogo
      titulo="Nuevo vale"
      subtitulo={
        esRegalo
          ? 'La tarjeta de regalo se cobra ahora y se usa después.'
          : 'El vale de cambio se da en lugar de plata: no se cobra nada.'
      }
      ancho={39}
      alCerrar={alCerrar}
      enviar={{ texto: esRegalo ? 'Cobrar la tarjeta' : 'Dar el vale', ...emitir }}
    >
      {puede('ventas', 'editar') && (
        <Filtros
          nombre="Qué vale es"
          {...f.campo('tipo')}
          opciones={[
            { valor: 'regalo', titulo: TIPOS_VALE.regalo },
            { valor: 'cambio', titulo: TIPOS_VALE.cambio },
          ]}
        />
      )}
      <Columnas>
        <CampoDinero label="Importe" required {...f.campo('importeCentavos')} />
        <CampoNumero
          label="Vence en"
          sufijo="meses"
          rightSectionWidth="3.75rem"
          placeholder="No vence"
          {...f.campo('meses')}
        />
      </Columnas>
      {esRegalo ? (
        <CampoMedio conCheque {...f.campo('medio')} />
      ) : (
        <TextInput label="Motivo" placeholder="Devolvió un pantalón talle 42" {...notas} />
      )}
      <Columnas>
        <TextInput
          label="Para quién"
          placeholder="Si querés"
          maxLength={NOMBRE_DE_CLIENTE_MAXIMO}
          {...f.texto('cliente')}
        />
        {esRegalo && <TextInput label="Nota" placeholder="Si querés" {...notas} />}
      </Columnas>
    </Dialogo>
  );
}
