import { IconGift } from '@tabler/icons-react';
import type { Vale } from '#servidor/lib/ventas/vales.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { estadoDeVale, TIPOS_VALE } from '#shared/papeles.ts';
import { sumarPor } from '#shared/tablas.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { formatearFecha } from '@/nucleo/formato.ts';
import { Papeles, todas } from '@/ventas/papeles/Papeles.tsx';
import { FichaVale } from './FichaVale.tsx';
import { NuevoVale } from './NuevoVale.tsx';

/**
 * Two groups of four letters or digits, with at most one hyphen or space between them, in either
 * case. "AB12-CD34", "ab12 cd34" and "ab12cd34" match, while "AB12--CD34" doesn't.
 */
const CODIGO = /^[a-z\d]{4}[- ]?[a-z\d]{4}$/i;

export default function Vales() {
  return (
    <Papeles<Vale[], Vale>
      pantalla="vales"
      icono={IconGift}
      camino="/vales"
      vistas={[
        {
          titulo: 'Con saldo',
          filas: todas,
          resumen,
          vacio: {
            titulo: 'No hay vales con saldo',
            texto: 'Vendé una tarjeta de regalo: sale con un código que después sirve para pagar en la caja.',
          },
        },
        {
          titulo: 'Todos',
          parametro: 'todos',
          filas: todas,
          resumen,
          vacio: { titulo: 'Todavía no hay vales', texto: 'Acá vas a ver también los que ya se usaron.' },
        },
      ]}
      columnas={COLUMNAS}
      estado={estadoDeVale}
      que="vale"
      busqueda={{
        ayuda: 'Pasá el lector, o buscá por código o nombre',
        // The code goes in twice, as AB12-CD34 and as AB12CD34, so that it is found with or
        // without its hyphen.
        en: (v) => [v.codigo, v.codigo.replace('-', ''), v.cliente, TIPOS_VALE[v.tipo]],
        // An annulled or an old voucher is in no list, and its code still finds it.
        esClave: (buscado) => CODIGO.test(buscado),
      }}
      clave={(v) => v.codigo}
      alLeer={(codigo, { abrir }) => abrir(codigo)}
      Ficha={FichaVale}
      nuevo={{ texto: 'Nuevo vale', Formulario: NuevoVale }}
    />
  );
}

/**
 * An expired voucher counts as zero, since its balance can't be spent: with 5000 left on a current
 * one and 2000 on an expired one, the sum is 5000.
 */
const resumen = (filas: readonly Vale[]) =>
  `Quedan por usar ${formatearDinero(sumarPor(filas, (v) => (v.vencido ? 0 : v.saldoCentavos)))}`;

const COLUMNAS: Columna<Vale>[] = [
  { titulo: 'Código', ancho: 9.5, celda: (v) => <Doble detalle={TIPOS_VALE[v.tipo]}>{v.codigo}</Doble> },
  { titulo: 'Para', celda: (v) => v.cliente },
  {
    titulo: 'Vence',
    ancho: 7.5,
    prescindible: true,
    // Without a date the voucher has no expiry, so the cell says so instead of staying blank.
    celda: (v) => (v.vence ? formatearDia(v.vence) : 'No vence'),
  },
  { titulo: 'Emitido', ancho: 7.5, prescindible: true, celda: (v) => formatearFecha(v.emitido) },
  {
    titulo: 'Importe',
    ancho: 8.5,
    numero: true,
    prescindible: true,
    celda: (v) => <Dinero centavos={v.importeCentavos} />,
  },
  { titulo: 'Queda', ancho: 8.5, numero: true, celda: (v) => <Dinero centavos={v.saldoCentavos} fw={600} /> },
];
