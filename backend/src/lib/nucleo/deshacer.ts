import { registrarDeshacedor, registrarEntidad } from './auditoria.ts';
import { ENTIDAD_COMERCIO } from './comercio.ts';
import { deshacerFuncionesApagadas } from './funciones.ts';
import { ENTIDAD_USUARIO } from './usuarios.ts';

export function registrarDeshacerNucleo(): void {
  registrarEntidad('comercio', ENTIDAD_COMERCIO);
  registrarEntidad('usuario', ENTIDAD_USUARIO);
  registrarDeshacedor('funciones_apagadas', deshacerFuncionesApagadas);
}
