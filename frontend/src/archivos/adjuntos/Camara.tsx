/*
 * Tells whether the device has a camera, and takes a photo with it in a dialog. The stream starts
 * when `Camara` mounts, the button waits until the video plays, and closing the dialog stops the
 * tracks.
 */
import { IconCameraOff } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { dentroDe } from '#shared/formato.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { comoJpeg } from '@/nucleo/impresion/fotos.ts';
import clases from './Adjuntos.module.css';

export function useHayCamara(): boolean {
  const [hay, setHay] = useState(false);
  useEffect(() => {
    // `mediaDevices` is undefined outside a secure context, and then the answer stays false.
    navigator.mediaDevices
      ?.enumerateDevices()
      .then((aparatos) => setHay(aparatos.some(({ kind }) => kind === 'videoinput')));
  }, []);
  return hay;
}

export function Camara({ alSacar, alCerrar }: { alSacar(foto: File): void; alCerrar(): void }) {
  const video = useRef<HTMLVideoElement>(null);
  const [estado, setEstado] = useState<'prendiendo' | 'lista' | 'falla'>('prendiendo');
  useEffect(() => {
    const pedida = navigator.mediaDevices.getUserMedia({ video: { width: 1920, facingMode: 'environment' } });
    // Resolves to the tracks, or to undefined if the camera was refused, hence the `?? []` in the
    // cleanup.
    const prendida = pedida.then(
      (imagen) => {
        if (video.current) video.current.srcObject = imagen;
        return imagen.getTracks();
      },
      () => setEstado('falla'),
    );
    return () => {
      // Goes through the promise so that a camera granted after the dialog closed is switched off
      // too.
      prendida.then((pistas) => {
        for (const pista of pistas ?? []) pista.stop();
      });
    };
  }, []);

  async function sacar() {
    if (!video.current) return;
    // The frame is requested before closing, since closing unmounts the video and stops its
    // stream.
    const cuadro = createImageBitmap(video.current);
    alCerrar();
    const foto = await comoJpeg(await cuadro);
    alSacar(new File([foto], `Foto ${dentroDe(0)}.jpg`, { type: foto.type }));
  }

  return (
    <Dialogo
      titulo="Sacar una foto"
      ancho={52}
      alCerrar={alCerrar}
      enviar={{ texto: 'Sacar la foto', hacer: sacar, deshabilitado: estado !== 'lista' }}
    >
      {estado === 'falla' ? (
        <Vacio
          icono={IconCameraOff}
          color="gray"
          titulo="No pudimos usar la cámara."
          texto="Fijate que esté conectada y que no la esté usando otro programa."
        />
      ) : (
        <video ref={video} className={clases.grande} autoPlay muted onPlaying={() => setEstado('lista')} />
      )}
    </Dialogo>
  );
}
