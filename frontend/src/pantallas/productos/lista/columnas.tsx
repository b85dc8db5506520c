/*
 * Defines the columns of the product table and how each cell is drawn. The active filter changes
 * what matters: low stock always shows the minimum, and low margin keeps the profit column from
 * being dispensable. Stock and price pass through the celda received from useEnElLugar, while the
 * others are drawn directly. Under the name goes a line with the most pressing signal and the data
 * that tells similar products apart.
 */
import { Badge, Box, Group, Image, Text } from '@mantine/core';
import type { ResumenProducto } from '@servicio/productos/ficha.ts';
import { dentroDe, enMayuscula } from '@shared/formato.ts';
import { Dinero } from '@/componentes/Cifras.tsx';
import { type Columna, Doble } from '@/componentes/Lista.tsx';
import { formatearCantidad } from '@/formato.ts';
import type { Sesion } from '@/sesion/sesion.ts';
import { colorDelStock, Margen } from '../Senales.tsx';
import { decirVencimiento } from '../vencimiento.ts';
import type { useEnElLugar } from './EnElLugar.tsx';
import type { Filtro } from './filtros.ts';

/**
 * Only the columns with orden carry a sort key, so purchase cost and supplier have none.
 */
export function columnasDe(
  { decir }: Sesion,
  filtro: Filtro | undefined,
  { celda }: ReturnType<typeof useEnElLugar>,
): Columna<ResumenProducto>[] {
  return [
    { titulo: decir('{Producto}'), orden: 'nombre', minimo: 21, celda: (p) => <Nombre producto={p} /> },
    {
      titulo: enMayuscula(decir('{categoria}')),
      orden: 'categoria',
      ancho: 9,
      prescindible: true,
      celda: (p) => p.categoria,
    },
    {
      titulo: 'Stock',
      orden: 'stock',
      ancho: 6.5,
      numero: true,
      // The third argument is the normal content of the cell, and the second is the name of the
      // product field it stands for.
      celda: (p) => celda(p, 'stock', <Stock producto={p} conMinimo={filtro?.id === 'pocoStock'} />),
    },
    {
      titulo: 'Precio',
      orden: 'precio',
      ancho: 8.5,
      numero: true,
      // A price of 0 means that none has been set, so it gets a badge instead of an amount.
      celda: (p) =>
        celda(
          p,
          'precioCentavos',
          p.precioCentavos > 0 ? (
            <Dinero fw={600} centavos={p.precioCentavos} />
          ) : (
            <Badge color="red">Sin precio</Badge>
          ),
        ),
    },
    {
      titulo: 'Ganancia',
      orden: 'ganancia',
      ancho: 6.25,
      numero: true,
      prescindible: filtro?.id !== 'margenBajo',
      celda: (p) => <Margen producto={p} />,
    },
    {
      titulo: 'Compra',
      ancho: 8,
      numero: true,
      prescindible: true,
      // A cost of 0 is shown as a dash, since it would read as a product that was free.
      celda: (p) => (p.costoCentavos > 0 ? <Dinero c="dimmed" centavos={p.costoCentavos} /> : '—'),
    },
    { titulo: 'Proveedor', ancho: 13, prescindible: true, celda: (p) => p.proveedor },
  ];
}

/**
 * The detail reads signal, brand, then sizes and colours, or the code for a product without sizes.
 */
function Nombre({ producto: p }: { producto: ResumenProducto }) {
  const senal = senalDe(p);
  // Sizes 38 and 40 in black and red give "38 40" and "negro, rojo". An empty list of sizes also
  // takes this branch, and its empty text is removed by the filter below.
  const cuales = p.tallesConStock ? [p.tallesConStock.join(' '), p.coloresConStock?.join(', ')] : [p.codigo];
  const datos = [p.marca, ...cuales].filter(Boolean).join(' · ');
  const detalle = senal ? (
    <>
      <Text span inherit fw={600} c={senal.color}>
        {senal.texto}
      </Text>
      {datos && ` · ${datos}`}
    </>
  ) : (
    datos
  );
  // The zero minimum width lets the text shrink inside the row, where a long name would otherwise
  // push it wider.
  return (
    <Group gap="xs" wrap="nowrap">
      {p.foto && <Image src={p.foto} alt="" w="2.125rem" h="2.125rem" flex="none" radius="sm" />}
      <Box miw={0}>
        <Doble detalle={detalle}>{p.nombre}</Doble>
      </Box>
    </Group>
  );
}

/** Only the most pressing one: a row has room for no more. */
function senalDe(p: ResumenProducto): { texto: string; color?: string } | undefined {
  // An expiry only counts as pressing when it comes with a colour. Without one, the checks below
  // still get their turn.
  const vence = p.proximoVencimiento ? decirVencimiento(p.proximoVencimiento, dentroDe(0)) : undefined;
  if (vence?.color) return vence;
  if (p.paraCompletar) return { texto: 'Para completar', color: 'indigo' };
  // Has no colour, being the mildest of the three.
  return p.etiquetaDesactualizada ? { texto: 'Etiqueta vieja' } : undefined;
}

/**
 * A product with 3 in stock and a minimum of 5 is orange and shows the minimum below. With 0 it is
 * red and shows it only under the low stock filter, where conMinimo is true.
 */
function Stock({ producto: p, conMinimo }: { producto: ResumenProducto; conMinimo: boolean }) {
  // Goes before the colour, because colorDelStock does not look at whether stock is tracked and
  // would paint a 0 red.
  if (!p.controlaStock) return '—';
  const color = colorDelStock(p);
  return (
    <Doble
      detalle={(conMinimo || color === 'orange') && `mín. ${formatearCantidad(p.stockMinimo, p.unidad)}`}
    >
      <Text span inherit c={color}>
        {formatearCantidad(p.stock, p.unidad)}
      </Text>
    </Doble>
  );
}
