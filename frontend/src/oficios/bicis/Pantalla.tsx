/*
 * Shows the bikes that were sold as a searchable, filterable list whose rows open a detail sheet.
 * The filter lives in the URL, so a link with ?filtro=avisar opens the page already filtered,
 * while the search text and the open row are local state. Filter and text go together into the
 * /bicis/vendidas query, and a separate summary query gives the counts on the filter buttons. The
 * bike settings decide whether the service filter and column are offered.
 */
import { IconBike } from '@tabler/icons-react';
import { useState } from 'react';
import { useSearchParams } from 'wouter';
import type { BiciVendida, resumenBicis } from '#servidor/lib/oficios/bicis/vendidas.ts';
import { BICIS_POR_LISTA } from '#shared/bicis.ts';
import { Destinatario } from '@/clientes/envios.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { decir } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { CargarYVender } from '@/oficios/CargarYVender.tsx';
import { BICI, SERVICE, VENDIDA } from './columnas.tsx';
import { useConfigBicis } from './config.ts';
import { FichaBici } from './FichaBici.tsx';

/**
 * Titles for an empty list, by filter value. A filter without an entry, such as '' for all of
 * them, falls through to the invitation to sell the first bike.
 */
const VACIOS: Readonly<Record<string, string>> = {
  sin_cuadro: 'Todas tienen su número de cuadro',
  avisar: 'No hay a quién avisarle del service gratis',
};

export default function BicisVendidas() {
  const [parametros, ponerParametros] = useSearchParams();
  const filtro = parametros.get('filtro') ?? '';
  const [q, buscar] = useState('');
  // Holds the row as it was when clicked. The sheet prefers the row with the same id in the latest
  // data and falls back to this copy, so it stays open even if the bike drops out of the list, say
  // because it no longer matches sin_cuadro.
  const [abierta, abrir] = useState<BiciVendida>();
  const consulta = useConsulta<BiciVendida[]>('/bicis/vendidas', { q, filtro }, { conservar: true });
  const resumen = useConsulta<ReturnType<typeof resumenBicis>>('/bicis/resumen').data;
  // Only an explicit false hides the service. While the settings load, undefined !== false gives
  // true, so the filter and column are there from the start and go away if the setting turns out
  // to be off.
  const conService = useConfigBicis().data?.service.activo !== false;
  useLector(buscar);
  // Zero until data arrives. A count equal to BICIS_POR_LISTA is taken as a list cut at its limit,
  // so the footer points to the search instead of giving a total.
  const cuantas = consulta.data?.length ?? 0;
  return (
    <Pagina titulo="Bicis vendidas">
      <Lista
        nombre="Bicis vendidas"
        consulta={consulta}
        filas={consulta.data}
        filtro={`${filtro} ${q}`}
        clave={(b) => b.id}
        alAbrir={abrir}
        barra={
          <>
            <Buscador valor={q} alCambiar={buscar} ayuda="Buscar por cuadro, cliente o venta" />
            <Filtros
              nombre="Mostrar"
              valor={filtro}
              alCambiar={(otro) => ponerParametros(otro ? { filtro: otro } : {}, { replace: true })}
              opciones={[
                { valor: '', titulo: 'Todas' },
                { valor: 'sin_cuadro', titulo: 'Sin número de cuadro', cuantos: resumen?.sinCuadro },
                conService && {
                  valor: 'avisar',
                  titulo: 'Avisar el service',
                  cuantos: resumen?.servicePorAvisar,
                },
              ]}
            />
          </>
        }
        columnas={[
          BICI,
          {
            titulo: 'Cliente',
            // A sale without a client leaves this cell empty.
            celda: (b) => b.cliente && <Destinatario nombre={b.cliente} telefono={b.telefono} />,
          },
          VENDIDA,
          conService && SERVICE,
        ]}
        pie={
          cuantas === BICIS_POR_LISTA
            ? `Se muestran las últimas ${cuantas}: la búsqueda encuentra cualquiera.`
            : formatearCuantos(cuantas, 'bici')
        }
        vacio={
          q ? (
            <SinHallazgos buscado={q} />
          ) : VACIOS[filtro] ? (
            <Vacio icono={IconBike} titulo={VACIOS[filtro]} />
          ) : (
            <Vacio
              icono={IconBike}
              titulo="Todavía no vendiste ninguna bici"
              texto={decir(
                'Marcá en cada {producto} si es una bici. Al venderla te pedimos el número de cuadro, y queda anotada acá.',
              )}
            >
              <CargarYVender cargar="Cargar una bici" vender="Vender una" inicial={{ modoBici: 'cuadro' }} />
            </Vacio>
          )
        }
      />
      {abierta && (
        <FichaBici
          bici={consulta.data?.find(({ id }) => id === abierta.id) ?? abierta}
          alCerrar={() => abrir(undefined)}
        />
      )}
    </Pagina>
  );
}
