import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Configuration } from 'electron-builder';
import { EDITOR, ID_APLICACION, URL_SERVICIO } from '#servidor/fabrica.ts';
import { RAIZ } from '../proyecto.ts';
import { VERSION_ELECTRON } from './armar.ts';

const desde = (...camino: string[]) => join(RAIZ, ...camino);

export const AYUDA_REMOTA = desde('recursos-externos', 'rustdesk.exe');

/** The Windows installer, and beside it the feed (latest.yml) that the online service hands out. */
export const INSTALADOR: Configuration = {
  appId: ID_APLICACION,
  productName: 'Torvelo',
  electronVersion: VERSION_ELECTRON,
  electronLanguages: ['es-419', 'es', 'en-US'],
  // Nobody can start the installed program as a plain Node, or with a debugger on its data.
  electronFuses: {
    runAsNode: false,
    enableNodeOptionsEnvironmentVariable: false,
    enableNodeCliInspectArguments: false,
    onlyLoadAppFromAsar: true,
  },
  directories: { output: desde('dist', 'instalador'), buildResources: desde('recursos') },
  // Everything is in the bundle: there are no packages to look for or to build.
  beforeBuild: async () => false,
  asarUnpack: ['*.node', 'hiloAparte.cjs'],
  extraResources: [
    { from: desde('frontend', 'dist'), to: 'pantalla' },
    { from: desde('recursos'), to: 'recursos', filter: ['tvl.png', 'torvelo.svg'] },
    ...(existsSync(AYUDA_REMOTA) ? [{ from: AYUDA_REMOTA, to: 'soporte/rustdesk.exe' }] : []),
  ],
  win: {
    target: [{ target: 'nsis', arch: 'x64' }],
    icon: desde('recursos', 'tvl.ico'),
    // Without a publisher's name the update client would skip the signature.
    verifyUpdateCodeSignature: true,
    signtoolOptions: { publisherName: EDITOR },
  },
  nsis: {
    // For this user alone, so that an update needs no administrator.
    oneClick: true,
    perMachine: false,
    deleteAppDataOnUninstall: false,
    installerLanguages: ['es_ES'],
    // biome-ignore lint/suspicious/noTemplateCurlyInString: the packager fills these in
    artifactName: 'Torvelo-${version}.${ext}',
  },
  // The running program asks at its own installation's address instead.
  publish: { provider: 'generic', url: new URL('/descargas/actualizacion/', URL_SERVICIO).href },
};
