import { IconShoppingCart } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { formatearDinero } from '#shared/formato.ts';
import { tituloVenta } from '@/caja/venta/cuentas.ts';
import { Boton, type PropsBoton } from '@/nucleo/componentes/Boton.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Fila } from '@/nucleo/componentes/Ficha.tsx';
import { cuantoPorCuanto } from '@/nucleo/formato.ts';
import type { RenglonImpreso } from '@/nucleo/impresion/Comprobante.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** What the records of papers have in common. */

/** The main act of one that is still to be charged: its way into the till. */
export function AlMostrador(props: Pick<PropsBoton, 'children' | 'onClick'>) {
  const { puede } = useSesion();
  return puede('ventas') && <Boton variant="filled" icono={IconShoppingCart} tecla="F4" {...props} />;
}

/** An article with how many and at what price, unless its amount says it all, and `mas` after that. */
export function FilaArticulo({ renglon, mas }: { renglon: RenglonImpreso; mas?: ReactNode }) {
  const {
    nombre,
    cantidad,
    unidad = 'u',
    precioUnitarioCentavos,
    descuentoCentavos,
    totalCentavos,
  } = renglon;
  const descuento = descuentoCentavos ? ` − ${formatearDinero(descuentoCentavos)} de descuento` : '';
  const cuenta =
    (cantidad !== 1 || unidad !== 'u' || descuento) &&
    cuantoPorCuanto(cantidad, unidad, precioUnitarioCentavos) + descuento;
  const detalle =
    cuenta && mas ? (
      <>
        {cuenta} · {mas}
      </>
    ) : (
      cuenta || mas
    );
  return <Fila titulo={nombre} detalle={detalle} centavos={totalCentavos} />;
}

/** Opens the sale where its id is known, and otherwise finds it by its number. */
export function EnlaceVenta({ numero, id }: { numero: number; id?: number | null }) {
  const { abre, puede } = useSesion();
  const direccion = id && puede('ventas') ? `/ventas/${id}` : `/ventas?q=${numero}`;
  return <Enlace a={abre('ventas') && direccion}>{tituloVenta({ numero })}</Enlace>;
}
