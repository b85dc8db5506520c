/*
 * Describes the bicycle trade of a simulated shop: random actions on the shop's own instalment
 * plans, bike modes and frame numbers, extra ways to pay for a sale, and the rules that must hold
 * afterwards. The actions draw their arguments through `uno` and change the database through the
 * server's own functions. Sales paid with a plan or a used bike leave the rows that the other
 * actions and the rules work on. The SQL under `invariantes` selects the rows that break a rule,
 * so an empty result means that it holds.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { sql } from '#servidor/db/sql.ts';
import { guardarModoBici } from '#servidor/lib/oficios/bicis/modo.ts';
import { guardarCuadro } from '#servidor/lib/oficios/bicis/vendidas.ts';
import { cobrarCuotasPropias, deshacerCobroCuotas } from '#servidor/lib/oficios/cuotasPropias/cobros.ts';
import { obtenerPlanPropio } from '#servidor/lib/oficios/cuotasPropias/planes.ts';
import { dentroDe } from '#shared/formato.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import type { Ala, Tienda } from '../ala.ts';
import { clientes, importe, medio, productos, ultimos } from '../elegir.ts';
import { seDevolvio, usadoEn } from '../usado.ts';

/**
 * Paying and undoing draw from this same query, so an undo can land on a plan that an earlier step
 * paid.
 */
const planes = (db: Base) => ultimos(db, sql`cuotas_planes`, 4);

function cobrar({ db, uno }: Tienda, id: number): void {
  const { saldoCentavos, cuotaCentavos } = obtenerPlanPropio(db, id);
  // With 30 000 owed in instalments of 10 000 the choices are 30 000, 10 000 twice, a random
  // amount and 0, so a plan may be settled, paid by the instalment, paid in part or asked for
  // nothing.
  const importeCentavos = uno([saldoCentavos, cuotaCentavos, cuotaCentavos, importe(uno), 0]);
  // The late charge goes beside the amount, not inside it: 10 000 with 150 must stand in the till
  // as 10 150, as a rule below checks.
  cobrarCuotasPropias(
    db,
    id,
    { importeCentavos, moraCentavos: uno([0, 150]), medio: medio(uno) },
    AUTOR,
    TODAS,
  );
}

export const BICIS: Ala = {
  pasos: [
    {
      nombre: 'marcar una bici',
      peso: 1,
      hacer: ({ db, uno }) => guardarModoBici(db, uno(productos(db)), uno(['si', 'cuadro', null]), AUTOR),
    },
    {
      nombre: 'anotar un número de cuadro',
      peso: 1,
      hacer: ({ db, uno }) =>
        guardarCuadro(db, uno(ultimos(db, sql`bicis_vendidas`)), uno(['ab 1', '']), AUTOR),
    },
    { nombre: 'cobrar cuotas propias', peso: 2, hacer: (t) => cobrar(t, t.uno(planes(t.db))) },
    {
      nombre: 'deshacer un cobro de cuotas propias',
      peso: 2,
      hacer: ({ db, uno }) => deshacerCobroCuotas(db, uno(planes(db)), AUTOR),
    },
    {
      nombre: 'cobrar cuotas propias y deshacerlo',
      peso: 1,
      hacer(t) {
        // Drawn once and outside both closures, or the undo could pick another plan than the one
        // that was paid.
        const id = t.uno(planes(t.db));
        t.idaYVuelta(
          () => cobrar(t, id),
          () => deshacerCobroCuotas(t.db, id, AUTOR),
        );
      },
    },
  ],

  enLaVenta: {
    pagos: [
      {
        peso: 1,
        elegir: ({ uno }) => ({ medio: 'usado', usado: { descripcion: uno(['Playera', 'De ruta']) } }),
      },
      {
        peso: 1,
        // Three instalments rarely divide evenly: 10 000 gives 3 333 each with 1 centavo over, and
        // a rule below wants the instalments to add up to the plan's total all the same.
        elegir: ({ db, uno }) => ({
          medio: 'plan',
          refId: uno(clientes(db)),
          plan: {
            cuotas: uno([1, 3, 24]),
            frecuencia: uno(['mensual', 'semanal']),
            primerVencimiento: dentroDe(7),
            interesMensual: uno([0, 4.35]),
          },
        }),
      },
    ],
  },

  hay: {
    'cuotas propias': sql`
      SELECT plan_id AS id, SUM(importe_centavos - pagado_centavos) AS cuanto FROM cuotas_plan_cuotas
      WHERE plan_id IN (SELECT id FROM cuotas_planes WHERE estado = 'vigente') GROUP BY plan_id`,
  },

  invariantes: {
    'las cuotas de un plan propio suman su total, y lo pagado son sus cobros': sql`
      SELECT p.id FROM cuotas_planes p JOIN cuotas_plan_cuotas k ON k.plan_id = p.id GROUP BY p.id
      HAVING SUM(k.importe_centavos) <> p.total_centavos OR MAX(k.pagado_centavos > k.importe_centavos)
          OR SUM(k.pagado_centavos) <> (
            SELECT TOTAL(importe_centavos) FROM cuotas_pagos WHERE plan_id = p.id AND activo = 1)
          OR (SUM(k.pagado_centavos) = p.total_centavos) <> (p.estado = 'pagado')
          OR (p.estado = 'anulado' AND SUM(k.pagado_centavos) > 0)`,
    'cada cobro de cuotas propias está en la caja': sql`
      SELECT p.id FROM cuotas_pagos p LEFT JOIN cobros c ON c.id = p.cobro_id
      WHERE p.venta_id IS NULL AND ((c.activo AND NOT ${seDevolvio(sql`c.id`)}) IS NOT p.activo OR c.importe_centavos <> p.importe_centavos + p.mora_centavos)`,
    'un plan propio y una bici usada valen lo que pagaron de una venta que vale': sql`
      SELECT 'plan', id FROM cuotas_planes c
      WHERE capital_centavos * (estado <> 'anulado') <> ${usadoEn('plan', sql`c.id`, sql`AND p.importe_centavos > 0`)}
      UNION ALL
      SELECT 'usada', id FROM bicis_usadas u WHERE valor_centavos * activo <> ${usadoEn('usado', sql`u.id`)}`,
    'una bici figura vendida mientras vale su venta': sql`
      SELECT b.id FROM bicis_vendidas b JOIN ventas v ON v.id = b.venta_id WHERE b.activo <> (v.estado = 'cerrada')`,
  },
};
