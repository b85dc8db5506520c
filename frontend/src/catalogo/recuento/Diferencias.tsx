/*
 * Shows what the counts found missing and left over, month by month, with the totals on top. A
 * single request feeds both: the totals are added up here from the very rows of the list, so the
 * two can't disagree. Nothing is changed from this screen.
 */
import { IconChartBar } from '@tabler/icons-react';
import type { DiferenciaMensual } from '#servidor/lib/catalogo/recuentos/diferencias.ts';
import { enMayuscula, formatearNumero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Cifra, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas, Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearMes } from '@/nucleo/formato.ts';

export function Diferencias() {
  const consulta = useConsulta<DiferenciaMensual[]>('/recuentos/diferencias');
  // The fallback serves the totals alone: with no data they add up to 0 and their cards stay
  // hidden. The list gets `consulta.data` as it is, so it can tell an answer not yet there from an
  // empty one.
  const meses = consulta.data ?? [];
  // Both sums stay in centavos, and only Dinero turns them into text. With 150000 missing and
  // 40000 over, the third card says "Pérdida" with 110000; the title carries the sign, so the
  // amount is shown without one. Equal sums give a "Pérdida" of 0.
  const falto = sumarPor(meses, (m) => m.costoFaltantesCentavos);
  const sobro = sumarPor(meses, (m) => m.costoSobrantesCentavos);
  return (
    <Pagina
      titulo="Diferencias por mes"
      subtitulo="Lo que encontraron los controles del último año, al costo de hoy"
      volver="/recuento"
    >
      {meses.length > 0 && (
        <Columnas>
          <Cifra titulo="Faltó" color={falto > 0 ? 'red' : undefined}>
            <Dinero centavos={falto} />
          </Cifra>
          <Cifra titulo="Sobró">
            <Dinero centavos={sobro} />
          </Cifra>
          <Cifra titulo={falto >= sobro ? 'Pérdida' : 'A favor'}>
            <Dinero centavos={Math.abs(falto - sobro)} />
          </Cifra>
        </Columnas>
      )}
      <Lista
        nombre="Diferencias por mes"
        consulta={consulta}
        filas={consulta.data}
        clave={(m) => m.mes}
        columnas={[
          { titulo: 'Mes', celda: (m) => <b>{enMayuscula(formatearMes(m.mes))}</b> },
          { titulo: 'Controles', ancho: 5.5, numero: true, prescindible: true, celda: (m) => m.recuentos },
          {
            titulo: 'Con faltante',
            ancho: 7,
            numero: true,
            // A number of cases and not money, hence the plain format; its cost has the next
            // column.
            celda: (m) => formatearNumero(m.conFaltante),
          },
          {
            titulo: 'Costo del faltante',
            ancho: 9,
            numero: true,
            celda: (m) => <Dinero centavos={m.costoFaltantesCentavos} />,
          },
          {
            titulo: 'Con sobrante',
            ancho: 7,
            numero: true,
            celda: (m) => formatearNumero(m.conSobrante),
          },
          {
            titulo: 'Costo del sobrante',
            ancho: 9,
            numero: true,
            celda: (m) => <Dinero centavos={m.costoSobrantesCentavos} />,
          },
        ]}
        vacio={
          <Vacio
            icono={IconChartBar}
            titulo="Todavía no hay diferencias"
            texto="Cuando un control corrija el stock, acá vas a ver cuánto faltó y cuánto sobró."
          />
        }
      />
    </Pagina>
  );
}
