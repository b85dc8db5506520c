/*
 * Columns shared by the full pet list and a customer's own, so that a pet reads the same in both.
 */
import type { Mascota } from '#servidor/lib/oficios/mascotas/mascotas.ts';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { Plazo } from '@/nucleo/componentes/Plazo.tsx';
import { describir } from './datos.ts';

export const MASCOTA: Columna<Mascota> = {
  titulo: 'Mascota',
  celda: (m) => <Doble detalle={describir(m)}>{m.nombre}</Doble>,
};

export const PROXIMA_DOSIS: Columna<Mascota> = {
  titulo: 'Próxima dosis',
  ancho: 15,
  // A pet without a next dose leaves the cell empty.
  celda: ({ proxima }) => proxima && <Plazo dia={proxima.fecha} que={proxima.nombre} />,
};
