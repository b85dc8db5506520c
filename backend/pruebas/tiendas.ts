import { dato, filas, type Sql, sql } from '#servidor/db/sql.ts';
import type { DatosProducto } from '#servidor/lib/catalogo/productos/datos.ts';
import { sincronizarTiendas } from '#servidor/lib/enLinea/tiendas/sincronizar.ts';
import type { Campos } from '#shared/tablas.ts';
import { producto, unica } from './catalogo.ts';
import { type Contestacion, type Llamada, servicioEnLineaDePrueba } from './servicioEnLinea.ts';
import { comercioDePrueba } from './servidor.ts';

type Respuestas = Record<string, ((llamada: Llamada) => Contestacion | Promise<Contestacion>) | undefined>;

export const CONECTADA = { conectada: true, cuenta: 'mi-tienda' };

/** A clothes shop with both stores connected, at a service that answers by the last word of the path. */
export async function comercioConTiendas() {
  const respuestas: Respuestas = {
    estado: () => ({ cuerpo: { tiendanube: CONECTADA, mercadolibre: CONECTADA } }),
    actualizar: ({ cuerpo }) => ({
      cuerpo: { resultados: cuerpo.items.map((item: Campos) => ({ ...item, ok: true })) },
    }),
  };
  const verbo = ({ camino }: Llamada) => /(\w+)(\?.*)?$/.exec(camino)?.[1] ?? '';
  const servicio = await servicioEnLineaDePrueba((llamada) => respuestas[verbo(llamada)]?.(llamada) ?? {});
  const comercio = await comercioDePrueba('ropa', { urlServicio: servicio.url, sinServicioAutomatico: true });
  const { db, dueno } = comercio;
  await dueno.get('/tiendas');

  /** The calls of that kind since it was last asked. */
  const llamadas = (cual: string) => servicio.llamadas.splice(0).filter((llamada) => verbo(llamada) === cual);

  return {
    ...comercio,
    respuestas,
    llamadas,
    /** Gives its variant. */
    articulo: (codigo: string, datos: DatosProducto = {}) =>
      unica(
        producto(db, `Artículo ${codigo}`, {
          precioCentavos: 100_000,
          stockInicial: 10,
          codigos: [{ codigo, tipo: 'interno' }],
          ...datos,
        }),
      ),
    /** Reads a store that has these listings, and waits for the sync that follows. */
    async leer(items: readonly Campos[], tienda = 'tiendanube') {
      respuestas.publicaciones = () => ({ cuerpo: { items } });
      const { cuerpo } = await dueno.post(`/tiendas/${tienda}/leer`);
      await sincronizarTiendas(db);
      return cuerpo;
    },
    /** Pulls these orders, numbered from 1 by the service. */
    async traer(...ventas: unknown[]) {
      respuestas.ventas = () => ({ cuerpo: { ventas: ventas.map((venta, i) => ({ id: i + 1, venta })) } });
      const { cuerpo } = await dueno.post('/tiendas/ventas/traer');
      await sincronizarTiendas(db);
      return cuerpo;
    },
    /** What went to the stores since it was last asked, once the sync that runs, or one more, has ended. */
    async mandado() {
      await sincronizarTiendas(db);
      return llamadas('actualizar').flatMap(({ cuerpo }) => cuerpo.items);
    },
    publicacion: (extProducto: string) =>
      dato<number>(db, sql`SELECT id FROM tienda_publicaciones WHERE ext_producto = ${extProducto}`),
    tabla: (consulta: Sql) => filas<Campos>(db, consulta).map(Object.values),
  };
}

/** A listing that already shows what the default article gives in Tiendanube. */
export function publicada(extProducto: string, sku: string | null = extProducto, mas: Campos = {}): Campos {
  return {
    extProducto,
    sku,
    nombre: `Publicación ${extProducto}`,
    precioCentavos: 100_000,
    stock: 9,
    ...mas,
  };
}

export function pagada(extId: string, items: readonly Campos[], mas: Campos = {}): Campos {
  return {
    tienda: 'tiendanube',
    extId,
    numero: extId,
    fecha: '2026-03-01T12:00:00Z',
    estado: 'pagada',
    comprador: { nombre: 'Eva  Luna' },
    items: items.map((item) => ({ nombre: 'De la tienda', cantidad: 1, precioCentavos: 120_000, ...item })),
    ...mas,
  };
}
