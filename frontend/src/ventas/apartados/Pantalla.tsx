/*
 * Sets up the reservations screen by handing the shared `Papeles` component its path, views,
 * filter, columns, search text, detail sheet and creation form. Both views take their rows through
 * `todas`, and the closed one is told apart by its `parametro`. The component keeps no state of
 * its own and only takes wording from the session.
 */
import { IconBookmark } from '@tabler/icons-react';
import type { Sena } from '#servidor/lib/ventas/senas.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { estadoDeSena } from '#shared/papeles.ts';
import { sumarPor } from '#shared/tablas.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Papeles, todas } from '@/ventas/papeles/Papeles.tsx';
import { enUnaLinea } from '@/ventas/papeles/textos.ts';
import { FichaApartado } from './FichaApartado.tsx';
import { NuevoApartado } from './NuevoApartado.tsx';

export default function Apartados() {
  const { decir } = useSesion();
  return (
    <Papeles<Sena[], Sena>
      pantalla="apartados"
      icono={IconBookmark}
      camino="/senas"
      vistas={[
        {
          titulo: 'Abiertas',
          filas: todas,
          // Adds up what is missing over the rows it is given: 5000 and 2500 centavos show as one
          // sum of 7500.
          resumen: (filas) => `Falta cobrar ${formatearDinero(sumarPor(filas, (s) => s.faltaCentavos))}`,
          vacio: {
            titulo: 'No hay nada reservado',
            texto:
              'Cuando alguien te deja una seña, guardale la mercadería acá y cobrale el resto cuando la retira.',
          },
        },
        {
          titulo: 'Cerradas',
          parametro: 'cerradas',
          filas: todas,
          vacio: {
            titulo: 'Todavía no se cerró ninguna',
            texto: 'Las que se retiran o se cancelan quedan acá.',
          },
        },
      ]}
      recortes={{ vencidas: ['Sólo las vencidas', (s) => s.vencida] }}
      columnas={COLUMNAS}
      estado={estadoDeSena}
      que="reserva"
      busqueda={{
        ayuda: decir('Buscar por cliente, celular o {producto}'),
        // Garments already picked up are searched too, so a partly or fully delivered reservation
        // is still found by what it once held.
        en: (s) => [s.cliente, s.telefono, s.notas, ...[...s.items, ...s.retiradas].map((i) => i.nombre)],
      }}
      Ficha={FichaApartado}
      nuevo={{ texto: 'Nueva reserva', Formulario: NuevoApartado }}
    />
  );
}

/**
 * Declared below the component that uses it, which works because it is read on render, after the
 * module has finished loading.
 */
const COLUMNAS: Columna<Sena>[] = [
  {
    titulo: 'Cliente',
    // Once nothing is left to pick up, the detail falls back to the garments already taken, so the
    // row still tells what was reserved.
    celda: (s) => <Doble detalle={enUnaLinea(s.items.length > 0 ? s.items : s.retiradas)}>{s.cliente}</Doble>,
  },
  { titulo: 'Hasta el', ancho: 7.5, celda: (s) => formatearDia(s.vence) },
  {
    titulo: 'Total',
    ancho: 8.5,
    numero: true,
    prescindible: true,
    celda: (s) => <Dinero centavos={s.totalCentavos} />,
  },
  {
    titulo: 'Pagó',
    ancho: 8.5,
    numero: true,
    prescindible: true,
    celda: (s) => <Dinero centavos={s.pagadoCentavos} />,
  },
  {
    titulo: 'Falta',
    ancho: 8.5,
    numero: true,
    // Outside the `apartada` state this gives `false`, which React draws as an empty cell, so no
    // closed reservation seems to owe money.
    celda: (s) => s.estado === 'apartada' && <Dinero centavos={s.faltaCentavos} fw={600} />,
  },
];
