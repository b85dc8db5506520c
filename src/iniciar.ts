/** npm start: the service and, in the browser, its screens. */
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { servir } from '../backend/src/proceso.ts';

const carpetaPantalla = fileURLToPath(new URL('../frontend/dist', import.meta.url));
const url = await servir({ modo: 'desarrollo', carpetaPantalla });

if (existsSync(carpetaPantalla)) abrirEnNavegador(url);
else console.log('Todavía no hay pantallas: el sistema responde en esa dirección, bajo /api.');

function abrirEnNavegador(direccion: string): void {
  const programa =
    process.platform === 'win32' ? 'explorer' : process.platform === 'darwin' ? 'open' : 'xdg-open';
  const proceso = spawn(programa, [direccion], { detached: true, stdio: 'ignore' });
  proceso.on('error', () => console.log(`Abrí ${direccion} en tu navegador.`));
  proceso.unref();
}
