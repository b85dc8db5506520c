import { Fieldset, Group, Stack, Text } from '@mantine/core';
import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Api, token } from '@/nucleo/api/cliente.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from './Ajustes.module.css';
import { avisar, avisarFalla } from './Avisos.tsx';
import { Boton } from './Boton.tsx';
import { Rechazo } from './Estados.tsx';
import { atarCampos, type Formulario } from './formulario.ts';

export interface Borrador<Datos extends object> extends Formulario<Datos> {
  /** Changes and saves in one step, for what a button chooses. */
  elegir(cambios: Partial<Datos>): void;
}

interface Props<Datos extends object> {
  guardado: Datos;
  /** A text that it gives tells what else changed. */
  guardar(api: Api, datos: Datos): Promise<unknown>;
  children(borrador: Borrador<Datos>): ReactNode;
}

const AL_INSTANTE = 'select, [type=checkbox], [type=radio]';

/**
 * Settings that save themselves: a choice when it is made, a text on Enter or when it is left, even for another
 * screen. Most are not in the activity log, so they are undone by saving what was there before.
 */
export function Ajustes<Datos extends object>({ guardado, guardar, children }: Props<Datos>) {
  const edita = useSesion().puede('configuracion', 'editar');
  const marco = useRef<HTMLFieldSetElement>(null);
  const [escrito, setEscrito] = useState<Datos | null>(null);
  // A choice is saved within the event that makes it, before the state has it.
  const ultimo = useRef({ escrito, enviado: false });

  function escribir(datos: Datos | null): void {
    ultimo.current = { escrito: datos, enviado: false };
    setEscrito(datos);
  }

  const volver = useAccion(guardar, { aviso: 'Se deshizo el cambio' });
  const envio = useAccion(
    async (api, datos: Datos) => {
      const cambioAdemas = await guardar(api, datos).catch((error) => {
        if (!marco.current) avisarFalla(error);
        throw error;
      });
      await refrescar();
      // What was typed meanwhile stays, and goes with the next one.
      if (ultimo.current.escrito === datos) escribir(null);
      avisar('Cambio guardado', {
        detalle: typeof cambioAdemas === 'string' ? cambioAdemas : undefined,
        deshacer: () => volver.hacer(guardado),
      });
    },
    { enFormulario: true },
  );

  function enviar(): void {
    const { escrito: datos, enviado } = ultimo.current;
    // A mistyped number would go as an empty one.
    if (!datos || enviado || marco.current?.querySelector('[data-ilegible]')) return;
    ultimo.current.enviado = true;
    envio.hacer(datos);
  }

  const alIrse = useEffectEvent(() => {
    if (token.leer()) enviar();
  });
  useLayoutEffect(() => () => alIrse(), []);

  const f = atarCampos(escrito ?? guardado, (cambio) => escribir(cambio(ultimo.current.escrito ?? guardado)));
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
        {escrito && envio.error && (
          <Stack gap="xs" p="sm" className={`tarjeta ${clases.sinGuardar}`}>
            <Rechazo error={envio.error} />
            <Group gap="xs">
              <Text size="sm" flex={1}>
                Este cambio no se guardó.
              </Text>
              <Boton size="xs" onClick={() => escribir(null)}>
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
