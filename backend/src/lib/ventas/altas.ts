/**
 * A waiting sale names rows by their ids in the register's copy. After a restore the main PC gives those ids out again,
 * so the sale also says when each row was made: one made at another instant is another's.
 */
import type { Base } from '../../db/conexion.ts';
import { dato, nombre, type Sql, sql } from '../../db/sql.ts';
import { type Campos, campos, idDe, listaDe, textoONulo } from '../nucleo/entrada.ts';

/** The table that each field points to. `usuarioId` is who sold, which the callers add. */
const DE_LA_VENTA = {
  usuarioId: 'usuarios',
  vendedorId: 'usuarios',
  clienteId: 'clientes',
  mascotaId: 'mascotas',
  ordenId: 'ordenes_trabajo',
  turnoId: 'turnos',
  pedidoId: 'pedidos',
};
const DEL_RENGLON = {
  varianteId: 'variantes',
  senaItemId: 'sena_items',
  ordenItemId: 'orden_items',
  turnoId: 'turnos',
};
const DEL_PAGO = new Map<unknown, Record<string, string>>([
  ['cuenta', { refId: 'clientes' }],
  ['plan', { refId: 'clientes' }],
  ['sena', { refId: 'senas' }],
  ['sena_encargo', { refId: 'encargos' }],
]);

/** Those without a column `creado`: what belongs to a paper is as old as the paper. */
const CON_SU_FECHA: Readonly<Record<string, Sql>> = {
  senas: sql`(SELECT id, fecha AS creado FROM senas)`,
  sena_items: sql`(SELECT i.id, s.fecha AS creado FROM sena_items i JOIN senas s ON s.id = i.sena_id)`,
  orden_items: sql`(SELECT i.id, o.creado FROM orden_items i JOIN ordenes_trabajo o ON o.id = i.orden_id)`,
};

const INEXISTENTE = -1;

export const claveDeFila = (tabla: string, id: number) => `${tabla}:${id}`;

/** At the register: when each row that the sale names was made. It travels as the sale's `altas`. */
export function altasDe(db: Base, entrada: Campos): Campos {
  const altas: Record<string, string | undefined> = {};
  cambiarFilas(entrada, (tabla, id) => {
    altas[claveDeFila(tabla, id)] = creado(db, tabla, id);
    return id;
  });
  return altas;
}

const PAPELES = ['ordenes_trabajo', 'turnos', 'pedidos', 'senas', 'encargos'];

/** At the register, whose copy may be older than a paper: there it would pass for one that was delivered already. */
export function leFaltaUnPapel(db: Base, entrada: Campos): boolean {
  let falta = false;
  cambiarFilas(entrada, (tabla, id) => {
    falta ||= PAPELES.includes(tabla) && creado(db, tabla, id) === undefined;
    return id;
  });
  return falta;
}

/** At the main PC: the sale misses whatever isn't the row that it meant. Its customer it can do without. */
export function sinFilasAjenas(db: Base, entrada: Campos): Campos {
  return cambiarFilas(entrada, (tabla, id) => {
    if (!esAjena(db, entrada, tabla, id)) return id;
    return tabla === 'clientes' ? null : INEXISTENTE;
  });
}

/** Those that aren't the rows that the sale meant, as `claveDeFila` names them. */
export function filasAjenas(db: Base, entrada: Campos): string[] {
  const ajenos: string[] = [];
  cambiarFilas(entrada, (tabla, id) => {
    if (esAjena(db, entrada, tabla, id)) ajenos.push(claveDeFila(tabla, id));
    return id;
  });
  return ajenos;
}

function esAjena(db: Base, { altas }: Campos, tabla: string, id: number): boolean {
  const alta = textoONulo(campos(altas)[claveDeFila(tabla, id)]);
  return alta !== null && alta !== creado(db, tabla, id);
}

const creado = (db: Base, tabla: string, id: number) =>
  dato<string>(db, sql`SELECT creado FROM ${CON_SU_FECHA[tabla] ?? nombre(tabla)} WHERE id = ${id}`);

function cambiarFilas(entrada: Campos, cambiar: (tabla: string, id: number) => number | null): Campos {
  const en = (datos: Campos, tablas: Record<string, string> = {}) => {
    const cambiados = { ...datos };
    for (const [campo, tabla] of Object.entries(tablas)) {
      const id = idDe(datos[campo]);
      if (id > 0) cambiados[campo] = cambiar(tabla, id);
    }
    return cambiados;
  };
  return {
    ...en(entrada, DE_LA_VENTA),
    items: listaDe(entrada.items).map((item) => en(item, DEL_RENGLON)),
    pagos: listaDe(entrada.pagos).map((pago) => en(pago, DEL_PAGO.get(pago.medio))),
  };
}
