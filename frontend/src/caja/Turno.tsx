/*
 * Lays out a shift in two parts: the list of what happened and, beside it, the summary. The list
 * needs two queries, the shift's detail and its collections, which `hechosDe` merges into rows;
 * class and search text then narrow them in the browser. Both parts get the same `aCiegas`, so an
 * amount hidden in one can't be read in the other.
 */
import { Stack } from '@mantine/core';
import { IconArrowsUpDown, IconCoins, IconReceipt } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import type { Cobro } from '#servidor/lib/caja/cobros.ts';
import type { ResumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { cuando } from '@/nucleo/formato.ts';
import clases from './Caja.module.css';
import { type DetalleCaja, hechosDe } from './hechos.tsx';
import { Resumen } from './Resumen.tsx';

interface Props {
  caja: ResumenCaja;
  aCiegas: boolean;
  /**
   * Without it the rows can't be opened, and the footer doesn't offer reprinting.
   */
  verVenta?(ventaId: number): void;
  /** Under its sums. */
  children?: ReactNode;
}

/** One shift: all that happened in it, beside what it adds up to. */
export function Turno({ children, ...props }: Props) {
  return (
    <div className={clases.turno}>
      <LoQuePaso {...props} />
      <Stack
        component="aside"
        className={`tarjeta ${clases.resumen}`}
        aria-label="Resumen de la caja"
        tabIndex={0}
      >
        <Resumen {...props} />
        {children}
      </Stack>
    </div>
  );
}

/**
 * What an empty list says for each filter, shown only when no search text is set. The filter's
 * type comes from these keys, so a new `clase` of `Hecho` needs an entry here before it can be
 * filtered by.
 */
const VACIOS = {
  todo: {
    icono: IconReceipt,
    titulo: 'Todavía no pasó nada en esta caja',
    texto: 'Acá vas a ver las ventas, los cobros, los ingresos y los retiros.',
  },
  venta: { icono: IconReceipt, titulo: 'No hay ventas en esta caja' },
  movimiento: {
    icono: IconArrowsUpDown,
    titulo: 'No hay ingresos ni retiros',
    texto: 'Anotá toda la plata que entra o sale sin una venta, y la caja te va a dar justa.',
  },
  cobro: {
    icono: IconCoins,
    titulo: 'No hay otros cobros',
    texto: 'Son los pagos de deudas, las señas y todo lo que se cobra sin ser una venta.',
  },
};

function LoQuePaso({ caja, aCiegas, verVenta }: Props) {
  const [q, setQ] = useState('');
  const [clase, setClase] = useState<keyof typeof VACIOS>('todo');
  const detalle = useConsulta<DetalleCaja>(`/caja/${caja.id}`);
  const cobros = useConsulta<Cobro[]>('/cobros', { cajaId: caja.id });
  // Undefined until both queries have answered, so a list without its collections is never shown
  // as if it were whole.
  const hechos = detalle.data && cobros.data && hechosDe(detalle.data, cobros.data, aCiegas);
  // The class and the text must both match. A hidden amount has an empty `escrito`, so searching
  // for a figure can't reveal it.
  const filas = hechos?.filter(
    (h) =>
      (clase === 'todo' || h.clase === clase) && coincide(q, h.que, h.detalle, h.medio, h.usuario, h.escrito),
  );
  const listadas = detalle.data?.ventas.length ?? 0;
  // The shift counts all its sales, voided ones included, while the detail may bring fewer. With
  // 180 valid, 5 voided and 100 listed, 185 > 100 and the footer says that the last 100 are shown.
  const faltan = detalle.data && detalle.data.caja.ventas + detalle.data.caja.anuladas > listadas;
  // The list follows the detail's query until that has data, and the collections' query from then
  // on, so whichever is still missing is the one it reports. Movements and collections have no
  // `ventaId`, and opening them does nothing.
  return (
    <Lista
      nombre="Lo que pasó en la caja"
      consulta={detalle.data ? cobros : detalle}
      filas={filas}
      filtro={clase + q}
      clave={(h) => h.clave}
      alAbrir={verVenta && ((h) => h.ventaId && verVenta(h.ventaId))}
      columnas={[
        { titulo: 'Qué', celda: (h) => <Doble detalle={h.detalle}>{h.que}</Doble> },
        {
          titulo: 'Cuándo',
          ancho: 9.5,
          prescindible: true,
          celda: (h) => <Doble detalle={h.usuario}>{cuando(h.fecha)}</Doble>,
        },
        { titulo: 'Pago', ancho: 10, prescindible: true, celda: (h) => h.medio },
        { titulo: 'Importe', ancho: 9.5, numero: true, celda: (h) => h.importe },
      ]}
      barra={
        <>
          <Buscador valor={q} alCambiar={setQ} ayuda="Buscar, o pasar un ticket por el lector" />
          <Filtros
            nombre="Mostrar"
            valor={clase}
            alCambiar={setClase}
            opciones={[
              { valor: 'todo', titulo: 'Todo' },
              { valor: 'venta', titulo: 'Ventas' },
              { valor: 'movimiento', titulo: 'Ingresos y retiros' },
              { valor: 'cobro', titulo: 'Otros cobros' },
            ]}
          />
        </>
      }
      pie={
        faltan
          ? `Se ven las últimas ${listadas} ventas. Las anteriores se abren pasando su ticket.`
          : verVenta &&
            listadas > 0 &&
            `Abrí una venta con Enter para reimprimirla${caja.cerrada ? '' : ' o anularla'}.`
      }
      vacio={
        q ? (
          <SinHallazgos buscado={q} texto="Acá está sólo lo de esta caja. Probá con menos letras." />
        ) : (
          <Vacio {...VACIOS[clase]} />
        )
      }
    />
  );
}
