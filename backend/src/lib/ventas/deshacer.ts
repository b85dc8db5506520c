/*
 * Tells the audit module how changes made in sales are undone: which right each asks for and, in
 * most entries, which function puts the change back. It also hands the till the returnable entries
 * for vouchers, reservations and orders. Nothing is registered on import; registrarDeshacerVentas
 * has to be called for it.
 */
import { dato, sql } from '../../db/sql.ts';
import { registrarDevolvibles } from '../caja/devueltos.ts';
import { type Derecho, registrarVueltas, siNoCambio } from '../nucleo/auditoria.ts';
import { edita, ve } from '../nucleo/derechos.ts';
import { deshacerVentaAnulada } from './anular.ts';
import { ENTIDAD_ENCARGO, SENA_DE_ENCARGO } from './encargos.ts';
import { deshacerTeclas } from './mostrador.ts';
import { deshacerPresupuesto, deshacerPresupuestoAnulado } from './presupuestos.ts';
import { ENTIDAD_PROMOCION } from './promociones.ts';
import { deshacerPlazoSena, deshacerSena, deshacerSenaCancelada, SENA_DE_RESERVA } from './senas.ts';
import { deshacerVale, deshacerValeAnulado, VALE_VENDIDO } from './vales.ts';

export function registrarDeshacerVentas(): void {
  registrarDevolvibles({ vale: VALE_VENDIDO, reserva: SENA_DE_RESERVA, encargo: SENA_DE_ENCARGO });
  // The right comes first in each entry. emiteVales is a const declared below, so this can run
  // only once the module has finished loading.
  registrarVueltas({
    encargo: [edita('encargos'), ENTIDAD_ENCARGO],
    promocion: [edita('productos'), ENTIDAD_PROMOCION],
    venta_anulada: [edita('ventas'), 'quedan', deshacerVentaAnulada],
    teclas_rapidas: [edita('productos'), siNoCambio('La lista de teclas rápidas'), deshacerTeclas],
    presupuesto: [edita('presupuestos'), 'quedan', deshacerPresupuesto],
    presupuesto_anulado: [edita('presupuestos'), 'quedan', deshacerPresupuestoAnulado],
    sena: [ve('ventas'), 'quedan', deshacerSena],
    sena_plazo: [ve('ventas'), siNoCambio('El plazo de la reserva'), deshacerPlazoSena],
    sena_cancelada: [edita('ventas'), 'quedan', deshacerSenaCancelada],
    vale: [emiteVales, 'quedan', deshacerVale],
    vale_anulado: [edita('ventas'), 'quedan', deshacerValeAnulado],
  });
}

/** A gift card brings its money in; an exchange voucher gives the shop's away. */
const emiteVales: Derecho = (quien, cambio, db) => {
  // The type is read from the voucher's row when the undo is asked for: 'cambio' needs the right
  // to edit sales, another type only the right to see them.
  const tipo = dato(db, sql`SELECT tipo FROM vales WHERE id = ${cambio.entidadId}`);
  return (tipo === 'cambio' ? edita : ve)('ventas')(quien, cambio, db);
};
