/*
 * Writes down a new trial from a draft of customer and garments plus a deadline in hours and
 * notes. The draft and the form are kept apart and merged only when posting, and the created trial
 * is handed to alCrear.
 */
import type { Prueba } from '#servidor/lib/catalogo/aPrueba.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { CampoNotas } from '@/ventas/papeles/Campos.tsx';
import { datosDe } from '@/ventas/papeles/CamposCliente.tsx';
import { type PropsNuevo, Redaccion, useBorrador } from '@/ventas/papeles/Redaccion.tsx';
import { deAUna, subtotalDe } from '@/ventas/papeles/renglones.ts';
import { CampoHoras, hastaCuando } from './plazos.tsx';
import { usePruebas } from './pruebas.ts';

export function NuevaPrueba({ alCrear, alCerrar }: PropsNuevo<Prueba>) {
  const borrador = useBorrador();
  // Null until the list has loaded, as the usual deadline travels with it.
  const habitual = usePruebas().data?.horas ?? null;
  // The hours may be null here. The hint under the field then counts from the usual deadline,
  // while the post carries the null as it stands.
  const f = useFormulario({ horas: habitual, notas: '' });
  // The customer's data is spread after the form's, so it would win if both had a field of the
  // same name. The request is built when the action runs, from the draft and form values of the
  // current render.
  const anotar = useAccion(
    (api) =>
      api.post<Prueba>('/pruebas', {
        ...f.datos,
        ...datosDe(borrador.cliente),
        items: deAUna(borrador.renglones),
      }),
    {
      // Names the customer from the server's answer, not from the draft.
      aviso: ({ cliente }) => `Salida de ${cliente} anotada`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alCrear,
    },
  );
  return (
    <Redaccion
      titulo="Nueva salida a prueba"
      subtitulo="Las prendas salen del stock hasta que vuelven."
      borrador={borrador}
      avisoAlCargar="Poné también cuántas hay: a prueba sale sólo lo que está en stock."
      totalCentavos={subtotalDe(borrador.renglones)}
      enviar={{ texto: 'Anotar la salida', ...anotar }}
      alCerrar={alCerrar}
    >
      <CampoHoras
        label="Para devolverlas"
        description={hastaCuando(f.datos.horas ?? habitual)}
        {...f.campo('horas')}
      />
      <CampoNotas maxLength={300} {...f.texto('notas')} />
    </Redaccion>
  );
}
