import { randomUUID } from 'node:crypto';
import type { Base } from '../../../db/conexion.ts';
import type { ErrorUsuario } from '../../nucleo/errores.ts';
import { vigilarBase } from '../../nucleo/restaurando.ts';

/** Files that were read and wait, in memory only, while somebody looks them over. A restore ends them. */
export class Retenidos<Cosa> {
  private readonly guardados = new Map<
    unknown,
    { cosa: Cosa & { id: string }; vence: number; vigente(): boolean }
  >();
  private readonly vidaMs: number;
  private readonly perdido: () => ErrorUsuario;

  constructor(minutos: number, perdido: () => ErrorUsuario) {
    this.vidaMs = minutos * 60_000;
    this.perdido = perdido;
  }

  /** Under a new id. */
  guardar(db: Base, nueva: Cosa): Cosa & { id: string } {
    this.limpiarViejos();
    const cosa = { ...nueva, id: randomUUID() };
    this.guardados.set(cosa.id, { cosa, vence: Date.now() + this.vidaMs, vigente: vigilarBase(db) });
    return cosa;
  }

  /** Also one whose time is up, as long as nothing has dropped it. */
  buscar(id: unknown): (Cosa & { id: string }) | undefined {
    const guardado = this.guardados.get(id);
    return guardado?.vigente() ? guardado.cosa : undefined;
  }

  obtener(id: unknown): Cosa & { id: string } {
    this.limpiarViejos();
    const cosa = this.buscar(id);
    if (!cosa) throw this.perdido();
    return cosa;
  }

  /** Obtains it, and starts its time again. */
  renovar(id: unknown): Cosa & { id: string } {
    const cosa = this.obtener(id);
    const guardado = this.guardados.get(id);
    if (guardado) guardado.vence = Date.now() + this.vidaMs;
    return cosa;
  }

  soltar(id: string): void {
    this.guardados.delete(id);
  }

  private limpiarViejos(): void {
    const ahora = Date.now();
    for (const [id, { vence }] of this.guardados) if (vence < ahora) this.guardados.delete(id);
  }
}
