import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Api } from '@/nucleo/api/cliente.ts';
import type { Persona } from '@/ventas/papeles/CamposCliente.tsx';

/** Whoever isn't a customer yet becomes one. `alCrear` keeps them in the form, for when what follows is refused. */
export async function comoCliente(
  api: Api,
  persona: Persona,
  alCrear: (cliente: Persona) => void,
): Promise<number> {
  if (persona.id !== undefined) return persona.id;
  const { id, nombre, telefono } = await api.post<Cliente>('/clientes', persona);
  alCrear({ id, nombre, telefono });
  return id;
}
