/*
 * Extends the till with customer accounts, collections, promotions, deposits, vouchers, quotes and
 * top-ups. New tables are mixed with columns added to tables from earlier migrations, so those
 * must have run first. Added columns are either nullable or carry a default, since SQLite refuses
 * a NOT NULL column without one and existing rows need a value. One step also reads data: the
 * quick keys flagged on products become an ordered list of variant ids in a setting.
 */
import type { Base } from '../conexion.ts';
import type { Migracion } from '../herramientas.ts';
import { columna, sql } from '../sql.ts';

export const m007: Migracion = {
  id: '007-caja-completa',
  descripcion: 'Fiado, promociones, señas, vales, recargas, presupuestos y mejoras de la caja',
  aplicar(db, { crearTabla, agregarColumna, crearIndice, ajustePorDefecto }) {
    agregarColumna('usuarios', 'recorrido_terminado', 'INTEGER NOT NULL DEFAULT 0');
    // The argument is evaluated before the call, so the query runs against the current catalogue
    // whether or not the setting already exists. It needs productos and variantes to be in place;
    // a new database yields an empty list.
    ajustePorDefecto('teclas_rapidas', teclasRapidas(db));

    // The default labels clearances created before this column as 'antiguedad', so they need no
    // separate update.
    agregarColumna('liquidaciones', 'tipo', `TEXT NOT NULL DEFAULT 'antiguedad'`);
    agregarColumna('liquidaciones', 'vence', 'TEXT');
    agregarColumna('liquidacion_precios', 'quitado', 'TEXT');

    // tope_centavos is nullable, so a customer without a limit can be told apart from one whose
    // limit is 0.
    crearTabla(
      'clientes',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       telefono TEXT,
       documento TEXT,
       direccion TEXT,
       tope_centavos INTEGER,
       notas TEXT,
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_clientes_nombre', 'clientes', 'nombre');

    // cobro_id is a plain integer with no REFERENCES, so the database does not check it against
    // cobros; the code that writes both rows has to keep them matched.
    crearTabla(
      'cuenta_movimientos',
      `id INTEGER PRIMARY KEY,
       cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       fecha TEXT NOT NULL,
       tipo TEXT NOT NULL,
       importe_centavos INTEGER NOT NULL,
       venta_id INTEGER REFERENCES ventas (id),
       cobro_id INTEGER,
       detalle TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_cuenta_cliente', 'cuenta_movimientos', 'cliente_id, fecha');

    // ref_id has no foreign key because its target depends on tipo, and the same number can occur
    // under two types. Search by both columns, in the order of ix_cobros_tipo. Unlike a sale, a
    // collection cannot be stored without a till session.
    crearTabla(
      'cobros',
      `id INTEGER PRIMARY KEY,
       fecha TEXT NOT NULL,
       caja_id INTEGER NOT NULL REFERENCES cajas (id),
       tipo TEXT NOT NULL,
       ref_id INTEGER,
       concepto TEXT NOT NULL,
       medio TEXT NOT NULL,
       importe_centavos INTEGER NOT NULL,
       ganancia_centavos INTEGER NOT NULL DEFAULT 0,
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_cobros_caja', 'cobros', 'caja_id');
    crearIndice('ix_cobros_tipo', 'cobros', 'tipo, ref_id');
    crearIndice('ix_cobros_fecha', 'cobros', 'fecha');

    // The rule columns are all nullable because each kind of promotion uses its own: a "take 3,
    // pay 2" offer needs lleva = 3 and paga = 2, while another may need only a percentage or a
    // price. The schema does not check that the right ones are filled.
    crearTabla(
      'promociones',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       tipo TEXT NOT NULL,
       lleva INTEGER,
       paga INTEGER,
       porcentaje REAL,
       precio_centavos INTEGER,
       desde TEXT,
       hasta TEXT,
       activa INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       usuario_id INTEGER REFERENCES usuarios (id)`,
    );

    crearTabla(
      'promocion_productos',
      `promocion_id INTEGER NOT NULL REFERENCES promociones (id),
       producto_id INTEGER NOT NULL REFERENCES productos (id),
       cantidad REAL NOT NULL DEFAULT 1,
       PRIMARY KEY (promocion_id, producto_id)`,
    );

    // Name and discount are copied at the time of sale, so later edits to a promotion do not
    // change what an old sale shows.
    crearTabla(
      'venta_promos',
      `id INTEGER PRIMARY KEY,
       venta_id INTEGER NOT NULL REFERENCES ventas (id),
       promocion_id INTEGER REFERENCES promociones (id),
       nombre TEXT NOT NULL,
       veces INTEGER NOT NULL DEFAULT 1,
       descuento_centavos INTEGER NOT NULL`,
    );
    crearIndice('ix_venta_promos_venta', 'venta_promos', 'venta_id');

    // Earlier sales get 0 in the NOT NULL columns and NULL in the links, so they read as having no
    // promotion, customer or quote. The cliente_id reference relies on clientes, created above.
    agregarColumna('ventas', 'promo_centavos', 'INTEGER NOT NULL DEFAULT 0');
    agregarColumna('ventas', 'cliente_id', 'INTEGER REFERENCES clientes (id)');
    agregarColumna('ventas', 'lista_id', 'INTEGER');
    agregarColumna('venta_items', 'sena_item_id', 'INTEGER');
    agregarColumna('venta_items', 'devuelve_item_id', 'INTEGER');
    agregarColumna('venta_pagos', 'ref_id', 'INTEGER');
    agregarColumna('ventas', 'facturar', 'INTEGER NOT NULL DEFAULT 0');
    agregarColumna('ventas', 'presupuesto_id', 'INTEGER');
    crearIndice('ix_venta_pagos_ref', 'venta_pagos', 'ref_id');

    ajustePorDefecto('facturacion', { modo: 'preguntar' });

    // cliente is required as text while cliente_id is optional, so a deposit can be taken from
    // someone who has no customer record.
    crearTabla(
      'senas',
      `id INTEGER PRIMARY KEY,
       cliente_id INTEGER REFERENCES clientes (id),
       cliente TEXT NOT NULL,
       telefono TEXT,
       fecha TEXT NOT NULL,
       vence TEXT NOT NULL,
       total_centavos INTEGER NOT NULL,
       estado TEXT NOT NULL DEFAULT 'apartada',
       venta_id INTEGER REFERENCES ventas (id),
       cerrada TEXT,
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id)`,
    );
    crearIndice('ix_senas_estado', 'senas', 'estado, vence');
    crearIndice('ix_senas_venta', 'senas', 'venta_id');

    crearTabla(
      'sena_items',
      `id INTEGER PRIMARY KEY,
       sena_id INTEGER NOT NULL REFERENCES senas (id),
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       nombre TEXT NOT NULL,
       cantidad REAL NOT NULL,
       precio_centavos INTEGER NOT NULL`,
    );
    crearIndice('ix_sena_items_sena', 'sena_items', 'sena_id');

    // The issued amount and the balance are separate columns, so partial use lowers saldo_centavos
    // and leaves importe_centavos as issued: 500000 with 200000 spent leaves a balance of 300000.
    crearTabla(
      'vales',
      `id INTEGER PRIMARY KEY,
       codigo TEXT NOT NULL,
       tipo TEXT NOT NULL,
       importe_centavos INTEGER NOT NULL,
       saldo_centavos INTEGER NOT NULL,
       cliente TEXT,
       emitido TEXT NOT NULL,
       vence TEXT,
       venta_id INTEGER REFERENCES ventas (id),
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ux_vales_codigo', 'vales', 'codigo', true);

    agregarColumna('cajas', 'dejado_centavos', 'INTEGER');
    agregarColumna('cajas', 'recibido_centavos', 'INTEGER');

    crearTabla(
      'presupuestos',
      `id INTEGER PRIMARY KEY,
       numero INTEGER NOT NULL,
       fecha TEXT NOT NULL,
       vence TEXT NOT NULL,
       cliente_id INTEGER REFERENCES clientes (id),
       cliente TEXT,
       telefono TEXT,
       lista_id INTEGER,
       descuento_centavos INTEGER NOT NULL DEFAULT 0,
       total_centavos INTEGER NOT NULL,
       estado TEXT NOT NULL DEFAULT 'abierto',
       venta_id INTEGER REFERENCES ventas (id),
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_presupuestos_numero', 'presupuestos', 'numero');
    crearIndice('ix_presupuestos_cliente', 'presupuestos', 'cliente_id');
    crearIndice('ix_presupuestos_venta', 'presupuestos', 'venta_id');

    // Lines hold their own name and price, so a quote keeps its figures when catalogue prices
    // move.
    crearTabla(
      'presupuesto_items',
      `id INTEGER PRIMARY KEY,
       presupuesto_id INTEGER NOT NULL REFERENCES presupuestos (id),
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       nombre TEXT NOT NULL,
       cantidad REAL NOT NULL,
       precio_centavos INTEGER NOT NULL,
       descuento_centavos INTEGER NOT NULL DEFAULT 0`,
    );
    crearIndice('ix_presupuesto_items_presupuesto', 'presupuesto_items', 'presupuesto_id');

    ajustePorDefecto('recargas', {
      empresas: ['Claro', 'Personal', 'Movistar', 'Tuenti', 'SUBE', 'DirecTV', 'Luz', 'Gas', 'Agua'],
      comision: 0,
    });
  },
};

/** The variants that the till has offered until now as quick keys, in the order in which it showed them. */
function teclasRapidas(db: Base): number[] {
  // Grouping by product gives one key each, and MIN picks its oldest active variant by id. With
  // "Yerba" (variant 4) and "agua" (variants 12 and 15) the result is [12, 4]: NOCASE puts "agua"
  // first, where a plain comparison would put the capital Y first. Equal names fall back to the
  // product id, which keeps the order stable. Flagged products without an active variant drop out
  // through the join and filter.
  return columna<number>(
    db,
    sql`SELECT MIN(v.id)
        FROM productos p JOIN variantes v ON v.producto_id = p.id
        WHERE p.activo = 1 AND p.tecla_rapida = 1 AND v.activo = 1
        GROUP BY p.id
        ORDER BY p.nombre COLLATE NOCASE, p.id`,
  );
}
