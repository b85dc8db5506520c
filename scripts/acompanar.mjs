/** A long step that nobody should have to read along with. Plain JavaScript, as whatever runs before the install. */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { constants } from 'node:os';

const EN_WINDOWS = process.platform === 'win32';
const SENALES = ['SIGINT', 'SIGTERM', 'SIGHUP'];

/** Runs the command, showing only that it is alive. Gives whether it went well, and all that it wrote. */
export async function acompanar(haciendo, comando, cwd) {
  const callar = darSenalesDeVida(haciendo);
  const cortar = (senal) => {
    terminarConLosSuyos(hijo.pid);
    callar();
    process.exit(128 + constants.signals[senal]);
  };
  for (const senal of SENALES) process.on(senal, cortar);

  // In a group of its own, so that the compilers that it starts can be ended with it.
  const hijo = spawn(comando, { cwd, shell: true, detached: !EN_WINDOWS, stdio: ['ignore', 'pipe', 'pipe'] });
  let salida = '';
  for (const flujo of [hijo.stdout, hijo.stderr]) {
    flujo.setEncoding('utf8').on('data', (texto) => (salida += texto));
  }
  try {
    const [codigo] = await once(hijo, 'close');
    return { bien: codigo === 0, salida };
  } finally {
    callar();
    for (const senal of SENALES) process.off(senal, cortar);
  }
}

/** A running clock on a terminal, and elsewhere a line now and then. Gives what stops it. */
function darSenalesDeVida(haciendo) {
  const { stdout } = process;
  const inicio = Date.now();
  const linea = () => {
    const segundos = Math.round((Date.now() - inicio) / 1000);
    return `${haciendo}... ${Math.floor(segundos / 60)}:${String(segundos % 60).padStart(2, '0')}`;
  };
  const reloj = stdout.isTTY
    ? setInterval(() => stdout.write(`\r${linea()}`), 1000)
    : setInterval(() => console.log(linea()), 10_000);
  return () => {
    clearInterval(reloj);
    if (stdout.isTTY) stdout.write('\r\x1b[K');
  };
}

function terminarConLosSuyos(pid) {
  try {
    if (EN_WINDOWS) spawnSync('taskkill', ['/pid', String(pid), '/t', '/f']);
    else process.kill(-pid, 'SIGKILL');
  } catch {
    // It had just ended.
  }
}
