/*
 * Gives the clothes shop its online sales. Each opening brings in paid orders and sends or cancels
 * whatever is new, and the last day leaves orders at different stages. Up to there orders are
 * built locally and saved as a pull from the store would save them. The closing work then connects
 * simulated stores, publishes articles, buys one and pulls and synchronises through the usual
 * functions, so it has to run after there are sales to choose from.
 */
import { conectarTiendas } from '#pruebas/tiendasSimuladas.ts';
import { columna, dato, fila, sql } from '#servidor/db/sql.ts';
import { nombreVariante } from '#servidor/lib/catalogo/variantes.ts';
import { leerAjustes } from '#servidor/lib/enLinea/tiendas/ajustes.ts';
import { publicarEnTiendanube } from '#servidor/lib/enLinea/tiendas/articulos.ts';
import {
  cancelarVentaOnline,
  despacharVentaOnline,
  prepararVentaOnline,
} from '#servidor/lib/enLinea/tiendas/despachar.ts';
import {
  leerPublicaciones,
  listarParaVincular,
  vincularPublicacion,
} from '#servidor/lib/enLinea/tiendas/publicaciones.ts';
import { sincronizarTiendas } from '#servidor/lib/enLinea/tiendas/sincronizar.ts';
import { guardarVentaTienda, traerVentasTiendas } from '#servidor/lib/enLinea/tiendas/traer.ts';
import { leerRubro } from '#servidor/lib/nucleo/rubro.ts';
import { sumarPor } from '#shared/tablas.ts';
import {
  type EstadoVentaOnline,
  precioEnTienda,
  TIENDAS,
  type Tienda as TiendaOnline,
} from '#shared/tiendas.ts';
import type { Ala } from '../ala.ts';
import { crearAzar } from '../azar.ts';
import { direccion, persona } from '../gente.ts';
import { elegirArticulo, type Tienda } from '../tienda.ts';
import { leerPrecio } from '../venta.ts';

/**
 * The clothes shop sells in both stores. A day can't wait for a service, so its orders come as they are once pulled,
 * and leave the next morning. At the end the simulated stores are connected, stocked and bought from.
 */
export const TIENDAS_ONLINE: Ala = {
  sucesos: [],

  alAbrir(tienda) {
    if (!vendeOnline(tienda)) return;
    const t = conSuAzar(tienda);
    const { db, azar, dueno, funciones } = t;
    // Orders are received before the new ones are listed, so today's leave along with any that
    // were waiting.
    for (let i = azar.entre(1, 2); i > 0; i--) recibir(t, azar.entre(30, 720));
    for (const id of enEstado(t, 'nueva')) {
      prepararVentaOnline(db, id, dueno.id);
      // Cancelling happens after preparing too, in about 4 of 100 orders.
      if (azar.pasa(0.04)) cancelarVentaOnline(db, id, dueno.id);
      else despacharVentaOnline(db, id, {}, dueno.id, dueno.permisos, funciones);
    }
  },

  enElPresente(tienda) {
    if (!vendeOnline(tienda)) return;
    const t = conSuAzar(tienda);
    const { db, dueno } = t;
    // The latest order sent is saved again under its own store and number, now as cancelled, which
    // marks a sale that had already left.
    const arrepentida = fila<{ tienda: string; extId: string }>(
      db,
      sql`SELECT tienda, ext_id AS extId FROM ventas_online WHERE estado = 'despachada' ORDER BY id DESC LIMIT 1`,
    );
    guardarVentaTienda(db, { ...arrepentida, estado: 'cancelada' });
    // The order is first saved as paid and then as cancelled, the way a store would report a buyer
    // who withdraws before it is sent.
    guardarVentaTienda(db, { ...recibir(t, 200), estado: 'cancelada' });
    // These two are in before the preparation and end up prepared; the two received after it stay
    // new. Changing the order would lose one of the states.
    for (const minutos of [170, 140]) recibir(t, minutos);
    for (const id of enEstado(t, 'nueva')) prepararVentaOnline(db, id, dueno.id);
    for (const minutos of [75, 20]) recibir(t, minutos);
  },

  async alTerminar(t, ponerReloj) {
    if (!vendeOnline(t)) return;
    const { db, dueno, hasta } = t;
    // The steps below wait on the stores, so the clock is put at the example's end first, for what
    // they save to be dated there.
    ponerReloj(hasta);
    const afuera = await conectarTiendas(db);
    // Ranked by the number of sale lines, not by units sold; ties go to the lower id, so the
    // choice doesn't vary between runs.
    const masVendidos = columna<number>(
      db,
      sql`SELECT p.id FROM productos p JOIN venta_items i ON i.producto_id = p.id
          WHERE p.activo = 1 GROUP BY p.id ORDER BY COUNT(*) DESC, p.id LIMIT 12`,
    );
    for (const id of masVendidos) {
      await publicarEnTiendanube(
        db,
        id,
        { descripcion: 'Cambios sin cargo dentro de los 30 días.' },
        dueno.id,
      );
    }
    // The second store is stocked from what the first now shows, leaving out entries with no
    // variant or no stock.
    const conStock = afuera.vidriera().filter(({ extVariante, stock }) => extVariante && stock);
    for (const { nombre, sku } of conStock.slice(0, 20))
      await afuera.publicar('mercadolibre', nombre, sku ?? '');
    // Publications have to be read from both stores before any can be listed for linking.
    for (const tienda of TIENDAS) await leerPublicaciones(db, tienda);

    // The stores' own samples are none of the shop's articles: one is set aside, and somebody buys another.
    const sinCodigo = listarParaVincular(db, false).find(({ sku }) => sku === null);
    // Linking to null sets the publication aside instead of tying it to an article.
    if (sinCodigo) vincularPublicacion(db, sinCodigo.id, null, dueno.id);
    const [muestra] = afuera.vidriera();
    if (muestra) await afuera.comprar(muestra);
    // The purchase above exists only in the store until this brings it in; stock is synchronised
    // after it.
    await traerVentasTiendas(db);
    await sincronizarTiendas(db);
  },
};

const vendeOnline = ({ db }: Tienda) => leerRubro(db) === 'ropa';

/** By its instant, which leaves the other wings' luck as it is. */
const conSuAzar = (t: Tienda): Tienda => ({ ...t, azar: crearAzar(Date.now() / 1000) });

const enEstado = ({ db }: Tienda, estado: EstadoVentaOnline) =>
  columna<number>(db, sql`SELECT id FROM ventas_online WHERE estado = ${estado} ORDER BY id`);

/**
 * The starting numbers keep each store's orders in a range of its own.
 */
const COMO_LLEGAN = {
  tiendanube: {
    desde: 1000,
    envios: ['Correo a domicilio', 'Correo a sucursal'],
    medioPago: 'Tarjeta de crédito',
  },
  mercadolibre: { desde: 2_000_004_510_000, envios: ['Envío de la tienda'], medioPago: 'Mercado Pago' },
} as const;

/** An order that was paid so many minutes ago. */
function recibir(t: Tienda, haceMinutos: number) {
  const { db, azar } = t;
  const tienda = azar.segun({ tiendanube: 3, mercadolibre: 2 });
  const { desde, envios, medioPago } = COMO_LLEGAN[tienda];
  // Numbers follow the count of that store's orders: with three saved, the next in tiendanube is
  // 1004. The order has to be saved before another is made, or both would get the same number.
  const numero = String(
    desde + 1 + (dato<number>(db, sql`SELECT COUNT(*) FROM ventas_online WHERE tienda = ${tienda}`) ?? 0),
  );
  const items = Array.from({ length: azar.elegir([1, 1, 2, 3]) }, () => unRenglon(t, tienda));
  const suma = sumarPor(items, (item) => item.precioCentavos);
  // Only tiendanube gives the 10% off, and only its total carries the flat 650,000. A sum of
  // 12,000,000 with the discount comes to 11,450,000.
  const descuentoCentavos = tienda === 'tiendanube' && azar.pasa(0.3) ? Math.round(suma / 10) : 0;
  const { nombre, telefono } = persona(azar, azar.entre(100, 400));
  const documento = String(azar.entre(24_000_000, 45_000_000));
  const venta = {
    tienda,
    extId: numero,
    numero,
    fecha: new Date(Date.now() - haceMinutos * 60_000).toISOString(),
    estado: 'pagada',
    comprador: { nombre, documento, telefono, email: `cliente${documento.slice(-4)}@example.com` },
    envio: { tipo: azar.elegir(envios), direccion: direccion(azar) },
    totalCentavos: suma - descuentoCentavos + (tienda === 'tiendanube' ? 650_000 : 0),
    descuentoCentavos,
    medioPago,
    items,
  };
  // The order is saved and also returned, so that a caller can save it again with another state.
  guardarVentaTienda(db, venta);
  return venta;
}

/** Of something that there is more than one of, if that is quickly found. */
function unRenglon(t: Tienda, tienda: TiendaOnline) {
  const { db } = t;
  // All eight are drawn at once, however soon one fits, so stock doesn't change how many draws are
  // spent here.
  const candidatas = Array.from({ length: 8 }, () => elegirArticulo(t).varianteId);
  const hay = (id: number) => dato(db, sql`SELECT 1 FROM variantes WHERE id = ${id} AND stock > 1`);
  // If none of the eight has two or more, a ninth is taken as it comes, whatever its stock.
  const varianteId = candidatas.find(hay) ?? elegirArticulo(t).varianteId;
  // The price starts from the current one in the shop and is adjusted with that store's settings.
  return {
    sku: dato<string>(db, sql`SELECT codigo FROM codigos WHERE variante_id = ${varianteId} AND activo = 1`),
    nombre: nombreVariante(db, varianteId).etiqueta,
    cantidad: 1,
    precioCentavos: precioEnTienda(leerPrecio(db, varianteId).precio, leerAjustes(db).config[tienda]),
  };
}
