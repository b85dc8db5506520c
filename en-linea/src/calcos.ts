import { createHmac } from 'node:crypto';
import { CALCO_MAX, CALCOS_POR_TANDA, idDeCalco } from '#shared/calco.ts';
import type { Campos } from '#shared/tablas.ts';
import type { Base } from './base.ts';
import { esHex, leerHex, leerLista, leerRegistros, leerSellado, noExiste, Rechazo } from './entrada.ts';
import { coincide, delMismoComercio, huella, type Instalacion } from './identidad.ts';

/** The sealed pages behind the vehicles' decals. */

/** Of one installation. */
const CALCOS_MAX = 50_000;

export function guardarCalcos(db: Base, quien: Instalacion, datos: Campos): void {
  const calcos = leerRegistros(datos.calcos, 'calcos', CALCOS_POR_TANDA).map((uno) => ({
    id: leerHex(uno.id, 'id', 32),
    sellado: Buffer.from(leerSellado(uno.datos, CALCO_MAX), 'base64'),
  }));
  escribirPropios(db, quien, datos.titulo, calcos);
}

/** Also of those that never had a page: they may be printed, and nobody else may put one behind them. */
export function borrarCalcos(db: Base, quien: Instalacion, datos: Campos): void {
  const ids = leerLista(datos.ids, 'ids', CALCOS_MAX).map((id) => leerHex(id, 'ids', 32));
  escribirPropios(
    db,
    quien,
    datos.titulo,
    ids.map((id) => ({ id, sellado: null })),
  );
}

export function paginaDeCalco(db: Base, id: unknown): Buffer {
  const calco = esHex(id, 32)
    ? db.fila<{ datos: Buffer | null }>`SELECT datos FROM calcos WHERE id = ${id}`
    : null;
  if (!calco?.datos) throw noExiste('ese calco');
  return calco.datos;
}

/**
 * A decal is of whoever shows the deed that its id was made with, though a stranger who scanned it came first. Any other
 * is of the shop that uploaded it, and of whoever shows the deed that came with it: a PC on which a copy of that shop was
 * restored. Another shop's holds up none of the others, but the answer isn't a success.
 */
function escribirPropios(
  db: Base,
  quien: Instalacion,
  indicado: unknown,
  calcos: { id: string; sellado: Buffer | null }[],
): void {
  const titulo = esHex(indicado, 64) ? indicado : null;
  const tituloHuella = titulo && huella(titulo);
  const delComercio = delMismoComercio(db, quien);
  let ajenos = 0;
  db.transaccion(() => {
    for (const { id, sellado } of calcos) {
      const deNacimiento = titulo !== null && nacioCon(titulo, id);
      const de = db.fila<{ instalacion: Instalacion; titulo: string | null }>`
        SELECT instalacion_id AS instalacion, titulo_huella AS titulo FROM calcos WHERE id = ${id}`;
      if (
        de &&
        !deNacimiento &&
        !delComercio.includes(de.instalacion) &&
        !(de.titulo && coincide(titulo, de.titulo))
      ) {
        ajenos++;
        continue;
      }
      // The first deed stays: whoever read it in a stray copy of the shop must not be able to shut the shop out.
      const suTitulo = (!deNacimiento && de?.titulo) || tituloHuella;
      db.ejecutar`
        REPLACE INTO calcos (id, instalacion_id, datos, titulo_huella) VALUES (${id}, ${quien}, ${sellado}, ${suTitulo})`;
    }
    if (db.cifra`SELECT count(*) FROM calcos WHERE instalacion_id = ${quien}` > CALCOS_MAX) {
      throw new Rechazo(507, 'No queda espacio para más calcos.');
    }
  });
  if (ajenos > 0) throw new Rechazo(403, 'Hay calcos que son de otro comercio.');
}

const nacioCon = (titulo: string, id: string) =>
  id === idDeCalco(id, (texto) => createHmac('sha256', titulo).update(texto).digest('hex'));
