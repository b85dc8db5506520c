/*
 * Sets up the orders screen on top of the shared Papeles list. It supplies what is particular to
 * orders: the open and closed views, the two filters, the searched fields and the columns, along
 * with the sheet that opens an order and the form that creates one. The button for a new order
 * needs the right to edit orders.
 */
import { Avatar, Group } from '@mantine/core';
import { IconPackageImport } from '@tabler/icons-react';
import type { Encargo } from '#servidor/lib/ventas/encargos.ts';
import { formatearDia } from '#shared/formato.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Papeles, todas } from '@/ventas/papeles/Papeles.tsx';
import { FichaEncargo } from './FichaEncargo.tsx';
import { FormularioEncargo } from './FormularioEncargo.tsx';
import { estadoDe, quePidio } from './papel.tsx';

export default function Encargos() {
  const { puede, decir } = useSesion();
  return (
    <Papeles<Encargo[], Encargo>
      pantalla="encargos"
      icono={IconPackageImport}
      camino="/encargos"
      vistas={[
        {
          titulo: 'Abiertos',
          filas: todas,
          resumen,
          vacio: {
            titulo: 'No hay encargos abiertos',
            texto: 'Cuando te piden algo que no tenés, anotalo acá y avisale al cliente cuando llega.',
          },
        },
        {
          titulo: 'Cerrados',
          parametro: 'cerrados',
          filas: todas,
          // Only a text: nothing in this view filters by date, so it has to agree with the period
          // that the service applies to closed orders.
          resumen: () => 'De los últimos 60 días',
          vacio: {
            titulo: 'No se cerró ninguno en los últimos 60 días',
            texto: 'Los que se entregan o se cancelan quedan acá.',
          },
        },
      ]}
      recortes={{
        llegaron: ['Sólo los que llegaron', (e) => e.estado === 'llego'],
        sinPedir: ['Sólo los que falta pedir', (e) => e.estado === 'pendiente'],
      }}
      columnas={COLUMNAS}
      estado={estadoDe}
      anchoEstado={10.5}
      que="encargo"
      busqueda={{
        ayuda: decir('Buscar por cliente, {producto} o proveedor'),
        // The phone and the notes are searched too, although neither the help text nor a column
        // mentions them.
        en: (e) => [e.cliente, e.telefono, e.descripcion, e.producto, e.proveedor, e.notas],
      }}
      Ficha={FichaEncargo}
      nuevo={puede('encargos', 'editar') && { texto: 'Nuevo encargo', Formulario: FormularioEncargo }}
    />
  );
}

/**
 * An order whose customer was told has moved on to 'avisado' and is counted in neither figure. Two
 * in 'llego', one in 'avisado' and one in 'pendiente' give "2 para avisar · 1 sin pedir".
 */
function resumen(filas: readonly Encargo[]): string {
  const en = (estado: Encargo['estado']) => filas.filter((e) => e.estado === estado).length;
  return `${en('llego')} para avisar · ${en('pendiente')} sin pedir`;
}

/**
 * Can stand below Encargos because it is read only when that renders, after the module has loaded.
 */
const COLUMNAS: Columna<Encargo>[] = [
  {
    titulo: 'Qué pidió',
    celda: (e) => (
      <Group gap="xs" wrap="nowrap">
        {e.foto && <Avatar src={e.foto} alt="" size="2rem" radius="sm" />}
        <Doble detalle={e.cliente}>{quePidio(e)}</Doble>
      </Group>
    ),
  },
  { titulo: 'Llega', ancho: 7.5, prescindible: true, celda: (e) => e.llega && formatearDia(e.llega) },
  { titulo: 'Proveedor', ancho: 14, prescindible: true, celda: (e) => e.proveedor },
  {
    titulo: 'Seña',
    ancho: 8,
    numero: true,
    // The whole deposit, including what sales have already used.
    celda: (e) => e.senaCentavos > 0 && <Dinero centavos={e.senaCentavos} />,
  },
];
