import { Text } from '@mantine/core';
import { useElementSize } from '@mantine/hooks';
import { useEffect, useState } from 'react';
import { A4, comoHtml, type Papel } from '@/nucleo/impresion/papel.tsx';
import clases from './VistaPrevia.module.css';

const enPixeles = (mm: number) => (mm * 96) / 25.4;

interface Props {
  papel: Papel;
  /** How much a small paper may grow: 1 is its real size. */
  aumento?: number;
  /** In a column of the page: it takes the height that is left, and scrolls. */
  llena?: boolean;
  /** It was handed only the beginning, and says so. */
  parcial?: boolean;
}

/** A paper as it will print, shrunk to the width that it is given. Of a long one, hand it only the first pages. */
export function VistaPrevia({ papel, aumento = 1, llena, parcial }: Props) {
  const { ref, width } = useElementSize({ box: 'content-box' });
  const [hoja, setHoja] = useState<Document | null>(null);
  const [alto, setAlto] = useState(0);

  useEffect(() => {
    if (!hoja) return;
    let vigente = true;
    const medidor = new ResizeObserver(() => setAlto(hoja.documentElement.offsetHeight));
    // Swapped in place: loading the frame again would blink at every key typed beside it.
    comoHtml(papel).then((html) => {
      if (!vigente) return;
      const { documentElement } = new DOMParser().parseFromString(html, 'text/html');
      documentElement.style.overflow = 'hidden';
      if (!papel.anchoMm && !papel.sinMargenes) documentElement.style.padding = `${A4.margenMm}mm`;
      hoja.documentElement.replaceWith(documentElement);
      setAlto(documentElement.offsetHeight);
      medidor.observe(documentElement);
    });
    return () => {
      vigente = false;
      medidor.disconnect();
    };
  }, [hoja, papel]);

  const ancho = enPixeles(papel.anchoMm ?? A4.anchoMm);
  const largo = Math.max(alto, papel.anchoMm ? 0 : enPixeles(A4.altoMm));
  const escala = Math.min(aumento, width / ancho);
  return (
    <section
      ref={ref}
      aria-label="Vista previa"
      tabIndex={llena ? 0 : undefined}
      data-llena={llena || undefined}
      className={clases.mesa}
    >
      <div className={clases.papel} style={{ width: ancho * escala, height: largo * escala }}>
        <iframe
          title={papel.titulo}
          tabIndex={-1}
          sandbox="allow-same-origin"
          srcDoc="<!doctype html>"
          style={{ width: ancho, height: largo, scale: String(escala) }}
          onLoad={({ currentTarget }) => setHoja(currentTarget.contentDocument)}
        />
      </div>
      {parcial && (
        <Text size="sm" ta="center" mt="xs">
          Acá se ve el comienzo: sale completo.
        </Text>
      )}
    </section>
  );
}
