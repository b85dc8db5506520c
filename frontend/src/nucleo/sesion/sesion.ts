import { useMemo } from 'react';
import type { Contexto } from '#servidor/lib/nucleo/contexto.ts';
import type { Funcion } from '#shared/funciones.ts';
import {
  alcanza,
  type Modulo,
  type Nivel,
  puedeElegir,
  type QueSeElige,
  tieneFormularioDe,
} from '#shared/permisos.ts';
import { RUBROS } from '#shared/rubros.ts';
import { api, token } from '@/nucleo/api/cliente.ts';
import { consultas } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { contexto, decir } from './contexto.ts';

export type { Contexto };
export { contexto, decir };

/** What every answer that signs somebody in carries. */
export interface Ingreso {
  token: string;
  contexto: Contexto;
  /** A new one, after the first configuration and after a recovery. */
  codigoRescate?: string;
}

export function entrar(ingreso: Ingreso): void {
  // Nothing that was read for one person may be shown to the next.
  consultas.clear();
  contexto.poner(ingreso.contexto);
  token.poner(ingreso.token);
}

/** After a refusal that this person's rights, as they were read, didn't foretell. */
export async function releerContexto(): Promise<void> {
  contexto.poner(await api.get<Contexto>('/contexto'));
}

export function salir(): void {
  api.post('/salir').catch(() => {
    // The screen locks all the same, and nobody keeps the token.
  });
  token.poner(null);
}

export function puede(modulo: Modulo, nivel: Nivel = 'ver'): boolean {
  return alcanza(contexto.leer()?.usuario.permisos[modulo], nivel);
}

/** Whether this person's forms may offer it. */
export function elige(que: QueSeElige): boolean {
  return puedeElegir(que, contexto.leer()?.usuario.permisos ?? {});
}

/** Whether one that isn't there yet may be added on the way. */
export function agrega(que: QueSeElige): boolean {
  return tieneFormularioDe(que, contexto.leer()?.usuario.permisos ?? {});
}

/** Whether any of these features is on. */
export function tiene(...funciones: Funcion[]): boolean {
  return funciones.some((funcion) => contexto.leer()?.funciones.includes(funcion));
}

/** What a customer owes goes by that name in this kind of business, also while it sells nothing on account. */
export function diceCuentaCorriente(): boolean {
  const actual = contexto.leer();
  return actual !== null && RUBROS[actual.rubro].funciones.includes('cuenta_corriente');
}

/** The id of the screen that an address belongs to. */
export const pantallaDe = (direccion: string) => direccion.split(/[/?]/)[1] ?? '';

/** Whether this person may open the screen with that id. */
function abre(pantalla: string): boolean {
  return tituloDePantalla(pantalla) !== undefined;
}

/** As the menu names it in this business. */
function tituloDePantalla(pantalla: string): string | undefined {
  return contexto.leer()?.pantallas.find(({ id }) => id === pantalla)?.tituloVisible;
}

/** Who is working, what they may do, what the business has and how it calls things. */
export function useSesion() {
  const actual = useCelda(contexto);
  if (!actual) throw new Error('Nobody is signed in.');
  return useMemo(() => ({ ...actual, puede, elige, agrega, tiene, abre, decir, tituloDePantalla }), [actual]);
}

export type Sesion = ReturnType<typeof useSesion>;
