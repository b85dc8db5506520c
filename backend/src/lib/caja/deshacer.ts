/*
 * Registers how changes made at the till are undone, with the permission each needs, and lets
 * top-ups be given back. `senaDisponible` is handed in by the caller and passed on to
 * `deshacerCobro`, which uses it to refuse undoing a deposit already used.
 */
import { registrarVueltas } from '../nucleo/auditoria.ts';
import { edita, ve } from '../nucleo/derechos.ts';
import { deshacerApertura, deshacerMovimiento } from './caja.ts';
import { deshacerCobro, type SenaDisponible } from './cobros.ts';
import { deshacerCobroDevuelto, devuelveElCobro, registrarDevolvibles } from './devueltos.ts';

export function registrarDeshacerCaja(senaDisponible: SenaDisponible): void {
  // The keys match the `entidad` of the logged change, such as the 'cobro' that `cobrarRecarga`
  // writes.
  registrarVueltas({
    caja_apertura: [edita('caja'), 'quedan', deshacerApertura],
    caja_movimiento: [edita('caja'), 'quedan', deshacerMovimiento],
    cobro: [ve('ventas'), 'quedan', (db, cambio) => deshacerCobro(db, cambio, senaDisponible)],
    cobro_devuelto: [devuelveElCobro, 'quedan', deshacerCobroDevuelto],
  });
  registrarDevolvibles({
    recarga: { tipo: 'recarga', derecho: edita('ventas'), efecto: 'La recarga deja de contar.' },
  });
}
