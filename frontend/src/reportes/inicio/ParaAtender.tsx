/*
 * Gathers what is waiting for somebody and shows it by priority. usePendientes brings the matters
 * with their loading and failure state, and useContadores is consulted only to know whether there
 * are differences to go over. ParaAtender chooses between waiting, all clear and the groups, and
 * each Grupo draws its own lines or nothing.
 */
import { Group } from '@mantine/core';
import { IconAlertTriangle, IconBell, IconCircleCheck, IconInfoCircle } from '@tabler/icons-react';
import { formatearNumero } from '#shared/formato.ts';
import { deshacerCambio, useAccion } from '@/nucleo/api/accion.ts';
import type { Asunto } from '@/nucleo/asunto.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cargando, Falla, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { decir, puede } from '@/nucleo/sesion/sesion.ts';
import clases from './Inicio.module.css';
import { Linea, Subtitulo } from './partes.tsx';
import { useContadores, usePendientes } from './pendientes.ts';

/**
 * The order here is the order on screen. A matter is shown only if its prioridad equals one of
 * these, so a new priority needs its own entry.
 */
const GRUPOS = [
  { prioridad: 'urgente', titulo: 'Urgente', color: 'red', Icono: IconAlertTriangle },
  { prioridad: 'pendiente', titulo: 'Cuando puedas', color: 'orange', Icono: IconBell },
  { prioridad: 'dato', titulo: 'Para saber', color: 'indigo', Icono: IconInfoCircle },
] as const;

export function ParaAtender() {
  const { asuntos, sabeAlgo, cargando, falla, reintentar } = usePendientes();
  const hayDiferencias = Boolean(useContadores().data?.diferencias?.length);
  if ((hayDiferencias || !(sabeAlgo || cargando)) && asuntos.length === 0 && !falla) return null;
  // A failure comes before both the wait and the all clear: whatever did arrive is listed, with
  // the error and its retry below.
  return (
    <Tarjeta titulo="Para atender">
      {/* All at once: a line that moved as the others came would be the wrong one under the mouse. */}
      {cargando && !falla ? (
        <Cargando />
      ) : asuntos.length === 0 && !falla ? (
        <Vacio icono={IconCircleCheck} color="green" titulo="Todo al día" texto="No hay nada esperando." />
      ) : (
        GRUPOS.map((grupo) => (
          <Grupo
            key={grupo.titulo}
            {...grupo}
            asuntos={asuntos.filter((a) => a.prioridad === grupo.prioridad)}
          />
        ))
      )}
      {falla && <Falla error={falla} reintentar={reintentar} />}
    </Tarjeta>
  );
}

function Grupo({ titulo, color, Icono, asuntos }: (typeof GRUPOS)[number] & { asuntos: readonly Asunto[] }) {
  const deshacer = useAccion(deshacerCambio, { aviso: ({ descripcion }) => descripcion });
  if (asuntos.length === 0) return null;
  // A count of 0 is still a number and is shown as one, while a matter without a count gets the
  // group's icon. Undoing needs both a change to undo and permission to edit the activity.
  return (
    <div>
      <Subtitulo>{titulo}</Subtitulo>
      <ul className={clases.lineas}>
        {asuntos.map(({ cantidad, direccion, texto, detalle, cambioId }) => (
          <Group key={cambioId ?? texto} component="li" gap="sm" wrap="nowrap">
            <Linea
              marca={
                typeof cantidad === 'number' ? (
                  formatearNumero(cantidad)
                ) : (
                  <Icono size="1.125rem" aria-hidden />
                )
              }
              color={color}
              hacer={direccion}
              detalle={detalle}
            >
              {decir(texto)}
            </Linea>
            {cambioId !== undefined && puede('actividad', 'editar') && (
              <Boton
                size="compact-xs"
                aria-label={`Deshacer: ${texto}`}
                onClick={() => deshacer.hacer(cambioId)}
              >
                Deshacer
              </Boton>
            )}
          </Group>
        ))}
      </ul>
    </div>
  );
}
