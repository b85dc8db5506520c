/*
 * Lists the stock movements of one product, a stretch at a time, with what happened, how much
 * moved and what was left. The stretch, its position and the way to ask for another come from one
 * hook and are handed to the list together. Rows need the product's unit to word their amounts,
 * because a movement carries bare numbers.
 */
import { Text } from '@mantine/core';
import { IconHistory } from '@tabler/icons-react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { Movimientos as Pagina } from '#servidor/lib/catalogo/productos/movimientos.ts';
import type { TipoMovimientoStock } from '#servidor/lib/catalogo/stock.ts';
import { etiquetaVariante } from '#shared/productos.ts';
import { useTramo } from '@/nucleo/api/consultas.ts';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { cantidadEnColumna, cuando } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** For a movement that came without a reason of its own. */
const NOMBRES: Readonly<Record<TipoMovimientoStock, string>> = {
  inicial: 'Stock inicial',
  ajuste: 'Ajuste',
  lote: 'Ingreso con vencimiento',
  apertura: 'Bolsa abierta',
  prueba: 'Salió a prueba',
  vuelve_prueba: 'Volvió de prueba',
  recuento: 'Control de stock',
  venta: 'Venta',
  devolucion: 'Devolución',
  perdida: 'Pérdida',
  anulacion: 'Anulación',
  apartado: 'Reserva',
  vuelve_apartado: 'Volvió de una reserva',
  compra: 'Compra',
};

/**
 * Takes only the id and the unit from the product. The rows come from their own request, so they
 * are missing at first, and the optional chaining passes undefined until the data is there.
 */
export function Movimientos({ producto: { id, unidad } }: { producto: FichaProducto }) {
  const { abre } = useSesion();
  const { consulta, desde, alVer } = useTramo<Pagina>(`/productos/${id}/movimientos`, {});
  return (
    <Lista
      nombre="Movimientos de stock"
      consulta={consulta}
      filas={consulta.data?.movimientos}
      total={consulta.data?.total}
      desde={desde}
      alVer={alVer}
      clave={(m) => m.id}
      columnas={[
        {
          titulo: 'Qué pasó',
          // The movement's own reason wins over the general name of its type, and the size and
          // colour are added to either. The link gets an address only when the movement belongs to
          // a purchase and the user may open purchases; otherwise it receives false.
          celda: (m) => (
            <Doble detalle={`${cuando(m.fecha)} · ${m.usuario}`}>
              <Enlace a={m.compraId !== null && abre('compras') && `/compras/${m.compraId}`}>
                {etiquetaVariante(m.motivo ?? NOMBRES[m.tipo], m.talle, m.color)}
              </Enlace>
            </Doble>
          ),
        },
        {
          titulo: 'Cantidad',
          ancho: 7,
          numero: true,
          // Incoming stock gets a plus sign and green: 5 shows as +5. Zero and outgoing amounts
          // get neither.
          celda: ({ cantidad }) => (
            <Text span inherit fw={600} c={cantidad > 0 ? 'green' : undefined}>
              {cantidad > 0 && '+'}
              {cantidadEnColumna(cantidad, unidad)}
            </Text>
          ),
        },
        {
          titulo: 'Quedó',
          ancho: 7,
          numero: true,
          // The stock recorded with the movement itself, not a running sum over the rows, so it
          // holds on any stretch of the list.
          celda: (m) => cantidadEnColumna(m.stockResultante, unidad),
        },
      ]}
      vacio={
        <Vacio
          icono={IconHistory}
          titulo="Su stock todavía no se movió"
          texto="Acá vas a ver cada venta, ingreso y ajuste."
        />
      }
    />
  );
}
