import { CALCO_MAX, CALCOS_POR_TANDA } from '#shared/calco.ts';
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
  const titulo = esHex(datos.titulo, 64) ? huella(datos.titulo) : null;
  conLosPropios(db, quien, datos.titulo, calcos, (propios) => {
    for (const { id, sellado } of propios) {
      // The first deed stays: whoever read it in a stray copy of the shop must not be able to shut the shop out.
      db.ejecutar`
        INSERT INTO calcos (id, instalacion_id, datos, titulo_huella) VALUES (${id}, ${quien}, ${sellado}, ${titulo})
        ON CONFLICT (id) DO UPDATE SET instalacion_id = excluded.instalacion_id, datos = excluded.datos,
                                       titulo_huella = coalesce(titulo_huella, excluded.titulo_huella)`;
    }
    if (db.cifra`SELECT count(*) FROM calcos WHERE instalacion_id = ${quien}` > CALCOS_MAX) {
      throw new Rechazo(507, 'No queda espacio para más calcos.');
    }
  });
}

export function borrarCalcos(db: Base, quien: Instalacion, datos: Campos): void {
  const calcos = leerLista(datos.ids, 'ids', CALCOS_MAX).map((id) => ({ id: leerHex(id, 'ids', 32) }));
  conLosPropios(db, quien, datos.titulo, calcos, (propios) => {
    for (const { id } of propios) db.ejecutar`UPDATE calcos SET datos = NULL WHERE id = ${id}`;
  });
}

export function paginaDeCalco(db: Base, id: unknown): Buffer {
  const calco = esHex(id, 32)
    ? db.fila<{ datos: Buffer | null }>`SELECT datos FROM calcos WHERE id = ${id}`
    : null;
  if (!calco?.datos) throw noExiste('ese calco');
  return calco.datos;
}

/**
 * A decal is of the shop that uploaded it, and of whoever shows the deed that came with it: a PC on which a copy of that
 * shop was restored. Another shop's holds up none of the others, but the answer isn't a success.
 */
function conLosPropios<Calco extends { id: string }>(
  db: Base,
  quien: Instalacion,
  titulo: unknown,
  calcos: Calco[],
  hacer: (propios: Calco[]) => void,
): void {
  const delComercio = delMismoComercio(db, quien);
  const propios = calcos.filter(({ id }) => {
    const de = db.fila<{ instalacion: Instalacion; titulo: string | null }>`
      SELECT instalacion_id AS instalacion, titulo_huella AS titulo FROM calcos WHERE id = ${id}`;
    return !de || delComercio.includes(de.instalacion) || (de.titulo !== null && coincide(titulo, de.titulo));
  });
  db.transaccion(() => hacer(propios));
  if (propios.length < calcos.length) throw new Rechazo(403, 'Hay calcos que son de otro comercio.');
}
