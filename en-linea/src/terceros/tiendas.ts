import { aCentavos, leerNumero } from '#shared/formato.ts';
import type { Campos } from '#shared/tablas.ts';
import {
  type EstadoDeTienda,
  esTienda,
  NOMBRE_TIENDA,
  type Publicacion,
  TIENDAS,
  type Tienda,
  type VentaDeTienda,
} from '#shared/tiendas.ts';
import { instante } from '../base.ts';
import {
  idDelCamino,
  leerEntero,
  leerIds,
  leerLista,
  leerNota,
  leerRegistros,
  leerTexto,
  noExiste,
  Rechazo,
} from '../entrada.ts';
import { CUENTA_SIMULADA, estaConectada, pedirConexion, type Simulacion } from './cuentas.ts';

/** The two stores, simulated. Nothing is for sale, and buyers, accounts and sample listings say so. */

// --- Accounts and listings -----------------------------------------------------------------------

export function estado(sim: Simulacion) {
  const de = (conectada: boolean): EstadoDeTienda => ({
    habilitada: true,
    conectada,
    cuenta: conectada ? CUENTA_SIMULADA : null,
    prueba: true,
  });
  return Object.fromEntries(TIENDAS.map((tienda) => [tienda, de(estaConectada(sim, tienda))]));
}

const DE_MUESTRA = [
  { nombre: 'Remera lisa · M (simulación)', sku: 'SIM-REMERA-M', precioCentavos: 1_850_000, stock: 8 },
  { nombre: 'Buzo con capucha · L (simulación)', sku: 'SIM-BUZO-L', precioCentavos: 4_200_000, stock: 3 },
  { nombre: 'Tarjeta de regalo (simulación)', sku: null, precioCentavos: 2_000_000, stock: null },
];

export function conectar(sim: Simulacion, datos: Campos) {
  const tienda = leerTienda(datos);
  if (publicacionesDe(sim, tienda, 0, 1).length === 0) {
    for (const muestra of DE_MUESTRA)
      agregar(sim, tienda, { ...muestra, extProducto: productoNuevo(sim), extVariante: '' });
  }
  return pedirConexion(sim, tienda);
}

const POR_PAGINA = 50;

export function paginaDePublicaciones(sim: Simulacion, datos: Campos) {
  const leidas = publicacionesDe(sim, tiendaConectada(sim, datos), idDelCamino(datos.cursor), POR_PAGINA + 1);
  const pagina = leidas.slice(0, POR_PAGINA);
  return {
    items: pagina.map(({ id: _, ...publicacion }) => publicacion),
    cursor: leidas.length > POR_PAGINA ? String(pagina.at(-1)?.id) : '',
  };
}

export function actualizar(sim: Simulacion, datos: Campos) {
  const tienda = tiendaConectada(sim, datos);
  const resultados = leerRegistros(datos.items, 'items', 200).map((item) => {
    const extProducto = leerTexto(item.extProducto, 'extProducto', 60);
    const extVariante = leerNota(item.extVariante, 'extVariante', 60) ?? '';
    const stock = item.stock === undefined ? null : leerEntero(item.stock, 'stock', 0);
    const precio =
      item.precioCentavos === undefined ? null : leerEntero(item.precioCentavos, 'precioCentavos');
    const { cambios } = sim.db.ejecutar`
      UPDATE sim_publicaciones SET stock = coalesce(${stock}, stock), precio_centavos = coalesce(${precio}, precio_centavos)
      WHERE instalacion_id = ${sim.quien} AND tienda = ${tienda}
        AND ext_producto = ${extProducto} AND ext_variante = ${extVariante}`;
    return {
      extProducto,
      extVariante,
      ok: cambios > 0,
      error: cambios > 0 ? null : 'La tienda simulada no tiene esa publicación.',
    };
  });
  return { resultados };
}

export function publicar(sim: Simulacion, datos: Campos) {
  const tienda = tiendaConectada(sim, { tienda: 'tiendanube' });
  const nombre = leerTexto(datos.nombre, 'nombre', 160);
  const extProducto = productoNuevo(sim);
  const variantes = leerRegistros(datos.variantes, 'variantes', 1000).map((variante, i) => {
    const valores = leerLista(variante.valores, 'valores', 3).map((valor) => leerTexto(valor, 'valores', 80));
    const publicada = { sku: leerNota(variante.sku, 'sku', 60), extVariante: `${extProducto}-${i + 1}` };
    agregar(sim, tienda, {
      ...publicada,
      extProducto,
      nombre: [nombre, ...valores].join(' · '),
      precioCentavos: leerEntero(variante.precioCentavos, 'precioCentavos'),
      stock: leerEntero(variante.stock, 'stock', 0),
    });
    return publicada;
  });
  if (variantes.length === 0) throw new Rechazo(422, 'La publicación no tiene variantes.');
  return { extProducto, variantes };
}

// --- Orders --------------------------------------------------------------------------------------

/** Oldest first, and again and again until the shop says that it took them. */
export function ventasEnEspera(sim: Simulacion) {
  const avisos = sim.db.filas<{ id: number; venta: string }>`
    SELECT id, venta FROM sim_avisos WHERE instalacion_id = ${sim.quien} AND tomado = 0 ORDER BY id`;
  const ventas = avisos.map(({ id, venta }) => ({ id, venta: leerVenta(venta) }));
  return { ventas: ventas.filter(({ venta }) => estaConectada(sim, venta.tienda)) };
}

export function tomarVentas({ db, quien }: Simulacion, datos: Campos): void {
  db.ejecutar`
    UPDATE sim_avisos SET tomado = 1
    WHERE instalacion_id = ${quien} AND id IN (SELECT value FROM json_each(${leerIds(datos.ids)}))`;
}

// --- The store's own side ------------------------------------------------------------------------

/** After an id, in the order in which they were made. */
export function publicacionesDe(
  { db, quien }: Simulacion,
  tienda: Tienda,
  despuesDe: number,
  cuantas: number,
) {
  return db.filas<Publicacion & { id: number }>`
    SELECT id, ext_producto AS extProducto, ext_variante AS extVariante, sku, nombre,
      precio_centavos AS precioCentavos, stock
    FROM sim_publicaciones WHERE instalacion_id = ${quien} AND tienda = ${tienda} AND id > ${despuesDe}
    ORDER BY id LIMIT ${cuantas}`;
}

export function publicarAMano(sim: Simulacion, formulario: Campos): void {
  agregar(sim, tiendaConectada(sim, formulario), {
    extProducto: productoNuevo(sim),
    extVariante: '',
    nombre: leerTexto(formulario.nombre, 'nombre', 160),
    sku: leerNota(formulario.sku, 'sku', 60),
    precioCentavos: leerEntero(aCentavos(leerNumero(formulario.precio)), 'precio'),
    stock: leerEntero(leerNumero(formulario.stock), 'stock', 0),
  });
}

export function comprar(sim: Simulacion, formulario: Campos): void {
  const { db, quien } = sim;
  const pedida = idDelCamino(formulario.id);
  const tienda = tiendaConectada(sim, formulario);
  const [publicacion] = publicacionesDe(sim, tienda, pedida - 1, 1);
  if (publicacion?.id !== pedida) throw noExiste('esa publicación');
  const { id, stock, ...item } = publicacion;
  const cantidad = leerEntero(leerNumero(formulario.cantidad), 'cantidad');
  if (stock !== null && stock < cantidad) throw new Rechazo(409, 'La tienda no tiene tanto stock.');
  db.ejecutar`UPDATE sim_publicaciones SET stock = stock - ${cantidad} WHERE id = ${id}`;
  const numero = `SIM-${1001 + db.cifra`SELECT count(*) FROM sim_avisos WHERE instalacion_id = ${quien}`}`;
  avisar(sim, {
    tienda,
    extId: numero,
    numero,
    fecha: instante(),
    estado: 'pagada',
    comprador: {
      nombre: 'Comprador simulado',
      documento: '30111222',
      email: 'comprador@example.com',
      telefono: null,
    },
    envio: { tipo: 'Envío simulado', direccion: 'Calle de Prueba 123' },
    totalCentavos: item.precioCentavos * cantidad,
    descuentoCentavos: 0,
    medioPago: 'Simulación, sin plata de verdad',
    items: [{ ...item, cantidad }],
  });
}

/** Each as it stands, newest first. */
export function ventasHechas({ db, quien }: Simulacion): VentaDeTienda[] {
  const avisos = db.filas<{
    venta: string;
  }>`SELECT venta FROM sim_avisos WHERE instalacion_id = ${quien} ORDER BY id`;
  const ventas = avisos.map(({ venta }) => leerVenta(venta));
  return [...new Map(ventas.map((venta) => [venta.numero, venta])).values()].reverse();
}

export function cancelarVenta(sim: Simulacion, { numero }: Campos): void {
  const venta = ventasHechas(sim).find((una) => una.numero === numero);
  if (!venta) throw noExiste('esa venta');
  if (venta.estado === 'cancelada') return;
  for (const { extProducto, extVariante, cantidad } of venta.items) {
    sim.db.ejecutar`
      UPDATE sim_publicaciones SET stock = stock + ${cantidad}
      WHERE instalacion_id = ${sim.quien} AND tienda = ${venta.tienda}
        AND ext_producto = ${extProducto} AND ext_variante = ${extVariante}`;
  }
  avisar(sim, { ...venta, estado: 'cancelada' });
}

export function leerTienda({ tienda }: Campos): Tienda {
  if (!esTienda(tienda)) throw new Rechazo(400, 'Esa tienda no existe.');
  return tienda;
}

function tiendaConectada(sim: Simulacion, datos: Campos): Tienda {
  const tienda = leerTienda(datos);
  if (!estaConectada(sim, tienda)) throw new Rechazo(409, `Falta conectar ${NOMBRE_TIENDA[tienda]}.`);
  return tienda;
}

const productoNuevo = ({ db }: Simulacion) => `SIM${db.cifra`SELECT max(id) FROM sim_publicaciones` + 1}`;

function agregar({ db, quien }: Simulacion, tienda: Tienda, p: Publicacion): void {
  db.ejecutar`
    INSERT INTO sim_publicaciones (instalacion_id, tienda, ext_producto, ext_variante, sku, nombre, precio_centavos, stock)
    VALUES (${quien}, ${tienda}, ${p.extProducto}, ${p.extVariante}, ${p.sku}, ${p.nombre}, ${p.precioCentavos}, ${p.stock})`;
}

function avisar({ db, quien }: Simulacion, venta: VentaDeTienda): void {
  db.ejecutar`INSERT INTO sim_avisos (instalacion_id, venta) VALUES (${quien}, ${JSON.stringify(venta)})`;
}

const leerVenta = (guardada: string): VentaDeTienda => JSON.parse(guardada);
