/*
 * Creates the table of electronic invoices, with the amounts, the receiver's data and the state of
 * each authorisation attempt in one row. It also adds the indexes that the invoice and sales
 * listings search by.
 */
import type { Migracion } from '../herramientas.ts';

export const m011: Migracion = {
  id: '011-facturas',
  descripcion: 'Comprobantes electrónicos de ARCA e índices del historial de ventas',
  aplicar(_db, { crearTabla, crearIndice }) {
    // A row can be stored before it has numero, cae or autorizado, all nullable. asociado_id
    // points back to this same table, so the related invoice must be inserted first.
    crearTabla(
      'comprobantes',
      `id INTEGER PRIMARY KEY,
       venta_id INTEGER REFERENCES ventas (id),
       clase TEXT NOT NULL,
       tipo INTEGER NOT NULL,
       punto_venta INTEGER NOT NULL,
       numero INTEGER,
       fecha TEXT,
       estado TEXT NOT NULL DEFAULT 'pendiente',
       cae TEXT,
       cae_vence TEXT,
       doc_tipo INTEGER NOT NULL DEFAULT 99,
       doc_nro TEXT NOT NULL DEFAULT '0',
       receptor_nombre TEXT,
       receptor_domicilio TEXT,
       condicion_iva_receptor INTEGER NOT NULL DEFAULT 5,
       neto_centavos INTEGER NOT NULL,
       iva_centavos INTEGER NOT NULL DEFAULT 0,
       total_centavos INTEGER NOT NULL,
       iva_detalle TEXT NOT NULL DEFAULT '[]',
       asociado_id INTEGER REFERENCES comprobantes (id),
       ambiente TEXT NOT NULL,
       numero_intentado INTEGER,
       intentos INTEGER NOT NULL DEFAULT 0,
       error TEXT,
       proximo_intento TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL,
       autorizado TEXT`,
    );
    crearIndice('ix_comprobantes_venta', 'comprobantes', 'venta_id');
    crearIndice('ix_comprobantes_estado', 'comprobantes', 'estado');
    crearIndice('ix_comprobantes_fecha', 'comprobantes', 'fecha');
    crearIndice('ix_comprobantes_asociado', 'comprobantes', 'asociado_id');
    // The final true requests uniqueness. Nulls don't collide in a unique index, so many rows may
    // wait without a number, and the same number may repeat under another ambiente.
    crearIndice('ux_comprobantes_numero', 'comprobantes', 'ambiente, tipo, punto_venta, numero', true);

    crearIndice('ix_ventas_numero', 'ventas', 'numero');
    crearIndice('ix_ventas_cliente', 'ventas', 'cliente_id');
  },
};
