import type { listarPruebas, Prueba } from '#servidor/lib/catalogo/aPrueba.ts';
import { sumarPor } from '#shared/tablas.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { importeDe } from '@/ventas/papeles/textos.ts';

export type Pruebas = ReturnType<typeof listarPruebas> & { horas: number };

export const usePruebas = () => useConsulta<Pruebas>('/pruebas');

export const entre = ({ abiertas, cerradas }: Pruebas, id: number) =>
  [...abiertas, ...cerradas].find((prueba) => prueba.id === id);

export const afueraDe = ({ items }: Prueba) => items.filter((prenda) => prenda.estado === 'afuera');

export const valorAfuera = (prueba: Prueba) => sumarPor(afueraDe(prueba), importeDe);

export function estadoDe({ cerrada, vencida, items }: Prueba) {
  if (cerrada === null) return vencida ? 'Vencida' : 'Afuera';
  return items.every((prenda) => prenda.estado === 'anulada') ? 'Anulada' : 'Cerrada';
}

/** "2 días", "36 horas" */
export const enPalabras = (horas: number) =>
  horas % 24 === 0 ? formatearCuantos(horas / 24, 'día') : formatearCuantos(horas, 'hora');

let ultimaVuelta: Promise<unknown> = Promise.resolve();

/** One scan after the other, each against what the one before left: two garments may carry the same label. */
export function enTurno(devolver: () => Promise<unknown>): void {
  ultimaVuelta = ultimaVuelta.then(devolver);
}

/** Once all that was scanned is back. */
export const vueltas = () => ultimaVuelta;
