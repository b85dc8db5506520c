import { etiquetaVariante } from '#shared/productos.ts';
import { agruparPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, filas, type Sql, sql } from '../../../db/sql.ts';
import { DICE_MENOS, dondeEstaAhora } from '../salidas.ts';

/** What other people count while somebody counts. */

export interface OtrosRecuentos {
  /** Those that are open, with how many they have of those still to count here. */
  abiertos: { id: number; nombre: string; creado: string; contados: number }[];
  /** Those that were closed since this one was opened, with what both have counted. */
  cerrados: { id: number; nombre: string; cerrado: string; tambien: string[] }[];
}

/** `faltan`: the variants still to count. */
export function contadoALaVez(
  db: Base,
  { id, creado }: { id: number; creado: string },
  faltan: readonly number[],
): OtrosRecuentos {
  const porContar = new Set(faltan);
  const enAbiertos = contadoEn(db, id, sql`otro.estado = 'abierto'`).filter((c) =>
    porContar.has(c.varianteId),
  );
  const enCerrados = filas<Otro & { producto: string; talle: string | null; color: string | null }>(
    db,
    sql`SELECT otro.id, otro.nombre, otro.cerrado AS instante, p.nombre AS producto, v.talle, v.color
        FROM recuentos otro CROSS JOIN recuento_items mio ON mio.recuento_id = ${id} AND mio.contado > 0
        CROSS JOIN recuento_items suyo
          ON suyo.recuento_id = otro.id AND suyo.variante_id = mio.variante_id AND suyo.contado > 0
        JOIN variantes v ON v.id = suyo.variante_id JOIN productos p ON p.id = v.producto_id
        WHERE otro.estado = 'aplicado' AND otro.cerrado >= ${creado}
        ORDER BY otro.cerrado, ${alfabetico(sql`p.nombre`)}, v.id`,
  );
  return {
    abiertos: porRecuento(enAbiertos).map(({ instante, suyos, ...otro }) => ({
      ...otro,
      creado: instante,
      contados: new Set(suyos.map((c) => c.contada)).size,
    })),
    cerrados: porRecuento(enCerrados).map(({ instante, suyos, ...otro }) => ({
      ...otro,
      cerrado: instante,
      tambien: suyos.map((v) => etiquetaVariante(v.producto, v.talle, v.color)),
    })),
  };
}

interface Otro {
  id: number;
  nombre: string;
  instante: string;
}

const porRecuento = <T extends Otro>(contados: readonly T[]) =>
  [...agruparPor(contados, (c) => c.id).values()].flatMap((suyos) =>
    suyos.slice(0, 1).map(({ id, nombre, instante }) => ({ id, nombre, instante, suyos })),
  );

interface Contado extends Otro {
  /** As it was counted. */
  contada: number;
  /** Where it may stand by now. */
  varianteId: number;
}

/** What counts `otro` than that one have, also in the sizes that it got since, and in what it brings as a pack. */
export function contadoEn(db: Base, id: number, cuales: Sql): Contado[] {
  const contados = filas<Contado & { seMudo: 0 | 1 }>(
    db,
    sql`SELECT otro.id, otro.nombre, otro.creado AS instante, g.id AS contada, v.id AS varianteId,
               v.id = g.id AND (v.activo = 0 OR p.es_kit = 1 OR p.pack_variante_id IS NOT NULL) AS seMudo
        FROM recuentos otro CROSS JOIN recuento_items i ON i.recuento_id = otro.id
        CROSS JOIN variantes g ON g.id = i.variante_id CROSS JOIN productos p ON p.id = g.producto_id
        CROSS JOIN variantes v ON v.producto_id = g.producto_id AND (v.id = g.id OR ${DICE_MENOS})
        WHERE otro.id <> ${id} AND ${cuales} ORDER BY otro.id`,
  );
  const mudados = contados
    .filter((c) => c.seMudo)
    .flatMap((c) => dondeEstaAhora(db, c.contada, 1).map(({ varianteId }) => ({ ...c, varianteId })));
  return [...contados, ...mudados];
}
