import { formatearCuantos } from '@/nucleo/formato.ts';
import { decir } from '@/nucleo/sesion/contexto.ts';

type Parrafo = readonly (string | false | null | undefined)[];

/** A paragraph that gives way where the message would be too long to open. */
interface Lista {
  todos: Parrafo;
  enSuLugar: Parrafo;
}

/** What a message lists of what was bought. Too long, it says how many there are: the total and the link matter more. */
export function lista(todos: readonly string[], enSuLugar: Parrafo = [contar(todos)]): Lista {
  return { todos, enSuLugar };
}

const contar = (todos: readonly string[]) =>
  todos.length > 0 && formatearCuantos(todos.length, decir('{producto}'));

/** A WhatsApp message from its paragraphs, each a list of lines. What is empty is left out. */
export function redactar(...parrafos: readonly (Parrafo | Lista)[]): string {
  const con = (cual: keyof Lista) =>
    parrafos
      .map((parrafo) => ('todos' in parrafo ? parrafo[cual] : parrafo).filter(Boolean).join('\n'))
      .filter(Boolean)
      .join('\n\n');
  const entero = con('todos');
  return seAbre(entero) ? entero : con('enSuLugar');
}

/** Windows hands on no address of more than some 2,080 characters. */
const DIRECCION_MAXIMA = 2000;
const NUMERO_MAS_LARGO = '5491155551234';

export const direccionDelChat = (numero: string, mensaje: string) =>
  `https://wa.me/${numero}?text=${encodeURIComponent(mensaje)}`;

/** The message travels in an address, where an accent takes six characters. */
export const seAbre = (mensaje: string) =>
  direccionDelChat(NUMERO_MAS_LARGO, mensaje).length <= DIRECCION_MAXIMA;
