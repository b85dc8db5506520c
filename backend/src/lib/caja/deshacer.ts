import { registrarDeshacedor } from '../nucleo/auditoria.ts';
import { deshacerMovimiento } from './caja.ts';
import { deshacerCobro, type SenaDisponible } from './cobros.ts';

export function registrarDeshacerCaja(senaDisponible: SenaDisponible): void {
  registrarDeshacedor('caja_movimiento', deshacerMovimiento);
  registrarDeshacedor('cobro', (db, cambio) => deshacerCobro(db, cambio, senaDisponible));
}
