/*
 * Supplies the home screen with the pending matters on invoices: those rejected, those waiting and
 * the sales that lack one. The counts are fields of a single summary, read through the query cache
 * under one key.
 */
import type { ResumenFacturas } from '#servidor/lib/arca/libro.ts';
import { api } from '@/api/cliente.ts';
import { consultas } from '@/api/consultas.ts';
import type { Asunto } from '@/pantallas/inicio/pendientes.ts';
import { type Sesion, tiene } from '@/sesion/sesion.ts';

export const VENTAS_SIN_FACTURA = '/ventas?factura=falta';

/** However many ask for it at once, it is read once. */
const leerResumen = () =>
  consultas.fetchQuery({
    queryKey: ['/facturas/resumen'],
    queryFn: () => api.get<ResumenFacturas>('/facturas/resumen'),
  });

/**
 * The last matter leads to the filtered sales for whoever may see reports, and to the invoices
 * screen for the rest.
 */
export function asuntosDeFacturas(puede: Sesion['puede']): Asunto[] {
  // Needs both the feature and the permission, and holds for all three matters alike.
  const corresponde = tiene('factura_electronica') && puede('ventas');
  return [
    {
      direccion: '/facturas?estado=rechazadas',
      textos: ['factura rechazada, para revisar', 'facturas rechazadas, para revisar'],
      contar: async () => (await leerResumen()).rechazadas,
      corresponde,
      urgente: true,
    },
    {
      direccion: '/facturas?estado=pendientes',
      textos: ['factura esperando a ARCA', 'facturas esperando a ARCA'],
      contar: async () => (await leerResumen()).pendientes,
      corresponde,
    },
    {
      direccion: puede('reportes') ? VENTAS_SIN_FACTURA : '/facturas',
      textos: ['venta a la que le falta la factura', 'ventas a las que les falta la factura'],
      contar: async () => (await leerResumen()).ventasSinFactura,
      corresponde,
    },
  ];
}
