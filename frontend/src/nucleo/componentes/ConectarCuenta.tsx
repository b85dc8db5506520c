import { Group, Loader, Text, TextInput } from '@mantine/core';
import { IconCopy, IconExternalLink } from '@tabler/icons-react';
import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { copiarTexto, escritorio } from '@/nucleo/escritorio.ts';
import { avisar } from './Avisos.tsx';
import { Boton } from './Boton.tsx';
import { Dialogo } from './Dialogo.tsx';

interface Props<Estado> {
  /** "Mercado Pago" */
  nombre: string;
  /** Where the account's holder agrees, as the service gave it. */
  url: string;
  /** What is asked, again and again, until it says that the account is linked. */
  camino: string;
  conectada(estado: Estado): boolean;
  /** What the person should know meanwhile: that the last try was refused, that there is no connection. */
  novedad?(estado: Estado): ReactNode;
  alCerrar(): void;
}

/** Opens the service's link in the browser, and closes by itself once the account is linked. */
export function ConectarCuenta<Estado>({ nombre, url, camino, conectada, novedad, alCerrar }: Props<Estado>) {
  const { data: estado } = useConsulta<Estado>(camino, undefined, { cada: 2000 });
  const lista = estado !== undefined && conectada(estado);
  const copiar = useAccion(() => copiarTexto(url), { aviso: 'Link copiado' });
  const terminar = useEffectEvent(() => {
    avisar(`Se conectó la cuenta de ${nombre}`);
    alCerrar();
  });
  useEffect(() => abrir(url), [url]);
  useEffect(() => {
    if (lista) terminar();
  }, [lista]);

  return (
    <Dialogo
      titulo={`Conectar ${nombre}`}
      ancho={32}
      alCerrar={alCerrar}
      pie={
        <>
          <Boton icono={IconCopy} onClick={copiar.hacer}>
            Copiar el link
          </Boton>
          {seAbre(url) && (
            <Boton icono={IconExternalLink} onClick={() => abrir(url)}>
              Abrir de nuevo
            </Boton>
          )}
        </>
      }
    >
      <Text size="sm">
        En el navegador, entrá a la cuenta de {nombre} del comercio y autorizá a Torvelo. Después volvé acá.
      </Text>
      <TextInput
        label={`${seAbre(url) ? 'Si no se abrió, pegá' : 'Pegá'} este link en el navegador`}
        value={url}
        readOnly
        onFocus={({ target }) => target.select()}
      />
      <Group gap="xs" role="status" wrap="nowrap">
        <Loader size="xs" aria-hidden />
        <Text size="sm">Esperando la autorización…</Text>
      </Group>
      {estado !== undefined && novedad?.(estado)}
    </Dialogo>
  );
}

/** The program's window hands only these to the browser, and a simulation's link is none. */
const seAbre = (url: string) => !escritorio || url.startsWith('https:');

function abrir(url: string): void {
  window.open(url, '_blank', 'noopener');
}
