import { useRef, useState } from 'react';
import type { Anotacion } from './envios.ts';
import { alAzar } from './sello.ts';
import { useTelefono } from './useTelefono.ts';

/** What is being entered. It outlives a reload, and carries from its first tap the ref under which it will go. */
export function useBorrador<Datos extends object>(nombre: string, vacio: Datos) {
  const { telefono, envios, datos } = useTelefono();
  const clave = claveDe(datos?.comercio, nombre);
  const enBlanco = () => ({ ...vacio, ref: alAzar(16) });
  const [borrador, setBorrador] = useState<Datos & { ref: string }>(() => {
    const guardado = leerBorrador<Datos & { ref: string }>(datos?.comercio, nombre);
    // The page may have closed between keeping the message and dropping its draft.
    return guardado && !envios.some(({ ref }) => ref === guardado.ref) ? guardado : enBlanco();
  });
  const guardando = useRef(false);
  const [problema, setProblema] = useState<string>();

  function cambiar(cambios: Partial<Datos>): void {
    setProblema(undefined);
    setBorrador((antes) => {
      const nuevo = { ...antes, ...cambios };
      try {
        localStorage.setItem(clave, JSON.stringify(nuevo));
      } catch {
        // No room for drafts: it can still be finished and sent.
      }
      return nuevo;
    });
  }

  function descartar(): void {
    localStorage.removeItem(clave);
    setBorrador(enBlanco());
  }

  /** Takes the message, or the sentence that says what it still lacks. */
  async function mandar(anotacion: Omit<Anotacion, 'ref'> | string, despues: () => void): Promise<void> {
    if (typeof anotacion === 'string') return setProblema(anotacion);
    if (guardando.current) return;
    guardando.current = true;
    try {
      const nuevo = await telefono.anotar({ ...anotacion, ref: borrador.ref });
      localStorage.removeItem(clave);
      if (nuevo) return despues();
      setProblema('Esto ya se mandó desde otra pestaña. Lo que cambiaste acá no salió.');
    } catch {
      setProblema('No se pudo guardar en el celular. Liberá espacio y probá de nuevo.');
    }
    guardando.current = false;
  }

  return { borrador, cambiar, descartar, mandar, problema };
}

export function leerBorrador<Datos>(comercio: string | undefined, nombre: string): Datos | undefined {
  return JSON.parse(localStorage.getItem(claveDe(comercio, nombre)) ?? 'null') ?? undefined;
}

// Not by link: a phone that is linked again finds what it had half done.
const claveDe = (comercio: string | undefined, nombre: string) => `tvl:${comercio}:${nombre}`;
