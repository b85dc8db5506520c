/*
 * Gathers everything that waits for this person into one list of matters for the home screen. Each
 * source is a query that is asked for only if permissions or functions call for it, and it is
 * refreshed every minute. usePendientes turns the answers into lines, drops those that are empty
 * or lead to a closed screen, and sums up the state of all the queries as loading, failed or
 * knowing something. The counters of `/inicio/revisar` feed many areas at once, and useReporte
 * waits for that same query before asking for its own.
 */
import type { EstadoLectura } from '#servidor/lib/archivos/lectura.ts';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import type { ResumenRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import type { EstadoCopias } from '#servidor/lib/copias/enEstaPc.ts';
import type { EstadoCopiaNube } from '#servidor/lib/copias/nube/estado.ts';
import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import type { VentaEnEspera } from '#servidor/lib/ventas/mostrador.ts';
import { CON_ETIQUETAS } from '#shared/funciones/grupos.ts';
import { asuntosDeFacturas } from '@/arca/facturas/inicio.ts';
import { asuntosDeCaja } from '@/caja/inicio.ts';
import { asuntosDelCatalogo } from '@/catalogo/productos/inicio.ts';
import { asuntosDeClientes } from '@/clientes/inicio.ts';
import { asuntosDeCompras } from '@/compras/inicio.ts';
import { asuntosDeCopias } from '@/copias/inicio.ts';
import { asuntosDeLaDistribucion } from '@/distribucion/pedidos/inicio.ts';
import { asuntosDeLasTiendas } from '@/enLinea/ventas-online/inicio.ts';
import type { Parametros } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { type Asunto, pendiente, urgente } from '@/nucleo/asunto.ts';
import { pantallaDe, type Sesion, useSesion } from '@/nucleo/sesion/sesion.ts';
import { asuntosDeBicis } from '@/oficios/bicis/inicio.ts';
import { asuntosDeMascotas } from '@/oficios/mascotas/inicio.ts';
import { asuntosDeTalleres } from '@/oficios/ordenes/inicio.ts';
import { asuntosDeLaAgencia } from '@/rodados/inicio.ts';
import { asuntosDePapeles } from '@/ventas/papeles/inicio.ts';

/** Each area says in its own words what its counters mean, and where they lead. Within a priority, this order holds. */
const AREAS: readonly ((contadores: ParaRevisar, sesion: Sesion) => Asunto[])[] = [
  asuntosDeFacturas,
  asuntosDeCaja,
  asuntosDeLasTiendas,
  asuntosDeLaDistribucion,
  asuntosDeLaAgencia,
  asuntosDeTalleres,
  asuntosDeBicis,
  asuntosDeMascotas,
  asuntosDePapeles,
  asuntosDeCompras,
  asuntosDeClientes,
  asuntosDelCatalogo,
];

/** Inicio stays open all day on some counters. */
export const AL_DIA = { cada: 60_000 };

/**
 * Kept as a hook of its own because useReporte needs it too: both must ask with the same path,
 * parameters and interval.
 */
export const useContadores = () => useConsulta<ParaRevisar>('/inicio/revisar', {}, AL_DIA);

/** What waits on the screens that this person can open. A route that fails takes only its own lines away. */
export function usePendientes() {
  // The whole session is kept as well as its parts, since each area in AREAS receives it to decide
  // which lines to give.
  const sesion = useSesion();
  const { usuario, puede, tiene, abre } = sesion;
  const cambiaProductos = puede('productos', 'editar');
  const contadores = useContadores();
  // Hooks can't be called under a condition, so each query is always declared and useSi gives it a
  // null path when it doesn't apply. Its data then adds no line.
  const copias = useSi<EstadoCopias>(usuario.esDueno, '/copias');
  const nube = useSi<EstadoCopiaNube>(usuario.esDueno, '/nube/copia');
  const asistente = useSi<EstadoLectura>(usuario.esDueno, '/inicio/asistente');
  const enEspera = useSi<VentaEnEspera[]>(abre('vender'), '/ventas/espera');
  // Opening the screen isn't enough: an unfinished count matters only to someone who can also edit
  // products.
  const recuentos = useSi<ResumenRecuento[]>(abre('recuento') && cambiaProductos, '/recuentos');
  // The `true` adds no condition of its own; useProductos still demands that the person can open
  // the products screen.
  const pocoStock = useProductos('pocoStock', true);
  const vencen = useProductos('vencenPronto', tiene('vencimientos'));
  const etiquetas = useProductos('etiquetasViejas', tiene(...CON_ETIQUETAS));
  const sinPrecio = useProductos('sinPrecio', cambiaProductos);

  // biome-ignore format: one to a line
  const asuntos = [
    ...asuntosDeCopias(copias.data, nube.data, contadores.data?.sinCopiaActualizar),
    urgente(enEspera.data?.length, '/vender', 'venta en espera', 'ventas en espera'),
    ...AREAS.flatMap((area) => (contadores.data ? area(contadores.data, sesion) : [])),
    urgente(vencen.data?.total, '/productos?filtro=vencenPronto', '{producto} vencido o por vencer', '{productos} vencidos o por vencer'),
    urgente(sinPrecio.data?.total, '/productos?filtro=sinPrecio', '{producto} sin precio', '{productos} sin precio'),
    pendiente(pocoStock.data?.total, '/productos?filtro=pocoStock', '{producto} con poco stock', '{productos} con poco stock'),
    pendiente(etiquetas.data?.total, '/productos?filtro=etiquetasViejas', '{producto} con la etiqueta vieja', '{productos} con la etiqueta vieja'),
    pendiente(recuentos.data?.filter((r) => r.estado === 'abierto').length, '/recuento?solo=abiertos', 'control de stock sin terminar', 'controles de stock sin terminar'),
    pendiente(asistente.data?.incluida && asistente.data.aceptarDeNuevo, '/configuracion/asistente', 'Cambiaron las condiciones del Asistente Torvelo', undefined, 'Aceptalas para que siga leyendo tus papeles'),
  ];
  // Every query above must be listed here. One left out would still give its lines, but its
  // loading and its failure would go unnoticed, and the retry would skip it.
  const leidas = [
    contadores,
    copias,
    nube,
    asistente,
    enEspera,
    recuentos,
    pocoStock,
    vencen,
    etiquetas,
    sinPrecio,
  ];
  // Whoever has no part in anything that is counted can't be told that all is well.
  const sabeAlgo = leidas.some(({ data }) => data !== undefined && Object.keys(data).length > 0);
  // Only the first error is reported, while the retry below asks again for each query that failed.
  const fallidas = leidas.filter((consulta) => consulta.error);
  // A matter needs a count to stay. It must also lead to a screen that this person can open,
  // unless it has no address at all: a query may be allowed where the screen behind its line
  // isn't.
  return {
    asuntos: asuntos.filter((a) => a.cantidad && (a.direccion === null || abre(pantallaDe(a.direccion)))),
    sabeAlgo,
    cargando: leidas.some((consulta) => consulta.isLoading),
    falla: fallidas[0]?.error,
    // Queries that answered well are left alone. The promise settles when the repeated ones do.
    reintentar: () => Promise.all(fallidas.map((consulta) => consulta.refetch())),
  };
}

/**
 * Turns a condition into a query: a null path stands for not asking. Being a constant, it can sit
 * below usePendientes only because that function runs later, once the module has loaded.
 */
const useSi = <T>(corresponde: boolean, camino: string, parametros?: Parametros) =>
  useConsulta<T>(corresponde ? camino : null, parametros, AL_DIA);

/**
 * Counts the products under one filter. For `pocoStock` the parameters are `{ pocoStock: true,
 * limite: 1 }`: only `total` is read from the answer, so a single row is enough.
 */
function useProductos(filtro: string, corresponde: boolean) {
  // Read before any condition applies, so the order of the hooks stays the same whatever
  // `corresponde` says.
  const veProductos = useSesion().abre('productos');
  return useSi<ListaProductos>(corresponde && veProductos, '/productos', { [filtro]: true, limite: 1 });
}
