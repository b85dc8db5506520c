/*
 * Lists the washes already taken away within a chosen number of days, with their count and sum
 * below. The days go to the server as part of the query, while the search text only narrows the
 * rows that came back. Both the table and its foot work on those narrowed rows.
 */
import { IconHistory } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Lavado } from '#servidor/lib/oficios/lavadero/fila.ts';
import { formatearDinero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { cuando, formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { PATENTE } from '@/oficios/vehiculos/columnas.tsx';
import { senasDe } from './textos.ts';

/** The service's list stops here. */
const MAXIMO = 300;

export function Retirados() {
  const { abre } = useSesion();
  const [, ir] = useLocation();
  // Today counts as the first day, so 1 is today alone and 2 starts yesterday.
  const [dias, setDias] = useState(1);
  const [buscado, buscar] = useState('');
  const consulta = useConsulta<Lavado[]>('/lavadero/retirados', { dias }, { conservar: true });
  // Searching sends no request, so a car from before the chosen days is found only after widening
  // them. Until the first answer this is undefined, not an empty list, and the foot stays hidden.
  const filas = consulta.data?.filter((l) =>
    coincide(buscado, l.patente, l.vehiculo, l.cliente, l.lavador, l.servicios),
  );
  // A row leads to its vehicle only for those who can open that section; for others alAbrir is
  // undefined. The foot sums the rows in view: if a search leaves two washes of 500000 and 300000
  // centavos, it adds up 800000. With 300 rows in view it says that these are the latest ones in
  // place of giving a plain count, since older washes may have been cut off.
  return (
    <Pagina titulo="Autos retirados" volver="/lavadero">
      <Lista<Lavado>
        nombre="Autos retirados"
        consulta={consulta}
        filas={filas}
        filtro={`${dias} ${buscado}`}
        clave={(l) => l.id}
        alAbrir={abre('vehiculos') ? (l) => ir(`/vehiculos/${l.vehiculoId}`) : undefined}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={buscar} ayuda="Buscar por patente, cliente o lavador" />
            <Filtros
              nombre="Desde cuándo"
              valor={dias}
              alCambiar={setDias}
              opciones={[
                { valor: 1, titulo: 'Hoy' },
                { valor: 2, titulo: 'Desde ayer' },
                { valor: 7, titulo: '7 días' },
                { valor: 30, titulo: '30 días' },
              ]}
            />
          </>
        }
        columnas={[
          PATENTE,
          {
            titulo: 'Auto',
            prescindible: true,
            celda: (l) => <Doble detalle={l.cliente}>{senasDe(l)}</Doble>,
          },
          { titulo: 'Qué se le hizo', celda: (l) => <Doble detalle={l.lavador}>{l.servicios}</Doble> },
          { titulo: 'Entró', ancho: 9, celda: (l) => cuando(l.ingreso) },
          {
            titulo: 'Total',
            ancho: 8,
            numero: true,
            // The subscription comes first, so a wash marked both ways reads 'Con abono'. With
            // neither, false is passed and there is no second line.
            celda: (l) => (
              <Doble detalle={l.conAbono ? 'Con abono' : l.gratis && 'Gratis'}>
                <Dinero centavos={l.totalCentavos} fw={600} />
              </Doble>
            ),
          },
        ]}
        pie={
          filas && (
            <>
              <span>
                {filas.length === MAXIMO ? `Los últimos ${MAXIMO}` : formatearCuantos(filas.length, 'auto')}
              </span>
              <span>Suman {formatearDinero(sumarPor(filas, (l) => l.totalCentavos))}</span>
            </>
          )
        }
        vacio={
          buscado ? (
            <SinHallazgos buscado={buscado} />
          ) : (
            <Vacio icono={IconHistory} color="gray" titulo="Todavía no se retiró ninguno" />
          )
        }
      />
    </Pagina>
  );
}
