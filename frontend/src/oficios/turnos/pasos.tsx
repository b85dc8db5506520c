import type { ServicioOfrecido } from '#servidor/lib/oficios/servicios.ts';
import type { Turno } from '#servidor/lib/oficios/turnos.ts';
import { quienSeLlama } from '@/clientes/datos.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { insistir } from '@/nucleo/api/insistir.ts';
import { conPapel } from '@/ventas/vender/cuentas/borrador.ts';
import { leer, preguntar } from '@/ventas/vender/mostrador/cola.ts';
import { cambiar } from '@/ventas/vender/mostrador/estado.ts';
import type { Pasos } from '@/ventas/vender/pasos.ts';
import { deTurno, mascotaDe, type Servicio, turnoDe } from './reglas.ts';

export const turnos: Pasos<'turno'> = {
  papel: {
    origen: 'turno',
    pantalla: 'turnos',
    tecla: 'B',
    texto: 'Cobrar un turno de peluquería',
    enLaVenta: (venta) => [turnoDe(venta)],
    async leer(id, venta) {
      const turno = await leerTurno(id);
      const otro = turnoDe(venta);
      const servicio = otro !== id && (await servicioDe(turno));
      if (!servicio) return undefined;
      return {
        que: `el turno de ${turno.mascota ?? turno.cliente}`,
        // A sale charges one appointment at most.
        lugar: otro === undefined ? undefined : 'aparte',
        de: turno,
        poner: (b) => conPapel(b, deTurno(turno, servicio)),
      };
    },
    async alDia(id, { turno: antes, cliente }, ponerClienteDe) {
      const turno = await leerTurno(id);
      // Whoever came with the appointment leaves with it, too.
      const eraSuyo = antes && (cliente?.id ?? null) === antes.clienteId;
      if (eraSuyo && turno.clienteId !== antes.clienteId) await ponerClienteDe(turno);
      const sigueIgual =
        antes && turno.productoId === antes.productoId && turno.precioCentavos === antes.precioCentavos;
      const servicio = sigueIgual ? undefined : await servicioDe(turno);
      cambiar((b) =>
        servicio ? conPapel(b, deTurno(turno, servicio)) : { ...b, mascota: mascotaDe(turno, b) },
      );
    },
  },
};

async function leerTurno(id: number): Promise<Turno> {
  const turno = await leer<Turno>(`/turnos/${id}`);
  if (turno.estado === 'cobrado') throw new ErrorApi('Ese turno ya se cobró.');
  if (turno.clienteId !== null) return turno;
  // As the sale's customer is found.
  const cliente = await insistir(() => quienSeLlama(turno.cliente));
  return { ...turno, clienteId: cliente?.id ?? null };
}

const seVende = (s: ServicioOfrecido): s is Servicio => s.varianteId !== null;

/** One that was typed, or that is no longer offered, is charged as another. */
async function servicioDe(turno: Turno): Promise<Servicio | undefined> {
  const servicios = (await leer<ServicioOfrecido[]>('/turnos/servicios')).filter(seVende);
  const suyo = servicios.find((s) => s.productoId === turno.productoId);
  if (suyo) return suyo;
  const { CobrarComo } = await import('./Servicios.tsx');
  const elegido = await preguntar<ServicioOfrecido>((r) => (
    <CobrarComo turno={turno} servicios={servicios} {...r} />
  ));
  return elegido && seVende(elegido) ? elegido : undefined;
}
