/*
 * Gathers everything in the business that waits for attention and turns it into short phrases with
 * a count and a link. asuntosDe joins the matters written here with those that other screens
 * contribute, and each one carries its own function for counting. usePendientes first drops what
 * the session may not see, then sorts, then runs one query for each matter left, so nothing hidden
 * is ever requested. The answers are matched to the matters by position, and a matter shows up
 * once its count is above zero.
 */
import { useQueries } from '@tanstack/react-query';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import type { listarPruebas } from '#servidor/lib/catalogo/pruebas.ts';
import type { Recuento } from '#servidor/lib/catalogo/recuentos.ts';
import type { ConfigRecordatorios, Recordatorio } from '#servidor/lib/clientes/recordatorios.ts';
import type { Encargo } from '#servidor/lib/ventas/encargos.ts';
import type { Sena } from '#servidor/lib/ventas/senas.ts';
import { CON_ETIQUETAS } from '#shared/funciones.ts';
import { api } from '@/api/cliente.ts';
import { pantallaDe } from '@/marco/pantallas.ts';
import { ASUNTOS_DE_BICIS } from '@/pantallas/bicis/inicio.ts';
import { asuntosDeFacturas } from '@/pantallas/facturas/inicio.ts';
import { asuntosDeMascotas } from '@/pantallas/mascotas/inicio.ts';
import { asuntosDeTalleres } from '@/pantallas/ordenes/inicio.ts';
import { DE_LA_DISTRIBUCION } from '@/pantallas/pedidos/pendientes.ts';
import { asuntosDeLaAgencia } from '@/rodados/pendientes.ts';
import { type Sesion, useSesion } from '@/sesion/sesion.ts';

/** Something that waits for somebody, and where they see to it. */
export interface Asunto {
  /**
   * Besides being the link, it decides who sees the matter: usePendientes derives the screen from
   * it and asks the session whether that screen opens.
   */
  direccion: string;
  /** For one and for several. */
  textos: readonly [string, string];
  /**
   * Runs as the query function, so a rejection comes out as falla, and a 0 keeps the matter off
   * the list.
   */
  contar(): Promise<number>;
  /** Otherwise every business with that screen has it. */
  corresponde?: boolean;
  /**
   * Left out, it counts as false when sorting.
   */
  urgente?: boolean;
}

/**
 * Runs on every render of the hook, which costs no requests because contar is only called by the
 * queries. The order written here is the order shown among matters of equal urgency.
 */
function asuntosDe(sesion: Sesion): Asunto[] {
  const { puede, tiene } = sesion;
  // For routes that answer with a plain array: it fetches the rows and counts those that pass
  // cuenta, or all of them when no test is given.
  const cuantosSon =
    <T>(camino: string, cuenta: (fila: T) => boolean = () => true) =>
    async () =>
      (await api.get<T[]>(camino)).filter(cuenta).length;
  // One filter name serves both the link and the count, so the list that opens matches the number.
  // Without varios the same ending serves for both forms: "{producto} sin precio" and "{productos}
  // sin precio".
  const productos = (filtro: string, uno: string, varios = uno) => ({
    direccion: `/productos?filtro=${filtro}`,
    textos: [`{producto} ${uno}`, `{productos} ${varios}`] as const,
    // Only the total matters, so a single row is requested: with 37 matches the answer brings one
    // product and a total of 37.
    contar: async () => (await api.get<ListaProductos>('/productos', { [filtro]: true, limite: 1 })).total,
  });
  const cambiaProductos = puede('productos', 'editar');
  return [
    {
      direccion: '/vender',
      textos: ['venta en espera', 'ventas en espera'],
      contar: cuantosSon('/ventas/espera'),
      urgente: true,
    },
    ...asuntosDeFacturas(puede),
    ...DE_LA_DISTRIBUCION,
    ...asuntosDeLaAgencia(sesion),
    {
      direccion: '/encargos',
      textos: ['encargo que llegó y hay que avisar', 'encargos que llegaron y hay que avisar'],
      contar: cuantosSon<Encargo>('/encargos', (e) => e.estado === 'llego'),
      urgente: true,
    },
    {
      direccion: '/apartados',
      textos: ['reserva vencida', 'reservas vencidas'],
      contar: cuantosSon<Sena>('/senas', (s) => s.vencida),
      urgente: true,
    },
    {
      direccion: '/a-prueba',
      textos: [
        'persona que no devolvió lo que llevó a prueba',
        'personas que no devolvieron lo que llevaron a prueba',
      ],
      // This route answers with an object, and the rows are in abiertas, so cuantosSon does not
      // fit.
      contar: async () =>
        (await api.get<ReturnType<typeof listarPruebas>>('/pruebas')).abiertas.filter((p) => p.vencida)
          .length,
      urgente: true,
    },
    {
      ...productos('vencenPronto', 'vencido o por vencer', 'vencidos o por vencer'),
      corresponde: tiene('vencimientos'),
      urgente: true,
    },
    { ...productos('sinPrecio', 'sin precio'), corresponde: cambiaProductos, urgente: true },
    productos('pocoStock', 'con poco stock'),
    {
      ...productos(
        'paraCompletar',
        'cargado en la caja, para completar',
        'cargados en la caja, para completar',
      ),
      corresponde: cambiaProductos,
    },
    {
      ...productos('etiquetasViejas', 'con la etiqueta vieja'),
      corresponde: tiene(...CON_ETIQUETAS),
    },
    { ...productos('margenBajo', 'con poca ganancia'), corresponde: cambiaProductos && tiene('margen_bajo') },
    {
      direccion: tiene('fiado') ? '/fiado/recordatorios' : '/cuenta-corriente/recordatorios',
      textos: ['cliente para recordarle lo que debe', 'clientes para recordarles lo que deben'],
      // Written apart because the answer brings the settings along with the list.
      async contar() {
        const { config, lista } = await api.get<{ config: ConfigRecordatorios; lista: Recordatorio[] }>(
          '/clientes/recordatorios',
        );
        // With reminders switched off the list may still have rows, and returning 0 keeps them
        // from being announced.
        return config.activo ? lista.length : 0;
      },
    },
    {
      direccion: '/frecuentes/cumpleanos',
      textos: ['cliente que cumple años esta semana', 'clientes que cumplen años esta semana'],
      contar: cuantosSon('/clientes/cumpleanos'),
    },
    ...asuntosDeTalleres(tiene),
    ...asuntosDeMascotas(tiene),
    ...ASUNTOS_DE_BICIS,
    {
      direccion: '/recuento',
      textos: ['control de stock sin terminar', 'controles de stock sin terminar'],
      contar: cuantosSon<Recuento>('/recuentos', (r) => r.estado === 'abierto'),
      corresponde: cambiaProductos,
    },
  ];
}

/** What waits on the screens that this person can open, the urgent first. */
export function usePendientes() {
  const sesion = useSesion();
  // A matter without corresponde passes that test, and the screen must open as well. The sort is
  // stable, so it only lifts the urgent ones and leaves the rest in their written order.
  const asuntos = asuntosDe(sesion)
    .filter(({ direccion, corresponde = true }) => corresponde && sesion.abre(pantallaDe(direccion)))
    .sort((a, b) => Number(b.urgente ?? false) - Number(a.urgente ?? false));
  // The singular text is the cache key, so it must be different for each matter: two with the same
  // one would share a single count.
  const cuentas = useQueries({
    queries: asuntos.map(({ textos, contar }) => ({ queryKey: ['pendientes', textos[0]], queryFn: contar })),
  });
  return {
    pendientes: asuntos.flatMap(({ direccion, textos: [uno, varios], urgente }, i) => {
      // Still undefined while loading or after a first failure, and then the matter is left out
      // just as with 0. A count of 1 takes the singular and 3 takes the plural.
      const cantidad = cuentas[i]?.data;
      return cantidad
        ? [{ direccion, cantidad, urgente, texto: sesion.decir(cantidad === 1 ? uno : varios) }]
        : [];
    }),
    cargando: cuentas.some((c) => c.isPending),
    falla: cuentas.find((c) => c.error)?.error,
    // Asks for every count again, including those that had arrived.
    reintentar: () => Promise.all(cuentas.map((c) => c.refetch())),
  };
}
