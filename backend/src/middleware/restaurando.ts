import type { RequestHandler } from 'express';
import type { Base } from '../db/conexion.ts';
import { ErrorRestaurando, estaRestaurando, marcaDeRestauracion } from '../lib/nucleo/restaurando.ts';

/** Lets a connected register tell this 503 from any other. */
export const ENCABEZADO_RESTAURANDO = 'tvl-restaurando';

/** When it changes, a screen drops all that it had read: it may never have seen the 503. */
const ENCABEZADO_RESTAURADA = 'tvl-restaurada';

export function frenarSiRestaura(db: Base): RequestHandler {
  return (_p, res, seguir) => {
    if (estaRestaurando(db)) throw new ErrorRestaurando();
    const marca = marcaDeRestauracion(db);
    if (marca) res.set(ENCABEZADO_RESTAURADA, marca);
    seguir();
  };
}
