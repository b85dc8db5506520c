import assert from 'node:assert/strict';
import type { Base } from '#servidor/db/conexion.ts';
import { dato, fila, filas, sql } from '#servidor/db/sql.ts';
import { comprometido } from '#servidor/lib/distribucion/pedidos/comprometido.ts';
import { guardarConfigTiendas, leerAjustes } from '#servidor/lib/enLinea/tiendas/ajustes.ts';
import { marcarArticuloTienda, publicarEnTiendanube } from '#servidor/lib/enLinea/tiendas/articulos.ts';
import { refrescarEstado } from '#servidor/lib/enLinea/tiendas/cuentas.ts';
import {
  cancelacionRevisada,
  cancelarVentaOnline,
  despacharVentaOnline,
  elegirArticuloRenglon,
  prepararVentaOnline,
  volverANuevaVentaOnline,
} from '#servidor/lib/enLinea/tiendas/despachar.ts';
import { leerPublicaciones, vincularPublicacion } from '#servidor/lib/enLinea/tiendas/publicaciones.ts';
import { sincronizarTiendas } from '#servidor/lib/enLinea/tiendas/sincronizar.ts';
import { traerVentasTiendas } from '#servidor/lib/enLinea/tiendas/traer.ts';
import { ABIERTA, obtenerVentaOnline } from '#servidor/lib/enLinea/tiendas/ventas.ts';
import { borrarAjuste, guardarAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { ErrorUsuario } from '#servidor/lib/nucleo/errores.ts';
import { sumarPor } from '#shared/tablas.ts';
import { precioEnTienda, stockEnTienda, TIENDAS } from '#shared/tiendas.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import { conectarTiendas, type TiendasSimuladas } from '../../tiendasSimuladas.ts';
import type { Ala, Tienda } from '../ala.ts';
import { productos, ultimos, unaDeCada, variantes } from '../elegir.ts';
import { PERCANCES } from '../percances.ts';

/** Against the online service itself, over a line on which answers come garbled or never. */

const conectadas = new WeakMap<Base, TiendasSimuladas>();

export const TIENDAS_ONLINE: Ala = {
  recordarAfuera(db) {
    const tomados = JSON.stringify(avisosTomados(db).map(({ id }) => id));
    return () => {
      const afuera = conectadas.get(db)?.servicio.db;
      if (afuera)
        afuera.ejecutar`UPDATE sim_avisos SET tomado = id IN (SELECT value FROM json_each(${tomados}))`;
    };
  },

  pasos: [
    {
      nombre: 'publicar y vincular en las tiendas',
      peso: 1,
      hacer: (t) => enLinea(t.db, (afuera) => publicar(t, afuera)),
    },
    {
      nombre: 'vender en una tienda y traer sus ventas',
      peso: 2,
      hacer: (t) => enLinea(t.db, (afuera) => vender(t, afuera)),
    },
    { nombre: 'atender una venta online', peso: 3, hacer: atender },
    {
      nombre: 'poner las tiendas al día',
      peso: 1,
      async hacer({ db }) {
        assert.deepEqual(await ponerAlDia(db), []);
      },
    },
  ],

  invariantes: {
    'una venta online que se dio por tomada está guardada una vez, y su cancelación también': (db) =>
      avisosTomados(db).filter(({ tienda, extId, estado }) => {
        const guardadas = filas<{ estado: string }>(
          db,
          sql`SELECT estado FROM ventas_online WHERE tienda = ${tienda} AND ext_id = ${extId}`,
        );
        const sigueAbierta = guardadas.some((guardada) => ['nueva', 'preparada'].includes(guardada.estado));
        return guardadas.length !== 1 || (estado === 'cancelada' && sigueAbierta);
      }),
    'una venta online despachada tiene una sola venta, por lo que suma, y ninguna otra tiene': sql`
      SELECT o.id, o.estado, o.venta_id FROM ventas_online o LEFT JOIN ventas v ON v.id = o.venta_id
      WHERE (o.estado = 'despachada') <> (v.id IS NOT NULL)
        OR v.total_centavos <> (SELECT SUM(ROUND(cantidad * precio_centavos)) FROM ventas_online_items WHERE venta_online_id = o.id)
                               - v.descuento_centavos
      UNION ALL
      SELECT NULL, 'sin su venta online', p.venta_id FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
      WHERE p.medio = 'tienda' AND p.importe_centavos > 0 AND v.estado = 'cerrada' AND (SELECT COUNT(*) FROM ventas_online WHERE venta_id = p.venta_id) <> 1`,
  },

  alFinal: { 'después de sincronizar, cada publicación vinculada muestra su stock y su precio': ponerAlDia },
};

function avisosTomados(db: Base) {
  const afuera = conectadas.get(db)?.servicio.db;
  if (!afuera) return [];
  return afuera.filas<{ id: number; tienda: string; extId: string; estado: string }>`
    SELECT id, venta ->> 'tienda' AS tienda, venta ->> 'extId' AS extId, venta ->> 'estado' AS estado
    FROM sim_avisos WHERE tomado = 1`;
}

/** The simulated shop is of no type, and the stores need one that has them. A refusal here may follow honest writes. */
async function enLinea<T>(db: Base, hacer: (afuera: TiendasSimuladas) => Promise<T>): Promise<T | undefined> {
  const afuera = conectadas.get(db) ?? (await conectarTiendas(db));
  conectadas.set(db, afuera);
  guardarAjuste(db, 'rubro', 'ropa');
  try {
    await refrescarEstado(db);
    return await hacer(afuera);
  } catch (error) {
    if (error instanceof ErrorUsuario) return undefined;
    throw error;
  } finally {
    await sincronizarTiendas(db);
    afuera.servicio.intervenir = undefined;
    borrarAjuste(db, 'rubro');
  }
}

async function publicar({ db, uno }: Tienda, afuera: TiendasSimuladas): Promise<void> {
  const precios = { recargo: uno([0, 12.35, 25]), redondeo: uno([0, 10, 100]) };
  guardarConfigTiendas(
    db,
    { [uno(TIENDAS)]: precios, reserva: uno([0, 1, 2]), soloMarcados: unaDeCada(uno, 4) },
    AUTOR,
  );
  await leerPublicaciones(db, uno(TIENDAS));
  vincularPublicacion(db, uno(ultimos(db, sql`tienda_publicaciones`)), uno([null, ...variantes(db)]), AUTOR);
  marcarArticuloTienda(db, uno(productos(db)), uno([true, false]), AUTOR);
  await sincronizarTiendas(db);
  afuera.servicio.intervenir = uno([undefined, undefined, ...PERCANCES]);
  await publicarEnTiendanube(db, uno(productos(db)), {}, AUTOR);
}

async function vender({ db, uno }: Tienda, afuera: TiendasSimuladas): Promise<void> {
  for (let i = uno([1, 2, 3]); i > 0; i--) {
    await afuera.comprar(uno(afuera.vidriera().filter(({ stock }) => stock !== 0)), uno([1, 1, 2]));
  }
  const vendidas = afuera.servicio.db.filas<{ numero: string }>`
    SELECT venta ->> 'numero' AS numero FROM sim_avisos ORDER BY id DESC LIMIT 6`;
  if (vendidas.length > 0 && unaDeCada(uno, 2)) await afuera.cancelar(uno(vendidas).numero);

  const [percance, donde] = [uno([undefined, ...PERCANCES]), uno(['/ventas', '/tomadas', '/actualizar'])];
  afuera.servicio.intervenir = (llamada, pasar) =>
    llamada.camino.endsWith(donde) ? percance?.(llamada, pasar) : undefined;
  if (unaDeCada(uno, 4)) {
    db.exec(`CREATE TEMP TRIGGER no_se_guarda BEFORE INSERT ON ventas_online_items WHEN NEW.cantidad = 1
             BEGIN SELECT RAISE(ABORT, 'No se pudo escribir'); END`);
  }
  await traerVentasTiendas(db);
  db.exec('DROP TRIGGER IF EXISTS no_se_guarda');
}

async function atender({ db, uno }: Tienda): Promise<void> {
  const anulada = sql`venta_id IN (SELECT id FROM ventas WHERE estado = 'anulada')`;
  const cuales = unaDeCada(uno, 5) ? sql`ventas_online` : sql`ventas_online WHERE ${ABIERTA} OR ${anulada}`;
  const { id, renglones } = obtenerVentaOnline(db, uno(ultimos(db, cuales, 6)));
  const sinArticulo = renglones.find(({ varianteId }) => varianteId === null);
  const datos = { varianteId: uno(variantes(db)), recordar: uno([true, false]) };
  const despachar = () => despacharVentaOnline(db, id, { facturar: unaDeCada(uno, 3) }, AUTOR, {}, TODAS);
  const seguir = sinArticulo ? () => elegirArticuloRenglon(db, id, sinArticulo.id, datos, AUTOR) : despachar;
  const otros = [prepararVentaOnline, volverANuevaVentaOnline, cancelarVentaOnline, cancelacionRevisada];
  if (unaDeCada(uno, 3)) uno(otros)(db, id, AUTOR);
  else seguir();
  await sincronizarTiendas(db);
}

/** Gives the listings that, read and synced, don't show what they should. */
async function ponerAlDia(db: Base): Promise<unknown[]> {
  if (!conectadas.has(db)) return [];
  const distintas = await enLinea(db, async (afuera) => {
    await traerVentasTiendas(db);
    await sincronizarTiendas(db);
    for (const tienda of TIENDAS) await leerPublicaciones(db, tienda);
    assert.equal((await sincronizarTiendas(db)).problema, undefined);
    return afuera.vidriera().filter(({ tienda, extProducto, extVariante, stock, precioCentavos }) => {
      const varianteId = dato<number>(
        db,
        sql`SELECT variante_id FROM tienda_publicaciones
            WHERE tienda = ${tienda} AND ext_producto = ${extProducto} AND ext_variante = ${extVariante}`,
      );
      if (!varianteId) return false;
      const { precio, libre = stock } = enElLocal(db, varianteId);
      return (
        stock !== libre ||
        (precio > 0 && precioCentavos !== precioEnTienda(precio, leerAjustes(db).config[tienda]))
      );
    });
  });
  return distintas ?? ['No se pudieron leer las tiendas'];
}

function enElLocal(db: Base, varianteId: number): { precio: number; libre?: number } {
  const { reserva, soloMarcados } = leerAjustes(db).config;
  const a = fila<
    Record<'precio' | 'activo' | 'marcado' | 'conStock' | 'suelto' | 'trae', number> & { suyas: string }
  >(
    db,
    sql`SELECT COALESCE(v.precio_centavos, p.precio_centavos) AS precio, v.activo * p.activo AS activo,
               p.tienda_online AS marcado, p.controla_stock > p.es_kit AS conStock,
               p.pack_variante_id AS suelto, p.pack_cantidad AS trae,
               (SELECT json_group_array(id) FROM variantes
                WHERE id = v.id OR producto_id = p.id AND activo = 1 AND v.talle IS NULL AND v.color IS NULL) AS suyas
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId}`,
  );
  assert(a);
  const pedido = comprometido(db);
  const libreDe = (ids: readonly number[], porPack?: number) => {
    const stocks = ids.map((id) => dato<number>(db, sql`SELECT stock FROM variantes WHERE id = ${id}`) ?? 0);
    const pedidas = ids.map((id) => pedido.get(id) ?? 0);
    return stockEnTienda(sumarPor(stocks, Number), sumarPor(pedidas, Number), reserva, porPack);
  };
  if (!a.activo || (soloMarcados && !a.marcado)) return { precio: a.precio, libre: 0 };
  if (a.suelto) return { precio: a.precio, libre: libreDe([a.suelto], a.trae) };
  return { precio: a.precio, libre: a.conStock ? libreDe(JSON.parse(a.suyas)) : undefined };
}
