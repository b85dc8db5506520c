/*
 * Attaches files to products, expenses and other records, and sends them back. Listing and
 * changing go through the router, whose guards ask for the permission of the record that the file
 * belongs to. Opening a file goes through `enviarAdjunto` instead, where a signature in the link
 * takes the place of a session.
 */
import { ENTIDADES_CON_ADJUNTOS, type EntidadConAdjuntos } from '#shared/adjuntos.ts';
import { texto } from '#shared/formato.ts';
import type { Nivel } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import {
  archivoAdjunto,
  entidadDe,
  entidadDelAdjunto,
  hacerPrincipal,
  listarAdjuntos,
  quitarAdjunto,
  type Subida,
  subirAdjunto,
  verificarUrl,
} from '../lib/archivos/adjuntos.ts';
import { campos, idDe, idDelCamino } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';
import { comoRechazo } from '../middleware/errores.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { POLITICA_DE_ADJUNTOS } from '../middleware/politica.ts';
import { creado, type Guardia, hecho, type Peticion, Respuesta, Router } from './router.ts';

export function rutasAdjuntos(db: Base): Router {
  const r = Router();
  // The guards differ in where they find the record's kind: the query when listing, the body when
  // uploading.
  const ver = permiso((p) => entidadDe(p.query.entidad), 'ver', 'ver estos archivos');
  const adjuntar = permiso((p) => entidadDe(campos(p.body).entidad), 'editar', 'adjuntar archivos acá');
  const id = (p: Peticion) => idDelCamino(p.params.id, 'ese archivo');
  // For an existing attachment the kind comes from the database and not from the request, so
  // nobody can name a kind that they may edit to change a file of another. An unknown id fails
  // here, before any permission is asked for.
  const cambiar = permiso((p) => entidadDelAdjunto(db, id(p)), 'editar', 'adjuntar archivos acá');

  r.get('/', ver, (p) => listarAdjuntos(db, entidadDe(p.query.entidad), idDe(p.query.id)));
  r.post('/', adjuntar, async (p) => creado(await subirAdjunto(db, leerSubida(p.body), usuarioDe(p).id)));
  r.post('/:id/principal', cambiar, (p) => hacerPrincipal(db, id(p), usuarioDe(p).id), hecho);
  r.post('/:id/quitar', cambiar, (p) => quitarAdjunto(db, id(p), usuarioDe(p).id), hecho);
  return r;
}

/** Sends the file to whoever has its signed link: an image tag can't sign in. */
export const enviarAdjunto = (db: Base) => (p: Peticion) => {
  const id = idDe(p.params.id);
  const miniatura = p.query.m === '1';
  // The signature is checked before the file is looked up, and covers the id, the thumbnail mark
  // and the expiry together: a thumbnail's link doesn't open the full file.
  if (!verificarUrl(id, miniatura, Number(p.query.v), texto(p.query.f))) {
    throw new ErrorUsuario('Ese enlace venció.', 'Actualizá la pantalla.', 403);
  }
  const { ruta, tipo, nombre } = archivoAdjunto(db, id, miniatura);
  return enviarArchivo(ruta, {
    'Content-Type': tipo,
    'Cache-Control': 'private, max-age=3600',
    'Content-Disposition': `inline; filename*=UTF-8''${encodeURIComponent(nombre)}`,
    'Content-Security-Policy': POLITICA_DE_ADJUNTOS,
    'X-Content-Type-Options': 'nosniff',
  });
};

/** Who may do this with an attachment is who may do it with what it belongs to. */
function permiso(entidad: (p: Peticion) => EntidadConAdjuntos, nivel: Nivel, que: string): Guardia {
  // The guard is made anew for each request, because the permission to ask for is known only once
  // the record's kind has been read.
  return (p) => requiere(ENTIDADES_CON_ADJUNTOS[entidad(p)], nivel, que)(p);
}

function leerSubida(cuerpo: unknown): Subida {
  const { entidad, entidadId, nombre, tipo, datos, miniatura } = campos(cuerpo);
  // Only the contents are checked here; the other fields pass on as they came. An absent thumbnail
  // becomes null.
  if (typeof datos !== 'string' || datos === '') throw new ErrorUsuario('Elegí un archivo.');
  return {
    entidad,
    entidadId,
    nombre,
    tipo,
    datos: Buffer.from(datos, 'base64'),
    miniatura: typeof miniatura === 'string' ? Buffer.from(miniatura, 'base64') : null,
  };
}

// The headers go out with the file alone: a browser must not remember for an hour that it is missing.
function enviarArchivo(ruta: string, headers: Record<string, string>): Respuesta {
  // The promise settles when the transfer ends, so a failure while opening the file can still
  // become a proper answer.
  return new Respuesta(
    (res) =>
      new Promise((listo, fallo) => {
        // The data folder may lie within a hidden one.
        res.sendFile(ruta, { headers, dotfiles: 'allow' }, (error) => {
          // Once the headers are out no other answer can be sent, so a transfer broken halfway, as
          // when the browser leaves, just ends.
          if (!error || res.headersSent) return listo();
          fallo(
            comoRechazo(error) ??
              new ErrorUsuario(
                'No encontramos el archivo en esta PC.',
                'Puede recuperarse desde una copia de seguridad.',
                404,
              ),
          );
        });
      }),
  );
}
