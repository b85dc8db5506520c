/*
 * Brings the customer, prices and layaway advances that the draft copied from the service up to
 * date. The customer goes before the prices, because the price list that applies may come with it.
 * The answers are awaited first and then applied with `cambiar` to the draft as it stands at that
 * moment.
 */
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { PrecioSinTicket } from '#servidor/lib/ventas/renglones.ts';
import type { Sena } from '#servidor/lib/ventas/senas.ts';
import type { Beneficios } from '#shared/frecuentes.ts';
import { CON_CLIENTES } from '#shared/funciones.ts';
import { api } from '@/api/cliente.ts';
import { consultas } from '@/api/consultas.ts';
import { insistir } from '@/api/insistir.ts';
import { tiene } from '@/sesion/sesion.ts';
import type { ConfigVentas } from '@/venta/config.ts';
import {
  type Comprador,
  cambiarRenglon,
  conAnticipo,
  conCliente,
  conPrecios,
  type Renglon,
} from '../cuentas/borrador.ts';
import { anticipoDeSena } from '../cuentas/renglones.ts';
import { leer, siNoEsta } from './cola.ts';
import { borrador, cambiar } from './estado.ts';

/** What the sale copied from the service may have changed while it waited. All of this runs in its turn. */

export const hayClientes = () => tiene(...CON_CLIENTES);

export async function ponerAlDia(): Promise<void> {
  const { cliente, anticipos, renglones } = borrador.leer();
  // A customer who can't be found leaves the copy in the draft as it was, and only the prices are
  // refreshed.
  const deHoy = cliente && (await buscarCliente(cliente.id, cliente.nombre));
  await (deHoy ? ponerCliente(deHoy) : ponerPrecios());
  for (const { clave, varianteId } of renglones.filter((r) => r.origen?.tipo === 'sinTicket')) {
    const listaCentavos = await leerPrecioSinTicket(varianteId);
    // Putting `actual` back keeps the current line where it was, whatever `cambiarRenglon` does
    // with it.
    cambiar((b) => ({ ...cambiarRenglon(b, clave, { listaCentavos }), actual: b.actual }));
  }
  for (const { medio, refId } of anticipos) {
    const sena = medio === 'sena' && (await leer<Sena>(`/senas/${refId}`).catch(siNoEsta));
    if (sena) cambiar((b) => conAnticipo(b, anticipoDeSena(sena)));
  }
}

/** By the name: whoever sells may search the customers, but not always open one. */
export async function buscarCliente(id: number | null, nombre: string | null): Promise<Cliente | undefined> {
  // The search by name may bring several customers, so the id decides which one it is.
  if (id === null || !nombre || !hayClientes()) return undefined;
  return (await leer<Cliente[]>('/clientes', { q: nombre })).find((cliente) => cliente.id === id);
}

/** With their benefits and their price list. */
export async function ponerCliente(cliente: Cliente | undefined): Promise<void> {
  // Without a customer, `conCliente` gets `undefined`. The prices come last because `ponerPrecios`
  // takes the list from the draft that has just been changed.
  const comprador = cliente && (await compradorDe(cliente));
  cambiar((b) => conCliente(b, comprador));
  await ponerPrecios();
}

async function compradorDe(cliente: Cliente): Promise<Comprador> {
  const { id, nombre, telefono, saldoCentavos, topeCentavos, talle, notas } = cliente;
  // A customer keeps a list that was deleted, whose prices nobody can bring up to date any more.
  const listas = cliente.listaId === null ? [] : (await leer<ConfigVentas>('/ventas/config')).listas;
  // If the customer has list 4 and only 1 and 2 exist, this gives `null`.
  const listaId = listas.find((lista) => lista.id === cliente.listaId)?.id ?? null;
  const beneficios = tiene('clientes_frecuentes')
    ? await leer<Beneficios>(`/clientes/${id}/beneficios`)
    : null;
  return { id, nombre, telefono, saldoCentavos, topeCentavos, talle, notas, listaId, beneficios };
}

export async function ponerPrecios(): Promise<void> {
  const { renglones, listaId } = borrador.leer();
  if (renglones.length === 0) return;
  const precios = await leerPrecios(renglones, listaId);
  cambiar((b) => conPrecios(b, precios));
}

export async function leerPrecioSinTicket(varianteId: number): Promise<number> {
  return (await leer<PrecioSinTicket>(`/ventas/sin-ticket/${varianteId}`)).precioCentavos;
}

const PRECIOS_POR_PETICION = 300;

/** From variant to centavos. */
export async function leerPrecios(renglones: readonly Renglon[], listaId: number | null) {
  // A new array, since `splice` empties it and the lines of the draft must stay whole.
  const faltan = renglones.map((r) => r.varianteId);
  const precios: Record<number, number> = {};
  while (faltan.length > 0) {
    // 700 lines go out as 300, 300 and 100, one request after another. A repeated variant simply
    // writes the same key again.
    const variantes = faltan.splice(0, PRECIOS_POR_PETICION);
    Object.assign(precios, await insistir(() => api.post('/ventas/precios', { listaId, variantes })));
  }
  return precios;
}

/** The same answer that the screen shows its total from. */
export function leerConfig({ deNuevo = false } = {}): Promise<ConfigVentas> {
  // Both branches share the key, so a forced read also renews the copy in the cache. Otherwise a
  // cached answer is used, and the service is asked only when there is none.
  const consulta = { queryKey: ['/ventas/config'], queryFn: () => leer<ConfigVentas>('/ventas/config') };
  return deNuevo ? consultas.fetchQuery({ ...consulta, staleTime: 0 }) : consultas.ensureQueryData(consulta);
}
