/*
 * Times the online sales lists and sets up the longer jobs of a shop that sells through
 * tiendanube. Both start by writing the same 20,000 sales, so each expects a database that has
 * none yet. The lists are set against a floor of bare reads, while the jobs talk to a service
 * whose answers are made up here. Those jobs share counters and the batch of sales to hand out,
 * and the sync without changes counts on an earlier one having sent everything.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { transaccion } from '#servidor/db/sql.ts';
import { guardarConfigTiendas } from '#servidor/lib/enLinea/tiendas/ajustes.ts';
import { refrescarEstado } from '#servidor/lib/enLinea/tiendas/cuentas.ts';
import { leerCodigos, leerPublicaciones } from '#servidor/lib/enLinea/tiendas/publicaciones.ts';
import { sincronizarTiendas } from '#servidor/lib/enLinea/tiendas/sincronizar.ts';
import { guardarVentaTienda } from '#servidor/lib/enLinea/tiendas/traer.ts';
import { listarVentasOnline } from '#servidor/lib/enLinea/tiendas/ventas.ts';
import { deCorrido } from '#servidor/lib/nucleo/trabajo.ts';
import { porTienda } from '#shared/tiendas.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { servicioLiviano } from '../banco/servicioLiviano.ts';
import { codigosDe, filasDe, salteado, supermercado } from '../comun.ts';

export const TIENDAS_ONLINE: Ala = { local: supermercado, tiempos, tareas };

const PUBLICACIONES = 5000;
const POR_PAGINA = 50;
const HISTORIA = 20_000;

/**
 * Sales are twenty minutes apart: number 72 falls on 2 January at 00:00 UTC. Every thousandth
 * buyer has the surname that the search job looks for, twenty among 20,000.
 */
function ventaDeTienda(codigos: readonly string[], numero: number) {
  return {
    tienda: 'tiendanube',
    extId: numero,
    numero,
    fecha: new Date(Date.UTC(2026, 0, 1, 0, numero * 20)).toISOString(),
    estado: 'pagada',
    comprador: {
      nombre: numero % 1000 === 0 ? 'Iñaki Núñez' : `Comprador ${numero}`,
      email: `${numero}@example.com`,
    },
    envio: { tipo: 'Correo', direccion: 'Mitre 100' },
    items: [0, 1, 2].map((i) => ({
      sku: salteado(codigos, numero * 3 + i),
      nombre: 'Artículo',
      cantidad: 1,
      precioCentavos: 100_000,
    })),
  };
}

/** All but the last hundred have left. Their sales are no part of what is timed. */
function darleHistoria(db: Base, codigos: readonly string[]): void {
  const delCatalogo = deCorrido(leerCodigos(db));
  transaccion(db, () => {
    for (let numero = 1; numero <= HISTORIA; numero++)
      guardarVentaTienda(db, ventaDeTienda(codigos, numero), delCatalogo);
    // Relies on ids that start at 1 and follow the loop: 1 to 19,900 are sent off, and 19,901 to
    // 20,000 stay as they were saved.
    db.exec(`UPDATE ventas_online SET estado = 'despachada' WHERE id <= ${HISTORIA - 100}`);
  });
}

function tiempos(db: Base): Medida[] {
  darleHistoria(db, codigosDe(db));
  const renglones = filasDe(db, 'ventas_online_items', 'venta_online_id');
  const lista = (que: string, ver: string, cuales: string): Medida => {
    const ventas = db.prepare<[], { id: number }>(`SELECT * FROM ventas_online ${cuales} LIMIT 500`);
    return {
      que,
      veces: 30,
      hacer: () => listarVentasOnline(db, { ver }),
      piso: () => renglones(ventas.all().map(({ id }) => id)),
    };
  };
  return [
    lista('Las 100 ventas online abiertas', 'abiertas', "WHERE estado = 'nueva' ORDER BY fecha"),
    lista('Las últimas 500 de 20.000 ventas online', 'todas', 'ORDER BY fecha DESC'),
  ];
}

async function tareas(db: Base, dueno: Dueno): Promise<Tarea[]> {
  const codigos = codigosDe(db);
  darleHistoria(db, codigos);
  let ventas: unknown[] = [];
  await servicioLiviano(db, {
    estado: () => porTienda((tienda) => ({ conectada: tienda === 'tiendanube', cuenta: 'medir' })),
    // A request without a cursor starts at the first publication, since Number(null) is 0.
    publicaciones: ({ searchParams }) => pagina(codigos, Number(searchParams.get('cursor'))),
    actualizar: (_, escrito) => ({
      resultados: JSON.parse(escrito).items.map((item: object) => ({ ...item, ok: true })),
    }),
    // Reads the variable when asked, so it hands out whatever batch preparar put there last.
    ventas: () => ({ ventas }),
  });
  await refrescarEstado(db);

  let [recargo, ultima] = [0, HISTORIA];
  return [
    {
      que: 'Leer 5.000 publicaciones de una tienda',
      async hacer() {
        const { vinculadas } = await leerPublicaciones(db, 'tiendanube');
        return () => vinculadas;
      },
    },
    {
      que: 'Sincronizar 5.000 publicaciones que cambiaron',
      // Goes 5, 10, 15 over the rounds; a fixed surcharge would leave the second round with no new
      // prices to send.
      preparar: () =>
        guardarConfigTiendas(db, { tiendanube: { recargo: (recargo += 5), redondeo: 0 } }, dueno.id),
      async hacer() {
        const { mandados } = await sincronizarTiendas(db);
        return () => mandados;
      },
    },
    {
      que: 'Sincronizar 5.000 publicaciones sin cambios',
      async hacer() {
        const { mandados, problema } = await sincronizarTiendas(db);
        // What was not sent is the result: 5,000 when nothing goes out, 0 when all of it goes
        // again or there was a problem, and a 0 makes the measurement throw.
        return () => (problema ? 0 : PUBLICACIONES - mandados);
      },
    },
    {
      que: 'Traer 500 ventas online',
      preparar() {
        // The counter rises before the sale is made, so id and number agree, and it is not reset
        // between rounds: 20,001 to 20,500, then 20,501 to 21,000.
        ventas = Array.from({ length: 500 }, () => ({ id: ++ultima, venta: ventaDeTienda(codigos, ultima) }));
      },
      async hacer() {
        const nuevas = await dueno.post('/tiendas/ventas/traer', {}, 'nuevas');
        await sincronizarTiendas(db);
        return nuevas;
      },
    },
    { que: 'Buscar entre 20.000 ventas online', hacer: () => dueno.get('/tiendas/ventas?ver=todas&q=núñez') },
  ];
}

/** Each also brings a few whose SKU is none of the shop's codes, which is the longest to find out. */
function pagina(codigos: readonly string[], desde: number) {
  const items = Array.from({ length: POR_PAGINA + 5 }, (_, i) => ({
    extProducto: `${desde}-${i}`,
    sku: i >= POR_PAGINA ? `otro-${desde + i}` : salteado(codigos, desde + i),
    nombre: `Publicación ${desde + i}`,
    precioCentavos: 100,
    stock: 1,
  }));
  // An empty cursor marks the last page. The one from 4,950 gives it, which makes 100 pages of 55
  // items, 5,000 of them with a code from the catalogue.
  return { items, cursor: desde + POR_PAGINA < PUBLICACIONES ? String(desde + POR_PAGINA) : '' };
}
