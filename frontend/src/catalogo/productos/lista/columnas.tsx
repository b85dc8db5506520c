/*
 * Builds the column definitions of the product list, each pairing a heading with a function that
 * draws its cell from a product's summary, and often a sort key and a width. The stock and price
 * cells pass through the `celda` of the in-place editing hook, which receives the product, the
 * field's name and what to draw. The active filter alters two columns: it brings out the minimum
 * beside the stock, or keeps the profit column from being marked as dispensable.
 */
import { Badge } from '@mantine/core';
import type { ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { dentroDe, enMayuscula, formatearDinero, juntar } from '#shared/formato.ts';
import { Imagen } from '@/nucleo/componentes/Imagen.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { cantidadEnColumna, formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { tipoAPerdida, useColorDelMargen } from '../ganancia.ts';
import { colorDelStock, EnColor, Margen } from '../Senales.tsx';
import { decirVencimiento } from '../vencimiento.ts';
import clases from './columnas.module.css';
import type { useEnElLugar } from './EnElLugar.tsx';
import type { Filtro } from './filtros.ts';

export function useColumnas(
  filtro: Filtro | undefined,
  { celda }: ReturnType<typeof useEnElLugar>,
): Columna<ResumenProducto>[] {
  // This and the next line are hooks, so useColumnas must itself be called unconditionally while a
  // component renders.
  const { decir } = useSesion();
  const colorDe = useColorDelMargen();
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
      // Under the low-stock filter each tracked row shows its minimum, so that the two figures can
      // be compared.
      celda: (p) => celda(p, 'stock', <Stock producto={p} conMinimo={filtro?.id === 'pocoStock'} />),
    },
    {
      titulo: 'Precio',
      orden: 'precio',
      ancho: 8.5,
      numero: true,
      // A price of zero counts as not set. The badge goes through `celda` too, under the same
      // field name as a real price.
      celda: (p) =>
        celda(
          p,
          'precioCentavos',
          p.precioCentavos > 0 ? (
            <b>{formatearDinero(p.precioCentavos)}</b>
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
      celda: (p) => <Margen producto={p} colorDe={colorDe} />,
    },
    {
      titulo: 'Compra',
      ancho: 8,
      numero: true,
      prescindible: true,
      // A cost of zero reads as unknown, so it shows a dash and not an amount.
      celda: (p) => (p.costoCentavos > 0 ? formatearDinero(p.costoCentavos) : '—'),
    },
    { titulo: 'Proveedor', ancho: 13, prescindible: true, celda: (p) => p.proveedor },
  ];
}

function Nombre({ producto: p }: { producto: ResumenProducto }) {
  const senal = senalDe(p);
  // Sizes in stock take the place of the code: S and M with two colours give "S M" and the colours
  // joined by commas. The presence of the array decides, not its length.
  const cuales = p.tallesConStock ? [p.tallesConStock.join(' '), p.coloresConStock?.join(', ')] : [p.codigo];
  const datos = juntar(p.marca, ...cuales);
  const detalle = senal ? (
    <>
      <EnColor color={senal.color}>
        <b>{senal.texto}</b>
      </EnColor>
      {datos && ` · ${datos}`}
    </>
  ) : (
    datos
  );
  return (
    <div className={clases.nombre}>
      <Imagen src={p.foto} alt="" />
      <Doble detalle={detalle}>{p.nombre}</Doble>
    </div>
  );
}

/** Only the most pressing one: a row has room for no more. */
function senalDe(p: ResumenProducto): { texto: string; color?: string } | undefined {
  // The order of these tests is the order of urgency, since the first that matches returns:
  // selling at a loss, then expiry, then missing data, then an old label.
  const aPerdida = tipoAPerdida(p.menorPorTipo, p.costoCentavos);
  if (aPerdida) return { texto: aPerdida, color: 'red' };
  const vence = p.proximoVencimiento ? decirVencimiento(p.proximoVencimiento, dentroDe(0)) : undefined;
  // An expiry date without a colour is not pressing, so it falls through and leaves room for the
  // signals below.
  if (vence?.color) return vence;
  if (p.paraCompletar) return { texto: 'Para completar', color: 'indigo' };
  return p.etiquetaDesactualizada ? { texto: 'Etiqueta vieja' } : undefined;
}

function Stock({ producto: p, conMinimo }: { producto: ResumenProducto; conMinimo: boolean }) {
  if (!p.controlaStock) return '—';
  // Orange brings out the minimum even without the filter, so this colour decides both the
  // figure's look and its detail line.
  const color = colorDelStock(p);
  return (
    <Doble
      detalle={(conMinimo || color === 'orange') && `mín. ${formatearCantidad(p.stockMinimo, p.unidad)}`}
    >
      <EnColor color={color}>{cantidadEnColumna(p.stock, p.unidad)}</EnColor>
    </Doble>
  );
}
