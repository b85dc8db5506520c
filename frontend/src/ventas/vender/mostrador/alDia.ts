import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { CON_CLIENTES } from '#shared/funciones.ts';
import type { ConfigVentas } from '@/nucleo/comercio.ts';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import { type Comprador, cambiarRenglon, conCliente, conPrecios } from '../cuentas/borrador.ts';
import { PASOS } from '../pasos.ts';
import { leer } from './cola.ts';
import { borrador, cambiar, paraEstaVenta } from './estado.ts';
import { leerPrecios, leerSinTicket } from './tarifas.ts';

/** What the sale copied from the service may have changed while it waited. All of this runs in its turn. */

export const hayClientes = () => tiene(...CON_CLIENTES);

export async function ponerAlDia(): Promise<void> {
  const { cliente, renglones } = borrador.leer();
  const deHoy = cliente && (await buscarCliente(cliente.id));
  await (deHoy ? ponerCliente(deHoy) : ponerPrecios());
  for (const { clave, varianteId } of renglones.filter((r) => r.origen?.tipo === 'sinTicket')) {
    const deHoy = await leerSinTicket(varianteId);
    cambiar((b) => ({ ...cambiarRenglon(b, clave, deHoy), actual: b.actual }));
  }
  for (const pasos of PASOS) await pasos.ponerAlDia?.(borrador.leer());
}

/** Among the customers: whoever sells may choose one, but not always open them. */
export async function buscarCliente(id: number): Promise<Cliente | undefined> {
  const [cliente] = hayClientes() ? await leer<Cliente[]>('/clientes', { id }) : [];
  return cliente;
}

/** With their price list, and what each area keeps of them. */
export async function ponerCliente(cliente: Cliente | undefined): Promise<void> {
  const cambiarla = paraEstaVenta();
  const comprador = cliente && (await compradorDe(cliente));
  cambiarla((b) => conCliente(b, comprador));
  await ponerPrecios();
}

async function compradorDe(cliente: Cliente): Promise<Comprador> {
  const { id, nombre, telefono, saldoCentavos, topeCentavos, talle, notas } = cliente;
  // A customer keeps a list that was deleted, whose prices nobody can bring up to date any more.
  const listas = cliente.listaId === null ? [] : (await leer<ConfigVentas>('/ventas/config')).listas;
  const listaId = listas.find((lista) => lista.id === cliente.listaId)?.id ?? null;
  const comprador = { id, nombre, telefono, saldoCentavos, topeCentavos, talle, notas, listaId };
  for (const pasos of PASOS) Object.assign(comprador, await pasos.leerComprador?.(cliente));
  return comprador;
}

export async function ponerPrecios(): Promise<void> {
  const { renglones, listaId } = borrador.leer();
  if (renglones.length === 0) return;
  const cambiarla = paraEstaVenta();
  const precios = await leerPrecios(renglones, listaId);
  cambiarla((b) => conPrecios(b, precios));
}
