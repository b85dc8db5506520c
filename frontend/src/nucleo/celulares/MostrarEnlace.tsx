/*
 * Shows a link just made, as a QR code to scan and as text to copy, along with the name of its
 * owner and when it expires. The linking dialogs put it in their own place once the server
 * answers, so closing it closes the whole linking. It keeps no copy of the link: once closed, the
 * link is gone from the screen.
 */
import { Alert, Group, Stack, Text, TextInput } from '@mantine/core';
import { IconCopy } from '@tabler/icons-react';
import type { ConEnlace } from '#servidor/lib/nucleo/telefonos/servicio.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { copiarTexto } from '@/nucleo/escritorio.ts';
import { cuando } from '@/nucleo/formato.ts';
import { CodigoQr } from '@/nucleo/impresion/CodigoQr.tsx';
import clases from './MostrarEnlace.module.css';

/** It holds the phone's key, and the shop never gives it again. */
export function MostrarEnlace({
  hecho: { vinculo, link, vence },
  alCerrar,
}: {
  /**
   * The server's answer to the linking request, handed over whole.
   */
  hecho: ConEnlace;
  alCerrar(): void;
}) {
  // Needs no request: the link is already here, and the notice comes after the copying.
  const copiar = useAccion(() => copiarTexto(link), { aviso: 'Enlace copiado' });
  // The expiry is told when `vence` parses to a moment after the start of 1970. Text that isn't a
  // date gives NaN, and NaN > 0 is false, so the sentence is left out instead of showing a broken
  // date.
  return (
    <Dialogo
      titulo={`Abrí este enlace en el celular de ${vinculo.persona}`}
      ancho={38}
      alCerrar={alCerrar}
      pie={
        <>
          <Boton icono={IconCopy} tecla="F4" onClick={copiar.hacer}>
            Copiar el enlace
          </Boton>
          <Boton variant="filled" tecla="Escape" onClick={alCerrar}>
            Listo
          </Boton>
        </>
      }
    >
      <Group align="start" wrap="nowrap">
        <div className={clases.codigo}>
          <CodigoQr texto={link} />
        </div>
        <Stack gap="sm">
          <Text size="sm">Apuntá la cámara del celular al código, abrí el enlace y escribí el PIN.</Text>
          <Text size="sm">
            Sirve para un solo celular.{' '}
            {vence && Date.parse(vence) > 0 && (
              <>
                Si nadie lo abre, vence: <b>{cuando(vence).toLowerCase()}</b>.
              </>
            )}
          </Text>
          <Alert color="orange" p="xs">
            <b>Se muestra una sola vez.</b> Si lo copiás, mandáselo sólo a esa persona.
          </Alert>
        </Stack>
      </Group>
      <TextInput
        label="Enlace"
        size="xs"
        readOnly
        value={link}
        onFocus={(evento) => evento.currentTarget.select()}
      />
    </Dialogo>
  );
}
