import type { ErrorRequestHandler, Request, Response } from 'express';
import type { Base } from '../db/conexion.ts';
import { CajaContada } from '../lib/caja/cobros.ts';
import { anotarErrorInterno, limpiarRuta } from '../lib/enLinea/reportesDeError.ts';
import { FalloDeTercero } from '../lib/enLinea/terceros.ts';
import { campos } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario, esDano, esDiscoLleno } from '../lib/nucleo/errores.ts';
import { DESDE_LA_RED } from '../lib/nucleo/peticion.ts';
import { registro } from '../lib/nucleo/registro.ts';
import { NadieEspera } from '../lib/nucleo/respiro.ts';
import { ErrorRestaurando } from '../lib/nucleo/restaurando.ts';
import { decirRechazo } from '../lib/nucleo/rubro.ts';
import { ENCABEZADO_RESTAURANDO } from './restaurando.ts';

/** In a shop that sells "artículos", no refusal speaks of "productos". */
export const decirRechazos =
  (db: Base): ErrorRequestHandler =>
  (error, _p, _res, seguir) =>
    seguir(error instanceof ErrorUsuario ? decirRechazo(db, error) : error);

/** The one place where a failure becomes an answer. */
export const manejarErrores: ErrorRequestHandler = (error, p, res, seguir) => {
  if (error instanceof NadieEspera) return;
  if (res.headersSent) {
    registro.error('La respuesta se cortó', error);
    seguir(error);
    return;
  }
  const { estado, message: mensaje, comoSeguir } = comoRechazo(error) ?? anotarFalla(error, p);
  if (error instanceof ErrorRestaurando) res.set(ENCABEZADO_RESTAURANDO, '1');
  // The screen offers to give that money back out of today's till.
  if (error instanceof CajaContada && error.cobroId) res.set('Tvl-Cobro', String(error.cobroId));
  olvidarArchivo(res, estado);
  // A 4xx says it by itself. Nobody can pay a charge that never left, for one.
  const sinEfecto = (error instanceof FalloDeTercero && estado >= 500 && !error.incierto) || undefined;
  res.status(estado).json({ error: { mensaje, comoSeguir, sinEfecto } });
};

/** Ours, or the HTTP library's, which marks with a status what was wrong with the request itself. */
export function comoRechazo(error: unknown): ErrorUsuario | undefined {
  if (error instanceof ErrorUsuario) return error;
  switch (campos(error).status) {
    case 400:
      return new ErrorUsuario('Llegaron datos incompletos.', 'Probá de nuevo.');
    case 412:
      return new ErrorUsuario('El archivo cambió.', 'Actualizá la pantalla.', 412);
    case 416:
      return new ErrorUsuario('El archivo no tiene esa parte.', 'Actualizá la pantalla.', 416);
  }
}

function anotarFalla(error: unknown, p: Request): ErrorUsuario {
  anotarErrorInterno(error, limpiarRuta(p.method, p.originalUrl));
  if (esDiscoLleno(error)) {
    registro.error('El disco está lleno', error);
    const [disco, donde] = DESDE_LA_RED in p ? ['de la PC principal ', 'En esa PC, sin'] : ['', 'Sin'];
    return new ErrorUsuario(
      `El disco ${disco}está lleno: esta operación no se guardó.`,
      `Lo anterior está a salvo. ${donde} cerrar Torvelo, liberá espacio (vaciá la papelera, borrá descargas o ` +
        'videos) y probá de nuevo.',
      507,
    );
  }
  if (esDano(error)) {
    registro.error('Hay datos dañados', error);
    return new ErrorUsuario(
      'Una parte de los datos del comercio está dañada y esto no se pudo hacer.',
      'En la PC principal, tocá «Ver las copias» y volvé a una copia de seguridad.',
      500,
    );
  }
  registro.error('Error inesperado', error);
  return new ErrorUsuario(
    'Algo no salió bien.',
    'Probá de nuevo. Si vuelve a pasar, tocá "Pedir ayuda" y lo revisamos.',
    500,
  );
}

const DE_UN_ARCHIVO = ['Content-Type', 'Content-Disposition', 'Cache-Control', 'ETag', 'Last-Modified'];

/** A file's headers may be set by now: the browser must not take the refusal for it, nor keep it for an hour. */
function olvidarArchivo(res: Response, estado: number): void {
  for (const encabezado of DE_UN_ARCHIVO) res.removeHeader(encabezado);
  // With a 416 it tells how long the file is.
  if (estado !== 416) res.removeHeader('Content-Range');
}
