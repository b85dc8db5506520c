/*
 * Brings grooming appointments into a sale, keeps them current there, and catches those about to
 * be paid as a plain service. Each way in reads the appointment again, finds the service it is
 * sold as, and lets deTurno build the line that conPapel puts in the draft. Questions to the
 * cashier are awaited halfway, so changes go through cambiar, which works on the draft as it is by
 * then. A question left without an answer comes back as undefined and leaves the lines as they
 * were.
 */
import type { ServicioOfrecido } from '#servidor/lib/oficios/servicios.ts';
import type { Turno } from '#servidor/lib/oficios/turnos.ts';
import { dentroDe } from '#shared/formato.ts';
import { quienSeLlama, seLlama } from '@/clientes/datos.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { insistir } from '@/nucleo/api/insistir.ts';
import { puede } from '@/nucleo/sesion/sesion.ts';
import { noTomar } from '@/nucleo/teclado/enLectura.ts';
import { hayQueLeer } from '@/nucleo/teclado/gesto.ts';
import {
  type Borrador,
  cambiarRenglon,
  conPapel,
  type Renglon,
  sinRenglones,
} from '@/ventas/vender/cuentas/borrador.ts';
import { leer, preguntar } from '@/ventas/vender/mostrador/cola.ts';
import { esDelComprador } from '@/ventas/vender/mostrador/deQuien.ts';
import { borrador, cambiar } from '@/ventas/vender/mostrador/estado.ts';
import type { Pasos } from '@/ventas/vender/pasos.ts';
import { deTurno, mascotaDe, type Servicio, turnosDe } from './reglas.ts';
import { esPeluqueria } from './textos.ts';

/**
 * The helpers below are constants and functions of the module that run when a step is called, so
 * they can stand after this object.
 */
export const turnos: Pasos<'turno'> = {
  papel: {
    origen: 'turno',
    pantalla: 'turnos',
    tecla: 'B',
    texto: 'Cobrar un turno de peluquería',
    enLaVenta: turnosDe,
    // Gives undefined when the sale already has this appointment or when no service was picked for
    // it. The first check comes before servicioDe, so nobody is asked about an appointment that is
    // already there.
    async leer(id, venta) {
      const turno = await leerTurno(id);
      const servicio = !turnosDe(venta).includes(id) && (await servicioDe(turno));
      if (!servicio) return undefined;
      return {
        que: `el turno de ${turno.mascota ?? turno.cliente}`,
        // The other pet of the family, as a rule.
        lugar: (await esDelComprador(turno, venta)) ? 'sumar' : undefined,
        de: turno,
        // Built from the draft it is handed, not from the venta read above, which may be old by
        // the time this runs.
        poner: (b) => conPapel(b, deTurno(turno, servicio)),
      };
    },
    async alDia(id, { turnos, cliente }, ponerClienteDe) {
      const turno = await leerTurno(id);
      // What the draft kept at the last reading, to compare with what the server says now. With
      // nothing kept, the appointment counts as changed.
      const antes = turnos?.find((t) => t.id === id);
      // Whoever came with the appointment leaves with it, too.
      const eraSuyo = antes && (cliente?.id ?? null) === antes.clienteId;
      // Follows a change of customer just when the sale still had the appointment's own. With
      // customer 5 on both and the appointment now of 8, the sale moves to 8; if the cashier had
      // put 6, it stays at 6. No customer on either side counts as the same.
      if (eraSuyo && turno.clienteId !== antes.clienteId) await ponerClienteDe(turno);
      const sigueIgual =
        antes && turno.productoId === antes.productoId && turno.precioCentavos === antes.precioCentavos;
      // The line is rebuilt after a change of service or price. If the question is closed, just
      // the pet is worked out again, and the kept values stay old, so the next pass finds the
      // difference again.
      const servicio = sigueIgual ? undefined : await servicioDe(turno);
      cambiar((b) =>
        servicio ? conPapel(b, deTurno(turno, servicio)) : { ...b, mascota: mascotaDe(turno, b) },
      );
    },
  },

  /** A bath that was charged by its key would stay in the agenda, to be charged again. */
  async antesDeCobrar({ cliente, renglones }) {
    // The checks that need no request come first: most sales without a customer or without a
    // candidate line go straight on.
    if (!cliente || !esPeluqueria() || !puede('turnos') || !renglones.some(puedeSerDeUnTurno)) return true;
    const deHoy = await leer<Turno[]>('/turnos', { desde: dentroDe(0) });
    // An appointment with no customer on record is matched by the name that was written on it.
    const esSuyo = (t: Turno) =>
      t.clienteId ? t.clienteId === cliente.id : seLlama(t.cliente)(cliente.nombre);
    const pendientes = deHoy.filter((t) => ['reservado', 'atendido'].includes(t.estado) && esSuyo(t));
    for (const turno of pendientes) {
      // Read again on every turn, since the previous yes changed the draft. Of two pets booked for
      // the same bath, a line of 2 can answer for both, one unit at a time; a line of 1 is taken
      // by the first and no longer matches for the second.
      const venta = borrador.leer();
      const renglon = venta.renglones.find((r) => puedeSerDeUnTurno(r) && r.productoId === turno.productoId);
      if (!renglon || turnosDe(venta).includes(turno.id)) continue;
      const { EsElTurno } = await import('./Servicios.tsx');
      // Whoever types ahead has "¿Cómo paga?" in mind.
      noTomar();
      hayQueLeer();
      const esEse = await preguntar<boolean>((r) => <EsElTurno turno={turno} {...r} />);
      // No answer is not a no: the step gives false here, while "Es otra cosa" goes on to the next
      // appointment.
      if (esEse === undefined) return false;
      if (esEse) cambiar((b) => conSuTurno(b, renglon, turno));
    }
    return true;
  },
};

/**
 * Neither brought by another paper nor counted in stock, as a service typed or picked by hand
 * would be.
 */
const puedeSerDeUnTurno = (r: Renglon) => !r.origen && r.stock === undefined;

/** At what was agreed for it, unless something else was typed. */
function conSuTurno(b: Borrador, renglon: Renglon, turno: Turno): Borrador {
  // One unit of the line becomes the appointment's. From 3 baths listed at 10000 with an
  // appointment at 9000, 2 stay as they were and 1 goes in at 9000; had 8500 been typed, it goes
  // in at 8500.
  const { clave, productoId, varianteId, nombre, cantidad, listaCentavos, precioCentavos, rebaja } = renglon;
  const suyo = deTurno(turno, { productoId, varianteId, nombre, precioCentavos: listaCentavos });
  // Spread over the appointment's line at the end, so it wins over the agreed price. A percentage
  // holds for one unit as for several, but a discount of another kind on several units isn't
  // passed on to the one that is split off.
  const escrito = {
    ...(precioCentavos !== undefined && { precioCentavos }),
    ...((cantidad === 1 || (rebaja && 'porcentaje' in rebaja)) && { rebaja }),
  };
  const sinEse =
    cantidad > 1
      ? cambiarRenglon(b, clave, { cantidad: cantidad - 1 })
      : sinRenglones(b, (r) => r.clave === clave);
  return conPapel(sinEse, { ...suyo, renglones: suyo.renglones.map((r) => ({ ...r, ...escrito })) });
}

async function leerTurno(id: number): Promise<Turno> {
  const turno = await leer<Turno>(`/turnos/${id}`);
  // Stops here, before any question or change to the draft, so an appointment charged elsewhere
  // isn't charged twice.
  if (turno.estado === 'cobrado') throw new ErrorApi('Ese turno ya se cobró.');
  if (turno.clienteId !== null) return turno;
  // As the sale's customer is found.
  const cliente = await insistir(() => quienSeLlama(turno.cliente));
  // The id that was found lives in this copy alone; nothing is saved. The draft keeps it too, so
  // alDia compares like with like.
  return { ...turno, clienteId: cliente?.id ?? null };
}

/**
 * Tells the compiler what the filter proves, as deTurno needs a varianteId that isn't null.
 */
const seVende = (s: ServicioOfrecido): s is Servicio => s.varianteId !== null;

/** One that was typed, or that is no longer offered, is charged as another. */
async function servicioDe(turno: Turno): Promise<Servicio | undefined> {
  // Filtered before the search, so an appointment whose service has no varianteId ends in the
  // question too.
  const servicios = (await leer<ServicioOfrecido[]>('/turnos/servicios')).filter(seVende);
  const suyo = servicios.find((s) => s.productoId === turno.productoId);
  if (suyo) return suyo;
  const { CobrarComo } = await import('./Servicios.tsx');
  const elegido = await preguntar<ServicioOfrecido>((r) => (
    <CobrarComo turno={turno} servicios={servicios} {...r} />
  ));
  return elegido && seVende(elegido) ? elegido : undefined;
}
