import { Fieldset, Group, Stack, Text } from '@mantine/core';
import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Api, enOrden, token } from '@/nucleo/api/cliente.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from './Ajustes.module.css';
import { avisar, avisarFalla } from './Avisos.tsx';
import { Boton } from './Boton.tsx';
import { Rechazo } from './Estados.tsx';
import { atarCampos, cambiosDe, type Formulario } from './formulario.ts';

export interface Borrador<Datos extends object> extends Formulario<Datos> {
  /** Changes and saves in one step, for what a button chooses. */
  elegir(cambios: Partial<Datos>): void;
}

interface Props<Datos extends object> {
  guardado: Datos;
  /** Writes only `cambios`, since another PC may have changed the rest. A text that it gives tells what else changed. */
  guardar(api: Api, cambios: Partial<Datos>): Promise<unknown>;
  children(borrador: Borrador<Datos>): ReactNode;
}

const hayAlgo = (cambios: object) => Object.keys(cambios).length > 0;

const AL_INSTANTE = 'select, [type=checkbox], [type=radio]';

/**
 * Settings that save themselves: a choice when it is made, a text on Enter or when it is left, even for another
 * screen. Most are not in the activity log, so they are undone by saving what was there before.
 */
export function Ajustes<Datos extends object>({ guardado, guardar, children }: Props<Datos>) {
  const edita = useSesion().puede('configuracion', 'editar');
  const marco = useRef<HTMLFieldSetElement>(null);
  const [escrito, setEscrito] = useState<Partial<Datos>>({});
  // A choice is saved within the event that makes it, before the state has it.
  const ultimo = useRef({ escrito, enviado: false });

  function escribir(cambios: Partial<Datos>, enviado = false): void {
    ultimo.current = { escrito: cambios, enviado };
    setEscrito(cambios);
  }

  const volver = useAccion((api, antes: Partial<Datos>) => enOrden(() => guardar(api, antes)), {
    aviso: 'Se deshizo el cambio',
  });
  const envio = useAccion(
    async (api, cambios: Partial<Datos>) => {
      const antes = Object.fromEntries(
        Object.keys(cambios).map((clave) => [clave, guardado[clave as keyof Datos]]),
      ) as Partial<Datos>;
      const cambioAdemas = await enOrden(() => guardar(api, cambios)).catch((error) => {
        if (!marco.current) avisarFalla(error);
        throw error;
      });
      await refrescar();
      // What was typed meanwhile stays, and goes with the next one.
      escribir(cambiosDe(cambios, ultimo.current.escrito), ultimo.current.enviado);
      avisar('Cambio guardado', {
        detalle: typeof cambioAdemas === 'string' ? cambioAdemas : undefined,
        deshacer: () => volver.hacer(antes),
      });
    },
    { enFormulario: true },
  );

  function enviar(): void {
    const { escrito: cambios, enviado } = ultimo.current;
    // A mistyped number would go as an empty one.
    if (!hayAlgo(cambios) || enviado || marco.current?.querySelector('[data-ilegible]')) return;
    ultimo.current.enviado = true;
    envio.hacer(cambios);
  }

  const alIrse = useEffectEvent(() => {
    if (token.leer()) enviar();
  });
  useLayoutEffect(() => () => alIrse(), []);

  const f = atarCampos({ ...guardado, ...escrito }, (cambio) => {
    const { escrito: antes } = ultimo.current;
    const datos = { ...guardado, ...antes };
    escribir({ ...antes, ...cambiosDe(datos, cambio(datos)) });
  });
  const elegir = (cambios: Partial<Datos>) => {
    f.cambiar(cambios);
    enviar();
  };
  return (
    <Fieldset
      ref={marco}
      variant="unstyled"
      m={0}
      miw={0}
      disabled={!edita}
      onChange={({ target }) => target instanceof Element && target.matches(AL_INSTANTE) && enviar()}
      onKeyDown={({ key, target }) => key === 'Enter' && target instanceof HTMLInputElement && enviar()}
      // Going to another program to look something up isn't being done with it.
      onBlur={() => document.hasFocus() && enviar()}
    >
      <Stack gap="sm">
        {children({ ...f, elegir })}
        {hayAlgo(escrito) && envio.error && (
          <Stack gap="xs" p="sm" className={`tarjeta ${clases.sinGuardar}`}>
            <Rechazo error={envio.error} />
            <Group gap="xs">
              <Text size="sm" flex={1}>
                Este cambio no se guardó.
              </Text>
              <Boton size="xs" onClick={() => escribir({})}>
                Dejar como estaba
              </Boton>
              <Boton size="xs" onClick={() => envio.hacer(escrito)}>
                Probar de nuevo
              </Boton>
            </Group>
          </Stack>
        )}
      </Stack>
    </Fieldset>
  );
}
