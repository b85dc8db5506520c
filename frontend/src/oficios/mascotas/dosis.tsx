/*
 * Holds three dialogs about a pet's reminders: one writes down a new reminder, one records that a
 * dose was given, and one writes to the customer about a dose that is due. The first two keep
 * their fields in a form whose data becomes the body of the post, share the pair of date fields,
 * and close once the action ends. The third saves nothing by its own button; it marks the reminder
 * as told when the message is sent.
 */
import { NativeSelect, TextInput } from '@mantine/core';
import type { Mascota } from '#servidor/lib/oficios/mascotas/mascotas.ts';
import type { Recordatorio } from '#servidor/lib/oficios/mascotas/recordatorios.ts';
import { dentroDe, formatearDia, sumarDias } from '#shared/formato.ts';
import { TIPOS_RECORDATORIO, type TipoRecordatorio } from '#shared/mascotas.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { type Formulario, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { nombreAmable } from '@/nucleo/formato.ts';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** What can be done with a dose, from a pet's record and from the list of those that are due. */

interface Dias {
  tipo: TipoRecordatorio;
  aplicada: string | null;
  /**
   * Null when the user leaves the day empty; it is posted as null, not as the day hinted at in the
   * field.
   */
  proxima: string | null;
}

interface PropsDosis {
  dosis: Recordatorio;
  alCerrar(): void;
}

const TIPOS = Object.entries(TIPOS_RECORDATORIO).map(([value, { nombre }]) => ({ value, label: nombre }));

export function NuevoRecordatorio({ mascota, alCerrar }: { mascota: Mascota; alCerrar(): void }) {
  const f = useFormulario<Dias & { nombre: string; notas: string }>({
    tipo: 'antiparasitario_externo',
    nombre: '',
    aplicada: dentroDe(0),
    proxima: null,
    notas: '',
  });
  // The form's data is read when the action runs, and the pet's id is added to it, since no field
  // holds it.
  const anotar = useAccion(
    (api) => api.post('/mascotas/recordatorios', { ...f.datos, mascotaId: mascota.id }),
    {
      aviso: 'Recordatorio anotado',
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  return (
    <Dialogo
      titulo={`Recordatorio para ${mascota.nombre}`}
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Anotar', ...anotar }}
    >
      <NativeSelect label="Qué es" data={TIPOS} {...f.texto('tipo')} />
      <TextInput
        label="Cuál"
        placeholder="Pipeta, antirrábica, séxtuple"
        maxLength={80}
        {...f.texto('nombre')}
      />
      <CamposDeDias {...f} ultima="La última se le dio el" />
      <TextInput label="Notas" maxLength={300} {...f.texto('notas')} />
    </Dialogo>
  );
}

export function AplicarDosis({ dosis, alCerrar }: PropsDosis) {
  // The type has no field in this dialog. It is kept in the form because the date fields need it
  // to work out the next day, and it is posted along with the dates.
  const f = useFormulario<Dias>({ tipo: dosis.tipo, aplicada: dentroDe(0), proxima: null });
  const aplicar = useAccion((api) => api.post(`/mascotas/recordatorios/${dosis.id}/aplicado`, f.datos), {
    aviso: `Quedó anotada la dosis de ${dosis.mascota}`,
    deshacer: true,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  return (
    <Dialogo
      titulo={`Dosis de ${dosis.mascota}`}
      subtitulo={dosis.nombre}
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Ya se aplicó', ...aplicar }}
    >
      <CamposDeDias {...f} ultima="Se le dio el" />
    </Dialogo>
  );
}

/**
 * The next day is only hinted at, as a placeholder: the day applied, or today if that is empty,
 * plus the days of the type. With a type of 30 days and a dose on 1 March it shows 31 March, and
 * follows changes to either one, while the value stays null until a day is picked.
 */
function CamposDeDias({
  datos: { tipo, aplicada, proxima },
  cambiar,
  ultima,
}: Pick<Formulario<Dias>, 'datos'> & { cambiar(cambios: Partial<Dias>): void; ultima: string }) {
  return (
    <Columnas>
      <CampoFecha label={ultima} valor={aplicada} alCambiar={(dia) => cambiar({ aplicada: dia })} />
      <CampoFecha
        porVenir
        label="La próxima le toca el"
        placeholder={formatearDia(sumarDias(aplicada ?? dentroDe(0), TIPOS_RECORDATORIO[tipo].dias))}
        valor={proxima}
        alCambiar={(dia) => cambiar({ proxima: dia })}
      />
    </Columnas>
  );
}

export function AvisarDosis({ dosis, alCerrar }: PropsDosis) {
  const { comercio } = useSesion();
  const marcar = useAccion((api) => api.post(`/mascotas/recordatorios/${dosis.id}/avisado`));
  // A dose due today still reads "le toca"; the past tense starts the day after.
  const toca = dosis.proxima < dentroDe(0) ? 'le tocaba' : 'le toca';
  return (
    <Mandar
      titulo={`Avisarle a ${dosis.cliente}`}
      telefono={dosis.telefono}
      mensaje={redactar([
        `¡Hola, ${nombreAmable(dosis.cliente)}! Te escribimos de ${comercio.nombre}.`,
        `A ${nombreAmable(dosis.mascota)} ${toca} el ${formatearDia(dosis.proxima)}: ${dosis.nombre}.`,
        '¿Querés pasar en estos días?',
      ])}
      alMandar={marcar.hacer}
      alCerrar={alCerrar}
    />
  );
}
