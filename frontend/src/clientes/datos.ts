import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { juntar, normalizarBusqueda, normalizarEspacios } from '#shared/formato.ts';
import { CON_CLIENTES } from '#shared/funciones/grupos.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { tiene } from '@/nucleo/sesion/sesion.ts';

/** The service counts them from 1. */
export { DIAS_DE_VISITA } from '#shared/preventa.ts';

/** "N.º 1004 · 11 5555 1234" */
export const senasDe = ({ codigo, telefono }: Cliente) => juntar(codigo && `N.º ${codigo}`, telefono);

/** Whether that is the whole name of somebody, as a search takes it: most people type no accents. */
export function seLlama(escrito: string) {
  const buscado = normalizarBusqueda(normalizarEspacios(escrito));
  return (nombre: string) => normalizarBusqueda(nombre) === buscado;
}

/** A whole name is that customer. Where several are called the same, somebody has to choose. */
export function elLlamado(clientes: readonly Cliente[], nombre: string): Cliente | undefined {
  const asi = seLlama(nombre);
  return elUnico(clientes.filter((c) => asi(c.nombre)));
}

export const elUnico = <T>(hallados: readonly T[]) => (hallados.length === 1 ? hallados[0] : undefined);

export async function quienSeLlama(nombre: string | null): Promise<Cliente | undefined> {
  if (!nombre || !tiene(...CON_CLIENTES)) return undefined;
  return elLlamado(await api.get<Cliente[]>('/clientes', { q: nombre }), nombre);
}
