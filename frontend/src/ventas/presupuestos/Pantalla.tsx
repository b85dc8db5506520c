/*
 * Sets up the quotes screen by handing Papeles its views, filters, columns, search and the
 * components for one quote and for a new one. The tabs for open and sold quotes both take their
 * rows through todas and share the same summary. The filters look at vencido, and the one for
 * lapsed quotes also needs vence to be no earlier than 30 days back.
 */
import { IconFileDescription } from '@tabler/icons-react';
import type { Presupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import { dentroDe, formatearDia, formatearDinero } from '#shared/formato.ts';
import { estadoDePresupuesto } from '#shared/papeles.ts';
import { sumarPor } from '#shared/tablas.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { formatearFecha } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Papeles, todas } from '@/ventas/papeles/Papeles.tsx';
import { enUnaLinea } from '@/ventas/papeles/textos.ts';
import { FichaPresupuesto } from './FichaPresupuesto.tsx';
import { NuevoPresupuesto } from './NuevoPresupuesto.tsx';

export default function Presupuestos() {
  const { puede, decir } = useSesion();
  return (
    <Papeles<Presupuesto[], Presupuesto>
      pantalla="presupuestos"
      icono={IconFileDescription}
      camino="/presupuestos"
      vistas={[
        {
          titulo: 'Abiertos',
          filas: todas,
          resumen,
          vacio: {
            titulo: 'No hay presupuestos abiertos',
            texto:
              'Armá uno, imprimilo o mandalo por WhatsApp. Cuando el cliente acepta, lo cobrás sin cargarlo de nuevo.',
          },
        },
        {
          titulo: 'Vendidos',
          parametro: 'cerrados',
          filas: todas,
          resumen,
          vacio: { titulo: 'Todavía no se vendió ninguno', texto: 'Los presupuestos que cobres quedan acá.' },
        },
      ]}
      recortes={{
        vigentes: ['Sólo los vigentes', (p) => !p.vencido],
        vencidos: ['Vencidos en el último mes', (p) => p.vencido && p.vence >= dentroDe(-30)],
      }}
      columnas={COLUMNAS}
      estado={estadoDePresupuesto}
      que="presupuesto"
      busqueda={{
        ayuda: decir('Buscar por número, cliente o {producto}'),
        // Item names are spread into the list, so a quote can be found by an article in it as well
        // as by its number, customer, phone or notes.
        en: (p) => [p.numero, p.cliente, p.telefono, p.notas, ...p.items.map((i) => i.nombre)],
        numero: (p) => p.numero,
      }}
      Ficha={FichaPresupuesto}
      nuevo={puede('presupuestos', 'editar') && { texto: 'Nuevo presupuesto', Formulario: NuevoPresupuesto }}
    />
  );
}

/**
 * Adds up cents first and formats once: totals of 150000 and 50000 become 200000. It can stand
 * below the component because it is read at render, after the module has loaded.
 */
const resumen = (filas: readonly Presupuesto[]) =>
  `Suman ${formatearDinero(sumarPor(filas, (p) => p.totalCentavos))}`;

const COLUMNAS: Columna<Presupuesto>[] = [
  { titulo: 'N.º', ancho: 4.5, celda: (p) => p.numero },
  {
    titulo: 'Cliente',
    // A quote can be saved without a customer, hence the fallback name.
    celda: (p) => <Doble detalle={enUnaLinea(p.items)}>{p.cliente ?? 'Sin nombre'}</Doble>,
  },
  { titulo: 'Vale hasta', ancho: 7.5, prescindible: true, celda: (p) => formatearDia(p.vence) },
  { titulo: 'Hecho el', ancho: 7.5, prescindible: true, celda: (p) => formatearFecha(p.fecha) },
  { titulo: 'Total', ancho: 9, numero: true, celda: (p) => <Dinero centavos={p.totalCentavos} fw={600} /> },
];
