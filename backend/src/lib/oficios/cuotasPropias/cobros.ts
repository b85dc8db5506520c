import { queSePago } from '#shared/bicis.ts';
import { formatearImporte } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, ejecutar, sql, transaccion } from '../../../db/sql.ts';
import { activarCobro, registrarCobro, validarCobro } from '../../caja/cobros.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { type Campos, enteroDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { type EstadoPlanPropio, type Imputacion, obtenerPlanPropio, type PlanPropio } from './planes.ts';

/** `datos` is {importeCentavos, moraCentavos, medio}. The amount goes to the oldest instalments; late interest to none. */
export function cobrarCuotasPropias(
  db: Base,
  id: number,
  datos: Campos,
  usuarioId: number,
  funciones: ReadonlySet<Funcion>,
): PlanPropio {
  return transaccion(db, () => {
    const plan = obtenerPlanPropio(db, id);
    if (plan.estado !== 'vigente') {
      throw new ErrorUsuario(
        plan.estado === 'pagado' ? 'Ese plan ya está pagado.' : 'Ese plan está anulado.',
      );
    }
    const { importe, mora } = leerImportes(plan, datos);
    const cobro = validarCobro(db, funciones, datos.medio, importe + mora);

    const aCuotas = imputar(plan, importe);
    sumarPagado(db, id, aCuotas, 1);
    const concepto = `${plan.cliente}: ${queSePago(aCuotas)} del plan N.º ${plan.numero}`;
    const ganancia = mora + Math.round((importe * plan.interesCentavos) / plan.totalCentavos);
    const cobroId = registrarCobro(db, { tipo: 'cuota', refId: id, concepto, ...cobro, ganancia }, usuarioId);
    ejecutar(
      db,
      sql`INSERT INTO cuotas_pagos
            (plan_id, fecha, medio, importe_centavos, mora_centavos, mora_propuesta_centavos, a_cuotas, cobro_id,
             usuario_id)
          VALUES (${id}, ${new Date().toISOString()}, ${cobro.medio}, ${importe}, ${mora}, ${plan.moraCentavos},
                  ${JSON.stringify(aCuotas)}, ${cobroId}, ${usuarioId})`,
    );
    if (importe === plan.saldoCentavos) pasarA(db, id, 'pagado');
    anotar(db, plan, usuarioId, 'crear', `Cobró ${formatearImporte(cobro.importe)}`);
    return obtenerPlanPropio(db, id);
  });
}

/** The newest one, while its shift is open. This is the only way back: the activity list doesn't offer it. */
export function deshacerCobroCuotas(db: Base, id: number, usuarioId: number): PlanPropio {
  return transaccion(db, () => {
    const plan = obtenerPlanPropio(db, id);
    const [pago] = plan.pagos;
    if (!pago) throw new ErrorUsuario('Ese plan no tiene cobros para deshacer.');
    const devolucion = plan.devoluciones.find((d) => d.fecha >= pago.fecha);
    if (devolucion) {
      throw new ErrorUsuario(
        'Después de ese cobro volvió mercadería, y se devolvió según lo que había pagado.',
        `Anulá primero la venta N.º ${devolucion.ventaNumero}.`,
      );
    }
    const cobroId = dato<number | null>(
      db,
      sql`UPDATE cuotas_pagos SET activo = 0 WHERE id = ${pago.id} RETURNING cobro_id`,
    );
    if (cobroId) activarCobro(db, cobroId, false);
    sumarPagado(db, id, pago.aCuotas, -1);
    if (plan.estado === 'pagado') pasarA(db, id, 'vigente');
    const cobrado = formatearImporte(pago.importeCentavos + pago.moraCentavos);
    anotar(db, plan, usuarioId, 'modificar', `Deshizo el cobro de ${cobrado}`);
    return obtenerPlanPropio(db, id);
  });
}

function leerImportes({ saldoCentavos, moraCentavos }: PlanPropio, datos: Campos) {
  const importe = enteroDe(datos.importeCentavos ?? 0);
  const mora = enteroDe(datos.moraCentavos ?? 0);
  if (!(importe >= 0 && mora >= 0 && importe + mora > 0)) throw new ErrorUsuario('Revisá el importe.');
  if (importe <= saldoCentavos) return { importe, mora };
  const conMora = moraCentavos === 0 ? '' : `, más ${formatearImporte(moraCentavos)} de interés por atraso`;
  throw new ErrorUsuario(
    'Es más de lo que debe.',
    `Le quedan ${formatearImporte(saldoCentavos)} del plan${conMora}.`,
  );
}

function imputar({ cuadro }: PlanPropio, importe: number): Imputacion[] {
  let queda = importe;
  return cuadro.flatMap(({ numero, saldoCentavos }) => {
    const importeCentavos = Math.min(queda, saldoCentavos);
    queda -= importeCentavos;
    return importeCentavos > 0 ? [{ numero, importeCentavos }] : [];
  });
}

export function sumarPagado(db: Base, planId: number, aCuotas: readonly Imputacion[], signo: 1 | -1): void {
  for (const { numero, importeCentavos } of aCuotas) {
    ejecutar(
      db,
      sql`UPDATE cuotas_plan_cuotas SET pagado_centavos = MAX(0, pagado_centavos + ${signo * importeCentavos})
          WHERE plan_id = ${planId} AND numero = ${numero}`,
    );
  }
}

export function pasarA(db: Base, id: number, estado: EstadoPlanPropio): void {
  ejecutar(
    db,
    sql`UPDATE cuotas_planes SET estado = ${estado}, actualizado = ${new Date().toISOString()} WHERE id = ${id}`,
  );
}

function anotar(
  db: Base,
  plan: PlanPropio,
  usuarioId: number,
  accion: 'crear' | 'modificar',
  que: string,
): void {
  const descripcion = `${que} del plan de cuotas N.º ${plan.numero} (${plan.cliente})`;
  registrar(db, { usuarioId, accion, entidad: 'cuotas_cobro', entidadId: plan.id, descripcion });
}
