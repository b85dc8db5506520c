import type { VentaParaCargar } from '#servidor/red/terminal/tipos.ts';

export interface EnLaVenta {
  /** It takes the place of a sale made without connection that the main PC refused. */
  deNuevo?: Pick<VentaParaCargar, 'fecha' | 'pagos' | 'faltan'>;
}
