/*
 * Holds the reports screen: the address decides the tab, and a single period, kept here, feeds
 * three of the tabs, the subtitle and the export. `diasDe` turns that period into days, and only a
 * complete pair in the right order becomes `dias`; without it those tabs show a message and the
 * export button goes away. The accountant's tab works by month and ignores the period.
 */
import { IconCalendar } from '@tabler/icons-react';
import { type ComponentType, useState } from 'react';
import { useLocation, useSearchParams } from 'wouter';
import { Exportar } from '@/nucleo/componentes/Barra.tsx';
import { CampoPeriodo } from '@/nucleo/componentes/CampoPeriodo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { diasDe, type Periodo } from '@/nucleo/componentes/periodo.ts';
import { Solapas } from '@/nucleo/componentes/Solapas.tsx';
import { Contador } from './Contador.tsx';
import { Indicadores } from './Indicadores.tsx';
import { type Dias, decirDias, instantesDe } from './periodo.ts';
import { Vendedores } from './Vendedores.tsx';
import { Ventas } from './Ventas.tsx';

/**
 * The keys must equal the titles in `solapas`: `alElegir` looks the address up by title, and one
 * that isn't here leads to `/reportes`.
 */
const DIRECCIONES: Readonly<Record<string, string>> = {
  Ventas: '/reportes',
  Indicadores: '/reportes/indicadores',
  Vendedores: '/reportes/vendedores',
  'Para el contador': '/reportes/contador',
};

const PERIODOS = ['hoy', 'ayer', 'estaSemana', 'mes', 'mesPasado', 'anio'] as const;

export default function Pantalla() {
  // Changing tabs replaces the entry in the browser's history, so going back leaves the reports
  // instead of walking through the tabs.
  const [direccion, ir] = useLocation();
  const [parametros] = useSearchParams();
  // The query string counts only on the first render: `?periodo=ayer` opens on yesterday, and a
  // missing or unlisted value on `mes`.
  const [periodo, setPeriodo] = useState<Periodo>(
    PERIODOS.find((p) => p === parametros.get('periodo')) ?? 'mes',
  );
  const solapa = Object.keys(DIRECCIONES).find((titulo) => DIRECCIONES[titulo] === direccion) ?? 'Ventas';
  const conPeriodo = solapa !== 'Para el contador';
  const { desde, hasta } = diasDe(periodo);
  // The same day at both ends is valid, as a period of one day.
  const dias = desde && hasta && desde <= hasta ? { primero: desde, ultimo: hasta } : undefined;

  const delPeriodo = (Contenido: ComponentType<{ dias: Dias }>) =>
    dias ? (
      <Contenido dias={dias} />
    ) : (
      <Vacio
        icono={IconCalendar}
        titulo="Elegí el período."
        texto={
          desde && hasta
            ? 'El último día no puede ser anterior al primero.'
            : 'Escribí el primer día y el último.'
        }
      />
    );

  return (
    <Pagina
      titulo="Reportes"
      subtitulo={conPeriodo ? (dias ? decirDias(dias) : 'Sin período') : 'Un mes entero'}
      acciones={
        conPeriodo && (
          <>
            <CampoPeriodo valor={periodo} alCambiar={setPeriodo} cuales={PERIODOS} />
            {dias && <Exportar camino="/reportes/exportar" parametros={instantesDe(dias)} />}
          </>
        )
      }
    >
      <Solapas
        primera={solapa}
        alElegir={(titulo) => ir(DIRECCIONES[titulo] ?? '/reportes', { replace: true })}
        solapas={{
          Ventas: delPeriodo(Ventas),
          Indicadores: delPeriodo(Indicadores),
          Vendedores: delPeriodo(Vendedores),
          'Para el contador': <Contador />,
        }}
      />
    </Pagina>
  );
}
