import { randomBytes } from 'node:crypto';
import { CELULAR_VINCULOS_MAX } from '#shared/celular.ts';
import { CATALOGO_MAX, PREVENTA_VINCULOS_MAX, TIPOS_VINCULO, type TipoVinculo } from '#shared/preventa.ts';
import type { Campos } from '#shared/tablas.ts';
import { type Base, instante } from './base.ts';
import {
  leerEntero,
  leerHex,
  leerIds,
  leerNota,
  leerOpcion,
  leerRegistros,
  leerSellado,
  noExiste,
  Rechazo,
} from './entrada.ts';
import { huella, type Instalacion } from './identidad.ts';

/** The linked phones, as the shop's PC deals with them. The phone's own side is `telefonos`. */

export type Tipo = 'dueno' | TipoVinculo;

/** The kinds of link that one set of calls reaches. The first is that of a link that names none. */
export interface Familia {
  tipos: readonly Tipo[];
  /** Links of each kind. */
  maximo: number;
  /** Characters of one link's sealed data. */
  largo: number;
}

export const FAMILIAS = {
  celular: { tipos: ['dueno'], maximo: CELULAR_VINCULOS_MAX, largo: 500_000 },
  preventa: { tipos: TIPOS_VINCULO, maximo: PREVENTA_VINCULOS_MAX, largo: CATALOGO_MAX },
} satisfies Record<string, Familia>;

export const PINES_ERRADOS_MAX = 5;
const MINUTOS_DEL_CODIGO = 60;

export function crearVinculo(db: Base, familia: Familia, quien: Instalacion, datos: Campos) {
  const tipo = leerOpcion(datos.tipo ?? familia.tipos[0], 'tipo', familia.tipos);
  const verificador = leerHex(datos.verificador, 'verificador', 64);
  const nombre = leerNota(datos.nombre, 'nombre', 40) ?? '';
  const persona = leerNota(datos.persona, 'persona', 80) ?? '';
  if (
    db.cifra`SELECT count(*) FROM vinculos WHERE instalacion_id = ${quien} AND tipo = ${tipo}` >=
    familia.maximo
  ) {
    throw new Rechazo(409, `Ya hay ${familia.maximo} celulares vinculados.`);
  }
  const codigo = randomBytes(16).toString('base64url');
  const vence = instante(MINUTOS_DEL_CODIGO);
  const { id } = db.ejecutar`
    INSERT INTO vinculos (instalacion_id, tipo, nombre, persona, creado, vence, codigo_huella, pin_huella)
    VALUES (${quien}, ${tipo}, ${nombre}, ${persona}, ${instante()}, ${vence}, ${huella(codigo)}, ${huella(verificador)})`;
  return { id, codigo, vence };
}

interface Fila {
  id: number;
  tipo: Tipo;
  creado: string;
  vinculado: number;
  ultimoUso: string | null;
  bloqueado: number;
  pendientes: number;
}

/** Always all of them, also those that no phone claimed in time: the shop drops what the list lacks. */
export function listarVinculos(db: Base, { tipos }: Familia, quien: Instalacion) {
  const vinculos = db.filas<Fila>`
    SELECT id, tipo, creado, pase_huella IS NOT NULL AS vinculado, ultimo_uso AS ultimoUso,
      pines_errados >= ${PINES_ERRADOS_MAX} AS bloqueado,
      (SELECT count(*) FROM mensajes WHERE vinculo_id = v.id AND tomado IS NULL) AS pendientes
    FROM vinculos v WHERE instalacion_id = ${quien} ORDER BY id`
    .filter(({ tipo }) => tipos.includes(tipo))
    .map((fila) => ({ ...fila, vinculado: fila.vinculado === 1, bloqueado: fila.bloqueado === 1 }));
  return { vinculos };
}

/** Its messages go with it: the key that opens them is gone from the shop. */
export function borrarVinculo(db: Base, familia: Familia, quien: Instalacion, id: number): void {
  if (!esPropio(db, familia, quien, id)) throw noExiste('ese celular');
  db.ejecutar`DELETE FROM vinculos WHERE id = ${id}`;
}

/** Each link's catalogue or summary, in place of the one before. */
export function guardarSellados(db: Base, familia: Familia, quien: Instalacion, datos: Campos) {
  const enviados = leerRegistros(datos.vinculos, 'vinculos', 100).map((uno) => ({
    id: leerEntero(uno.id, 'id'),
    sellado: Buffer.from(leerSellado(uno.datos, familia.largo), 'base64'),
  }));
  const borrados: number[] = [];
  db.transaccion(() => {
    for (const { id, sellado } of enviados) {
      if (!esPropio(db, familia, quien, id)) borrados.push(id);
      else {
        db.ejecutar`
          INSERT INTO sellados (vinculo_id, version, subido, datos) VALUES (${id}, 1, ${instante()}, ${sellado})
          ON CONFLICT DO UPDATE SET version = version + 1, subido = excluded.subido, datos = excluded.datos`;
      }
    }
  });
  return { borrados, guardados: enviados.length - borrados.length };
}

/** Of one answer, in characters. What doesn't fit comes with the next. */
const TANDA_DE_MENSAJES = 16_000_000;

export function mensajesEnEspera(db: Base, quien: Instalacion) {
  const pedidos = db.filas<{ id: number; vinculoId: number; ref: string; datos: string }>`
    SELECT id, vinculo_id AS vinculoId, ref, datos
    FROM (
      SELECT m.id, sum(octet_length(m.datos)) OVER (ORDER BY m.id) AS acumulado
      FROM vinculos v JOIN mensajes m ON m.vinculo_id = v.id AND m.tomado IS NULL
      WHERE v.instalacion_id = ${quien}
    ) JOIN mensajes USING (id)
    WHERE acumulado <= ${TANDA_DE_MENSAJES} ORDER BY id LIMIT 1000`;
  return { pedidos };
}

export function tomarMensajes(db: Base, quien: Instalacion, datos: Campos): void {
  db.ejecutar`
    UPDATE mensajes SET tomado = ${instante()}, datos = NULL
    WHERE id IN (SELECT value FROM json_each(${leerIds(datos.ids)})) AND tomado IS NULL
      AND vinculo_id IN (SELECT id FROM vinculos WHERE instalacion_id = ${quien})`;
}

function esPropio(db: Base, { tipos }: Familia, quien: Instalacion, id: number): boolean {
  const vinculo = db.fila<{
    tipo: Tipo;
  }>`SELECT tipo FROM vinculos WHERE id = ${id} AND instalacion_id = ${quien}`;
  return vinculo !== undefined && tipos.includes(vinculo.tipo);
}
