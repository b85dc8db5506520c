/*
 * Links each sale to a seller and stores commission and target per user.
 */
import type { Migracion } from '../herramientas.ts';

export const m017: Migracion = {
  id: '017-vendedores',
  descripcion: 'Vendedor de cada venta, comisión y objetivo por empleado',
  aplicar(_db, { crearTabla, agregarColumna }) {
    // Nullable, so sales already stored remain valid with no seller.
    agregarColumna('ventas', 'vendedor_id', 'INTEGER REFERENCES usuarios (id)');

    // The user id is the primary key, which limits each user to one row.
    crearTabla(
      'usuario_metas',
      `usuario_id INTEGER PRIMARY KEY REFERENCES usuarios (id),
       comision_porcentaje REAL NOT NULL DEFAULT 0,
       objetivo_centavos INTEGER NOT NULL DEFAULT 0,
       actualizado TEXT NOT NULL`,
    );
  },
};
