/*
 * Sets up two repeating tasks for one database, fetching messages and sending catalogues, and
 * hands back a single function that stops both.
 */
import { PREVENTA_MINUTOS_CATALOGO, PREVENTA_MINUTOS_PEDIDOS } from '#shared/preventa.ts';
import type { Base } from '../../../db/conexion.ts';
import { programarEnLinea } from '../../nucleo/periodico.ts';
import { enviarPreventa } from './enviar.ts';
import { traerPedidos } from './traer.ts';

/** Brings what the phones sent and keeps their catalogues fresh, each on its own clock. */
export function programarPreventa(db: Base): () => void {
  // Minutes become milliseconds here: 5 would give 300,000. Both tasks share the same `primeraMs`
  // and differ in `cadaMs`.
  const cada = (minutos: number, nombre: string, tarea: (db: Base) => unknown) =>
    programarEnLinea(db, { nombre, primeraMs: 45_000, cadaMs: minutos * 60_000 }, () => tarea(db));
  const relojes = [
    cada(PREVENTA_MINUTOS_PEDIDOS, 'la búsqueda de pedidos', traerPedidos),
    cada(PREVENTA_MINUTOS_CATALOGO, 'el envío de los catálogos', enviarPreventa),
  ];
  return () => {
    for (const detener of relojes) detener();
  };
}
