/*
 * Brings a work order or a car wash into the sale at the counter. Both steps share two functions:
 * one reads the order and hands back what to put into the sale, the other reads it again for a
 * sale that already has it and rewrites the sale only if something differs. Both end in conOrden,
 * which leaves the order's old lines out before it adds the ones just read.
 */
import type { OrdenEnCaja } from '#servidor/lib/oficios/ordenes/cobro.ts';
import { CLIENTE_DE_PASO } from '#shared/lavadero.ts';
import { sinLoPuesto } from '@/ventas/encargos/pasos.ts';
import { agregar, type Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import { leer } from '@/ventas/vender/mostrador/cola.ts';
import { cambiar } from '@/ventas/vender/mostrador/estado.ts';
import type { Pasos, Traido } from '@/ventas/vender/pasos.ts';
import { deLaAseguradora, deOrden, esDeLaOrden, ordenDe } from './reglas.ts';

export const ordenes: Pasos<'orden'> = {
  papel: {
    origen: 'orden',
    pantalla: 'ordenes',
    tecla: 'O',
    texto: 'Cobrar una orden de trabajo',
    enLaVenta: (venta) => [ordenDe(venta)],
    leer: traerOrden,
    alDia: releerOrden,
  },
};

export const lavados: Pasos<'lavado'> = {
  papel: {
    origen: 'lavado',
    pantalla: 'lavadero',
    tecla: 'L',
    texto: 'Cobrar un lavado',
    enLaVenta: (venta) => [ordenDe(venta)],
    leer: traerOrden,
    alDia: releerOrden,
  },
};

const leerOrden = (id: number) => leer<OrdenEnCaja>(`/ordenes/${id}/caja`);

async function traerOrden(id: number, venta: Borrador): Promise<Traido> {
  const orden = await leerOrden(id);
  return {
    que: `la orden N.º ${orden.numero}`,
    lugar: lugarDe(orden, venta),
    de: orden.cliente === CLIENTE_DE_PASO ? { cliente: null } : orden,
    // With this same order already in the sale nothing else has to be cleared, because conOrden
    // replaces its lines itself.
    poner: (b) => conOrden(ordenDe(b) === id ? b : sinLoPuesto(b, deOrden(orden)), orden),
  };
}

function lugarDe(orden: OrdenEnCaja, venta: Borrador): Traido['lugar'] {
  const otra = ordenDe(venta);
  // A sale charges one order at most.
  if (otra !== undefined) return otra === orden.ordenId ? 'sumar' : 'aparte';
  return venta.cliente?.id === orden.clienteId ? 'sumar' : undefined;
}

/** A line that says something else has another id. */
async function releerOrden(id: number, venta: Borrador): Promise<void> {
  const orden = await leerOrden(id);
  const enLaVenta = venta.renglones.filter(esDeLaOrden).map((r) => r.origen?.itemId);
  // The ids are compared in sequence, so a change of order counts too. JSON writes null for
  // undefined inside an array, so a missing insurer equals a null one.
  const leida = JSON.stringify([orden.items.map((i) => i.ordenItemId), orden.aseguradora]);
  if (JSON.stringify([enLaVenta, venta.aseguradora]) !== leida) cambiar((b) => conOrden(b, orden));
}

function conOrden(b: Borrador, orden: OrdenEnCaja): Borrador {
  // The filters run before the first agregar, so old and new lines of the order never meet. Any
  // advance on 'cuenta' gives way to the insurer's share.
  return deOrden(orden).reduce(agregar, {
    ...b,
    ordenId: orden.ordenId,
    aseguradora: orden.aseguradora,
    renglones: b.renglones.filter((r) => !esDeLaOrden(r)),
    anticipos: [...deLaAseguradora(orden), ...b.anticipos.filter((a) => a.medio !== 'cuenta')],
  });
}
