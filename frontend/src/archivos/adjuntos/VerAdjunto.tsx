/*
 * Shows one attachment in a dialog, with the caller's actions and a download link in the footer. A
 * HEAD request finds out whether the file is still there; if it isn't, a notice takes the place of
 * the content and the link goes away.
 */
import { Button } from '@mantine/core';
import { IconDownload, IconFile, IconFileOff } from '@tabler/icons-react';
import { useQuery } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import type { Adjunto } from '#servidor/lib/archivos/adjuntos.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { cuando, formatearBytes } from '@/nucleo/formato.ts';
import clases from './Adjuntos.module.css';

/** Inside the page: the desktop program opens no other window. */
export function VerAdjunto({
  adjunto,
  pie,
  alCerrar,
}: {
  adjunto: Adjunto;
  pie: ReactNode;
  alCerrar(): void;
}) {
  const { nombre, url, tamano, creado } = adjunto;
  const { data: falta } = useQuery({
    queryKey: ['falta', url],
    // Only a 404 counts as missing: a 500 gives false. While the answer is pending `falta` is
    // undefined, so the file is shown meanwhile.
    queryFn: async () => (await fetch(url, { method: 'HEAD' })).status === 404,
  });
  return (
    <Dialogo
      titulo={nombre}
      subtitulo={`${cuando(creado)} · ${formatearBytes(tamano)}`}
      ancho={52}
      alCerrar={alCerrar}
      pie={
        <>
          {pie}
          {!falta && (
            <Button
              component="a"
              href={url}
              download={nombre}
              variant="default"
              leftSection={<IconDownload size="1.125rem" aria-hidden />}
            >
              Guardar en la PC
            </Button>
          )}
        </>
      }
    >
      {falta ? (
        <Vacio
          icono={IconFileOff}
          color="gray"
          titulo="No encontramos el archivo en esta PC."
          texto="Puede recuperarse desde una copia de seguridad."
        />
      ) : (
        <Contenido {...adjunto} />
      )}
    </Dialogo>
  );
}

/**
 * Images are drawn directly, and plain text goes in a frame. A PDF does so only where the browser
 * has its own viewer; otherwise, as with a spreadsheet, the user is told to save it.
 */
function Contenido({ nombre, url, tipo, esImagen }: Adjunto) {
  if (esImagen) return <img src={url} alt={nombre} className={clases.foto} />;
  if (tipo === 'text/plain' || (tipo === 'application/pdf' && navigator.pdfViewerEnabled)) {
    return <iframe src={url} title={nombre} className={clases.grande} />;
  }
  return (
    <Vacio
      icono={IconFile}
      titulo="Este archivo se abre con otro programa."
      texto="Guardalo en la PC para verlo."
    />
  );
}
