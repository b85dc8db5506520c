import type { RequestHandler } from 'express';
import type { Base } from '../db/conexion.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';
import { ErrorRestaurando, estaRestaurando, marcaDeRestauracion } from '../lib/nucleo/restaurando.ts';

/** Lets a connected register tell this 503 from any other. */
export const ENCABEZADO_RESTAURANDO = 'tvl-restaurando';

/** When it changes, a screen drops all that it had read: it may never have seen the 503. It sends the one it knows. */
export const ENCABEZADO_RESTAURADA = 'tvl-restaurada';

export function frenarSiRestaura(db: Base): RequestHandler {
  return (p, res, seguir) => {
    if (estaRestaurando(db)) throw new ErrorRestaurando();
    const marca = marcaDeRestauracion(db);
    if (!marca) return seguir();
    res.set(ENCABEZADO_RESTAURADA, marca);
    // What it asks for names the articles and the customers of other data.
    if (p.method !== 'GET' && (p.get(ENCABEZADO_RESTAURADA) ?? marca) !== marca) {
      throw new ErrorUsuario(
        'Se restauró una copia de seguridad.',
        'Actualizá la pantalla y hacelo de nuevo.',
        409,
      );
    }
    seguir();
  };
}
