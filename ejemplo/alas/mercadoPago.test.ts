/*
 * Fills a whole kiosk up to a given hour and checks what its linked charges leave behind: their
 * kinds and states, no sale past the end, and the till open or closed as expected.
 */
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { desordenes } from '#pruebas/simulacion/orden.ts';
import { columna, sql } from '#servidor/db/sql.ts';
import { cajaAbierta } from '#servidor/lib/caja/caja.ts';
import { llenarEjemplo } from '../index.ts';

// At 18 the till should still be open; at 23 it should have been closed again.
test.each([
  [18, true],
  [23, false],
])(
  'the kiosk at %i has QR and Point sales and a refund, and its till is as it was',
  async (hora, abierta) => {
    const db = baseDePrueba();
    const hasta = new Date(2026, 11, 3, hora);
    await llenarEjemplo(db, { rubro: 'kiosco', productos: 30, ventas: 90, hasta }).terminar();
    const usados = sql`SELECT DISTINCT tipo || ' ' || estado FROM mp_cobros WHERE venta_id IS NOT NULL ORDER BY 1`;
    expect(columna(db, usados)).toEqual(['point pagado', 'qr devuelto', 'qr pagado']);
    expect(columna(db, sql`SELECT id FROM ventas WHERE fecha > ${hasta.toISOString()}`)).toEqual([]);
    expect(Boolean(cajaAbierta(db))).toBe(abierta);
    expect(desordenes(db)).toEqual([]);
  },
);
