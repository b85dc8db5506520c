import { registrarVueltas } from '../nucleo/auditoria.ts';
import { edita, ve } from '../nucleo/derechos.ts';
import { deshacerApertura, deshacerMovimiento } from './caja.ts';
import { deshacerCobro, type SenaDisponible } from './cobros.ts';

export function registrarDeshacerCaja(senaDisponible: SenaDisponible): void {
  registrarVueltas({
    caja_apertura: [edita('caja'), 'quedan', deshacerApertura],
    caja_movimiento: [edita('caja'), 'quedan', deshacerMovimiento],
    cobro: [ve('ventas'), 'quedan', (db, cambio) => deshacerCobro(db, cambio, senaDisponible)],
  });
}
