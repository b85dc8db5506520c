import { registrarDeshacedor } from '../nucleo/auditoria.ts';
import { deshacerDescarte } from './descartar.ts';
import { deshacerFactura } from './facturas.ts';

export function registrarDeshacerArca(): void {
  registrarDeshacedor('comprobante', deshacerFactura);
  registrarDeshacedor('comprobante_descartado', deshacerDescarte);
}
