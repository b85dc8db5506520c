/*
 * Stretches a shop's past by writing each table of events several times over, with ids, numbers
 * and references moved up and dates moved back. The last id of each table, taken before anything
 * changes, is the step by which its own rows and whatever points at them move, so each copy stays
 * joined within itself. Once all are repeated, what the older copies left open is closed. Indexes
 * are dropped first and made again last, in one transaction with foreign keys off.
 */
import type { Base } from '#servidor/db/conexion.ts';

/** What happens anew every month. Articles, people and settings stay the same ones. */
const SUCEDE = [
  ...['cajas', 'caja_movimientos', 'cobros', 'gastos', 'auditoria', 'turnos'],
  ...['ventas', 'venta_items', 'venta_item_componentes', 'venta_pagos', 'venta_promos', 'comprobantes'],
  ...['presupuestos', 'presupuesto_items', 'cuenta_movimientos', 'puntos_movimientos'],
  ...['movimientos_stock', 'perdidas', 'recuentos', 'recuento_items', 'dichos'],
  ...['compras', 'compra_items', 'proveedor_movimientos', 'proveedor_listas', 'proveedor_lista_items'],
  ...['pedidos', 'pedido_items', 'hojas_ruta', 'hoja_paradas', 'envase_movimientos'],
  ...['ordenes_trabajo', 'orden_items', 'orden_piezas'],
  ...['bicis_vendidas', 'cuotas_planes', 'cuotas_plan_cuotas', 'cuotas_pagos'],
  ...['unidades', 'unidad_gastos', 'unidad_historial', 'operaciones', 'operacion_pagos', 'operacion_tomas'],
  ...['tramites', 'planes_financiacion', 'plan_cuotas', 'plan_pagos'],
];

/** The columns that name another row without the schema saying so. */
const SENALAN: Readonly<Record<string, string>> = {
  cobro_id: 'cobros',
  caja_movimiento_id: 'caja_movimientos',
  presupuesto_id: 'presupuestos',
  pedido_id: 'pedidos',
  hoja_id: 'hojas_ruta',
  devuelve_item_id: 'venta_items',
};

interface Columna {
  name: string;
  type: string;
  pk: number;
}

/**
 * Makes a shop older: what it lived through in `dias` days, repeated into the past until it has lived `veces` times as
 * long. The rows of its present come last, as if all of it had happened.
 */
export function envejecer(db: Base, dias: number, veces: number): void {
  db.pragma('foreign_keys = OFF');
  // The indexes SQLite makes for UNIQUE and PRIMARY KEY have no sql and cannot be dropped, so they
  // are left out.
  const indices = db
    .prepare<[], { name: string; sql: string }>(
      `SELECT name, sql FROM sqlite_master WHERE type = 'index' AND sql IS NOT NULL
       AND tbl_name IN (SELECT value FROM json_each('${JSON.stringify(SUCEDE)}')) `,
    )
    .all();
  db.transaction(() => {
    // To make them once at the end is much less than to keep them all along.
    for (const { name } of indices) db.exec(`DROP INDEX ${name}`);
    // All read before the first table is repeated: rewriting ventas raises its last id, and
    // venta_items must still move by the old one. Empty tables give 0 and are skipped.
    const ultimos = new Map(SUCEDE.map((tabla) => [tabla, ultimo(db, tabla, 'rowid')]));
    for (const tabla of SUCEDE) if (ultimos.get(tabla)) repetir(db, tabla, ultimos, dias, veces);
    // The present is the last copy, so with veces at 12 and a last id of 1,000 the past ends at id
    // 11,000.
    terminar(db, (tabla) => (veces - 1) * (ultimos.get(tabla) ?? 0));
    // Articles are not repeated, so they move back by the whole stretch, 330 days for 30 days
    // lived 12 times; otherwise the oldest sales could come before the articles in them.
    db.exec(`UPDATE productos SET creado = ${antes('creado', dias * (veces - 1))}`);
    for (const { sql } of indices) db.exec(sql);
  })();
  db.pragma('foreign_keys = ON');
}

/** What was still open in the days that were repeated came to its end long ago. */
function terminar(db: Base, hasta: (tabla: string) => number): void {
  db.exec(`
    UPDATE cajas SET cerrada = abierta WHERE cerrada IS NULL AND id <= ${hasta('cajas')};
    UPDATE compras SET estado = 'recibida', recibida = fecha WHERE estado = 'pedida' AND id <= ${hasta('compras')};
    UPDATE comprobantes SET estado = 'autorizado', numero = id, autorizado = creado
      WHERE estado = 'pendiente' AND id <= ${hasta('comprobantes')};
    UPDATE ordenes_trabajo SET estado = 'entregada', terminado = creado, entregado = creado
      WHERE estado NOT IN ('entregada', 'cancelada') AND id <= ${hasta('ordenes_trabajo')};
    UPDATE pedidos SET estado = 'cancelado' WHERE estado <> 'entregado' AND id <= ${hasta('pedidos')};
    UPDATE hojas_ruta SET estado = 'rendida', rendida = creado WHERE id <= ${hasta('hojas_ruta')};
    UPDATE unidades SET estado = 'baja' WHERE estado <> 'entregada' AND id <= ${hasta('unidades')};
    UPDATE operaciones SET estado = 'entregada' WHERE id <= ${hasta('operaciones')};
    UPDATE tramites SET terminado = creado WHERE terminado IS NULL AND id <= ${hasta('tramites')};
    UPDATE cuotas_planes SET estado = 'pagado' WHERE id <= ${hasta('cuotas_planes')};
    UPDATE cuotas_plan_cuotas SET pagado_centavos = importe_centavos WHERE id <= ${hasta('cuotas_plan_cuotas')};
    UPDATE planes_financiacion SET estado = 'terminado', garantia = 'ninguna' WHERE id <= ${hasta('planes_financiacion')};
    UPDATE plan_cuotas SET pagado_centavos = importe_centavos WHERE id <= ${hasta('plan_cuotas')}`);
  // Settles each account of the past with one row for its sum with the sign turned: movements of
  // 500 and -200 get a payment of -300, dated like the latest of them, and that stretch adds up to
  // 0.
  for (const [cuenta, quien] of [
    ['cuenta_movimientos', 'cliente_id'],
    ['proveedor_movimientos', 'proveedor_id'],
  ] as const)
    db.exec(`
      INSERT INTO ${cuenta} (${quien}, fecha, tipo, importe_centavos, usuario_id)
      SELECT ${quien}, MAX(fecha), 'pago', -SUM(importe_centavos), 1 FROM ${cuenta}
      WHERE activo = 1 AND id <= ${hasta(cuenta)} GROUP BY ${quien}`);
}

function repetir(
  db: Base,
  tabla: string,
  ultimos: ReadonlyMap<string, number>,
  dias: number,
  veces: number,
): void {
  // The table is emptied because even the rows of the present are written again, with ids that
  // come after those of the past.
  db.exec(`CREATE TEMP TABLE vivido AS SELECT * FROM ${tabla}; DELETE FROM ${tabla}`);
  const columnas = db.pragma(`table_info(${tabla})`) as Columna[];
  const claves = db.pragma(`foreign_key_list(${tabla})`) as { from: string; table: string }[];
  const senalada = new Map([...Object.entries(SENALAN), ...claves.map((c) => [c.from, c.table] as const)]);
  const propia = columnas.some(({ name }) => name === 'id');
  const expresion = ({ name, type }: Columna, vez: number): string => {
    // A table that is not repeated has no step, so a cliente_id stays as it is, while venta_id 7
    // in copy 2 becomes 2,007 if the last sale was 1,000.
    const corrida = (de: string) => `${name} + ${vez * (ultimos.get(de) ?? 0)}`;
    if (name === 'id' && propia) return corrida(tabla);
    // The step is the highest number in the table, so numbering goes on without overlap: up to
    // 800, then 801 to 1,600.
    if (name === 'numero' && type === 'INTEGER') return `${name} + ${vez * ultimo(db, 'temp.vivido', name)}`;
    if (name === 'entidad_id') return referido('entidad', 'entidad_id', ultimos, vez);
    if (name === 'referencia')
      return `substr(referencia, 1, instr(referencia, ':')) || ${referido(
        "substr(referencia, 1, instr(referencia, ':') - 1)",
        "CAST(substr(referencia, instr(referencia, ':') + 1) AS INTEGER)",
        ultimos,
        vez,
      )}`;
    const de = senalada.get(name);
    if (de) return corrida(de);
    // Copy 0 is the oldest: with 30 days and 12 times it moves back 330 days, and copy 11 moves
    // back 0.
    return type === 'TEXT' && tieneFechas(db, name) ? antes(name, dias * (veces - 1 - vez)) : name;
  };
  for (let vez = 0; vez < veces; vez++)
    db.exec(
      `INSERT INTO ${tabla} SELECT ${columnas.map((c) => expresion(c, vez)).join(', ')} FROM temp.vivido`,
    );
  db.exec('DROP TABLE temp.vivido');
}

/** "venta" and an id, "compra" and an id: those of what repeats itself move with it. */
function referido(entidad: string, id: string, ultimos: ReadonlyMap<string, number>, vez: number): string {
  // An entity is matched to its table by the table's name less its last letter, venta for ventas;
  // one that matches none adds 0.
  const casos = Array.from(
    ultimos,
    ([tabla, cuantos]) => `WHEN '${tabla.slice(0, -1)}' THEN ${vez * cuantos}`,
  );
  return `(${id} + CASE ${entidad} ${casos.join(' ')} ELSE 0 END)`;
}

function tieneFechas(db: Base, columna: string): boolean {
  return (
    db
      .prepare(`SELECT 1 FROM temp.vivido WHERE ${columna} GLOB '20[0-9][0-9]-[01][0-9]-[0-3][0-9]*' LIMIT 1`)
      .get() !== undefined
  );
}

/** A day or an instant, that many days before. */
function antes(columna: string, dias: number): string {
  // A day has 10 characters, and 2026-03-01 less 30 days becomes 2026-01-30. An instant has 24,
  // milliseconds and Z included, and keeps that form. Null and other lengths pass through
  // unchanged.
  return `CASE length(${columna}) WHEN 10 THEN date(${columna}, '-${dias} days')
    WHEN 24 THEN strftime('%Y-%m-%dT%H:%M:%fZ', ${columna}, '-${dias} days') ELSE ${columna} END`;
}

function ultimo(db: Base, tabla: string, columna: string): number {
  return db.prepare<[], number>(`SELECT COALESCE(MAX(${columna}), 0) FROM ${tabla}`).pluck().get() ?? 0;
}
