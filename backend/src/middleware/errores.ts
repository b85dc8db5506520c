import type { ErrorRequestHandler } from 'express';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';
import { registro } from '../lib/nucleo/registro.ts';

/** The one place where a failure becomes an answer. */
export const manejarErrores: ErrorRequestHandler = (error, _p, res, seguir) => {
  if (res.headersSent) {
    registro.error('La respuesta se cortó', error);
    seguir(error);
    return;
  }
  const { estado, mensaje, comoSeguir } = respuestaPara(error);
  res.status(estado).json({ error: { mensaje, comoSeguir } });
};

function respuestaPara(error: unknown) {
  if (error instanceof ErrorUsuario) {
    return { estado: error.estado, mensaje: error.message, comoSeguir: error.comoSeguir };
  }
  if (esPeticionIlegible(error)) {
    return { estado: 400, mensaje: 'Llegaron datos incompletos.', comoSeguir: 'Probá de nuevo.' };
  }
  registro.error('Error inesperado', error);
  return {
    estado: 500,
    mensaje: 'Algo no salió bien.',
    comoSeguir: 'Probá de nuevo. Si vuelve a pasar, tocá "Pedir ayuda" y lo revisamos.',
  };
}

// The HTTP library marks what it could not read (a broken JSON body or path) with status 400.
function esPeticionIlegible(error: unknown): boolean {
  return error instanceof Error && 'status' in error && error.status === 400;
}
