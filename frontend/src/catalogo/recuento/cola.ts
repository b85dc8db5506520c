import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { DetalleRecuento, ItemRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { redondear } from '#shared/formato.ts';
import { cuantoLeyo } from '#shared/productos.ts';
import { type Articulo, articuloLeido } from '@/catalogo/articulos.ts';
import { preguntarTalle } from '@/catalogo/ElegirProducto.tsx';
import { leerCodigo, leerElegido } from '@/catalogo/leer.ts';
import { api, comoRechazo, type ErrorApi } from '@/nucleo/api/cliente.ts';
import { consultas } from '@/nucleo/api/consultas.ts';
import { esPasajero, insistir } from '@/nucleo/api/insistir.ts';
import { type Celda, celda } from '@/nucleo/celda.ts';
import { pitarFalla } from '@/nucleo/pitido.ts';
import { decir } from '@/nucleo/sesion/sesion.ts';
import { conContado } from './items.ts';

/** Whatever is counted goes to the service one at a time, in its order, and exactly once. */

export interface Pasada {
  varianteId: number;
  cantidad: number;
  modo: 'sumar' | 'fijar';
  /** The total of what is being counted, and not a new count. */
  sigue?: true;
  /** When it was counted, if that isn't now. */
  empezado?: string | null | undefined;
}

export interface Cola {
  /** On their way. */
  pendientes: Celda<number>;
  /** They stay until somebody has seen them, the latest first. */
  rechazadas: Celda<readonly ErrorApi[]>;
  /** One pass of the reader. `cargado` was made for that code, and may not have kept it. */
  leer(codigo: string, cargado?: FichaProducto): void;
  contar(pasada: Pasada): void;
  /** Gives the way back. */
  quitar(varianteId: number): () => void;
  /** When all that was asked so far has been answered. */
  terminada(): Promise<void>;
}

/** They outlive the screen: leaving it for a sale loses no pass. */
const colas = new Map<number, Cola>();

export function colaDe(recuentoId: number): Cola {
  const cola = colas.get(recuentoId) ?? crearCola(`/recuentos/${recuentoId}`);
  colas.set(recuentoId, cola);
  return cola;
}

function crearCola(camino: string): Cola {
  const pendientes = celda(0);
  const rechazadas = celda<readonly ErrorApi[]>([]);
  const delRecuento = { queryKey: [camino] };
  let ultima = Promise.resolve();
  let releer = false;

  function encolar(trabajo: () => Promise<void>): void {
    pendientes.poner(pendientes.leer() + 1);
    ultima = ultima
      .then(trabajo)
      .catch((error) => {
        rechazadas.poner([comoRechazo(error), ...rechazadas.leer()]);
        pitarFalla();
      })
      .then(() => {
        pendientes.poner(pendientes.leer() - 1);
        if (pendientes.leer() > 0 || !releer) return;
        releer = false;
        consultas.invalidateQueries(delRecuento);
      });
  }

  async function mandar(pasada: Pasada): Promise<void> {
    const antes =
      consultas.getQueryData<DetalleRecuento>([camino]) ??
      (await insistir(() => api.get<DetalleRecuento>(camino)));
    const enviar = (cuerpo: Pasada) => api.post<ItemRecuento>(`${camino}/contar`, cuerpo);
    const item = await enviar(pasada).catch((error) => {
      if (!esPasajero(error)) throw error;
      return insistir(() => enviar(comoTotal(pasada, antes)));
    });
    // A reading that left before this answer would bring the old figure back.
    releer ||= consultas.isFetching(delRecuento) > 0;
    await consultas.cancelQueries(delRecuento);
    const ahora = consultas.getQueryData<DetalleRecuento>([camino]) ?? antes;
    // Only the service knows whether what wasn't listed belongs to the sector.
    releer ||= !ahora.items.some((i) => i.varianteId === item.varianteId);
    consultas.setQueryData([camino], conContado(ahora, item));
  }

  return {
    pendientes,
    rechazadas,
    contar: (pasada) => encolar(() => mandar(pasada)),
    leer: (codigo, cargado) =>
      encolar(async () => {
        const leido = await insistir(() =>
          cargado
            ? leerElegido(cargado.id, codigo)
            : leerCodigo(codigo, decir('Buscalo por el nombre o cargalo como {producto} nuevo.')),
        );
        const contarlo = (articulo: Articulo) =>
          mandar({
            varianteId: articulo.variante.id,
            cantidad: cuantoLeyo(leido.balanza, articulo.producto.unidad, articulo.precioCentavos),
            modo: 'sumar',
          });
        const articulo = articuloLeido(leido);
        if (articulo) return contarlo(articulo);
        // The passes after it don't wait for that answer.
        pitarFalla();
        preguntarTalle(leido.producto).then((elegido) => elegido && encolar(() => contarlo(elegido)));
      }),
    quitar(varianteId) {
      let antes: Pasada | undefined;
      encolar(async () => {
        // Nothing more: it tells how much there was, and since when.
        const nada = { varianteId, cantidad: 0, modo: 'sumar' };
        const { contado, empezado } = await insistir(() => api.post<ItemRecuento>(`${camino}/contar`, nada));
        antes = { varianteId, cantidad: contado ?? 0, modo: 'sumar', empezado };
        await insistir(() => api.post(`${camino}/quitar`, { varianteId }));
        await consultas.invalidateQueries(delRecuento);
      });
      return () =>
        encolar(async () => {
          if (antes) await mandar(antes);
        });
    },
    terminada: () => ultima,
  };
}

/** A pass without an answer may have been counted or not. Said as the total it leads to, it can be sent again. */
function comoTotal(pasada: Pasada, { items }: DetalleRecuento): Pasada {
  if (pasada.modo === 'fijar') return pasada;
  const llevaba = items.find((i) => i.varianteId === pasada.varianteId)?.contado ?? 0;
  return { ...pasada, modo: 'fijar', sigue: true, cantidad: redondear(llevaba + pasada.cantidad) };
}
