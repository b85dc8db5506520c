import { texto } from '#shared/formato.ts';
import { REF_MAX } from '#shared/preventa.ts';
import type { Base } from '../../../db/conexion.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { ErrorRestaurando } from '../../nucleo/restaurando.ts';
import type { FilaUsuario } from '../../nucleo/usuarios.ts';

/** Whose phone a message came from, and which of the service's messages it is. */
export interface Remitente {
  vinculoId: number;
  persona: FilaUsuario;
  mensajeId: number;
}

/** How the shop knows again what a phone made. Without a reference of the phone's, the message stands for it. */
export function referenciaDe({ vinculoId, mensajeId }: Remitente, ref: unknown): string {
  return `${vinculoId}:${texto(ref).slice(0, REF_MAX) || `#${mensajeId}`}`;
}

/** Any other failure is ours, and must travel on for the message to come again. */
export function esRechazo(error: unknown): error is ErrorUsuario {
  return error instanceof ErrorUsuario && !(error instanceof ErrorRestaurando);
}

/** Nobody is there to read the refusal: the owner finds it in the activity list. */
export function anotarRechazo(
  db: Base,
  { persona }: { persona: Pick<FilaUsuario, 'nombre'> },
  que: 'pedido' | 'cliente',
  motivo: string,
): void {
  registrar(db, {
    usuarioId: null,
    accion: 'crear',
    entidad: `${que}_celular_rechazado`,
    descripcion: `No se pudo cargar un ${que} que mandó ${persona.nombre} desde el celular: ${motivo}`,
  });
}
