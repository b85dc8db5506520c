/*
 * Runs the real scripts in a throwaway folder, where a small shell script placed first on the PATH
 * answers instead of npm or apt-get. Each case starts Node as a child process there, then compares
 * its exit code and what it printed. Nothing is installed on the machine itself.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, createReadStream, existsSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { describe, expect, test } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';

const PREPARAR = "import('./scripts/preparar.mjs').then((m) => m.preparar())";

/** Prepares a fresh clone, in which `npm`, or another program, is these orders. */
function prepararCon(ordenes: string, clon = carpetaDePrueba(), programa = 'npm', guion = PREPARAR) {
  cpSync(import.meta.dirname, join(clon, 'scripts'), { recursive: true });
  // With no packages listed, any installed list matches; the first check still fails, because
  // node_modules has no list to read yet.
  writeFileSync(join(clon, 'package-lock.json'), '{"packages":{}}');
  writeFileSync(join(clon, programa), `#!/bin/sh\n${ordenes}`, { mode: 0o755 });
  const proceso = spawn(process.execPath, ['-e', guion], {
    cwd: clon,
    env: { PATH: clon + delimiter + process.env.PATH },
  });
  // Standard output comes before standard error in the joined text, whatever the order of writing.
  const fin = Promise.all([once(proceso, 'exit'), text(proceso.stdout), text(proceso.stderr)]);
  return { proceso, terminado: fin.then(([[codigo], ...salida]) => ({ codigo, salida: salida.join('') })) };
}

/**
 * Just enough to pass the second check: the copied lock matches itself, and the module has a class
 * that can be built and closed.
 */
const INSTALAR = `mkdir -p node_modules && cp package-lock.json node_modules/.package-lock.json
  echo 'module.exports = class { close() {} }' > node_modules/better-sqlite3.js`;

describe.skipIf(process.platform === 'win32')('the first start', () => {
  test.each([
    [
      `echo 'npm warn EBADENGINE' >&2; ${INSTALAR}`,
      0,
      /^Hay que instalar.*minutos.*\n.*\n(Instalando.*\n)*Quedó instalado.\n$/,
    ],
    ["echo 'npm error sin red' >&2; exit 1", 1, /npm error sin red\s+No se pudo instalar/],
  ])('shows what npm wrote only when it fails (%#)', async (npm, codigo, salida) => {
    expect(await prepararCon(npm).terminado).toEqual({ codigo, salida: expect.stringMatching(salida) });
  });

  test('leaves no compiler behind when it is interrupted', async () => {
    const clon = carpetaDePrueba();
    await once(spawn('mkfifo', [join(clon, 'vivo')]), 'exit');
    // The sleep runs in the background of the shell, so ending the shell alone would leave it
    // alive.
    const { proceso, terminado } = prepararCon('sleep 100 > vivo & wait', clon);
    // The pipe opens when the compiler starts, and ends when it is gone.
    const compilador = createReadStream(join(clon, 'vivo'));
    await once(compilador, 'open');
    proceso.kill('SIGINT');
    // A surviving sleep would hold the pipe open and keep this waiting.
    await text(compilador);
    expect((await terminado).codigo).toBe(130);
  });

  const conPaquetes = existsSync('/usr/bin/apt-get') && process.getuid?.() === 0;
  // In the install order the sixth argument is the package name, so the first script creates a
  // file called openssl, which the check below looks for.
  test.runIf(conPaquetes).each([
    ['[ "$1" = update ] || echo > "$6"', 0, /^Falta openssl: se instala con los paquetes del sistema.\n$/],
    [
      "echo 'E: sin red'; exit 1",
      1,
      /E: sin red\s+Falta openssl. Para instalarlo: .*apt-get install.* openssl\n$/,
    ],
  ])('installs what the system lacks, or ends with the command to type (%#)', async (apt, codigo, salida) => {
    const guion = `import('./scripts/sistema.mjs').then((m) => m.exigir({ openssl: () => fs.existsSync('openssl') }))`;
    expect(await prepararCon(apt, carpetaDePrueba(), 'apt-get', guion).terminado).toEqual({
      codigo,
      salida: expect.stringMatching(salida),
    });
  });
});
