/*
 * Shows a rescue code in large type and offers two ways to keep it: copying the text or printing a
 * sheet. Both work from the code received as a prop, and nothing here stores it. The printed sheet
 * repeats the instructions, because it will be read when the screen is long gone.
 */
import { Group, Stack, Text } from '@mantine/core';
import { IconCopy } from '@tabler/icons-react';
import { fechaCorta } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { copiarTexto } from '@/nucleo/escritorio.ts';
import { BotonImprimir } from '@/nucleo/impresion/botones.tsx';
import { imprimir, type Papel } from '@/nucleo/impresion/papel.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** A new rescue code, the one time that it can be seen. */
export function CodigoRescate({ codigo }: { codigo: string }) {
  const { comercio } = useSesion();
  const copiar = useAccion(() => copiarTexto(codigo), { aviso: 'Código copiado' });
  // The sheet is built on the click and not on render, so its date is that of the printing.
  const sacar = useAccion(() => imprimir(papelDelCodigo(codigo, comercio.nombre)));
  return (
    <Stack gap="sm">
      <Text size="sm">
        Si un día te olvidás el PIN, con este código volvés a entrar. También abre tus copias en internet, si
        cambiás de PC. <b>Lo ves sólo esta vez:</b> anotalo o imprimilo, y guardalo lejos de la caja.
      </Text>
      <Text
        bg="var(--resalte)"
        p="md"
        bdrs="md"
        ta="center"
        fz="1.75rem"
        fw={700}
        lts="0.06em"
        className="cifra"
      >
        {codigo}
      </Text>
      <Group grow gap="xs">
        <Boton icono={IconCopy} onClick={copiar.hacer}>
          Copiar
        </Boton>
        <BotonImprimir loading={sacar.ocupada} onClick={sacar.hacer} />
      </Group>
    </Stack>
  );
}

/**
 * Carries the shop's name and the date so that a sheet found later can be told from an older one,
 * since changing the PIN with a code replaces it. The code is a block of its own in wide-set type,
 * to be copied by hand without mixing up its characters.
 */
function papelDelCodigo(codigo: string, comercio: string): Papel {
  return {
    titulo: 'Código de rescate',
    estilo:
      'p { margin-top: 4mm } strong { display: block; margin: 8mm 0; font-size: 28pt; letter-spacing: 2pt }',
    contenido: (
      <>
        <h1>Código de rescate de Torvelo</h1>
        <p>
          {comercio} · {fechaCorta.format(new Date())}
        </p>
        <strong>{codigo}</strong>
        <p>Si te olvidás el PIN, tocá «Me olvidé el PIN» en la pantalla de entrada y escribí este código.</p>
        <p>También abre tus copias en internet: en una PC nueva, tocá «Ya usaba Torvelo» y escribilo.</p>
        <p>
          Al cambiar el PIN con él recibís otro, y este deja de servir. Quien lo tenga puede entrar como
          dueño: guardalo lejos de la caja.
        </p>
      </>
    ),
  };
}
