/** Brings the stores' orders. The service hands each over again and again until the shop says that it took it. */
import { nombrePersona, texto } from '#shared/formato.ts';
import {
  type EstadoVentaOnline,
  esTienda,
  NOMBRE_TIENDA,
  sinDespachar,
  type Tienda,
} from '#shared/tiendas.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, ejecutar, fila, insertar, sql, transaccion } from '../../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { deAUna } from '../../nucleo/deAUna.ts';
import { type Campos, campos, centavosDe, decimalDe } from '../../nucleo/entrada.ts';
import { deCorrido, enTurnos, type Trabajo } from '../../nucleo/trabajo.ts';
import { FalloDeTercero, sinLeer } from '../terceros.ts';
import { tiendasConectadas } from './ajustes.ts';
import { anotarProblema, idDeTienda, idsDePublicacion, leerTienda, pedir, puedeTrabajar } from './cliente.ts';
import { buscarPublicacion, type Codigos, leerCodigos, varianteConCodigo } from './publicaciones.ts';
import { sincronizarDeFondo } from './sincronizar.ts';

export interface Traida {
  nuevas: number;
  problema?: string;
}

const MAXIMO_RENGLONES = 300;

/** A store that lost its connection must not pass for one that sells nothing. */
const SIN_TIENDAS = 'Ninguna tienda está conectada. Se conectan en Configuración → Tiendas online.';

/** Never fails: what couldn't be brought or stored comes with the next one. */
export const traerVentasTiendas = deAUna(async (db): Promise<Traida> => {
  try {
    if (!puedeTrabajar(db)) return { nuevas: 0 };
    if (tiendasConectadas(db).length === 0) return { nuevas: 0, problema: SIN_TIENDAS };
    const avisos = await pedir(db, '/ventas', {
      segundos: 60,
      leer: ({ ventas }) => (Array.isArray(ventas) ? ventas.map(campos) : undefined),
    });
    if (avisos.length === 0) return { nuevas: 0 };
    const { tomados, ...traida } = await enTurnos(db, guardarAvisos(db, avisos));
    if (tomados.length > 0) await avisarTomados(db, tomados);
    if (tomados.length > 0 || traida.nuevas > 0) sincronizarDeFondo(db);
    return traida;
  } catch (error) {
    const problema = anotarProblema('No se pudieron traer las ventas de las tiendas online', error);
    return { nuevas: 0, problema };
  }
});

function* guardarAvisos(db: Base, avisos: readonly Campos[]): Trabajo<Traida & { tomados: unknown[] }> {
  const codigos = yield* leerCodigos(db);
  let nuevas = 0;
  const tomados: unknown[] = [];
  /** As a person would look each up in its store. */
  const sinGuardar = new Map<string, string>();
  for (const aviso of avisos) {
    yield;
    const venta = campos(aviso.venta);
    const cual = `${texto(venta.tienda)} ${idDeTienda(venta.extId)}`;
    // Its cancellation waits with it: taken alone, the order would come back later as one to despatch.
    if (venta.estado === 'cancelada' && sinGuardar.has(cual)) continue;
    try {
      if (guardarVentaTienda(db, venta, codigos)) {
        nuevas++;
        sinGuardar.delete(cual);
      }
      if (idDeTienda(aviso.id) && !esperaRenglones(db, venta)) tomados.push(aviso.id);
    } catch (error) {
      anotarProblema('No se pudo guardar una venta de la tienda online', error);
      sinGuardar.set(cual, nombrar(venta));
    }
  }
  return { nuevas, tomados, problema: decirCuales([...sinGuardar.values()]) };
}

const numeroDeVenta = ({ numero, extId }: Campos) => (texto(numero) || idDeTienda(extId)).slice(0, 30);

const nombrar = (venta: Campos) =>
  `la venta ${numeroDeVenta(venta)} de ${NOMBRE_TIENDA[leerTienda(venta.tienda)]}`;

function decirCuales([primera, ...otras]: readonly string[]): string | undefined {
  if (otras.length > 0) return `No se pudieron guardar ${primera} y ${otras.length} más.`;
  return primera && `No se pudo guardar ${primera}.`;
}

async function avisarTomados(db: Base, ids: readonly unknown[]): Promise<void> {
  try {
    await pedir(db, '/ventas/tomadas', { metodo: 'POST', datos: { ids }, leer: sinLeer });
  } catch (error) {
    // They come again, and are known by then.
    if (!(error instanceof FalloDeTercero)) throw error;
  }
}

interface Conocida {
  id: number;
  estado: EstadoVentaOnline;
  sinRenglones: 0 | 1;
}

function buscarVenta(db: Base, tienda: Tienda, extId: string): Conocida | undefined {
  return fila(
    db,
    sql`SELECT id, estado, NOT EXISTS (SELECT 1 FROM ventas_online_items WHERE venta_online_id = o.id) AS sinRenglones
        FROM ventas_online o WHERE tienda = ${tienda} AND ext_id = ${extId}`,
  );
}

const estaIncompleta = (venta: Conocida | undefined) =>
  venta !== undefined && venta.sinRenglones === 1 && sinDespachar(venta.estado);

/** An order that came without them is there for somebody to see to, and keeps coming until they do or it is closed. */
function esperaRenglones(db: Base, { tienda, extId, estado, items }: Campos): boolean {
  if (!esTienda(tienda) || estado !== 'pagada' || Array.isArray(items)) return false;
  return estaIncompleta(buscarVenta(db, tienda, idDeTienda(extId)));
}

/**
 * Whether it is a new order. Only a paid one is stored, and only its cancellation changes one that is known, or the
 * lines that it lacked.
 */
export function guardarVentaTienda(db: Base, venta: Campos, codigos = deCorrido(leerCodigos(db))): boolean {
  const { tienda, estado } = venta;
  const extId = idDeTienda(venta.extId);
  if (!esTienda(tienda) || !extId) return false;
  return transaccion(db, () => {
    const conocida = buscarVenta(db, tienda, extId);
    if (conocida && estado === 'cancelada') {
      if (conocida.estado !== 'cancelada') {
        actualizar(db, 'ventas_online', conocida.id, {
          ...(conocida.estado === 'despachada' ? { cancelada_en_tienda: 1 } : { estado }),
          actualizado: new Date().toISOString(),
        });
      }
      olvidarSuStock(db, conocida.id);
    }
    if (!conocida && estado === 'cancelada') anotarAdelantada(db, tienda, extId);
    if (estado !== 'pagada' || (conocida && !estaIncompleta(conocida))) return false;
    const items = Array.isArray(venta.items) ? venta.items.slice(0, MAXIMO_RENGLONES) : [];
    if (conocida && items.length === 0) return false;
    const datos = datosDe(venta);
    const yaCancelada = !conocida && tomarAdelantada(db, tienda, extId);
    if (conocida) actualizar(db, 'ventas_online', conocida.id, datos);
    const id =
      conocida?.id ??
      insertar(db, 'ventas_online', {
        tienda,
        ext_id: extId,
        ...datos,
        ...(yaCancelada && { estado: 'cancelada' }),
        creado: datos.actualizado,
      });
    for (const item of items) anotarRenglon(db, id, tienda, campos(item), codigos);
    olvidarSuStock(db, id);
    return !conocida && !yaCancelada;
  });
}

/** Cancellations that came before their order, which must not be despatched when it comes. The newest first. */
export const AJUSTE_ADELANTADAS = 'tiendas_canceladas_antes';
const ADELANTADAS = 500;

function leerAdelantadas(db: Base): string[] {
  const guardadas = leerAjuste(db, AJUSTE_ADELANTADAS);
  return Array.isArray(guardadas) ? guardadas.map(texto) : [];
}

function anotarAdelantada(db: Base, tienda: Tienda, extId: string): void {
  const cual = `${tienda} ${extId}`;
  const otras = leerAdelantadas(db).filter((otra) => otra !== cual);
  guardarAjuste(db, AJUSTE_ADELANTADAS, [cual, ...otras].slice(0, ADELANTADAS));
}

function tomarAdelantada(db: Base, tienda: Tienda, extId: string): boolean {
  const antes = leerAdelantadas(db);
  const quedan = antes.filter((otra) => otra !== `${tienda} ${extId}`);
  if (quedan.length === antes.length) return false;
  guardarAjuste(db, AJUSTE_ADELANTADAS, quedan);
  return true;
}

/** By selling, and by taking a sale back, the store changed what it shows: the next sync sends it the shop's again. */
function olvidarSuStock(db: Base, ventaId: number): void {
  ejecutar(
    db,
    sql`UPDATE tienda_publicaciones SET ultimo_stock = NULL, actualizado = ${new Date().toISOString()}
        WHERE id IN (SELECT p.id FROM ventas_online o JOIN ventas_online_items i ON i.venta_online_id = o.id
                     JOIN tienda_publicaciones p
                       ON p.tienda = o.tienda AND p.ext_producto = i.ext_producto AND p.ext_variante = i.ext_variante
                     WHERE o.id = ${ventaId})`,
  );
}

const comoVino = (valor: unknown) => texto(valor) || null;

function datosDe(venta: Campos) {
  const ahora = new Date().toISOString();
  const comprador = campos(venta.comprador);
  const envio = campos(venta.envio);
  return {
    numero: numeroDeVenta(venta),
    fecha: texto(venta.fecha).slice(0, 40) || ahora,
    comprador: nombrePersona(comprador.nombre).slice(0, 80) || 'COMPRADOR',
    documento: comoVino(comprador.documento),
    email: comoVino(comprador.email),
    telefono: comoVino(comprador.telefono),
    envio: comoVino(envio.tipo),
    direccion: comoVino(envio.direccion),
    total_centavos: centavosDe(venta.totalCentavos) || 0,
    descuento_centavos: Math.max(0, centavosDe(venta.descuentoCentavos) || 0),
    medio_pago: comoVino(venta.medioPago),
    actualizado: ahora,
  };
}

function anotarRenglon(db: Base, ventaId: number, tienda: Tienda, item: Campos, codigos: Codigos): void {
  const cantidad = decimalDe(item.cantidad);
  if (!(cantidad > 0 && Number.isFinite(cantidad))) return;
  const { extProducto, extVariante } = idsDePublicacion(item);
  insertar(db, 'ventas_online_items', {
    venta_online_id: ventaId,
    variante_id: varianteDeRenglon(db, tienda, item, codigos),
    ext_producto: extProducto || null,
    ext_variante: extVariante,
    sku: comoVino(item.sku),
    nombre_tienda: texto(item.nombre).slice(0, 160) || 'Artículo',
    cantidad,
    precio_centavos: centavosDe(item.precioCentavos) || 0,
  });
}

/** What its listing is linked to, even one that the store has dropped since; else the article with its SKU. */
function varianteDeRenglon(db: Base, tienda: Tienda, item: Campos, codigos: Codigos): number | null {
  const ids = idsDePublicacion(item);
  return (
    buscarPublicacion(db, tienda, ids)?.varianteId ?? varianteConCodigo(codigos, item.sku, ids.extVariante)
  );
}
