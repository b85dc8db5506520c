/*
 * Keeps running totals so that lists and counters needn't add up years of rows: sales by day and
 * state, closed purchases by customer, balances, and the sales queued in `por_facturar`. Triggers
 * do it within the statement that changes a row: what the old row gave is subtracted, and what the
 * new one gives is added. The functions below build the texts of those triggers, and
 * `crearDisparadores` puts them into the database. The builder for balances takes the names of its
 * tables, so it serves other ledgers with the same columns.
 */
import type { Base } from '../conexion.ts';
import { rehacerDerivadas } from '../derivadas.ts';
import type { Migracion } from '../herramientas.ts';

export const m061: Migracion = {
  id: '061-sumas',
  descripcion: 'Las listas y los contadores tardan lo mismo después de muchos años',
  aplicar(db, { crearTabla, crearIndice }) {
    crearTabla(
      'ventas_por_dia',
      `dia TEXT NOT NULL,
       estado TEXT NOT NULL,
       ventas INTEGER NOT NULL,
       importe_centavos INTEGER NOT NULL,
       PRIMARY KEY (dia, estado)`,
    );
    crearTabla('por_facturar', 'venta_id INTEGER PRIMARY KEY');
    crearTabla('compras_de_clientes', 'cliente_id INTEGER PRIMARY KEY, compras INTEGER NOT NULL');
    crearTabla('saldos', 'cliente_id INTEGER PRIMARY KEY, saldo_centavos INTEGER NOT NULL');
    crearDisparadores(db, DISPARADORES);
    // Rows stored before the triggers existed never fired them, so for those the totals depend on
    // the statements run here.
    for (const sentencia of rehacerDerivadas(db)) db.exec(sentencia);

    // Who ever sold, without going through the sales.
    crearIndice('ix_ventas_usuario', 'ventas', 'usuario_id');
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_ventas_vendedor ON ventas (vendedor_id) WHERE vendedor_id IS NOT NULL`);
    // Of one variant, the last time that it ran out: by its id, which the index ends with.
    db.exec(`
      DROP INDEX IF EXISTS ix_movimientos_agotados;
      CREATE INDEX ix_movimientos_agotados ON movimientos_stock (variante_id) WHERE stock_resultante <= 0`);
    // An article is in every list that ever came, and only the last of each supplier counts.
    db.exec('DROP INDEX IF EXISTS ix_lista_items_variante');
    crearIndice('ix_lista_items_variante', 'proveedor_lista_items', 'variante_id, lista_id');
  },
};

/**
 * The three texts go into the SQL as they are, and END follows the body at once, so each body must
 * close its last statement with a semicolon. A trigger whose name exists already keeps the body it
 * has.
 */
export function crearDisparadores(db: Base, disparadores: readonly Disparador[]): void {
  for (const [nombre, cuando, hacer] of disparadores)
    db.exec(`CREATE TRIGGER IF NOT EXISTS ${nombre} AFTER ${cuando} BEGIN ${hacer} END`);
}

// No OR IGNORE and no upsert: inside a trigger they would do as the statement that fired it says, and a copy's replaces.
const siFalta = (tabla: string, valores: string, cual: string, si = '1') =>
  `INSERT INTO ${tabla} SELECT ${valores} WHERE ${si} AND NOT EXISTS (SELECT 1 FROM ${tabla} WHERE ${cual});`;

function sumarVenta(cual: 'NEW' | 'OLD'): string {
  // A sale changed from 1000 to 1200 takes 1000 off and puts 1200 on. One that moves to another
  // day or state leaves its old row and enters the new one.
  const signo = cual === 'NEW' ? '+' : '-';
  // The day is that of a clock three hours behind `fecha`: 01:30 counts for the day before. An
  // unreadable `fecha` gives null, which the NOT NULL key would refuse, hence the COALESCE.
  const dia = `COALESCE(date(${cual}.fecha, '-3 hours'), '')`;
  const suya = `dia = ${dia} AND estado = ${cual}.estado`;
  // Without a customer this comparison is never true, so the update touches no row.
  const suyo = `cliente_id = ${cual}.cliente_id`;
  return `
    ${siFalta('ventas_por_dia', `${dia}, ${cual}.estado, 0, 0`, suya)}
    UPDATE ventas_por_dia SET ventas = ventas ${signo} 1,
      importe_centavos = importe_centavos ${signo} (${cual}.total_centavos + ${cual}.recargo_centavos) WHERE ${suya};
    ${siFalta('compras_de_clientes', `${cual}.cliente_id, 0`, suyo, `${cual}.cliente_id IS NOT NULL`)}
    UPDATE compras_de_clientes SET compras = compras ${signo} (${cual}.estado = 'cerrada') WHERE ${suyo};`;
}

/** `saldos` has what the entries of each `de` in `movimientos` add up to. The names of its triggers begin with `prefijo`. */
export function disparadoresDeSaldos(
  prefijo: string,
  movimientos: string,
  saldos: string,
  de: string,
): Disparador[] {
  // Multiplying by `activo` makes an entry of 500 that is switched from 1 to 0 subtract 500 as OLD
  // and add 0 as NEW.
  const sumar = (cual: 'NEW' | 'OLD') => `
    ${siFalta(saldos, `${cual}.${de}, 0`, `${de} = ${cual}.${de}`)}
    UPDATE ${saldos} SET saldo_centavos = saldo_centavos ${cual === 'NEW' ? '+' : '-'} ${cual}.importe_centavos * ${cual}.activo
    WHERE ${de} = ${cual}.${de};`;
  return [
    [`${prefijo}_suma`, `INSERT ON ${movimientos}`, sumar('NEW')],
    [
      `${prefijo}_cambia`,
      `UPDATE OF ${de}, importe_centavos, activo ON ${movimientos}`,
      sumar('OLD') + sumar('NEW'),
    ],
    [`${prefijo}_resta`, `DELETE ON ${movimientos}`, sumar('OLD')],
  ];
}

/**
 * The last condition keeps a sale that is queued already from breaking the primary key. A null
 * `venta` finds no sale and adds nothing.
 */
const mirar = (venta: string) => `
  INSERT INTO por_facturar SELECT id FROM ventas
  WHERE id = ${venta} AND facturar = 1 AND estado = 'cerrada' AND id NOT IN (SELECT venta_id FROM por_facturar);`;

/** A voucher that stopped being an invoice, or cancels one. */
const mirarLasDe = (cual: 'NEW' | 'OLD') =>
  mirar(`${cual}.venta_id`) + mirar(`(SELECT venta_id FROM comprobantes WHERE id = ${cual}.asociado_id)`);

type Disparador = readonly [nombre: string, cuando: string, hacer: string];

/**
 * These texts are built while the module loads, so the list has to stay below the consts
 * `siFalta`, `mirar` and `mirarLasDe`.
 */
const DISPARADORES: readonly Disparador[] = [
  ['tr_ventas_suma', 'INSERT ON ventas', sumarVenta('NEW') + mirar('NEW.id')],
  [
    'tr_ventas_cambia',
    'UPDATE OF fecha, estado, total_centavos, recargo_centavos, cliente_id, facturar ON ventas',
    `${sumarVenta('OLD')}${sumarVenta('NEW')}
     DELETE FROM por_facturar WHERE venta_id = NEW.id AND NEW.estado <> 'cerrada';${mirar('NEW.id')}`,
  ],
  [
    'tr_ventas_resta',
    'DELETE ON ventas',
    `${sumarVenta('OLD')} DELETE FROM por_facturar WHERE venta_id = OLD.id;`,
  ],
  [
    'tr_comprobantes_factura',
    `INSERT ON comprobantes WHEN NEW.clase = 'factura' AND NEW.detalle IS NULL AND NEW.estado <> 'descartado'
     AND NOT EXISTS (SELECT 1 FROM comprobantes WHERE asociado_id = NEW.id)`,
    'DELETE FROM por_facturar WHERE venta_id = NEW.venta_id;',
  ],
  ['tr_comprobantes_nota', 'INSERT ON comprobantes WHEN NEW.asociado_id IS NOT NULL', mirarLasDe('NEW')],
  [
    'tr_comprobantes_cambia',
    `UPDATE OF venta_id, clase, estado, detalle, asociado_id ON comprobantes
     WHEN NEW.estado = 'descartado' OR NEW.asociado_id IS NOT NULL`,
    mirarLasDe('NEW'),
  ],
  ['tr_comprobantes_borra', 'DELETE ON comprobantes', mirarLasDe('OLD')],
  ...disparadoresDeSaldos('tr_cuenta', 'cuenta_movimientos', 'saldos', 'cliente_id'),
];
