import type { RequestHandler } from 'express';
import type { Base } from '../db/conexion.ts';
import { estaRestaurando } from '../lib/nucleo/restaurando.ts';

/** Lets a connected register tell this 503 from any other. */
export const ENCABEZADO_RESTAURANDO = 'tvl-restaurando';

export function frenarSiRestaura(db: Base): RequestHandler {
  return (_p, res, seguir) => {
    if (!estaRestaurando(db)) {
      seguir();
      return;
    }
    res
      .status(503)
      .set(ENCABEZADO_RESTAURANDO, '1')
      .json({
        error: {
          mensaje: 'Torvelo está restaurando una copia de seguridad.',
          comoSeguir: 'Esperá unos segundos y probá de nuevo.',
        },
      });
  };
}
