import type { ServicioOfrecido } from '#servidor/lib/oficios/servicios.ts';
import type { Turno } from '#servidor/lib/oficios/turnos.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { agregar } from '@/ventas/vender/cuentas/borrador.ts';
import { leer, preguntar } from '@/ventas/vender/mostrador/cola.ts';
import type { Pasos } from '@/ventas/vender/pasos.ts';
import { turnoDe } from './reglas.ts';

export const turnos: Pasos<'turno'> = {
  papel: {
    origen: 'turno',
    pantalla: 'turnos',
    tecla: 'B',
    texto: 'Cobrar un turno de peluquería',
    enLaVenta: (venta) => [turnoDe(venta)],
    async leer(id, venta) {
      const turno = await leer<Turno>(`/turnos/${id}`);
      const { precioCentavos, mascotaId, mascota } = turno;
      if (turno.estado === 'cobrado') throw new ErrorApi('Ese turno ya se cobró.');
      const otro = turnoDe(venta);
      const servicio = otro !== id && (await servicioDe(turno));
      if (!servicio || servicio.varianteId === null) return undefined;
      const { productoId, varianteId, nombre } = servicio;
      return {
        que: `el turno de ${mascota ?? turno.cliente}`,
        // A sale charges one appointment at most.
        lugar: otro === undefined ? undefined : 'aparte',
        de: turno,
        poner: (b) =>
          agregar(
            mascotaId && mascota && b.cliente?.id === turno.clienteId
              ? { ...b, mascota: { id: mascotaId, nombre: mascota } }
              : b,
            {
              productoId,
              varianteId,
              nombre,
              unidad: 'u',
              cantidad: 1,
              listaCentavos: servicio.precioCentavos,
              precioCentavos,
              origen: { tipo: 'turno', itemId: id, precioCentavos },
            },
          ),
      };
    },
  },
};

/** One that was typed, or that is no longer offered, is charged as another. */
async function servicioDe(turno: Turno): Promise<ServicioOfrecido | undefined> {
  const servicios = (await leer<ServicioOfrecido[]>('/turnos/servicios')).filter(
    (s) => s.varianteId !== null,
  );
  const suyo = servicios.find((s) => s.productoId === turno.productoId);
  if (suyo) return suyo;
  const { CobrarComo } = await import('./Servicios.tsx');
  return preguntar<ServicioOfrecido>((r) => <CobrarComo turno={turno} servicios={servicios} {...r} />);
}
