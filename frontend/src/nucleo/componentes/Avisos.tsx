/*
 * Keeps the short notices of the whole app in a shared cell and draws them over the page. `avisar`
 * and `avisarFalla` can be called from outside any component: they write the cell, and `Avisos`
 * renders again with what it holds. Each notice runs its own timer and removes itself by id, while
 * `Avisos` keeps moving the whole group to where it covers nothing. A failure that carries a
 * `cobroId` goes to `devolucion` instead of becoming a notice.
 */
import { CloseButton, Loader, Portal, Text } from '@mantine/core';
import { IconAlertTriangle, IconCircleCheck } from '@tabler/icons-react';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { comoRechazo, token } from '@/nucleo/api/cliente.ts';
import { devolucion } from '@/nucleo/api/devolucion.ts';
import { type Problema, problemaDe, reportar } from '@/nucleo/api/problemas.ts';
import { celda, useCelda } from '@/nucleo/celda.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { ofrecerDeshacer } from '@/nucleo/teclado/escrito.ts';
import clases from './Avisos.module.css';
import { Boton, Tecla } from './Boton.tsx';
import { ponerSinTapar } from './lugar.ts';

interface Aviso {
  id: number;
  texto: string;
  detalle?: string;
  falla?: boolean;
  deshacer?: () => unknown;
  problema?: Problema;
}

const avisos = celda<readonly Aviso[]>([]);
/** What somebody asked for takes longer than people notice, and what they type waits for it. */
export const seHaceEsperar = celda(false);
/**
 * Grows with each notice and is never reset, so a late timer can't remove a newer notice by its
 * id.
 */
let ultimo = 0;

// One person's undo is not the next one's.
token.escuchar(() => avisos.poner([]));

/** Says what happened, for a few seconds. Only the latest change is on offer to be undone. */
export function avisar(texto: string, mas: Omit<Aviso, 'id' | 'texto'> = {}): void {
  if (mas.deshacer) ofrecerDeshacer();
  // A notice with the same text is replaced, not doubled. A success keeps just the earlier
  // failures; a failure keeps whatever was there, so an undo on offer survives it.
  const siguen = avisos.leer().filter((a) => a.texto !== texto && (mas.falla || a.falla));
  // At most three remain: the last two of those kept, and the new one. The new id also gives a
  // repeated text a fresh component, with its time starting over.
  avisos.poner([...siguen.slice(-2), { id: ++ultimo, texto, ...mas }]);
}

export function avisarFalla(error: unknown): void {
  const rechazo = comoRechazo(error);
  const { cobroId, message: motivo } = rechazo;
  if (cobroId) devolucion.poner({ cobroId, motivo });
  else avisar(motivo, { detalle: rechazo.comoSeguir, falla: true, problema: problemaDe(rechazo) });
}

/** The page may change under a notice: a dialog opens, a list arrives. */
const ACOMODAR_CADA_MS = 300;

export function Avisos() {
  const actuales = useCelda(avisos);
  const espera = useCelda(seHaceEsperar);
  const marco = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    // With nothing on show no interval runs.
    if (actuales.length === 0 && !espera) return;
    const acomodar = () => {
      // It doesn't run away from whoever is about to press its button.
      if (marco.current && !marco.current.matches(':hover')) ponerSinTapar(marco.current);
    };
    // Placed at once, in the layout effect, so that the notice isn't painted first where it would
    // cover something.
    acomodar();
    const reloj = setInterval(acomodar, ACOMODAR_CADA_MS);
    return () => clearInterval(reloj);
  }, [actuales, espera]);
  return (
    <Portal>
      <section ref={marco} className={clases.avisos} aria-label="Avisos" aria-live="polite">
        {actuales.map((aviso) => (
          <UnAviso key={aviso.id} {...aviso} />
        ))}
        {espera && (
          <div className={clases.aviso} role="status">
            <Loader size="1.25rem" color="gray" />
            <Text size="sm" fw={600} pr="0.375rem">
              Un momento…
            </Text>
          </div>
        )}
      </section>
    </Portal>
  );
}

const quitar = (id: number) => avisos.poner(avisos.leer().filter((a) => a.id !== id));

function UnAviso({ id, texto, detalle, falla, deshacer, problema }: Aviso) {
  const [mirado, setMirado] = useState(false);
  // In milliseconds: 9 seconds when there is something to read or press, 3.5 for a plain success.
  const duracion = falla || deshacer || detalle ? 9000 : 3500;
  useEffect(() => {
    // While the pointer is over it there is no timer. When it leaves, the full time starts again,
    // not what was left of it.
    if (mirado) return;
    const reloj = setTimeout(quitar, duracion, id);
    return () => clearTimeout(reloj);
  }, [id, duracion, mirado]);

  const volver = () => {
    // Removed before undoing, so the offer is gone while the undo runs and isn't taken twice.
    quitar(id);
    deshacer?.();
  };
  const contar = () => {
    quitar(id);
    reportar(problema);
  };
  // The keys follow the same conditions as the two buttons, and do the same.
  useAtajos({ 'Ctrl+Z': deshacer && volver, 'Alt+E': problema && contar }, { siempre: true });
  const Icono = falla ? IconAlertTriangle : IconCircleCheck;
  return (
    <div
      className={clases.aviso}
      role={falla ? 'alert' : 'status'}
      onPointerEnter={() => setMirado(true)}
      onPointerLeave={() => setMirado(false)}
    >
      <Icono size="1.25rem" className={clases.icono} aria-hidden />
      <div>
        <Text size="sm" fw={600}>
          {texto}
        </Text>
        {detalle && <Text size="sm">{detalle}</Text>}
      </div>
      {deshacer && (
        <Boton size="compact-sm" variant="filled" rightSection={<Tecla>Ctrl+Z</Tecla>} onClick={volver}>
          Deshacer
        </Boton>
      )}
      {problema && (
        <Boton size="compact-sm" rightSection={<Tecla>Alt+E</Tecla>} onClick={contar}>
          Reportar
        </Boton>
      )}
      <CloseButton variant="transparent" c="white" aria-label="Cerrar el aviso" onClick={() => quitar(id)} />
    </div>
  );
}
