/** A product in the stores: its listings, its mark, and its publication in Tiendanube. */
import { readFile } from 'node:fs/promises';
import { texto } from '#shared/formato.ts';
import type { Tienda } from '#shared/tiendas.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, conjunto, ejecutar, fila, filas, sql, transaccion } from '../../../db/sql.ts';
import { archivoAdjunto } from '../../archivos/adjuntos.ts';
import { ES_LO_DE_ANTES } from '../../catalogo/variantes.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { deAUnaPor } from '../../nucleo/deAUna.ts';
import { type Campos, campos, notaOpcional, textoONulo } from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { leerAjustes, tiendasConectadas } from './ajustes.ts';
import { idDeTienda, pedir } from './cliente.ts';
import { agregarPublicacion, buscarPublicacion } from './publicaciones.ts';
import { calcular, sincronizarDeFondo } from './sincronizar.ts';

export interface PublicacionDeArticulo {
  id: number;
  tienda: Tienda;
  varianteId: number;
  nombre: string;
  sku: string | null;
  /** What the store is known to show. */
  ultimoStock: number | null;
  ultimoPrecioCentavos: number | null;
  error: string | null;
}

export interface ArticuloEnTiendas {
  marcado: boolean;
  publicaciones: PublicacionDeArticulo[];
  puedePublicarTiendanube: boolean;
}

/**
 * An unknown product throws before anything else is read. Only active listings count, so a product
 * whose Tiendanube listing was switched off can be published again, and a listing in Mercado Libre
 * doesn't prevent it.
 */
export function articuloEnTiendas(db: Base, productoId: number): ArticuloEnTiendas {
  const marcado = leerProducto(db, productoId).marcado === 1;
  const publicaciones = filas<PublicacionDeArticulo>(
    db,
    sql`SELECT id, tienda, variante_id AS varianteId, nombre, sku, ultimo_stock AS ultimoStock,
               ultimo_precio AS ultimoPrecioCentavos, error
        FROM tienda_publicaciones WHERE ${delProducto(productoId)} AND activo = 1 ORDER BY tienda, id`,
  );
  const puedePublicarTiendanube =
    tiendasConectadas(db).includes('tiendanube') && !publicaciones.some(enTiendanube);
  return { marcado, publicaciones, puedePublicarTiendanube };
}

export function marcarArticuloTienda(
  db: Base,
  productoId: number,
  marcado: boolean,
  usuarioId: number,
): void {
  transaccion(db, () => {
    const { nombre } = leerProducto(db, productoId);
    actualizar(db, 'productos', productoId, { tienda_online: marcado ? 1 : 0 });
    // Null means that what the store shows is no longer taken as known, so the figure from before
    // the change of mark can't pass for the current one.
    ejecutar(db, sql`UPDATE tienda_publicaciones SET ultimo_stock = NULL WHERE ${delProducto(productoId)}`);
    const descripcion = `${marcado ? 'Marcó' : 'Desmarcó'} "${nombre}" para las tiendas online`;
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'producto',
      entidadId: productoId,
      descripcion,
    });
  });
  // Started after the transaction so that the run finds the new mark saved. Nobody waits for it
  // here.
  sincronizarDeFondo(db);
}

interface Producto {
  nombre: string;
  marca: string | null;
  activo: 0 | 1;
  marcado: 0 | 1;
}

/**
 * Finds inactive products too: they can still be looked at and marked, and publishing checks
 * `activo` by itself.
 */
function leerProducto(db: Base, id: number): Producto {
  const producto = fila<Producto>(
    db,
    sql`SELECT nombre, marca, activo, tienda_online AS marcado FROM productos WHERE id = ${id}`,
  );
  if (!producto) throw noEncontrado('ese {producto}');
  return producto;
}

/**
 * A condition to embed in a WHERE. It takes in the product's inactive variants, whose listings may
 * still exist.
 */
const delProducto = (id: number) => sql`variante_id IN (SELECT id FROM variantes WHERE producto_id = ${id})`;

const enTiendanube = ({ tienda }: PublicacionDeArticulo) => tienda === 'tiendanube';

// --- Publishing ----------------------------------------------------------------------------------

/**
 * `datos` is {descripcion}. Nothing is written until the store has answered, not even the product's mark. Should the
 * store have made the product all the same, the next reading finds it.
 */
export const publicarEnTiendanube = deAUnaPor(
  async (db, productoId: number, datos: Campos, usuarioId: number): Promise<ArticuloEnTiendas> => {
    // The checks go before the request, so a refusal costs no call to the store. Calls at the same
    // time for one product share a run; a later one is stopped by the listing that the first one
    // saved.
    const producto = leerProducto(db, productoId);
    if (!producto.activo) throw noEncontrado('ese {producto}');
    const variantes = variantesActivas(db, productoId);
    if (variantes.length === 0) throw new ErrorUsuario('El {producto} no tiene variantes activas.');
    if (articuloEnTiendas(db, productoId).publicaciones.some(enTiendanube))
      throw new ErrorUsuario(
        'Ese {producto} ya está en Tiendanube.',
        'Su stock y su precio se mantienen al día solos.',
      );

    // Built once, before the wait, and used again to save. The stock and price noted are thus the
    // ones sent, even if the shop sells a unit while the store answers.
    const oferta = armarOferta(db, producto, variantes);
    // Any failure throws, so the transaction below runs only with a readable answer. `varianteId`
    // stays at home, since the answer is matched by SKU; undefined fields drop out of the JSON,
    // and spreading a null photo adds nothing. The time limit replaces the client's usual 40
    // seconds.
    const publicado = await pedir(db, '/tiendanube/publicar', {
      metodo: 'POST',
      datos: {
        nombre: oferta.nombre,
        descripcion: notaOpcional(textoONulo(datos.descripcion), 4000) ?? undefined,
        atributos: oferta.atributos.length > 0 ? oferta.atributos : undefined,
        variantes: oferta.variantes.map(({ varianteId: _, ...variante }) => variante),
        ...(await fotoArticulo(db, productoId)),
      },
      segundos: 120,
      leer: leerPublicado,
    });

    // The listings, the mark and the log entry are saved together or not at all.
    transaccion(db, () => {
      guardarPublicado(db, oferta, publicado);
      actualizar(db, 'productos', productoId, { tienda_online: 1 });
      const descripcion = `Publicó "${producto.nombre}" en Tiendanube`;
      registrar(db, { usuarioId, accion: 'crear', entidad: 'producto', entidadId: productoId, descripcion });
    });
    return articuloEnTiendas(db, productoId);
  },
);

interface Variante {
  varianteId: number;
  talle: string | null;
  color: string | null;
  codigo: string | null;
}

/**
 * `tipo = 'interno'` is 1 or 0, so DESC puts an internal code before a barcode, and the lowest id
 * settles ties; with no active code it is null. The order by id matters too: `guardarPublicado`
 * falls back on each variant's position.
 */
function variantesActivas(db: Base, productoId: number): Variante[] {
  return filas<Variante>(
    db,
    sql`SELECT v.id AS varianteId, v.talle, v.color,
               (SELECT codigo FROM codigos WHERE variante_id = v.id AND activo = 1
                ORDER BY tipo = 'interno' DESC, id LIMIT 1) AS codigo
        FROM variantes v WHERE v.producto_id = ${productoId} AND v.activo = 1 AND NOT ${ES_LO_DE_ANTES}
        ORDER BY v.id`,
  );
}

/**
 * This order is also the order of the values in each variant, which the store pairs with the
 * attribute names by position.
 */
const ATRIBUTOS = [
  { nombre: 'Talle', campo: 'talle' },
  { nombre: 'Color', campo: 'color' },
] as const;

type Oferta = ReturnType<typeof armarOferta>;

/** The product as the store will show it. */
function armarOferta(db: Base, { nombre, marca }: Producto, variantes: readonly Variante[]) {
  // An attribute goes in as soon as one variant has it. With S without a color and M in red, both
  // attributes are sent and S goes as ['S', 'Único']. One variant with neither goes with no
  // attributes and no values.
  const atributos = ATRIBUTOS.filter(({ campo }) => variantes.some((variante) => variante[campo]));
  // A single variant needs nothing to tell it apart; two or more do.
  if (variantes.length > 1 && atributos.length === 0) {
    throw new ErrorUsuario(
      'Las variantes del {producto} no tienen talle ni color.',
      'Cargales el talle o el color para que la tienda las muestre.',
    );
  }
  // Publishing it marks it.
  const calculado = calcular(db, variantes, { ...leerAjustes(db).config, soloMarcados: false }, 'tiendanube');
  // 'Remera' by 'Sur' becomes 'Remera · Sur', while 'Artículo A' by 'ARTÍCULO' stays as it is.
  const faltaLaMarca = marca && !nombre.toLowerCase().includes(marca.toLowerCase());
  return {
    nombre: (faltaLaMarca ? `${nombre} · ${marca}` : nombre).slice(0, 160),
    atributos: atributos.map((atributo) => atributo.nombre),
    variantes: variantes.map((variante) => {
      const { varianteId, codigo } = variante;
      // A variant without a calculated result counts as having no price, and one such variant
      // stops the whole publication.
      const { precio = 0, stock = 0 } = calculado.get(varianteId) ?? {};
      if (precio <= 0)
        throw new ErrorUsuario('El {producto} no tiene precio.', 'Cargale el precio antes de publicarlo.');
      return {
        varianteId,
        valores: atributos.map(({ campo }) => variante[campo] || 'Único'),
        sku: (codigo ?? `TVL-${varianteId}`).slice(0, 60),
        precioCentavos: precio,
        stock,
      };
    }),
  };
}

/**
 * Its keys are also the filter of the photo query, so a type added here starts being sent.
 */
const EXTENSIONES: Readonly<Record<string, string>> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
};

/**
 * Measured on the stored file. Base64 adds a third: 9,000,000 bytes travel as 12,000,000
 * characters.
 */
const MAXIMO_FOTO = 9_000_000;

/**
 * Takes the main photo, or else the newest. If that one is too big the product goes without a
 * photo; no smaller one is looked for.
 */
export async function fotoArticulo(db: Base, productoId: number) {
  const foto = fila<{ id: number; tipo: string; tamano: number }>(
    db,
    sql`SELECT id, tipo, tamano FROM adjuntos
        WHERE entidad = 'producto' AND entidad_id = ${productoId} AND activo = 1
          AND tipo IN ${conjunto(Object.keys(EXTENSIONES))}
        ORDER BY principal DESC, id DESC LIMIT 1`,
  );
  if (!foto || foto.tamano > MAXIMO_FOTO) return null;
  // A file that is gone is no reason not to sell the product.
  const imagen = await readFile(archivoAdjunto(db, foto.id, false).ruta, 'base64').catch(() => null);
  return imagen === null ? null : { imagen, imagenExtension: EXTENSIONES[foto.tipo] };
}

interface Publicado {
  extProducto: string;
  variantes: { sku: string; extVariante: string }[];
}

/**
 * Without the product's id or the list, the undefined makes `pedir` throw an uncertain failure,
 * and nothing is saved. A variant without an id does pass, as an empty text, for
 * `guardarPublicado` to judge.
 */
function leerPublicado(cuerpo: Campos): Publicado | undefined {
  const extProducto = idDeTienda(cuerpo.extProducto);
  if (!extProducto || !Array.isArray(cuerpo.variantes)) return undefined;
  const variantes = cuerpo.variantes.map(campos);
  return {
    extProducto,
    variantes: variantes.map((v) => ({ sku: texto(v.sku), extVariante: idDeTienda(v.extVariante) })),
  };
}

function guardarPublicado(
  db: Base,
  oferta: Oferta,
  { extProducto, variantes: respondidas }: Publicado,
): void {
  const ahora = new Date().toISOString();
  const mandados = new Set(oferta.variantes.map(({ sku }) => sku));
  // A store may rewrite a SKU; one that it kept says whose the entry is, wherever it stands.
  const sinDueno = respondidas.map((respondida) => (mandados.has(respondida.sku) ? undefined : respondida));
  oferta.variantes.forEach(({ varianteId, valores, ...variante }, i) => {
    // First by SKU, then by place. Sent R-S, TVL-2 and R-L and answered r_s and R-L, the first
    // takes r_s by place and the third its own SKU. The second finds its place undefined, because
    // R-L has an owner, and gets no listing instead of another variant's.
    const suya = respondidas.find(({ sku }) => sku === variante.sku) ?? sinDueno[i];
    // A missing variant id is accepted only when the product has one variant. With several,
    // nothing would say which of them the listing is.
    if (!suya || (!suya.extVariante && oferta.variantes.length > 1)) return;
    const nombre = [oferta.nombre, ...valores].join(' · ').slice(0, 160);
    const publicacion = { ...variante, nombre, extProducto, extVariante: suya.extVariante };
    const enlace = { variante_id: varianteId, vinculo: 'publicado' } as const;
    // The listing may already be in the table. Then it is only tied to the variant and switched
    // on, keeping the rest of its row; a new one is added with the SKU, stock and price that were
    // sent.
    const leida = buscarPublicacion(db, 'tiendanube', publicacion);
    if (leida) actualizar(db, 'tienda_publicaciones', leida.id, { ...enlace, activo: 1 });
    else agregarPublicacion(db, 'tiendanube', publicacion, enlace, ahora);
  });
}
