/*
 * Plays a shop's trade with building sites. One event registers a large prepaid sale under a named
 * work, and a later one hands over part of what that work still lacks, reading the balance back
 * from the database. A third takes an ordinary sale and sends it to the customer's door, leaving
 * works and orders aside.
 */
import { entregarObra, listarObras, obtenerObra } from '#servidor/lib/distribucion/obras.ts';
import { crearRemitoVenta } from '#servidor/lib/distribucion/remitos.ts';
import { listarVentas } from '#servidor/lib/ventas/ficha.ts';
import type { Ala } from '../ala.ts';
import { direccion } from '../gente.ts';
import { quienPuede, type Tienda } from '../tienda.ts';
import { cotizar, llenarCanasto, registrar } from '../venta.ts';

export const OBRAS: Ala = {
  sucesos: [
    { hacer: venderObra, porDia: 0.3, si: 'presupuesto_obra' },
    { hacer: entregarParte, porDia: 1, si: 'presupuesto_obra' },
    { hacer: mandarADomicilio, porDia: 0.4, si: 'remitos' },
  ],
};

const RECIBEN = ['Ramón, el albañil', 'El capataz', 'La dueña', 'Walter', ''];

function venderObra(t: Tienda): void {
  const { azar } = t;
  const cliente = azar.elegir(t.clientes);
  // Two baskets make one big order. Fractions are rounded up before multiplying, so 1.4 becomes 2
  // and then something from 4 to 12.
  const items = [...llenarCanasto(t, 4), ...llenarCanasto(t, 4)].map((item) => ({
    ...item,
    cantidad: Math.ceil(item.cantidad) * azar.entre(2, 6),
  }));
  const donde = direccion(azar);
  const que = azar.elegir(['Casa', 'Ampliación', 'Baño', 'Quincho', 'Local']);
  // Paid in full now, on the same items that were priced; the goods leave later through
  // entregarParte.
  registrar(t, quienPuede(t, 'ventas'), {
    items,
    clienteId: cliente.id,
    obra: { nombre: `${que} de ${donde}`, direccion: donde },
    pagos: [{ medio: 'transferencia', importeCentavos: cotizar(t, items) }],
  });
}

/** Half of what is left, or the rest. The newest works haven't begun. */
function entregarParte(t: Tienda): void {
  const { db, azar } = t;
  const empezadas = listarObras(db).slice(2);
  if (empezadas.length === 0) return;
  const { id, items, avance } = obtenerObra(db, azar.elegir(empezadas).id);
  // With 7 left and half delivered, 4 go now; past 70% the rest goes, so a work doesn't shrink by
  // halves forever.
  const parte = avance > 0.7 ? 1 : 0.5;
  const van = items.map(({ id: obraItemId, falta }) => ({ obraItemId, cantidad: Math.ceil(falta * parte) }));
  entregarObra(db, id, { items: van, recibe: azar.elegir(RECIBEN) }, quienPuede(t, 'ventas').id);
}

/** The largest of the last sales goes to the customer's door. */
function mandarADomicilio(t: Tienda): void {
  // Yields undefined when none of the ten qualifies.
  const [venta] = listarVentas(t.db, { limite: 10 })
    .filter((v) => v.estado === 'cerrada' && !v.obra && !v.pedido && v.totalCentavos > 0)
    .sort((a, b) => b.totalCentavos - a.totalCentavos);
  if (venta) crearRemitoVenta(t.db, venta.id, { direccion: direccion(t.azar) }, quienPuede(t, 'ventas').id);
}
