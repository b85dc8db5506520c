import type { VentaParaCargar } from '#servidor/red/terminal/tipos.ts';

export interface EnLaVenta {
  /** This register keeps it until it is registered, and only here does its id keep it from being registered twice. */
  deEstaCaja?: true;
  /** It takes the place of a sale made without connection that the main PC refused, and that came to `totalCentavos`. */
  deNuevo?: Pick<VentaParaCargar, 'fecha' | 'pagos' | 'faltantes' | 'papel'> & { totalCentavos: number };
}
