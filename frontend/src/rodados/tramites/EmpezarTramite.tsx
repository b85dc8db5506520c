/*
 * Shows the dialog that starts the paperwork of an operation. The form opens with the kind that
 * suits the unit, and sending it posts the form's data under the operation's id, then closes the
 * dialog.
 */
import { TextInput } from '@mantine/core';
import type { Operacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import type { Tramite } from '#servidor/lib/rodados/tramites.ts';
import { PLAZO_TRAMITE_DIAS } from '#shared/agencia.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { conDominio } from '@/rodados/comun.tsx';
import { NOMBRE_TIPO } from './plazo.tsx';

export function EmpezarTramite({
  operacion,
  esNueva,
  alCerrar,
}: {
  operacion: Operacion;
  esNueva: boolean;
  alCerrar(): void;
}) {
  // The kind is just a starting choice that the user can change: registration for a new unit,
  // transfer for the rest. A null firma08 means that the form hasn't been signed yet, which is
  // allowed.
  const f = useFormulario<{ tipo: Tramite['tipo']; firma08: string | null; gestor: string }>({
    tipo: esNueva ? 'inscripcion' : 'transferencia',
    firma08: null,
    gestor: '',
  });
  const empezar = useAccion((api) => api.post(`/tramites/operacion/${operacion.id}`, f.datos), {
    aviso: 'Trámite empezado',
    deshacer: true,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  // The signing date is asked for transfers alone, since the deadline runs from it. The title of
  // each option comes from NOMBRE_TIPO, so it reads the same here as in the list.
  return (
    <Dialogo
      titulo="Empezar el trámite"
      subtitulo={conDominio(operacion)}
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Empezar', ...empezar }}
    >
      <Eleccion
        titulo="Qué trámite"
        opciones={[
          { valor: 'transferencia', titulo: NOMBRE_TIPO.transferencia },
          { valor: 'inscripcion', titulo: NOMBRE_TIPO.inscripcion },
        ]}
        {...f.campo('tipo')}
      />
      {f.datos.tipo === 'transferencia' && (
        <CampoFecha
          label="El 08 se firmó el"
          description={`Desde ese día corren los ${PLAZO_TRAMITE_DIAS} días hábiles. Si falta firmarlo, dejalo vacío.`}
          {...f.campo('firma08')}
        />
      )}
      <TextInput label="Gestor" maxLength={80} {...f.texto('gestor')} />
    </Dialogo>
  );
}
