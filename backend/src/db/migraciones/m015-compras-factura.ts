/*
 * Adds the invoice type and its amounts to purchases. Net and tax are kept apart for each rate.
 */
import type { Migracion } from '../herramientas.ts';

export const m015: Migracion = {
  id: '015-compras-factura',
  descripcion: 'Tipo de comprobante e importes de la factura en las compras',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('compras', 'comprobante_tipo', 'TEXT');
    // The zero default gives older purchases a value that adds up cleanly, while their
    // comprobante_tipo stays null.
    agregarColumna('compras', 'neto21_centavos', 'INTEGER NOT NULL DEFAULT 0');
    agregarColumna('compras', 'iva21_centavos', 'INTEGER NOT NULL DEFAULT 0');
    agregarColumna('compras', 'neto105_centavos', 'INTEGER NOT NULL DEFAULT 0');
    agregarColumna('compras', 'iva105_centavos', 'INTEGER NOT NULL DEFAULT 0');
    agregarColumna('compras', 'otros_impuestos_centavos', 'INTEGER NOT NULL DEFAULT 0');
    agregarColumna('compras', 'exento_centavos', 'INTEGER NOT NULL DEFAULT 0');
  },
};
