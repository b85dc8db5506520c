/*
 * Lists the works that are in one state, narrows the loaded rows by typed text and shows one
 * work's record when the address names it. The state is part of the request, so changing the
 * filter asks the server again, while the text only sifts rows that have already arrived. Which
 * record is open is kept in the address rather than in component state: a row navigates to its own
 * path, the route match renders the record, and closing it navigates back to the list.
 */
import { IconBuilding } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { ResumenObra } from '#servidor/lib/distribucion/obras.ts';
import { type EstadoObra, TOPE_DE_OBRAS } from '#shared/obras.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { decirTopeDeLista, formatearCuantos, formatearFecha, haceCuanto } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Avance, FichaObra } from './FichaObra.tsx';

/**
 * Titles for an empty list when nothing is being searched. The Record type makes the compiler
 * demand a text here for each new EstadoObra.
 */
const SIN_OBRAS: Record<EstadoObra, string> = {
  abierta: 'No hay obras con entregas pendientes',
  entregada: 'Todavía no se terminó de entregar ninguna',
  anulada: 'No hay obras anuladas',
};

export default function Obras() {
  const titulo = useSesion().tituloDePantalla('obras') ?? '';
  const [, ir] = useLocation();
  // Route parameters, or null when the address carries no id; not to be confused with the state
  // 'abierta'. The id is also the record's key, so going from one work to another mounts a new
  // record instead of reusing the previous one's state.
  const [, abierta] = useRoute<{ id: string }>('/obras/:id');
  const [estado, setEstado] = useState<EstadoObra>('abierta');
  const [buscado, buscar] = useState('');
  const consulta = useConsulta<ResumenObra[]>('/obras', { estado });
  // Undefined until the data arrives, which keeps the footer out meanwhile. The footer counts
  // these filtered rows but measures the cap against the unfiltered length: with 40 works loaded
  // and 3 matching, it counts 3 and checks 40 against TOPE_DE_OBRAS.
  const filas = consulta.data?.filter((o) => coincide(buscado, o.nombre, o.cliente, o.ventaNumero));
  return (
    <Pagina titulo={titulo}>
      <Lista
        nombre={titulo}
        consulta={consulta}
        filas={filas}
        filtro={`${estado} ${buscado}`}
        clave={(o) => o.id}
        columnas={COLUMNAS}
        alAbrir={(o) => ir(`/obras/${o.id}`)}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={buscar} ayuda="Buscar por obra, cliente o venta" />
            <Filtros<EstadoObra>
              nombre="Mostrar"
              valor={estado}
              alCambiar={setEstado}
              opciones={[
                { valor: 'abierta', titulo: 'Por entregar' },
                { valor: 'entregada', titulo: 'Entregadas' },
                { valor: 'anulada', titulo: 'Anuladas' },
              ]}
            />
          </>
        }
        pie={
          filas &&
          formatearCuantos(filas.length, 'obra') + decirTopeDeLista(consulta.data?.length, TOPE_DE_OBRAS)
        }
        vacio={
          buscado ? (
            <SinHallazgos buscado={buscado} />
          ) : (
            <Vacio
              icono={IconBuilding}
              titulo={SIN_OBRAS[estado]}
              texto={
                estado === 'abierta' &&
                'Al vender, tocá «Más» y elegí «Entregar por partes»; o cobrá un presupuesto como obra.'
              }
            />
          )
        }
      />
      {abierta && <FichaObra key={abierta.id} clave={abierta.id} alCerrar={() => ir('/obras')} />}
    </Pagina>
  );
}

/**
 * Declared below the component that uses it, which works because the component reads it on render,
 * after the module has been evaluated.
 */
const COLUMNAS: Columna<ResumenObra>[] = [
  { titulo: 'Obra', celda: (o) => <Doble detalle={o.cliente}>{o.nombre}</Doble> },
  { titulo: 'Entregado', ancho: 11, celda: (o) => <Avance obra={o} /> },
  {
    titulo: 'Última entrega',
    ancho: 8.5,
    celda: (o) => (o.ultimaEntrega ? haceCuanto(o.ultimaEntrega) : 'Ninguna'),
  },
  {
    titulo: 'Venta',
    ancho: 7.5,
    prescindible: true,
    celda: (o) => <Doble detalle={formatearFecha(o.fecha)}>N.º {o.ventaNumero}</Doble>,
  },
  { titulo: 'Total', ancho: 9, numero: true, celda: (o) => <Dinero centavos={o.totalCentavos} fw={600} /> },
];
