import type { ServicioOfrecido } from '#servidor/lib/oficios/servicios.ts';
import type { Turno } from '#servidor/lib/oficios/turnos.ts';
import { juntar } from '#shared/formato.ts';
import type { Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import type { DelPapel, ReglaDeRenglon, ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  /** The appointments as they were read last. */
  turnos?: readonly Pick<Turno, 'id' | 'clienteId' | 'productoId' | 'precioCentavos'>[];
}

export const RENGLON: ReglaDeRenglon = { detalle: 'Del turno', campo: 'turnoId' };

export const VENTA: ReglaDeVenta = {
  entrada: (b) => ({ turnoId: turnosDe(b)[0] }),
  lazos: ({ turnos = [] }) =>
    turnos.map((turno) => ({
      tieneLoSuyo: (b) => turnosDe(b).includes(turno.id),
      sin: (b) => ({ turnos: b.turnos?.filter((t) => t !== turno) }),
    })),
};

/** The sale charges each for as long as it has its line. */
export const turnosDe = (b: Borrador) =>
  b.renglones.flatMap(({ origen }) => (origen?.tipo === 'turno' ? origen.itemId : []));

export type Servicio = ServicioOfrecido & { varianteId: number };

type DelTurno = Pick<Turno, 'id' | 'clienteId' | 'mascotaId' | 'mascota'>;

export const deTurno = (
  turno: DelTurno & Pick<Turno, 'productoId' | 'precioCentavos'>,
  { productoId, varianteId, nombre, ...servicio }: Servicio,
): DelPapel => ({
  renglones: [
    {
      productoId,
      varianteId,
      // Of two baths, the one that is taken off the ticket stays in the agenda.
      nombre: juntar(nombre, turno.mascota),
      unidad: 'u',
      cantidad: 1,
      listaCentavos: servicio.precioCentavos,
      precioCentavos: turno.precioCentavos,
      origen: { tipo: 'turno', itemId: turno.id, precioCentavos: turno.precioCentavos },
    },
  ],
  campos: (b) => ({
    turnos: [
      ...(b.turnos ?? []).filter(({ id }) => id !== turno.id),
      {
        id: turno.id,
        clienteId: turno.clienteId,
        productoId: turno.productoId,
        precioCentavos: turno.precioCentavos,
      },
    ],
    mascota: mascotaDe(turno, b),
  }),
});

/** Whoever else pays for it has no part in its pet's history, and a sale for two pets is nobody's alone. */
export function mascotaDe({ id, clienteId, mascotaId, mascota }: DelTurno, b: Borrador) {
  const suya =
    mascotaId && mascota && b.cliente?.id === clienteId ? { id: mascotaId, nombre: mascota } : null;
  return turnosDe(b).every((otro) => otro === id) || b.mascota?.id === suya?.id ? suya : null;
}
