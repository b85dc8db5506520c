import type { ErrorRequestHandler, RequestHandler } from 'express';
import type { Base } from '../db/conexion.ts';
import { estaDanada, notarDano } from '../lib/nucleo/danos.ts';
import { esDano } from '../lib/nucleo/errores.ts';

/** Tells the screens of this PC that they must lead to the backups. */
const ENCABEZADO_DANOS = 'tvl-danos';

export function avisarDanos(db: Base): RequestHandler {
  return (_p, res, seguir) => {
    if (estaDanada(db)) res.set(ENCABEZADO_DANOS, '1');
    seguir();
  };
}

/** Before the errors are answered. */
export function notarDanos(db: Base): ErrorRequestHandler {
  return (error, _p, res, seguir) => {
    if (esDano(error)) {
      notarDano(db);
      if (!res.headersSent) res.set(ENCABEZADO_DANOS, '1');
    }
    seguir(error);
  };
}
