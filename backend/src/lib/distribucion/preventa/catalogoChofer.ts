/*
 * Builds the catalogue that a driver's phone carries, from the route sheets assigned to them that
 * are out. armarCatalogoChofer picks the sheets, has hojaParaElChofer turn each into its short
 * form, and then ponerFotos adds pictures of the shops to the stops still to be settled. The
 * photos of all the sheets share one allowance, so the order of sheets and stops decides who gets
 * one. fotoLocal chooses and reads a single customer's picture.
 */
import { readFile } from 'node:fs/promises';
import { MOTIVOS_DEVOLUCION } from '#shared/distribuidora.ts';
import { dentroDe } from '#shared/formato.ts';
import {
  type CatalogoChofer,
  FOTO_BYTES_MAX,
  FOTOS_MAX,
  type HojaDeCatalogo,
  type ParadaDeCatalogo,
  PREFIJO_FOTO,
} from '#shared/preventa.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, fila, filas, sql } from '../../../db/sql.ts';
import { archivoAdjunto } from '../../archivos/adjuntos.ts';
import { leerComercio } from '../../nucleo/comercio.ts';
import { fechaDeRestauracion } from '../../nucleo/restaurando.ts';
import type { FilaUsuario } from '../../nucleo/usuarios.ts';
import { informeDe, obtenerHoja } from '../reparto/ficha.ts';

/** What a driver carries: the sheets that are out, today's first, stop by stop. */

const HOJAS_MAX = 5;

export async function armarCatalogoChofer(
  db: Base,
  persona: Pick<FilaUsuario, 'id' | 'nombre'>,
  ahora: Date,
): Promise<CatalogoChofer> {
  // The comparison with today gives 1 or 0, so DESC puts today's sheets first and the rest follow
  // from the oldest. Sheets of two days ago, today and yesterday come out as today, two days ago,
  // yesterday.
  const hojas = columna<number>(
    db,
    sql`SELECT id FROM hojas_ruta WHERE activo = 1 AND estado = 'en_calle' AND chofer_id = ${persona.id}
        ORDER BY fecha = ${dentroDe(0, ahora)} DESC, fecha, numero LIMIT ${HOJAS_MAX}`,
  ).map((id) => hojaParaElChofer(db, id));
  // flatMap and filter pass on the same stop objects, so the photos set on them show up in
  // `hojas`. A settled stop uses none of the allowance.
  await ponerFotos(
    db,
    hojas.flatMap((h) => h.paradas).filter((p) => p.rendida === null),
  );
  return {
    formato: 1,
    modo: 'chofer',
    generado: ahora.toISOString(),
    comercio: leerComercio(db)?.nombre ?? '',
    persona: persona.nombre,
    hojas,
    motivos: MOTIVOS_DEVOLUCION.map(({ id, nombre, aStock }) => ({ id, n: nombre, stock: aStock })),
  };
}

function hojaParaElChofer(db: Base, hojaId: number): HojaDeCatalogo {
  const { id, numero, fecha, vehiculo, salida, lista } = obtenerHoja(db, hojaId);
  const restaurada = fechaDeRestauracion(db);
  // The sheet's record has neither the order's notes nor the report of a stop that was settled.
  const anotado = new Map(
    filas<{ id: number; notas: string | null; informe: string | null }>(
      db,
      sql`SELECT s.id, p.notas, s.informe_chofer AS informe
          FROM hoja_paradas s JOIN pedidos p ON p.id = s.pedido_id WHERE s.hoja_id = ${hojaId}`,
    ).map((parada) => [parada.id, parada]),
  );
  const paradas = lista.map((p): ParadaDeCatalogo => {
    const informe = informeDe(anotado.get(p.id)?.informe ?? null);
    return {
      id: p.id,
      orden: p.orden,
      clienteId: p.clienteId,
      cliente: p.cliente,
      cod: p.clienteCodigo,
      d: p.direccion,
      t: p.telefono,
      z: p.zona,
      total: p.totalCentavos,
      deuda: p.deudaAnteriorCentavos,
      items: p.items.map((i) => ({
        id: i.id,
        n: i.nombre,
        c: i.cantidad,
        p: i.precioCentavos,
        u: i.unidad,
      })),
      ubic: p.ubicacion,
      notas: anotado.get(p.id)?.notas ?? null,
      ...(p.resultado === 'pendiente'
        ? { rendida: null }
        : { rendida: p.resultado, cobrado: p.cobradoCentavos }),
      informe: informe && {
        resultado: informe.resultado,
        cobrado: sumarPor(informe.cobros, (c) => c.importeCentavos),
        fecha: informe.fecha,
      },
    };
  });
  // `tras` is there only when both dates are known and the sheet left after the restoration.
  return {
    id,
    numero,
    fecha,
    vehiculo,
    paradas,
    ...(restaurada && salida && salida > restaurada && { tras: restaurada }),
  };
}

/** One that doesn't fit is left out; a smaller one after it may still. */
async function ponerFotos(db: Base, paradas: readonly ParadaDeCatalogo[]): Promise<void> {
  // Counted in characters of the data URL, which base64 makes about a third longer than the
  // photo's bytes.
  let lugar = FOTOS_MAX;
  for (const parada of paradas) {
    const foto = await fotoLocal(db, parada.clienteId);
    if (!foto || foto.length > lugar) continue;
    parada.foto = foto;
    lugar -= foto.length;
  }
}

/** The customer's shop as a data URL: a small JPEG itself, else its thumbnail. */
export async function fotoLocal(db: Base, clienteId: number): Promise<string | undefined> {
  // One attachment is considered: the main one, else the newest. If it is neither a small JPEG nor
  // has a thumbnail, the customer's other photos aren't tried.
  const foto = fila<{ id: number; chica: 0 | 1; conMiniatura: 0 | 1 }>(
    db,
    sql`SELECT id, tipo = 'image/jpeg' AND tamano <= ${FOTO_BYTES_MAX} AS chica, tiene_miniatura AS conMiniatura
        FROM adjuntos WHERE entidad = 'cliente' AND entidad_id = ${clienteId} AND activo = 1 AND tipo LIKE 'image/%'
        ORDER BY principal DESC, id DESC LIMIT 1`,
  );
  if (!foto?.chica && !foto?.conMiniatura) return undefined;
  // The driver gets the sheet also without a photo whose file is gone.
  const bytes = await readFile(archivoAdjunto(db, foto.id, !foto.chica).ruta).catch(() => undefined);
  // The size is measured again on the bytes read, because the query looked at the attachment's own
  // size and a thumbnail may have been read instead.
  return bytes && bytes.length <= FOTO_BYTES_MAX ? PREFIJO_FOTO + bytes.toString('base64') : undefined;
}
