import type { ServicioOfrecido } from '#servidor/lib/oficios/servicios.ts';
import type { Turno } from '#servidor/lib/oficios/turnos.ts';
import type { Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import type { DelPapel, ReglaDeRenglon, ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  /** The appointment as it was read last. */
  turno?: Pick<Turno, 'clienteId' | 'productoId' | 'precioCentavos'>;
}

export const RENGLON: ReglaDeRenglon = { detalle: 'Del turno' };

export const VENTA: ReglaDeVenta = {
  entrada: (b) => ({ turnoId: turnoDe(b) }),
  lazos: ({ turno }) =>
    turno ? [{ tieneLoSuyo: (b) => turnoDe(b) !== undefined, sin: () => ({ turno: undefined }) }] : [],
};

/** The sale charges it for as long as it has its line. */
export const turnoDe = (b: Borrador) => b.renglones.find((r) => r.origen?.tipo === 'turno')?.origen?.itemId;

export type Servicio = ServicioOfrecido & { varianteId: number };

type DelTurno = Pick<Turno, 'clienteId' | 'mascotaId' | 'mascota'>;

export const deTurno = (
  turno: DelTurno & Pick<Turno, 'id' | 'productoId' | 'precioCentavos'>,
  { productoId, varianteId, nombre, ...servicio }: Servicio,
): DelPapel => ({
  renglones: [
    {
      productoId,
      varianteId,
      nombre,
      unidad: 'u',
      cantidad: 1,
      listaCentavos: servicio.precioCentavos,
      precioCentavos: turno.precioCentavos,
      origen: { tipo: 'turno', itemId: turno.id, precioCentavos: turno.precioCentavos },
    },
  ],
  campos: (b) => ({
    turno: {
      clienteId: turno.clienteId,
      productoId: turno.productoId,
      precioCentavos: turno.precioCentavos,
    },
    mascota: mascotaDe(turno, b),
  }),
});

/** Whoever else pays for it has no part in its pet's history. */
export const mascotaDe = ({ clienteId, mascotaId, mascota }: DelTurno, { cliente }: Borrador) =>
  mascotaId && mascota && cliente?.id === clienteId ? { id: mascotaId, nombre: mascota } : null;
