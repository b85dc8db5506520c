import { accessSync, constants } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

/** The path of a Chromium-family browser of this machine. */
export function buscarNavegador(): string | undefined {
  return candidatos().find(esEjecutable);
}

/** The same one made to run without a window, which tests use where it is: it takes a third less of the processor. */
export function buscarNavegadorSinVentana(): string | undefined {
  const { PATH = '' } = process.env;
  return (
    enCadaCarpeta(['chromium-headless-shell'], PATH.split(delimiter)).find(esEjecutable) ?? buscarNavegador()
  );
}

function candidatos(): string[] {
  const { PATH = '', PROGRAMFILES, LOCALAPPDATA, 'PROGRAMFILES(X86)': PROGRAMFILES_X86 } = process.env;
  switch (process.platform) {
    case 'win32':
      return enCadaCarpeta(
        [
          'Google/Chrome/Application/chrome.exe',
          'Chromium/Application/chrome.exe',
          'Microsoft/Edge/Application/msedge.exe',
        ],
        [PROGRAMFILES, PROGRAMFILES_X86, LOCALAPPDATA],
      );
    case 'darwin':
      return enCadaCarpeta(
        ['Google Chrome', 'Chromium', 'Microsoft Edge'].map((app) => `${app}.app/Contents/MacOS/${app}`),
        ['/Applications', join(homedir(), 'Applications')],
      );
    default:
      return enCadaCarpeta(
        ['chromium', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'chromium-browser'],
        PATH.split(delimiter),
      );
  }
}

function enCadaCarpeta(programas: string[], carpetas: (string | undefined)[]): string[] {
  return programas.flatMap((programa) => carpetas.flatMap((c) => (c ? [join(c, programa)] : [])));
}

/** Whether this user may run that file. */
function esEjecutable(ruta: string): boolean {
  try {
    accessSync(ruta, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
