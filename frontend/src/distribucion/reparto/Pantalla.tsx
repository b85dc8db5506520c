/*
 * Serves both the list of route sheets and, when the address carries an id, a single sheet. In the
 * list, the chosen view is sent to the server, while the shortcut and the search narrow the rows
 * already received. The same narrowed rows feed the table, the count at the foot and the export.
 * Opening a row or saving a new sheet moves to that sheet's address.
 */
import { Text } from '@mantine/core';
import { IconTruck } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute, useSearchParams } from 'wouter';
import type { ResumenHoja } from '#servidor/lib/distribucion/reparto/ficha.ts';
import { NOMBRE_ESTADO_HOJA, TOPE_DE_LISTA } from '#shared/distribuidora.ts';
import { dentroDe } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { BotonCelulares } from '@/nucleo/celulares/BotonCelulares.tsx';
import { Buscador, coincide, Exportar, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { decirDia, decirTopeDeLista, formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { ArmarHoja } from './ArmarHoja.tsx';
import { Hoja } from './Hoja.tsx';

/**
 * Strictly earlier than today: a sheet still on the street with today's date is not late yet.
 */
const RECORTES: Recortes<ResumenHoja> = {
  sinRendir: ['Sin rendir de otros días', (h) => h.estado === 'en_calle' && h.fecha < dentroDe(0)],
};

/**
 * The key makes a new component for each id, so an open dialog or stop is not carried over from
 * one sheet to another.
 */
export default function Reparto() {
  const [, abierta] = useRoute<{ id: string }>('/reparto/:id');
  return abierta ? <Hoja key={abierta.id} id={Number(abierta.id)} /> : <Hojas />;
}

/**
 * The view and the search text together form the filter value, so a change in either one counts as
 * a different list.
 */
function Hojas() {
  const { puede, tituloDePantalla } = useSesion();
  const [, ir] = useLocation();
  // The address is read for the initial value only; later choices do not write to it. Two of the
  // views, differences and corrected, are offered only while they are active, so they are reached
  // through the address and disappear once another is picked.
  const [ver, setVer] = useState(useSearchParams()[0].get('ver') ?? 'abiertas');
  const [buscado, buscar] = useState('');
  const [armando, setArmando] = useState(false);
  // A new view means a new request, whereas typing in the search does not ask the server again.
  const consulta = useConsulta<ResumenHoja[]>('/reparto', { ver }, { cada: 60_000 });
  const recorte = useRecorte(RECORTES, `${ver} ${buscado}`);
  // Undefined until the first answer, which the optional call lets through and the foot checks
  // for. The day is matched as it is written on screen, not as it is stored.
  const filas = recorte
    .recortar(consulta.data)
    ?.filter((h) => coincide(buscado, h.numero, h.chofer, h.vehiculo, decirDia(h.fecha)));
  // The export receives the view plus the ids worked out from the visible rows, so it can follow
  // the search as well. The empty message depends on whether a search is active.
  return (
    <Pagina
      titulo={tituloDePantalla('reparto')}
      acciones={
        <>
          <BotonCelulares tipo="chofer" />
          {puede('reparto', 'editar') && (
            <BotonNuevo onClick={() => setArmando(true)}>Armar una hoja</BotonNuevo>
          )}
        </>
      }
    >
      <Lista
        nombre="Hojas de ruta"
        consulta={consulta}
        filas={filas}
        recorte={recorte}
        filtro={`${ver} ${buscado}`}
        clave={(h) => h.id}
        columnas={COLUMNAS}
        alAbrir={(h) => ir(`/reparto/${h.id}`)}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={buscar} ayuda="Buscar por número, chofer o vehículo" />
            <Filtros<string>
              nombre="Mostrar"
              valor={ver}
              alCambiar={setVer}
              opciones={[
                { valor: 'abiertas', titulo: 'Abiertas' },
                { valor: 'rendidas', titulo: 'Rendidas' },
                ver === 'diferencias' && { valor: ver, titulo: 'Con diferencia' },
                ver === 'corregidas' && { valor: ver, titulo: 'Corregidas' },
                { valor: 'todas', titulo: 'Todas' },
              ]}
            />
          </>
        }
        mas={
          <Exportar
            camino="/reparto/exportar"
            parametros={{ ver }}
            solo={recorte.ids(filas, (h) => h.id, consulta.data)}
          />
        }
        pie={
          filas &&
          formatearCuantos(filas.length, 'hoja') +
            decirTopeDeLista(consulta.data?.length, TOPE_DE_LISTA.hojas)
        }
        vacio={
          buscado ? (
            <SinHallazgos buscado={buscado} />
          ) : (
            <Vacio
              icono={IconTruck}
              titulo={
                ver === 'rendidas' ? 'Todavía no se rindió ninguna hoja' : 'No hay hojas de ruta abiertas'
              }
              texto="Armá una con los pedidos preparados, cerrá la carga cuando sale el camión y rendila cuando vuelve."
            />
          )
        }
      />
      {armando && (
        <ArmarHoja alGuardar={({ id }) => ir(`/reparto/${id}`)} alCerrar={() => setArmando(false)} />
      )}
    </Pagina>
  );
}

/**
 * Declared after the component that uses it, which works because it is read on render, when the
 * module has already been evaluated.
 */
const COLUMNAS: Columna<ResumenHoja>[] = [
  { titulo: 'N.º', ancho: 4, celda: (h) => h.numero },
  {
    titulo: 'Día',
    ancho: 6.75,
    // Red marks a past day in any state but settled. This is wider than the shortcut above, which
    // takes only sheets on the street.
    celda: (h) => (
      <Text span inherit c={h.estado !== 'rendida' && h.fecha < dentroDe(0) ? 'red' : undefined}>
        {decirDia(h.fecha)}
      </Text>
    ),
  },
  {
    titulo: 'Chofer',
    minimo: 10,
    // A sheet can have no driver yet.
    celda: (h) => <Doble detalle={h.vehiculo}>{h.chofer ?? 'Sin chofer'}</Doble>,
  },
  {
    titulo: 'Paradas',
    ancho: 7,
    // Progress is shown only on the street, as in 5 settled under 8 stops.
    celda: (h) => (
      <Doble detalle={h.estado === 'en_calle' && formatearCuantos(h.rendidas, 'rendida')}>{h.paradas}</Doble>
    ),
  },
  { titulo: 'Lleva', ancho: 9, numero: true, celda: (h) => <Dinero centavos={h.totalCentavos} fw={600} /> },
  {
    titulo: 'Cobrado',
    ancho: 9,
    numero: true,
    prescindible: true,
    // Blank while the sheet is being built, so that no zero suggests a failed collection.
    celda: (h) => h.estado !== 'armando' && <Dinero centavos={h.cobradoCentavos} />,
  },
  { titulo: 'Estado', ancho: 7.5, celda: (h) => <Insignia estado={NOMBRE_ESTADO_HOJA[h.estado]} /> },
];
