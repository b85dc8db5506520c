import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { CON_CLIENTES } from '#shared/funciones/grupos.ts';
import { quienSeLlama } from '@/clientes/datos.ts';
import { comoRechazo, type ErrorApi, sinConexion } from '@/nucleo/api/cliente.ts';
import { insistir } from '@/nucleo/api/insistir.ts';
import type { ConfigVentas } from '@/nucleo/comercio.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import {
  type Borrador,
  type Comprador,
  cambiarRenglon,
  conCliente,
  conPrecios,
} from '../cuentas/borrador.ts';
import { PASOS, type Traido } from '../pasos.ts';
import { leer } from './cola.ts';
import { borrador, cambiar, paraEstaVenta } from './estado.ts';
import { leerPrecios, leerSinTicket } from './tarifas.ts';

/** What a sale names may have changed at another till since it was read. All of this runs in its turn. */

export const hayClientes = () => tiene(...CON_CLIENTES);

/** Of any other sale there are only prices, which the service checks by itself. */
export const nombraAlgo = ({ cliente, anticipos, renglones }: Borrador) =>
  cliente !== undefined || anticipos.length > 0 || renglones.some((r) => r.origen);

/** Reads anew all that the sale names. Gives the reason, if it can't be charged any more. */
export async function ponerAlDia(): Promise<ErrorApi | undefined> {
  const { cliente, renglones } = borrador.leer();
  const deHoy = cliente && (await buscarCliente(cliente.id));
  await (deHoy ? ponerCliente(deHoy) : ponerPrecios());
  for (const { clave, varianteId } of renglones.filter((r) => r.origen?.tipo === 'sinTicket')) {
    const deHoy = await leerSinTicket(varianteId);
    cambiar((b) => ({ ...cambiarRenglon(b, clave, deHoy), actual: b.actual }));
  }
  for (const pasos of PASOS) await pasos.ponerAlDia?.(borrador.leer());
  return ponerPapelesAlDia();
}

async function ponerPapelesAlDia(): Promise<ErrorApi | undefined> {
  for (const { papel } of PASOS) {
    for (const id of papel?.enLaVenta?.(borrador.leer()) ?? []) {
      try {
        if (id !== undefined) await (papel?.alDia ?? papel?.leer)?.(id, borrador.leer(), ponerClienteDe);
      } catch (error) {
        const rechazo = comoRechazo(error);
        // Whoever may not see the papers charges them all the same, and a register's copy may not have one yet.
        const sinVerlo = rechazo.estado === 403 || (rechazo.estado === 404 && sinConexion.leer());
        if (!sinVerlo && rechazo.estado < 500) return rechazo;
      }
    }
  }
  return undefined;
}

/** The same, for whoever goes on with the sale: better said now than to the customer who pays. */
export async function sigueEnPie(): Promise<boolean> {
  const rechazo = await ponerAlDia();
  if (!rechazo) return true;
  const detalle = 'Esta venta ya no se puede cobrar así: F10 la cancela.';
  avisar(rechazo.message, { detalle, falla: true });
  return false;
}

/** Among the customers: whoever sells may choose one, but not always open them. */
export async function buscarCliente(id: number): Promise<Cliente | undefined> {
  const clientes = hayClientes() ? await leer<Cliente[]>('/clientes', { id }) : [];
  // A register's main PC may be an earlier version, which sends all of them.
  return clientes.find((cliente) => cliente.id === id);
}

/** By name alone, if they aren't among the customers. */
export async function ponerClienteDe({ clienteId, cliente, telefono }: Traido['de']): Promise<void> {
  const registrado = await (clienteId ? buscarCliente(clienteId) : insistir(() => quienSeLlama(cliente)));
  await ponerCliente(registrado);
  if (!registrado) cambiar((b) => ({ ...b, nombre: cliente ?? undefined, telefono: telefono ?? undefined }));
}

/** With their prices, all at once: nobody is told a total of somebody else's. */
export async function ponerCliente(cliente: Cliente | undefined): Promise<void> {
  const cambiarla = paraEstaVenta();
  const comprador = cliente && (await compradorDe(cliente));
  const { renglones, listaId } = conCliente(borrador.leer(), comprador);
  const precios = await leerPrecios(renglones, listaId);
  cambiarla((b) => conPrecios(conCliente(b, comprador), precios));
}

async function compradorDe(cliente: Cliente): Promise<Comprador> {
  const { id, nombre, telefono, saldoCentavos, topeCentavos, talle, notas } = cliente;
  // A customer keeps a list that was deleted, whose prices nobody can bring up to date any more.
  const listas = cliente.listaId === null ? [] : (await leer<ConfigVentas>('/ventas/config')).listas;
  const listaId = listas.find((lista) => lista.id === cliente.listaId)?.id ?? null;
  const comprador = { id, nombre, telefono, saldoCentavos, topeCentavos, talle, notas, listaId };
  return Object.assign(
    comprador,
    ...(await Promise.all(PASOS.map((pasos) => pasos.leerComprador?.(cliente)))),
  );
}

export async function ponerPrecios(): Promise<void> {
  const { renglones, listaId } = borrador.leer();
  if (renglones.length === 0) return;
  const cambiarla = paraEstaVenta();
  const precios = await leerPrecios(renglones, listaId);
  cambiarla((b) => conPrecios(b, precios));
}
