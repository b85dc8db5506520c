/*
 * The panel for adding a person, editing one, or ending and restoring their access. Without
 * `persona` it creates with a full record; with one it sends only what changed. Who is looking
 * decides the rest: whether the fields are enabled, whether the owner switch shows, and whether
 * the change can be undone. Permissions travel apart from the other data, because they mean
 * nothing for an owner.
 */
import { Fieldset, Stack, Switch, TextInput } from '@mantine/core';
import type { Usuario } from '#servidor/lib/nucleo/usuarios.ts';
import { NOMBRE_Y_APELLIDO } from '#shared/limites.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { BotonQuitar } from '@/nucleo/componentes/Ficha.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { usePinNuevo } from '../arranque/pinNuevo.tsx';
import { CampoPermisos } from './CampoPermisos.tsx';
import { permisosDeEmpleado } from './permisos.ts';

interface Props {
  /** Absent for somebody new. */
  persona?: Usuario;
  /**
   * Also called once a save or a change of access has gone through.
   */
  alCerrar(): void;
}

export function Persona({ persona, alCerrar }: Props) {
  const { usuario: yo, funciones, puede } = useSesion();
  // False for somebody new, as there is no id to match.
  const soyYo = persona?.id === yo.id;
  // Editing users isn't enough to touch an owner: only another owner, or that same one, can.
  // Others see the panel with its fields disabled and no button to send.
  const edita = puede('usuarios', 'editar') && (yo.esDueno || !persona?.esDueno);
  const f = useFormulario(
    {
      nombre: persona?.nombre ?? '',
      esDueno: persona?.esDueno ?? false,
      // An owner who stops being one must not keep every permission unnoticed.
      permisos: persona && !persona.esDueno ? persona.permisos : permisosDeEmpleado(funciones),
    },
    persona,
  );
  // Split so that `datos` can be spread into the request for a new person while `permisos` is
  // decided separately.
  const { permisos, ...datos } = f.datos;
  const pinNuevo = usePinNuevo(
    {
      label: persona ? 'PIN nuevo' : 'PIN',
      required: !persona,
      description: persona ? 'Dejalo vacío para no cambiarlo.' : 'De 4 a 6 números.',
    },
    { label: 'Repetí el PIN', description: !soyYo && 'Al entrar va a elegir uno propio.' },
  );

  const guardar = useAccion(
    async (api) => {
      // Read on sending, since the PIN is kept by its own hook and isn't part of the form's data
      // or its changes.
      const pin = pinNuevo.leer();
      if (!persona)
        return api.post<Usuario>('/usuarios', {
          ...datos,
          pin,
          permisos: datos.esDueno ? undefined : permisos,
        });
      // Fields that weren't touched come out undefined, so the request doesn't claim a new value
      // for them.
      const { nombre, esDueno } = f.cambios;
      // An owner who becomes an employee needs permissions sent even if nobody touched them: the
      // form started from the employee defaults, so they don't count as a change. For somebody who
      // was an employee, only an edit sends them, and for whoever ends as an owner they are left
      // out.
      const otrosPermisos = !datos.esDueno && (persona.esDueno || 'permisos' in f.cambios);
      return api.patch<Usuario>(`/usuarios/${persona.id}`, {
        nombre,
        pin,
        esDueno,
        permisos: otrosPermisos ? permisos : undefined,
      });
    },
    {
      // The name is taken from the server's answer, so the notice tells what was stored.
      aviso: ({ nombre }) => (persona ? `Guardaste los datos de ${nombre}` : `${nombre} ya puede entrar`),
      // What people take from themselves they can't give back.
      deshacer: !soyYo,
      pregunta: soyYo && yo.esDueno && !datos.esDueno ? DEJAR_DE_SER_DUENO : undefined,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );

  return (
    <Panel
      titulo={persona?.nombre ?? 'Nueva persona'}
      subtitulo={persona?.activo === false && 'Está de baja: no puede entrar.'}
      alCerrar={alCerrar}
      enviar={edita ? { texto: persona ? 'Guardar' : 'Dar de alta', ...guardar } : undefined}
      pie={edita && persona && !soyYo && <AltaOBaja persona={persona} alCerrar={alCerrar} />}
    >
      <Fieldset variant="unstyled" m={0} disabled={!edita}>
        <Stack>
          <TextInput
            label="Nombre y apellido"
            required
            pattern={NOMBRE_Y_APELLIDO}
            maxLength={60}
            {...f.texto('nombre')}
          />
          {edita && pinNuevo.campos}
          {(yo.esDueno || datos.esDueno) && (
            <Switch
              label="Es dueño"
              description="Puede hacer todo, también nombrar o dar de baja a otros dueños."
              {...f.marca('esDueno')}
            />
          )}
          {!datos.esDueno && <CampoPermisos {...f.campo('permisos')} />}
        </Stack>
      </Fieldset>
    </Panel>
  );
}

/**
 * Asked only when owners remove their own ownership, which they couldn't restore by themselves.
 */
const DEJAR_DE_SER_DUENO = {
  titulo: '¿Dejar de ser dueño?',
  texto: 'Vas a poder hacer sólo lo que marcaste. Para volver, te va a tener que nombrar otro dueño.',
  boton: 'Dejar de ser dueño',
  peligro: true,
};

/**
 * `Required` because there must be a person to act on: the panel shows this only for an existing
 * one, and not for oneself, so nobody ends their own access here.
 */
function AltaOBaja({ persona: { id, nombre, activo }, alCerrar }: Required<Props>) {
  // Sends the opposite of the state on show, so one action serves both buttons. It touches only
  // `activo`, and unsaved edits in the form aren't sent with it.
  const cambiar = useAccion((api) => api.patch(`/usuarios/${id}`, { activo: !activo }), {
    aviso: activo ? `Diste de baja a ${nombre}` : `${nombre} puede volver a entrar`,
    deshacer: true,
    alTerminar: alCerrar,
  });
  return activo ? (
    <BotonQuitar onClick={cambiar.hacer}>Dar de baja</BotonQuitar>
  ) : (
    <Boton mr="auto" onClick={cambiar.hacer}>
      Volver a habilitar
    </Boton>
  );
}
