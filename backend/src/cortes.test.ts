/*
 * Sells against a real service, kills it in mid-work six times over the same folder, and then
 * opens the database file directly. Three sellers run at once, so a kill finds requests of the
 * others under way. What the service confirmed is noted outside it, and at the end has to be in
 * the file with the same total.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { eleccion } from '#pruebas/azar.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { arrancar } from '#pruebas/servidor.ts';
import { desordenes } from '#pruebas/simulacion/orden.ts';
import { abrirBase } from './db/conexion.ts';
import { filas, sql } from './db/sql.ts';

test('killed in the middle of selling, again and again, the service keeps every sale it had confirmed', async () => {
  const carpeta = carpetaDePrueba();
  const uno = eleccion(26_12);
  // Number and total of each confirmed sale, kept across all the rounds.
  const confirmadas = new Map<number, number>();
  let token = '';

  for (let corte = 0; corte < 6; corte++) {
    const { pedir, matar } = await arrancar(carpeta);
    if (corte === 0) {
      const datos = { comercio: 'Kiosco Sur', rubro: 'kiosco', dueno: 'Ana Paz', pin: '4826' };
      token = (await pedir('/primera-configuracion', datos)).token;
      const articulo = { nombre: 'Alfajor', precioCentavos: 1000_00, stockInicial: 100 };
      await pedir('/productos', articulo, token);
    } else {
      // The folder already holds the shop from the first round, so a sign-in takes the place of
      // the setup.
      token = (await pedir('/ingresar', { usuarioId: 1, pin: '4826' })).token;
    }

    // At least 12 more sales per round, so six rounds give 72 or more, above the 50 asked for at
    // the end.
    const hasta = confirmadas.size + uno([12, 20, 33]);
    const cajero = async () => {
      for (let muerto = false; !muerto; ) {
        const items = [{ varianteId: 1, cantidad: uno([1, 2, 3]) }];
        // A request that fails gives undefined, which ends this seller's loop.
        const venta = await pedir('/ventas', { items }, token).catch(() => undefined);
        muerto = !venta;
        if (!venta) continue;
        confirmadas.set(venta.numero, venta.totalCentavos);
        // The others are in the middle of theirs.
        if (confirmadas.size === hasta) await matar();
        else if (uno([true, false, false, false])) {
          // The outcome doesn't matter here: if the service died, the next sale notices. The total
          // is still compared at the end, so annulling must leave it unchanged.
          await pedir(`/ventas/${venta.id}/anular`, {}, token).catch(() => undefined);
        }
      }
    };
    await Promise.all([cajero(), cajero(), cajero()]);
  }

  const db = abrirBase(join(carpeta, 'tvl.db'));
  try {
    const guardadas = filas<{ numero: number; total: number }>(
      db,
      sql`SELECT numero, total_centavos AS total FROM ventas`,
    );
    const porNumero = new Map(guardadas.map((v) => [v.numero, v.total]));
    expect(confirmadas.size).toBeGreaterThan(50);
    // Looks only from the confirmed side: a sale that was saved but whose answer got lost is
    // allowed.
    expect([...confirmadas].filter(([numero, total]) => porNumero.get(numero) !== total)).toEqual([]);
    expect(desordenes(db)).toEqual([]);
  } finally {
    db.close();
  }
});
