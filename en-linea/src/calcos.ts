import { CALCOS_POR_TANDA } from '#shared/calco.ts';
import type { Campos } from '#shared/tablas.ts';
import type { Base } from './base.ts';
import { esHex, leerHex, leerLista, leerRegistros, leerSellado, noExiste, Rechazo } from './entrada.ts';
import { delMismoComercio, type Instalacion } from './identidad.ts';

/** The sealed pages behind the vehicles' decals. */

/** Characters of one page. */
export const CALCO_MAX = 100_000;
/** Of one installation. */
const CALCOS_MAX = 50_000;

export function guardarCalcos(db: Base, quien: Instalacion, datos: Campos): void {
  const calcos = leerRegistros(datos.calcos, 'calcos', CALCOS_POR_TANDA).map((uno) => ({
    id: leerHex(uno.id, 'id', 32),
    sellado: Buffer.from(leerSellado(uno.datos, CALCO_MAX), 'base64'),
  }));
  conLosPropios(db, quien, calcos, (propios) => {
    for (const { id, sellado } of propios) {
      db.ejecutar`REPLACE INTO calcos (id, instalacion_id, datos) VALUES (${id}, ${quien}, ${sellado})`;
    }
    if (db.cifra`SELECT count(*) FROM calcos WHERE instalacion_id = ${quien}` > CALCOS_MAX) {
      throw new Rechazo(507, 'No queda espacio para más calcos.');
    }
  });
}

export function borrarCalcos(db: Base, quien: Instalacion, datos: Campos): void {
  const calcos = leerLista(datos.ids, 'ids', CALCOS_MAX).map((id) => ({ id: leerHex(id, 'ids', 32) }));
  conLosPropios(db, quien, calcos, (propios) => {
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

/** Another shop's decal holds up none of the others, but the answer isn't a success. */
function conLosPropios<Calco extends { id: string }>(
  db: Base,
  quien: Instalacion,
  calcos: Calco[],
  hacer: (propios: Calco[]) => void,
): void {
  const delComercio = delMismoComercio(db, quien);
  const propios = calcos.filter(({ id }) =>
    delComercio.includes(db.cifra`SELECT instalacion_id FROM calcos WHERE id = ${id}` || quien),
  );
  db.transaccion(() => hacer(propios));
  if (propios.length < calcos.length) throw new Rechazo(403, 'Hay calcos que son de otro comercio.');
}
