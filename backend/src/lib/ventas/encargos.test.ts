/*
 * Checks that the deposit of an order matches what the till took for it and is never spent beyond
 * its amount. The first test runs 2000 random operations on a few orders and looks for mismatches
 * with descuadres after each one. The second follows a fixed sequence in which an order is deleted
 * and its sale annulled, restored and annulled again before the order comes back.
 */
import { expect, test } from 'vitest';
import { eleccion } from '#pruebas/azar.ts';
import { AUTOR, baseConDueno, producto, TODAS, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, filas, sql } from '../../db/sql.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { anularVenta } from './anular.ts';
import { borrarEncargo, cambiarEstadoEncargo, guardarEncargo, listarEncargos } from './encargos.ts';
import { registrarVenta } from './registrar.ts';

test('whatever happens to orders and their sales, no peso of a deposit is lost or pays twice', () => {
  const db = baseConDueno();
  const canilla = unica(producto(db, 'Canilla', { precioCentavos: 1000, stockInicial: 5 }));
  // A fixed seed makes the choices repeat from run to run, so a failing sequence can be
  // reproduced.
  const uno = eleccion(20_260_331);
  let conSena = 0;

  const pasos = {
    anotar() {
      // Few of them, so that much happens to each.
      if (listarEncargos(db).length >= 3) return;
      // The item costs 1000, so the deposits cover none, half, all and more than its price.
      const datos = { cliente: 'Ana Paz', descripcion: 'Canilla', sena_centavos: uno([0, 500, 1000, 1500]) };
      guardarEncargo(db, null, datos, AUTOR, TODAS);
    },
    cambiar() {
      const { id, senaCentavos } = uno(listarEncargos(db));
      // A change of notes must leave the deposit alone, while 300 more or less may fall below what
      // a sale already used.
      const datos = uno([{ notas: uno(['a', 'b']) }, { sena_centavos: senaCentavos + uno([-300, 300]) }]);
      guardarEncargo(db, id, datos, AUTOR, TODAS);
    },
    mover() {
      // Both lists are joined so that orders no longer in the default one can change state too.
      const { id } = uno([...listarEncargos(db), ...listarEncargos(db, false)]);
      cambiarEstadoEncargo(db, id, uno(['llego', 'avisado', 'entregado', 'cancelado']), AUTOR);
    },
    borrar() {
      borrarEncargo(db, uno(listarEncargos(db)).id, AUTOR);
    },
    vender() {
      const { id, senaDisponibleCentavos } = uno(listarEncargos(db));
      // The deposit used is capped at the price and cash pays the rest. Choosing 500 or 1000
      // whatever is available makes some sales ask for more than the order has.
      const sena = Math.min(1000, uno([senaDisponibleCentavos, 500, 1000]));
      const pagos = [
        { medio: 'sena_encargo', refId: id, importeCentavos: sena },
        { medio: 'efectivo', importeCentavos: 1000 - sena },
      ];
      const items = [{ varianteId: canilla, cantidad: 1 }];
      registrarVenta(db, { items, pagos }, AUTOR, { ventas: 'editar' }, TODAS);
      // Reached only when the sale was registered, since a refusal throws before it.
      conSena++;
    },
    anular() {
      anularVenta(
        db,
        uno(columna<number>(db, sql`SELECT id FROM ventas WHERE estado = 'cerrada'`)),
        '',
        AUTOR,
      );
    },
    deshacer() {
      // Picks among the 20 latest changes of one kind, leaving out those already undone and the
      // undo entries themselves.
      const cambios = sql`SELECT id FROM auditoria WHERE entidad = ${uno(['encargo', 'venta_anulada'])}
                          AND accion <> 'deshacer' AND deshecha_por IS NULL ORDER BY id DESC LIMIT 20`;
      deshacer(db, uno(columna<number>(db, cambios)), AUTOR);
    },
  };

  for (let i = 0; i < 2000; i++) {
    const paso = uno(Object.values(pasos));
    try {
      paso();
    } catch (error) {
      // A refusal meant for the user is a valid outcome of a random step; another kind of error
      // makes the test fail.
      if (!(error instanceof ErrorUsuario)) throw error;
    }
    // This runs after refused steps as well, so one that wrote something before throwing would
    // show up. Only sales still closed count as use of a deposit.
    expect(descuadres(db)).toEqual([]);
  }
  // Keeps the test from passing just because nearly all the sales were refused.
  expect(conSena).toBeGreaterThan(50);
});

test('a deleted order comes back with its deposit, also when its sale was annulled since', () => {
  const db = baseConDueno();
  const canilla = unica(producto(db, 'Canilla', { precioCentavos: 1000, stockInicial: 5 }));
  const datos = { cliente: 'Ana Paz', descripcion: 'Canilla', sena_centavos: 1000 };
  const { id } = guardarEncargo(db, null, datos, AUTOR, TODAS);
  const items = [{ varianteId: canilla, cantidad: 1 }];
  const pagos = [{ medio: 'sena_encargo', refId: id, importeCentavos: 1000 }];
  const venta = registrarVenta(db, { items, pagos }, AUTOR, { ventas: 'editar' }, TODAS);

  borrarEncargo(db, id, AUTOR);
  // The deletion's entry has to be kept now, because the annulments that follow become the latest
  // change.
  const borrado = ultimoCambio(db);
  anularVenta(db, venta.id, '', AUTOR);
  // Undoing the annulment makes the sale stand again while its order is still deleted; the next
  // line annuls it once more.
  deshacer(db, ultimoCambio(db), AUTOR);
  anularVenta(db, venta.id, '', AUTOR);
  deshacer(db, borrado, AUTOR);
  // The sale ends up annulled, so the order returns with all of its 1000 available, not with the
  // deposit as used when it was deleted.
  expect(listarEncargos(db, false)).toMatchObject([{ id, senaDisponibleCentavos: 1000 }]);
});

/** Orders whose deposit isn't what the till took for them, or that paid with more than that. */
const descuadres = (db: Base) =>
  filas(
    db,
    sql`SELECT e.id, e.sena_centavos, cobrado, usado
        FROM (SELECT e.id, e.sena_centavos,
                     (SELECT COALESCE(SUM(importe_centavos), 0) FROM cobros
                      WHERE tipo = 'sena_encargo' AND ref_id = e.id) AS cobrado,
                     (SELECT COALESCE(SUM(p.importe_centavos), 0)
                      FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
                      WHERE p.medio = 'sena_encargo' AND p.ref_id = e.id AND v.estado = 'cerrada') AS usado
              FROM encargos e) e
        WHERE sena_centavos <> cobrado OR usado > sena_centavos`,
  );
