/** What the system itself must bring. Plain JavaScript, since some of it is missed before the install. */
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { acompanar } from './acompanar.mjs';

const ES_ROOT = process.getuid?.() === 0;
const SISTEMA = existsSync('/usr/bin/apt-get') ? 'debian' : process.platform;
const SIN_PREGUNTAR = ES_ROOT && SISTEMA === 'debian';

// The browser tests' own tool brings Chrome, also where the packages have no Chromium, as Ubuntu's.
const CHROME = 'npx playwright-core install chrome';

/** How each system gets them. */
const PROGRAMAS = {
  compilador: {
    nombre: 'Python 3, make y un compilador de C++',
    debian: paquetes('python3 make g++'),
    darwin: 'xcode-select --install',
  },
  navegador: {
    nombre: 'un Chromium, Chrome o Edge que abra',
    debian: `${paquetes('chromium chromium-sandbox fonts-liberation')} || ${CHROME}; ${paquetes('chromium-headless-shell')}`,
    darwin: CHROME,
    win32: CHROME,
  },
  pdftotext: {
    nombre: 'pdftotext, de Poppler',
    debian: paquetes('poppler-utils'),
    darwin: 'brew install poppler',
    win32: 'winget install --id oschwartz10612.Poppler',
  },
  openssl: {
    nombre: 'openssl',
    debian: paquetes('openssl'),
    darwin: 'brew install openssl',
    // Git has it, for what runs in its own terminal.
    win32: '"%ProgramFiles%\\Git\\bin\\bash" -c "npm test"',
  },
};

/**
 * Sees to it that each of these passes its check: installs it where nobody has to be asked, and elsewhere ends with the
 * command to type.
 */
export async function exigir(controles) {
  for (const [clave, pasa] of Object.entries(controles)) {
    if (await pasa()) continue;
    const { nombre, [SISTEMA]: orden = 'usá los paquetes de tu sistema.' } = PROGRAMAS[clave];
    if (SIN_PREGUNTAR) {
      console.log(`Falta ${nombre}: se instala con los paquetes del sistema.`);
      // An update may complain of a source that isn't needed here.
      const { salida } = await acompanar('Instalando', `apt-get update; ${orden}`);
      if (await pasa()) continue;
      console.error(salida);
    }
    console.error(`Falta ${nombre}. Para instalarlo: ${orden}`);
    process.exit(1);
  }
}

export const hay = (...programas) => programas.every((programa) => !spawnSync(programa, ['--version']).error);

// A machine that is updating itself, as a new one does, holds the lock for a while.
function paquetes(nombres) {
  const orden = 'apt-get install -y --no-install-recommends -o DPkg::Lock::Timeout=600';
  return `${ES_ROOT ? 'DEBIAN_FRONTEND=noninteractive' : 'sudo'} ${orden} ${nombres}`;
}
