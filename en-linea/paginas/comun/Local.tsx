/*
 * Takes a photo and a location for a customer and sends them as one message. Local owns the draft
 * through useBorrador, and FotoYUbicacion only reports changes to it, so it can serve another form
 * that keeps the same two fields. A photo passes through achicar before it reaches the draft, and
 * a location through validarUbicacion.
 */
import { useState } from 'react';
import { FOTO_BYTES_MAX, type Ubicacion, validarUbicacion } from '#shared/preventa.ts';
import { useBorrador } from './borrador.ts';
import { volver } from './navegacion.ts';
import { Pantalla } from './Pantalla.tsx';
import { Nota } from './piezas.tsx';

/**
 * Either one is enough to send. The photo is a data URL, which can go into an img and into the
 * stored draft as it is.
 */
export interface DelLocal {
  foto?: string;
  ubicacion?: Ubicacion;
}

/** The photo and the location of a customer's shop, for whoever has to find it next. */
export function Local({ clienteId, nombre }: { clienteId: number; nombre: string }) {
  // The customer's id is part of the draft's name, so what is half done for one customer doesn't
  // turn up under another.
  const { borrador, cambiar, mandar, problema } = useBorrador<DelLocal>(`local:${clienteId}`, {});
  const { foto, ubicacion } = borrador;
  const anotacion = {
    mensaje: { datosCliente: { clienteId, foto, ubicacion } },
    titulo: `${foto ? (ubicacion ? 'Foto y ubicación' : 'Foto') : 'Ubicación'} de ${nombre}`,
    renglones: [],
  };
  // A string makes mandar show it as the problem and send nothing. It also covers the title above,
  // which would say "Ubicación" when both are missing.
  const guardar = () => mandar(foto || ubicacion ? anotacion : 'Sacá la foto o tomá la ubicación.', volver);
  return (
    <Pantalla
      titulo="Foto y ubicación"
      subtitulo={nombre}
      problema={problema}
      pie={
        <button type="button" className="principal" onClick={guardar}>
          Guardar
        </button>
      }
    >
      <FotoYUbicacion local={borrador} cambiar={cambiar} />
    </Pantalla>
  );
}

export function FotoYUbicacion({
  local: { foto, ubicacion },
  cambiar,
}: {
  local: DelLocal;
  /**
   * Gets only the field that changed. The owner has to merge it, or a new photo would wipe the
   * location.
   */
  cambiar(cambios: DelLocal): void;
}) {
  const [problema, setProblema] = useState<string>();
  const [buscando, setBuscando] = useState(false);

  async function sacar(archivo: File | undefined) {
    // Closing the camera or the picker without a choice gives no file, and the earlier photo
    // stays.
    if (!archivo) return;
    setProblema(undefined);
    try {
      cambiar({ foto: await achicar(archivo) });
    } catch {
      setProblema('No pudimos leer esa foto. Sacala de nuevo.');
    }
  }

  // The button is disabled while a search runs, so both callbacks have to clear `buscando`. The
  // search gives up after 30 seconds and ends in the error callback.
  function ubicar() {
    setProblema(undefined);
    setBuscando(true);
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => {
        setBuscando(false);
        const tomada = validarUbicacion({
          lat: coords.latitude,
          lng: coords.longitude,
          precision: coords.accuracy,
        });
        // A rejected position changes nothing in the draft, so a location taken before survives.
        if (tomada) cambiar({ ubicacion: tomada });
        else setProblema('El celular dio una ubicación fuera de la Argentina. Probá de nuevo al aire libre.');
      },
      (error) => {
        setBuscando(false);
        setProblema(
          error.code === error.PERMISSION_DENIED
            ? 'Falta el permiso de ubicación. Dáselo a esta página en los ajustes del navegador.'
            : 'No pudimos tomar la ubicación. Prendé el GPS y probá al aire libre.',
        );
      },
      { enableHighAccuracy: true, timeout: 30_000 },
    );
  }

  return (
    <>
      {foto && <img src={foto} alt="El frente del local" />}
      <label className="boton">
        {foto ? 'Sacar otra foto' : 'Sacar una foto del frente'}
        <input
          type="file"
          accept="image/*"
          capture="environment"
          onChange={({ target }) => sacar(target.files?.[0])}
        />
      </label>
      <button type="button" disabled={buscando} onClick={ubicar}>
        {buscando
          ? 'Buscando la ubicación…'
          : ubicacion
            ? 'Tomar la ubicación de nuevo'
            : 'Estoy en el local: tomar la ubicación'}
      </button>
      {ubicacion && (
        <Nota tono="bien">
          Ubicación tomada{ubicacion.precision !== null && `, con un margen de ${ubicacion.precision} metros`}
          .
        </Nota>
      )}
      {problema && <Nota tono="mal">{problema}</Nota>}
    </>
  );
}

/** As a JPEG small enough for the shop to hand on to its drivers as it is. */
async function achicar(archivo: File): Promise<string> {
  const original = await createImageBitmap(archivo);
  const lienzo = document.createElement('canvas');
  try {
    // Each lap tries a smaller longest side: 1024, then 819.2, then 655.36, until the JPEG fits.
    for (let lado = 1024; ; lado *= 0.8) {
      // Capped at 1 so that a small photo isn't enlarged. One of 2048 by 1536 gets 0.5 and becomes
      // 1024 by 768; one of 800 by 600 keeps its size for two laps and shrinks on the third.
      const escala = Math.min(1, lado / Math.max(original.width, original.height));
      // Rounded up, so a very narrow image keeps at least one pixel. Setting the size also wipes
      // the previous lap's drawing.
      lienzo.width = Math.ceil(original.width * escala);
      lienzo.height = Math.ceil(original.height * escala);
      lienzo.getContext('2d')?.drawImage(original, 0, 0, lienzo.width, lienzo.height);
      const foto = lienzo.toDataURL('image/jpeg', 0.7);
      // Base64 spends 4 characters on 3 bytes, so 400,000 characters count as 300,000 bytes. The
      // prefix of the data URL is counted too, which errs on the large side.
      if ((foto.length * 3) / 4 <= FOTO_BYTES_MAX) return foto;
    }
  } finally {
    // Frees the decoded image without waiting for garbage collection, also when the drawing
    // throws.
    original.close();
  }
}
