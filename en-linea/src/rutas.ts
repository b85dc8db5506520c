/*
 * Ties each method and path of the service to the operation that answers it, in one table per area
 * for `armarRouter`. The wrapper around an operation decides who may call and how the body is
 * read: those of `llamadasDePc` identify a PC, while phones and searches for copies are checked
 * here by their own headers or finder. The operations themselves live in other modules. What is
 * settled here is body limits, the reading of ids, and the count of failed searches.
 */
import type { Request } from 'express';
import { CALCO_MAX, CALCOS_POR_TANDA } from '#shared/calco.ts';
import { CATALOGO_MAX } from '#shared/preventa.ts';
import type { Base } from './base.ts';
import { guardarReporte, recibirSugerencias } from './buzon.ts';
import { borrarCalcos, guardarCalcos, paginaDeCalco } from './calcos.ts';
import {
  ADJUNTOS_MAX,
  adjuntosQueFaltan,
  archivoDeAdjunto,
  archivoDeCopia,
  type Comercio,
  comercioConBuscador,
  guardarAdjunto,
  guardarCopia,
  guardarLista,
  guardarSobre,
  listarCopias,
  type Nube,
  retomar,
} from './copias.ts';
import { idDelCamino, leerHex, noExiste, Rechazo } from './entrada.ts';
import { CUERPO_CHICO, contestar, entregar, leerJson, llamadasDePc, type Rutas } from './http.ts';
import { esNumeroDeInstalacion } from './identidad.ts';
import { Intentos } from './intentos.ts';
import { datosSellados, dejarMensaje, MENSAJE_MAX, novedades, reconocerTelefono } from './telefonos.ts';
import {
  borrarVinculo,
  crearVinculo,
  type Familia,
  guardarSellados,
  listarVinculos,
  mensajesEnEspera,
  tomarMensajes,
} from './vinculos.ts';

/** In a quarter of an hour, from one address. Many new shops may share one, and each brings a code that nobody has yet. */
const BUSQUEDAS_ERRADAS = 10;
const CODIGOS_NUEVOS = 100;

export function rutasCopias(nube: Nube): Rutas {
  const { db, deposito } = nube;
  const { dePc, firmada, conArchivo, deCualquiera } = llamadasDePc(db);
  // Searches and both kinds of download share this count: ten misses in any mix close all of them
  // to that address until 15 minutes after the last. New envelopes count apart. Both counts live
  // in memory and start at zero with the process.
  const intentos = new Intentos(BUSQUEDAS_ERRADAS);
  const sobres = new Intentos(CODIGOS_NUEVOS);
  // A malformed finder is refused with 400 before `probar`, so it doesn't count as a try. A
  // well-formed one that no shop has does count, and gives 404.
  const buscar = (p: Request, indicado: unknown) => {
    const buscador = leerHex(indicado, 'buscador', 64);
    const comercio = intentos.probar(p.ip ?? '', () => comercioConBuscador(db, buscador));
    if (!comercio) throw noExiste('copias con ese código');
    return comercio;
  };
  // A download tells a good finder from a bad one as well as a search does, so it counts as a try too.
  const bajar = (cual: (db: Base, comercio: Comercio, id: unknown) => string) =>
    entregar(deposito.carpeta, (p) => {
      if (!p.get('x-tvl-buscador')) throw new Rechazo(401, 'Falta decir de qué comercio es el archivo.');
      // The finder is resolved first, and the id is then looked up together with the shop that it
      // gave.
      return cual(db, buscar(p, p.get('x-tvl-buscador')), p.params.id);
    });
  // `a-cargo` needs no operation: `firmada` has already refused a replaced PC with 423, and
  // `undefined` goes out as `{ ok: true }`. `retomar` must be open to any PC, since a replaced one
  // could never take its shop back through `firmada`.
  return {
    'post /copias/sobre': deCualquiera((quien, datos, p) => {
      // One with a guessed code would join the shop that has it.
      sobres.probar(p.ip ?? '', () => comercioConBuscador(db, leerHex(datos.buscador, 'buscador', 64)));
      // Reached only while the address is under its limit: after 100 misses, the next call gets
      // 429 and saves nothing. What `probar` finds isn't used, and a finder that already has a
      // shop adds no miss.
      guardarSobre(db, quien, datos);
    }),
    'post /copias': conArchivo((quien, subida, indicado) => guardarCopia(nube, quien, subida, indicado)),
    'post /copias/a-cargo': firmada(() => undefined),
    'post /copias/retomar': deCualquiera((quien) => retomar(db, quien)),
    'post /copias/buscar': contestar(async (p) => listarCopias(db, buscar(p, (await leerJson(p)).buscador))),
    'get /copias/:id/archivo': bajar(archivoDeCopia),
    'post /adjuntos/lista': dePc((quien, datos) => guardarLista(db, quien, datos), ADJUNTOS_MAX * 80),
    'post /adjuntos/faltan': firmada((quien, datos) => adjuntosQueFaltan(db, quien, datos)),
    'put /adjuntos/:id': conArchivo((quien, subida, { id }) => guardarAdjunto(nube, quien, id, subida)),
    'get /adjuntos/:id': bajar(archivoDeAdjunto),
  };
}

export function rutasVinculos(db: Base, familia: Familia): Rutas {
  const { dePc } = llamadasDePc(db);
  // Room for a whole sealed catalogue and the fields around it. With the default limit, a large
  // one would be refused with 413.
  const limite = CATALOGO_MAX + CUERPO_CHICO;
  return {
    'post /vinculos': dePc((quien, datos) => crearVinculo(db, familia, quien, datos)),
    'get /vinculos': dePc((quien) => listarVinculos(db, familia, quien)),
    'delete /vinculos/:id': dePc((quien, { id }) => borrarVinculo(db, familia, quien, idDelCamino(id))),
    'post /datos': dePc((quien, datos) => guardarSellados(db, familia, quien, datos), limite),
  };
}

export function rutasMensajes(db: Base): Rutas {
  const { dePc } = llamadasDePc(db);
  return {
    'get /pedidos': dePc((quien) => mensajesEnEspera(db, quien)),
    'post /pedidos/tomados': dePc((quien, datos) => tomarMensajes(db, quien, datos)),
  };
}

export function rutasTelefonos(db: Base): Rutas {
  // An id that isn't a plain number becomes 0, which matches no row. In the routes below,
  // `quien(p)` stands before `await leerJson`, so a phone that it refuses is refused before its
  // body is read.
  const quien = (p: Request) =>
    reconocerTelefono(db, idDelCamino(p.params.id), {
      codigo: p.get('x-tvl-codigo'),
      pase: p.get('x-tvl-pase'),
      verificador: p.get('x-tvl-verificador'),
    });
  const limite = MENSAJE_MAX + 1024;
  return {
    'post /:id/novedades': contestar(async (p) => novedades(db, quien(p), await leerJson(p))),
    'post /:id/datos': contestar((p) => datosSellados(db, quien(p))),
    'post /:id/mensajes': contestar(async (p) => dejarMensaje(db, quien(p), await leerJson(p, limite))),
  };
}

export function rutasCalcos(db: Base): Rutas {
  const { dePc } = llamadasDePc(db);
  const limite = CALCOS_POR_TANDA * CALCO_MAX + CUERPO_CHICO;
  // The page of a decal asks for no identity, only the id. It is passed on as text, without
  // `idDelCamino`, because the ids of decals are text.
  return {
    'post /datos': dePc((quien, datos) => guardarCalcos(db, quien, datos), limite),
    'post /borrar': dePc((quien, datos) => borrarCalcos(db, quien, datos), limite),
    'get /:id': contestar((p) => paginaDeCalco(db, p.params.id)),
  };
}

export function rutasBuzon(db: Base): Rutas {
  const { deCualquiera } = llamadasDePc(db);
  return {
    'post /reportes': deCualquiera((quien, datos) => guardarReporte(db, quien, datos)),
    'post /sugerencias': deCualquiera((quien, datos) => recibirSugerencias(db, quien, datos)),
  };
}

/** The feed and the installers, and none of the packager's working files that lie beside them. */
const DE_ACTUALIZACION = /^(latest\.yml|\w[\w.+-]{0,100}\.exe(\.blockmap)?)$/;

export function rutasActualizaciones(carpeta: string): Rutas {
  return {
    'get /:numero/:archivo': entregar(carpeta, ({ params: { numero, archivo } }) => {
      // The number is written here without its hyphen, as in ABCDEFGHJK. Only its form is checked,
      // and it plays no part in the path on disk. The file's name can't hold a slash or begin with
      // a dot, so it stays within `carpeta`.
      if (esNumeroDeInstalacion(String(numero), '') && DE_ACTUALIZACION.test(String(archivo)))
        return String(archivo);
      throw noExiste('ese archivo');
    }),
  };
}
