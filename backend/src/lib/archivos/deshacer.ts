import { registrarEntidad } from '../nucleo/auditoria.ts';
import { ENTIDAD_ADJUNTO } from './adjuntos.ts';

export function registrarDeshacerArchivos(): void {
  registrarEntidad('adjunto', ENTIDAD_ADJUNTO);
}
