/*
 * Books appointments for a dog groomer's or a workshop and sees to them when their hour comes. An
 * attended appointment ends in a sale, or in a work order if it is for a vehicle. On the last day
 * one is made for each outcome, so that today's diary shows them all.
 */
import { filas, sql } from '#servidor/db/sql.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { personasConComision } from '#servidor/lib/oficios/manoDeObra.ts';
import { serviciosPeluqueria } from '#servidor/lib/oficios/servicios.ts';
import {
  avisoTurno,
  cambiarEstadoTurno,
  guardarTurno,
  listarTurnos,
  type Turno,
} from '#servidor/lib/oficios/turnos.ts';
import { obtenerVehiculo, ordenDelVehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { dentroDe } from '#shared/formato.ts';
import { ESTADOS_ABIERTOS } from '#shared/vehiculos.ts';
import type { Ala } from '../ala.ts';
import { quienPuede, type Tienda } from '../tienda.ts';
import { cotizar, pagar, registrar } from '../venta.ts';
import { abrirOrden, unVehiculo } from './ordenes.ts';

export const TURNOS: Ala = {
  alAbrir({ db, azar }) {
    // Covers today and tomorrow, and about 4 in 10 get their notice.
    for (const { id } of listarTurnos(db, dentroDe(0), dentroDe(1))) if (azar.pasa(0.4)) avisoTurno(db, id);
  },
  sucesos: [
    { hacer: darTurno, porDia: 5, si: 'turnos_peluqueria' },
    { hacer: atender, porDia: 8, si: 'turnos_peluqueria' },
    { hacer: darTurno, porDia: 1.2, si: 'turnos_taller' },
    { hacer: atender, porDia: 6, si: 'turnos_taller' },
  ],
  enElPresente(t) {
    if (!t.funciones.has('turnos_peluqueria') && !t.funciones.has('turnos_taller')) return;
    for (const estado of ['reservado', 'atendido', 'cancelado', 'no_vino']) {
      // Zero days asks for today, which also gets past the Sunday check. A new appointment is
      // already reserved, so that state needs no change.
      const turno = darTurno(t, 0);
      if (turno && estado !== turno.estado) cambiarEstadoTurno(t.db, turno.id, estado, t.dueno.id);
    }
  },
};

const HORAS = ['09:00', '09:30', '10:00', '10:30', '11:00', '11:30', '12:00', '16:30', '17:00'];

function darTurno(t: Tienda, enDias = t.azar.entre(1, 7)): Turno | undefined {
  const { db, azar, funciones } = t;
  const servicios = serviciosPeluqueria(db, funciones).slice(0, 8);
  const esDomingo = new Date(Date.now() + enDias * 86_400_000).getDay() === 0;
  // Sundays are closed to appointments made ahead. Without services there is nothing to book, and
  // callers have to allow for undefined.
  if (servicios.length === 0 || (esDomingo && enDias > 0)) return undefined;
  // The spread goes last because conVehiculo may put null in productoId, for a car that comes in
  // without a chosen service.
  const datos = {
    fecha: dentroDe(enDias),
    hora: azar.elegir(HORAS),
    productoId: azar.elegir(servicios).productoId,
    ...(funciones.has('turnos_peluqueria') ? conMascota(t) : conVehiculo(t)),
  };
  return guardarTurno(db, null, datos, quienPuede(t, 'turnos').id);
}

function conMascota({ db, azar, clientes }: Tienda): Campos {
  const perros = filas<Campos>(
    db,
    sql`SELECT id AS mascotaId, cliente_id AS clienteId FROM mascotas WHERE activo = 1 AND especie = 'perro'`,
  );
  // With no active dog on file, a client is drawn and the pet goes by name alone, without a
  // mascotaId.
  return {
    ...(perros.length > 0 ? azar.elegir(perros) : { clienteId: azar.elegir(clientes).id, mascota: 'Toby' }),
    atiende: azar.elegir(['Sol', 'Marina']),
    notas: azar.pasa(0.15) ? azar.elegir(['Le tiene miedo al secador', 'Shampoo hipoalergénico']) : null,
  };
}

function conVehiculo(t: Tienda): Campos {
  const { id: vehiculoId, clienteId } = unVehiculo(t);
  return {
    vehiculoId,
    clienteId,
    atiende: t.azar.elegir(personasConComision(t.db)).nombre,
    ...(t.azar.pasa(0.4) && { productoId: null }),
  };
}

/** Those whose hour has come. */
function atender(t: Tienda): void {
  const { db, azar } = t;
  // Looking four days back picks up appointments left from days when nobody saw to them. Date and
  // hour are joined without a zone, so they are read as local time, like the clock.
  const llegados = listarTurnos(db, dentroDe(-4), dentroDe(0)).filter(
    ({ estado, fecha, hora }) => estado === 'reservado' && Date.parse(`${fecha}T${hora}`) < Date.now(),
  );
  for (const turno of llegados) {
    // Out of 20, about 17 are attended. The state is saved before any sale or order, and the
    // others end here.
    const estado = azar.segun({ atendido: 17, no_vino: 1, cancelado: 2 });
    cambiarEstadoTurno(db, turno.id, estado, quienPuede(t, 'turnos').id);
    if (estado !== 'atendido') continue;
    // This stays undefined when no service was chosen or it is no longer offered.
    const varianteId = serviciosPeluqueria(db, t.funciones).find(
      (s) => s.productoId === turno.productoId,
    )?.varianteId;
    // A vehicle is taken in even without a service, but a sale needs something to charge for.
    if (turno.vehiculoId !== null) recibir(t, turno, turno.vehiculoId, varianteId);
    else if (varianteId) cobrar(t, turno, varianteId);
  }
}

function recibir(
  t: Tienda,
  { servicio, precioCentavos, atiende }: Turno,
  vehiculoId: number,
  varianteId?: number | null,
): void {
  // A vehicle with an order still open doesn't get a second one, though its appointment already
  // counts as attended.
  if (ordenDelVehiculo(t.db, vehiculoId, ESTADOS_ABIERTOS) !== undefined) return;
  abrirOrden(
    t,
    obtenerVehiculo(t.db, vehiculoId),
    varianteId ? { pedido: servicio, renglones: [{ varianteId, precioCentavos, mecanico: atiende }] } : {},
  );
}

function cobrar(
  t: Tienda,
  { id: turnoId, clienteId, mascotaId, precioCentavos }: Turno,
  varianteId: number,
): void {
  // The price is the one agreed in the appointment, not today's.
  const items = [{ varianteId, cantidad: 1, precioUnitarioCentavos: precioCentavos }];
  const pagos = pagar(
    t,
    cotizar(t, items),
    t.azar.elegir(['efectivo', 'transferencia', 'debito'] as const),
    undefined,
  );
  // The sale carries the appointment's id, which ties the two together.
  registrar(t, quienPuede(t, 'ventas'), { turnoId, clienteId, mascotaId, items, pagos });
}
