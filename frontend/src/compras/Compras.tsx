/*
 * Lists purchases and orders with their filters, sorting and export, and opens one of them over
 * the list when the address carries its id. Filter and order live in this component's state and
 * are turned into one set of parameters, which feeds the query and the export alike. Whoever may
 * edit suppliers also gets the buttons to load purchases and a reminder of unfinished drafts.
 */
import { Alert, Group } from '@mantine/core';
import {
  IconBulb,
  IconClipboardList,
  IconFileImport,
  IconSearch,
  IconTruckDelivery,
} from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute, useSearchParams } from 'wouter';
import type { ResumenCompra } from '#servidor/lib/compras/ficha.ts';
import type { EstadoCompra } from '#shared/compras.ts';
import { formatearDinero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { compraEnCurso, pedidoEnCurso } from '@/compras/carga/borrador.ts';
import { FiltroProveedor } from '@/compras/proveedores/ElegirProveedor.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Exportar, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { CampoPeriodo } from '@/nucleo/componentes/CampoPeriodo.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista, type Orden } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { diasDe, type Periodo } from '@/nucleo/componentes/periodo.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { columnasDeCompras } from './columnas.tsx';
import { FichaCompra } from './FichaCompra.tsx';

const COLUMNAS = columnasDeCompras({ conProveedor: true });

/** The service's list stops here. */
const MAXIMO = 200;

/**
 * Null in the first two means no restriction.
 */
interface Filtro {
  estado: EstadoCompra | null;
  proveedorId: number | null;
  periodo: Periodo;
}

/**
 * It is compared in two ways: by identity, to know that nobody has touched the filters, and by
 * content, to know that they restrict nothing. Resetting must therefore pass this same object and
 * not a copy.
 */
const TODAS: Filtro = { estado: null, proveedorId: null, periodo: 'siempre' };

export function Compras() {
  const { puede, tiene } = useSesion();
  const carga = puede('proveedores', 'editar');
  const [, ir] = useLocation();
  const [, abierta] = useRoute('/compras/:id');
  const pedidas = useSearchParams()[0].get('ver') === 'pedida';
  // The address sets just the initial filter: with ?ver=pedida the list starts on orders, and
  // later changes to the address leave the chosen filter alone.
  const [filtro, setFiltro] = useState<Filtro>(pedidas ? { ...TODAS, estado: 'pedida' } : TODAS);
  const [orden, setOrden] = useState<Orden>({ por: 'numero', dir: 'desc' });
  const filtrar = (cambios: Partial<Filtro>) => setFiltro({ ...filtro, ...cambios });

  const { periodo, ...demas } = filtro;
  // The period is swapped for its days, since its preset key means something to the screen's
  // selector and the query is given dates.
  const parametros = { ...demas, ...diasDe(periodo), orden: orden.por, dir: orden.dir };
  const consulta = useConsulta<ResumenCompra[]>('/compras', parametros, { conservar: true });

  // An empty list has two meanings. With the content of TODAS there are no purchases at all, so it
  // invites to load the first; with any other filter it offers to clear them. Comparing as text
  // works because the copies made by filtrar keep the order of the keys.
  const vacio =
    JSON.stringify(filtro) === JSON.stringify(TODAS) ? (
      <Vacio
        icono={IconTruckDelivery}
        titulo="Todavía no cargaste ninguna compra"
        texto="Cuando llega mercadería, cargala acá: suma el stock, actualiza los costos y anota lo que debés."
      >
        {carga && <Boton onClick={() => ir('/compras/nueva')}>Cargar una compra</Boton>}
      </Vacio>
    ) : (
      <Vacio icono={IconSearch} titulo="No hay compras con esos filtros">
        <Boton onClick={() => setFiltro(TODAS)}>Ver todas</Boton>
      </Vacio>
    );

  // The list takes the focus while no purchase is open and the filter is still the TODAS object,
  // so it doesn't pull the focus away from a filter being changed. The card's key is the id in the
  // address: going to another purchase mounts a new card instead of reusing the previous one's
  // state.
  return (
    <Pagina
      titulo="Compras"
      acciones={carga && <BotonNuevo onClick={() => ir('/compras/nueva')}>Cargar compra</BotonNuevo>}
    >
      <Group gap="xs">
        {tiene('pedido_sugerido') && (
          <Boton icono={IconBulb} tecla="F6" onClick={() => ir('/compras/sugerido')}>
            Pedido sugerido
          </Boton>
        )}
        {carga && (
          <>
            <Boton icono={IconClipboardList} tecla="F3" onClick={() => ir('/compras/pedido')}>
              Nuevo pedido
            </Boton>
            <Boton icono={IconFileImport} tecla="F4" onClick={() => ir('/compras/archivo')}>
              Desde un archivo
            </Boton>
          </>
        )}
      </Group>
      {carga && <AMedioCargar />}
      <Lista
        nombre="Compras y pedidos"
        consulta={consulta}
        filas={consulta.data}
        filtro={JSON.stringify(parametros)}
        clave={(c) => c.id}
        columnas={COLUMNAS}
        orden={orden}
        alOrdenar={setOrden}
        conFoco={!abierta && filtro === TODAS}
        barra={
          <>
            <Filtros
              nombre="Mostrar"
              valor={filtro.estado}
              alCambiar={(estado) => filtrar({ estado })}
              opciones={[
                { valor: null, titulo: 'Todas' },
                { valor: 'pedida', titulo: 'Pedidos' },
                { valor: 'recibida', titulo: 'Recibidas' },
                { valor: 'anulada', titulo: 'Anuladas' },
              ]}
            />
            <FiltroProveedor
              valor={filtro.proveedorId}
              alCambiar={(proveedorId) => filtrar({ proveedorId })}
            />
            <CampoPeriodo valor={periodo} alCambiar={(otro) => filtrar({ periodo: otro })} />
          </>
        }
        mas={<Exportar camino="/compras/exportar" parametros={parametros} />}
        pie={consulta.data && <Pie compras={consulta.data} />}
        alAbrir={({ id }) => ir(`/compras/${id}`)}
        vacio={vacio}
      />
      {abierta && <FichaCompra key={abierta.id} id={Number(abierta.id)} alCerrar={() => ir('/compras')} />}
    </Pagina>
  );
}

function Pie({ compras }: { compras: readonly ResumenCompra[] }) {
  // A full list may have been cut, so no sum is given: it would cover just the rows that arrived.
  // MAXIMO has to match the service's limit, or a cut list would show a partial sum as if it were
  // the whole.
  if (compras.length === MAXIMO)
    return <span>Se ven las primeras {MAXIMO}. Filtrá, o exportá para tenerlas todas.</span>;
  // Pending orders and cancelled purchases count as rows but stay out of the sum: received ones of
  // 100000 and 50000 beside an order of 30000 give 150000.
  const recibidas = compras.filter((c) => c.estado === 'recibida');
  return (
    <>
      <span>{compras.length} en la lista</span>
      {recibidas.length > 0 && (
        <span>Lo recibido suma {formatearDinero(sumarPor(recibidas, (c) => c.totalCentavos))}</span>
      )}
    </>
  );
}

function AMedioCargar() {
  // Both drafts are read before filtering, so the hooks run in the same number and order on each
  // render. A draft counts as started once it has a line; with none started, the empty array draws
  // nothing.
  const empezados = [
    { que: 'una compra', a: '/compras/nueva', borrador: useCelda(compraEnCurso) },
    { que: 'un pedido', a: '/compras/pedido', borrador: useCelda(pedidoEnCurso) },
  ].filter(({ borrador }) => borrador.renglones.length > 0);
  return empezados.map(({ que, a }) => (
    <Alert key={a} color="orange" p="xs">
      Tenés {que} a medio cargar. <Enlace a={a}>Seguir</Enlace>
    </Alert>
  ));
}
