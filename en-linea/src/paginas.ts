/*
 * Bundles the phone pages with esbuild into a map from path to file, and answers requests from
 * that map. The build is held as one promise, which the start and each request await. For each
 * page the script, style and icon get hashed names, and the HTML is then written around those
 * names. Pages marked `sinSenal` get one more script, which is told the page's version and paths.
 * A path that isn't in the map goes on to the next handler.
 */
import { createHash } from 'node:crypto';
import { basename, extname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { gzipSync } from 'node:zlib';
import { type BuildOptions, build } from 'esbuild';
import type { RequestHandler } from 'express';

/** The phone pages: built from `paginas/` once in a process, and served from memory. */

const PAGINAS = {
  celular: { titulo: 'Mi comercio', sinSenal: false },
  preventa: { titulo: 'Preventa', sinSenal: true },
  reparto: { titulo: 'Reparto', sinSenal: true },
  vehiculo: { titulo: 'Mi vehículo', sinSenal: false },
};

interface Archivo {
  tipo: string;
  contenido: Buffer;
  comprimido: Buffer;
}

let construidas: Promise<Map<string, Archivo>> | undefined;

/** Every file of the pages, by its path. */
export function construirPaginas(): Promise<Map<string, Archivo>> {
  // The promise is kept, not its result, so calls that arrive during the build share it instead of
  // starting another. Files that come out the same for several pages have the same path, and end
  // as one entry of the map.
  construidas ??= Promise.all(Object.entries(PAGINAS).map((pagina) => construir(...pagina))).then(
    (archivos) => new Map(archivos.flat()),
  );
  return construidas;
}

export const servirPaginas: RequestHandler = async (p, res, seguir) => {
  const archivo = (await construirPaginas()).get(p.path);
  if (!archivo) return seguir();
  // What stands in that folder has its content's hash in its name.
  res.set('Cache-Control', p.path.startsWith(RECURSOS) ? 'public, max-age=31536000, immutable' : 'no-cache');
  // The same path has two bodies, so a cache on the way must keep them apart by what the caller
  // accepts.
  res.type(archivo.tipo).vary('Accept-Encoding');
  if (p.acceptsEncodings('gzip')) res.set('Content-Encoding', 'gzip').send(archivo.comprimido);
  else res.send(archivo.contenido);
};

const RECURSOS = '/recursos/';

async function construir(nombre: string, { titulo, sinSenal }: { titulo: string; sinSenal: boolean }) {
  const recursos = await empaquetar({
    entryPoints: {
      [nombre]: `${nombre}/main.tsx`,
      estilo: 'comun/estilo.css',
      icono: '../../recursos/torvelo.svg',
    },
    entryNames: '[name]-[hash]',
    loader: { '.woff2': 'file', '.svg': 'copy' },
    define: { 'process.env.NODE_ENV': '"production"' },
  });
  // Only the base name of esbuild's path is kept, as nothing is written to `dist`. All the files
  // stay side by side in one folder, so the stylesheet's relative references to its fonts still
  // hold.
  const caminos = recursos.map(({ path }) => RECURSOS + basename(path));
  const html = documento(titulo, caminos);
  const archivos = recursos.map(({ path, contents }) => archivo(RECURSOS + basename(path), contents));
  archivos.push(archivo(`/${nombre}`, html, '.html'));
  if (sinSenal) {
    // The HTML names its script, style and icon by hash, so a change in any of them changes this
    // version too.
    const version = createHash('sha256').update(html).digest('hex').slice(0, 12);
    const [trabajador] = await empaquetar({
      entryPoints: ['comun/trabajador.ts'],
      define: { PAGINA: JSON.stringify({ nombre, version, caminos: [`/${nombre}`, ...caminos] }) },
    });
    // This name has no hash and lies outside `RECURSOS`, so it goes out as `no-cache` and a new
    // version is noticed.
    archivos.push(archivo(`/${nombre}-trabajador.js`, trabajador?.contents ?? ''));
  }
  return archivos;
}

async function empaquetar(opciones: BuildOptions) {
  const { outputFiles } = await build({
    ...opciones,
    absWorkingDir: fileURLToPath(new URL('../paginas', import.meta.url)),
    outdir: 'dist',
    write: false,
    bundle: true,
    minify: true,
    target: ['chrome108', 'safari16', 'firefox115'],
  });
  return outputFiles;
}

/**
 * `tipo` is an extension, for `res.type`. It comes from the path, except for a page such as
 * `/celular`, which has none and must give it.
 */
function archivo(camino: string, datos: string | Uint8Array, tipo = extname(camino)): [string, Archivo] {
  const contenido = Buffer.from(datos);
  return [camino, { tipo, contenido, comprimido: gzipSync(contenido) }];
}

function documento(titulo: string, caminos: string[]): string {
  const el = (extension: string) => caminos.find((camino) => camino.endsWith(extension));
  return `<!doctype html>
<html lang="es-AR" translate="no">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1, interactive-widget=resizes-content">
    <meta name="color-scheme" content="light dark">
    <meta name="theme-color" content="#3F3BD9">
    <meta name="robots" content="noindex">
    <title>${titulo} · Torvelo</title>
    <link rel="icon" href="${el('.svg')}">
    <link rel="stylesheet" href="${el('.css')}">
    <script defer src="${el('.js')}"></script>
  </head>
  <body><div id="raiz"></div></body>
</html>`;
}
