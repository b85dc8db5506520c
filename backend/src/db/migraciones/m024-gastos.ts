/*
 * Creates business expenses and their categories, offers a starting set of categories, and adds a
 * type and an expiry to supplier lists. The seeding runs once: it needs the category table in
 * place and must finish before the setting that marks it as offered is written.
 */
import type { Base } from '../conexion.ts';
import type { Migracion } from '../herramientas.ts';
import { dato, ejecutar, sql } from '../sql.ts';

export const m024: Migracion = {
  id: '024-gastos',
  descripcion: 'Gastos del negocio y presupuestos de proveedores',
  aplicar(db, { crearTabla, agregarColumna, crearIndice, ajustePorDefecto }) {
    crearTabla(
      'gasto_categorias',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       orden INTEGER NOT NULL DEFAULT 0,
       activa INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL`,
    );

    crearTabla(
      'gastos',
      `id INTEGER PRIMARY KEY,
       fecha TEXT NOT NULL,
       categoria_id INTEGER REFERENCES gasto_categorias (id),
       a_quien TEXT,
       cuit TEXT,
       detalle TEXT,
       comprobante TEXT,
       importe_centavos INTEGER NOT NULL,
       medio TEXT NOT NULL DEFAULT 'efectivo',
       caja_movimiento_id INTEGER REFERENCES caja_movimientos (id),
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_gastos_fecha', 'gastos', 'activo, fecha');

    // Must come before the next line; if the marker were stored first, the check inside would find
    // it and insert nothing.
    ofrecerCategoriasIniciales(db);
    ajustePorDefecto('gastos_categorias_iniciales', true);

    // Lists loaded earlier become 'lista' through the default.
    agregarColumna('proveedor_listas', 'tipo', "TEXT NOT NULL DEFAULT 'lista'");
    agregarColumna('proveedor_listas', 'vale_hasta', 'TEXT');
  },
};

/**
 * Position decides the display order, so moving an entry changes the orden it is inserted with.
 */
const CATEGORIAS_GASTO_INICIALES = [
  'Alquiler',
  'Luz',
  'Gas',
  'Agua',
  'Internet y teléfono',
  'Impuestos y tasas',
  'Sueldos',
  'Fletes',
  'Mantenimiento y limpieza',
  'Otros',
];

/**
 * Either the marker or any existing category stops the insert, so a user who deleted the initial
 * ones doesn't get them back.
 */
function ofrecerCategoriasIniciales(db: Base): void {
  const yaOfrecidas = dato(
    db,
    sql`SELECT 1 FROM ajustes WHERE clave = 'gastos_categorias_iniciales' UNION ALL SELECT 1 FROM gasto_categorias`,
  );
  if (yaOfrecidas) return;
  const ahora = new Date().toISOString();
  // entries() counts from 0, so Alquiler gets orden 1 and Otros gets 10.
  for (const [i, nombre] of CATEGORIAS_GASTO_INICIALES.entries()) {
    ejecutar(
      db,
      sql`INSERT INTO gasto_categorias (nombre, orden, creado) VALUES (${nombre}, ${i + 1}, ${ahora})`,
    );
  }
}
