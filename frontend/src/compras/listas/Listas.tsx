/*
 * Shows one row for each supplier in the lists query, narrowed by a search on the supplier's name,
 * with its newest list and what is left to do on it. The permission to edit lists decides whether
 * the loading buttons appear and where a supplier without a list leads.
 */
import { Badge, Text } from '@mantine/core';
import { IconListDetails, IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { ResumenLista } from '#servidor/lib/compras/listasProveedor/listas.ts';
import { formatearNumero } from '#shared/formato.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos, formatearDiaYMes } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { hastaCuando, paraCargar, queLista, useListas, vencio } from './resumen.ts';

export function Listas() {
  const { puede, tiene } = useSesion();
  const carga = puede('listas_proveedor', 'editar');
  const [, ir] = useLocation();
  const [buscado, setBuscado] = useState('');
  const consulta = useListas();
  // Opening a supplier without a list goes to the loading form with that supplier chosen, if the
  // user may load; otherwise it goes to the supplier's own address, where ConLista says there is
  // none. An empty table names the failed search when there was one, and invites to load a first
  // list when there was not.
  return (
    <Pagina
      titulo="Listas de precios"
      acciones={
        <>
          {tiene('comparar_proveedores') && (
            <Boton icono={IconSearch} tecla="F3" onClick={() => ir('/listas/buscar')}>
              Quién lo tiene más barato
            </Boton>
          )}
          {carga && <BotonNuevo onClick={() => ir(paraCargar())}>Cargar una lista</BotonNuevo>}
        </>
      }
    >
      <Lista
        nombre="Listas de los proveedores"
        consulta={consulta}
        filas={consulta.data?.filter((l) => coincide(buscado, l.proveedor))}
        filtro={buscado}
        clave={(l) => l.proveedorId}
        columnas={COLUMNAS}
        barra={<Buscador valor={buscado} alCambiar={setBuscado} ayuda="Buscar un proveedor" />}
        alAbrir={(l) =>
          ir(l.listaId === null && carga ? paraCargar(l.proveedorId) : `/listas/${l.proveedorId}`)
        }
        vacio={
          buscado ? (
            <SinHallazgos buscado={buscado} />
          ) : (
            <Vacio
              icono={IconListDetails}
              titulo="Todavía no hay listas"
              texto="Cargá la planilla o la foto que te manda un proveedor, y actualizá tus costos y tus precios sin tipearlos."
            >
              {carga && <Boton onClick={() => ir(paraCargar())}>Cargar la primera</Boton>}
            </Vacio>
          )
        }
      />
    </Pagina>
  );
}

const COLUMNAS: readonly Columna<ResumenLista>[] = [
  { titulo: 'Proveedor', celda: (l) => <Doble detalle={l.archivo}>{l.proveedor}</Doble> },
  {
    titulo: 'Última lista',
    ancho: 14,
    // The second line prefers what hastaCuando says and falls back to the day the list was
    // applied; with neither, it stays empty.
    celda: (l) =>
      l.listaId === null ? (
        <Text inherit c="dimmed">
          Todavía ninguna
        </Text>
      ) : (
        <Doble detalle={hastaCuando(l) ?? (l.aplicada && `Aplicada el ${formatearDiaYMes(l.aplicada)}`)}>
          {queLista(l)}
        </Doble>
      ),
  },
  {
    titulo: 'Unidos',
    ancho: 9,
    numero: true,
    prescindible: true,
    // Without a list there is nothing to count, so the cell stays blank instead of saying "0 de
    // 0".
    celda: (l) => l.listaId !== null && `${formatearNumero(l.unidos)} de ${formatearNumero(l.renglones)}`,
  },
  { titulo: 'Para revisar', ancho: 9, celda: (l) => l.listaId !== null && <Pendiente lista={l} /> },
];

/**
 * The order matters: an expired list says so even with changes to review. No changes is not enough
 * for "Al día", since a list with no tied rows has none either: aRevisar 0 with unidos 0 gives
 * "Sin unir".
 */
function Pendiente({ lista }: { lista: ResumenLista }) {
  if (vencio(lista)) return <Badge color="red">Vencido</Badge>;
  if (lista.aRevisar > 0) return <Badge color="orange">{formatearCuantos(lista.aRevisar, 'cambio')}</Badge>;
  return lista.unidos > 0 ? <Badge color="green">Al día</Badge> : <Badge color="gray">Sin unir</Badge>;
}
