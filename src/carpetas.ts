import { join } from 'node:path';
import { plataforma } from './plataforma/index.ts';

export function carpetaDatos(deUsuario = plataforma.carpeta('usuario')): string {
  return process.env.TVL_DATOS || join(deUsuario, 'datos');
}

export function carpetaPantalla({ instalado, carpeta } = plataforma.programa): string {
  return instalado ? join(carpeta, 'pantalla') : join(carpeta, 'frontend', 'dist');
}

/** What is tried out from a clone stays away from the person's real documents. */
export function carpetaDocumentos(): string {
  const { instalado, carpeta } = plataforma.programa;
  return instalado ? plataforma.carpeta('documentos') : join(carpeta, '..', 'Pruebas de Tvl');
}

export function recurso(nombre: 'tvl.png' | 'torvelo.svg'): string {
  return join(plataforma.programa.carpeta, 'recursos', nombre);
}
