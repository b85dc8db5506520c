/*
 * Runs expenses and their categories against a test shop, from saving to undoing, and checks what
 * each step does to the till. The `tienda` helper wraps the shop with a default expense, 1000
 * centavos for electricity paid today, so that a test states just what differs. Movement ids tell
 * whether an old movement was brought back or a new one was made. Closing the shift is the turning
 * point in several tests: after it, the money counted must stay where it is.
 */
import { expect, test } from 'vitest';
import { AUTOR } from '#pruebas/catalogo.ts';
import { tiendaQueCompra } from '#pruebas/compras.ts';
import { rechazo } from '#pruebas/ventas.ts';
import { dentroDe } from '#shared/formato.ts';
import { filas, sql } from '../../../db/sql.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { cambiarCategoria, crearCategoria, listarCategorias } from './categorias.ts';
import { cambiarGasto, crearGasto, quitarGasto } from './guardar.ts';
import { listarGastos, obtenerGasto, periodo, resumenGastos } from './lista.ts';

const LUZ = 2;
const CAJA_CERRADA = '(la caja de ese gasto ya se cerró: el movimiento de caja quedó como estaba)';

function tienda() {
  const t = tiendaQueCompra();
  // No `medio` is given, and `validar` reads that as cash, so the default expense leaves the till.
  const luz = (datos: Campos) => ({ fecha: dentroDe(0), importeCentavos: 1000, categoriaId: LUZ, ...datos });
  return {
    ...t,
    anotar: (datos: Campos = {}) => crearGasto(t.db, luz(datos), AUTOR),
    /** Changes the first expense, and gives the id of the change. */
    cambiar(datos: Campos) {
      // The whole expense is sent again, so `cambiar({})` goes back to the defaults rather than
      // changing nothing.
      cambiarGasto(t.db, 1, luz(datos), AUTOR);
      return t.ultimoCambio();
    },
    /** The till's movements in force: id, amount and reason. */
    salidas: () =>
      filas<object>(
        t.db,
        sql`SELECT id, importe_centavos, motivo FROM caja_movimientos WHERE activo = 1`,
      ).map(Object.values),
  };
}

// Cash with today's date, or `medio` values that fall back to it, is what leaves the till; another
// date or a transfer doesn't.
test.each([
  [{ detalle: 'Factura de marzo' }, true],
  [{ medio: 'debito' }, true],
  [{ medio: 'transferencia' }, false],
  [{ fecha: dentroDe(-1) }, false],
])('an expense with %j leaves the till: %s', (datos, sale) => {
  const t = tienda();
  expect([t.anotar(datos).enCaja, t.enCaja()]).toEqual([sale, sale ? -1000 : 0]);
  // Undoing a creation switches off both the expense and its movement, so the expense can no
  // longer be found.
  t.deshacer(t.ultimoCambio());
  expect([t.salidas(), rechazo(() => obtenerGasto(t.db, 1))]).toEqual([
    [],
    expect.stringContaining('ese gasto'),
  ]);
});

// The last row has a category that doesn't exist and a blank detail, so nothing says what was
// paid.
test.each([
  [{ fecha: '2026-02-30' }, 'Elegí la fecha del gasto.'],
  [{ fecha: dentroDe(1) }, 'La fecha no puede ser más adelante que hoy.'],
  [{ importeCentavos: 0.4 }, 'Escribí el importe.'],
  [{ importeCentavos: [] }, 'Escribí el importe.'],
  [{ importeCentavos: 100_000_000_001 }, 'El importe es demasiado grande. Revisalo.'],
  [{ cuit: '30-71234567-8' }, 'Revisá el CUIT. Son 11 números, por ejemplo 30-71234567-1.'],
  [{ categoriaId: 99, detalle: ' ' }, 'Elegí la categoría o escribí qué se pagó.'],
])('an expense with %j is refused', (datos, mensaje) => {
  expect(rechazo(() => tienda().anotar(datos))).toContain(mensaje);
});

test('the movement follows its expense while the shift is open, and never after', () => {
  const t = tienda();
  expect(t.anotar({ aQuien: 'Cooperativa', detalle: 'Marzo', cuit: '30 71234567 1' }).cuit).toBe(
    '30-71234567-1',
  );
  expect(t.ultimaActividad()).toBe(
    'Anotó un gasto de $ 10,00 de luz (Cooperativa), pagado con plata de la caja',
  );
  // Without `aQuien` the reason falls back to the detail. Undoing brings back 1000 and
  // "Cooperativa", which goes before "Marzo".
  const subio = t.cambiar({ importeCentavos: 1500, detalle: 'Marzo' });
  expect(t.salidas()).toEqual([[1, 1500, 'Gasto: Luz: Marzo']]);
  t.deshacer(subio);
  expect(t.salidas()).toEqual([[1, 1000, 'Gasto: Luz: Cooperativa']]);

  // Moving it to yesterday switches movement 1 off. Going back to today makes movement 2 instead
  // of reviving the first.
  t.cambiar({ fecha: dentroDe(-1) });
  expect(t.salidas()).toEqual([]);
  // Put right, it is paid from today's till again.
  t.cambiar({});
  expect(t.salidas()).toEqual([[2, 1000, 'Gasto: Luz']]);
  // Paying by card switches movement 2 off, and cash again makes movement 3, the one that the
  // closed shift counts.
  t.cambiar({ medio: 'tarjeta' });
  t.cambiar({});
  t.cerrarLaCaja();
  // Amount, way of paying and date are each tried alone, since any of them would alter a counted
  // till.
  for (const datos of [{ importeCentavos: 1 }, { medio: 'otro' }, { fecha: dentroDe(-1) }]) {
    expect(rechazo(() => t.cambiar(datos))).toContain('Ese gasto salió de una caja que ya se cerró.');
  }
  // The detail may still change, but the movement keeps its old reason, as the last check shows.
  t.cambiar({ detalle: 'Abril' });
  expect(quitarGasto(t.db, 1, AUTOR)).toEqual({ cajaCerrada: true });
  expect(t.deshacer(t.ultimoCambio())).toBe(
    `Deshizo: Quitó el gasto de $ 10,00 de luz (Abril) ${CAJA_CERRADA}`,
  );
  // Removing the expense left movement 3 in force, so undoing the removal finds it still linked.
  expect([obtenerGasto(t.db, 1).enCaja, t.salidas()]).toEqual([true, [[3, 1000, 'Gasto: Luz']]]);
});

test.each([
  [false, 1],
  [true, 2],
])('an old undo never leaves two movements in force (shift closed: %s)', (cerrar, queda) => {
  const t = tienda();
  t.anotar();
  // Card switches movement 1 off, and cash again makes movement 2. The log entry of the first
  // change still holds movement 1 as in force.
  const aTarjeta = t.cambiar({ medio: 'tarjeta' });
  const aEfectivo = t.cambiar({});
  if (cerrar) t.cerrarLaCaja();
  // With the shift open, the undo swaps movement 2 for movement 1. Once it is closed, movement 2
  // was counted, so it stays and the undo says so.
  expect(t.deshacer(aTarjeta).endsWith(CAJA_CERRADA)).toBe(cerrar);
  expect([t.salidas().map(([id]) => id), obtenerGasto(t.db, 1).enCaja]).toEqual([[queda], true]);

  // This brings back the card payment. In an open shift its movement goes off and a new cash
  // change makes one; in a closed shift the counted one stays linked, so that change is refused.
  t.deshacer(aEfectivo);
  if (!cerrar) t.cambiar({});
  else expect(rechazo(() => t.cambiar({}))).toContain('ya se cerró');
  expect(t.salidas()).toHaveLength(1);
});

test('a period leaves out its last day, and is summed by category', () => {
  const { db, anotar } = tienda();
  anotar({ fecha: '2026-03-01' });
  // Category 0 matches no row, so the expense is kept without one, on the strength of `aQuien`.
  anotar({ fecha: '2026-03-30', categoriaId: 0, aQuien: 'Fletero', importeCentavos: 5000 });
  anotar({ fecha: '2026-03-31' });
  anotar();
  // 23:00 local time on the 1st may already be the 2nd in the ISO text, as it is at UTC-3; the
  // period must still start on the local day.
  const marzo = periodo({ desde: new Date(2026, 2, 1, 23).toISOString(), hasta: '2026-03-31' });
  const ids = (categoriaId?: string) => listarGastos(db, marzo, categoriaId).map((g) => g.id);
  // "x" is no number and asks for all, "" counts as 0 and asks for those without a category, and
  // "2" asks for that one.
  expect([ids(), ids('x'), ids(''), ids('2')]).toEqual([[2, 1], [2, 1], [2], [1]]);
  expect(resumenGastos(db, marzo)).toMatchObject({
    totalCentavos: 6000,
    porCategoria: [
      { categoriaId: null, nombre: 'Sin categoría', totalCentavos: 5000, cantidad: 1 },
      { nombre: 'Luz', totalCentavos: 1000 },
    ],
  });
  // "ayer" can't be read as a date, so the period falls back to this month, which holds today's
  // expense, number 4.
  expect(listarGastos(db, periodo({ desde: 'ayer' })).map((g) => g.id)).toContain(4);
});

test('categories go out of use and come back, and are never two of a name', () => {
  const { db, anotar, ...t } = tienda();
  const crear = (nombre: string) => crearCategoria(db, { nombre }, AUTOR);
  expect(rechazo(() => crear('luz'))).toBe('Ya tenés la categoría "Luz".');
  expect(rechazo(() => cambiarCategoria(db, 1, { nombre: 'LUZ' }, AUTOR))).toBe(
    'Ya tenés la categoría "LUZ".',
  );
  // Outer and doubled spaces go, and the first letter is raised.
  expect(crear(' seguro  del local')).toEqual({ id: 11, nombre: 'Seguro del local', activa: true, usos: 0 });
  cambiarCategoria(db, 11, { nombre: 'Seguros' }, AUTOR);
  expect(t.deshacer(t.ultimoCambio())).toBe(
    'Deshizo: Cambió la categoría de gastos "Seguro del local" por "Seguros"',
  );

  cambiarCategoria(db, LUZ, { activa: false }, AUTOR);
  // An expense may still be given a category that is out of use.
  expect([t.ultimaActividad(), anotar().categoria]).toEqual(['Sacó la categoría de gastos "Luz"', 'Luz']);
  expect(crear('LUZ')).toEqual({ id: LUZ, nombre: 'Luz', activa: true, usos: 1 });
  // Undoing the return puts it out of use again, and the expense keeps it. It then shows up just
  // in the full list, after those in use.
  t.deshacer(t.ultimoCambio());
  expect(listarCategorias(db).at(-1)?.nombre).toBe('Seguro del local');
  expect(listarCategorias(db, true).at(-1)).toMatchObject({ nombre: 'Luz', activa: false });
});
