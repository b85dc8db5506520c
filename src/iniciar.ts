/** npm start: the program in the best window that this machine has, or with none. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { servir } from '#servidor/proceso.ts';
import { construirPantallas } from '../frontend/construir.ts';
import { carpetaDatos, carpetaPantalla } from './carpetas.ts';
import { armarPrograma, CARPETA_PROGRAMA } from './empaquetado/armar.ts';
import { arrancar } from './main.ts';
import { buscarNavegador } from './plataforma/navegador/buscar.ts';
import { carpetasDelSistema, plataformaNavegador } from './plataforma/navegador/index.ts';
import { leerPaquete, RAIZ } from './proyecto.ts';

const programa = { instalado: false, carpeta: RAIZ, version: leerPaquete().version };
const { DISPLAY, WAYLAND_DISPLAY } = process.env;
const hayEscritorio = process.platform !== 'linux' || Boolean(DISPLAY || WAYLAND_DISPLAY);

if (!process.env.TVL_PANTALLA_URL) await construirPantallas();
const abierto =
  hayEscritorio &&
  ((await probar(conElectron, buscarElectron())) || (await probar(conNavegador, buscarNavegador())));
if (!abierto) await sinVentana();

async function probar(abrir: (ejecutable: string) => Promise<void>, ejecutable?: string): Promise<boolean> {
  if (!ejecutable) return false;
  try {
    await abrir(ejecutable);
    return true;
  } catch (error) {
    console.error(
      `No se pudo abrir la ventana con ${ejecutable}: ${error instanceof Error ? error.message : error}`,
    );
    return false;
  }
}

/** Importing its package would start a download of the binary. */
function buscarElectron(): string | undefined {
  const paquete = join(RAIZ, 'node_modules', 'electron');
  const nota = join(paquete, 'path.txt');
  return existsSync(nota) ? join(paquete, 'dist', readFileSync(nota, 'utf8')) : undefined;
}

async function conElectron(ejecutable: string): Promise<void> {
  await armarPrograma(process.platform, process.arch);
  // The terminal of an editor that is made with Electron leaves this one set.
  const env = { ...process.env, ELECTRON_RUN_AS_NODE: undefined };
  const electron = spawn(ejecutable, [CARPETA_PROGRAMA], { stdio: 'inherit', env });
  const pasarSenal = () => electron.kill('SIGTERM');
  process.on('SIGTERM', pasarSenal).on('SIGINT', pasarSenal);
  const [codigo, senal] = await once(electron, 'exit').finally(() =>
    process.off('SIGTERM', pasarSenal).off('SIGINT', pasarSenal),
  );
  // How it ends where the system denies it its sandbox.
  if (senal === 'SIGTRAP') throw new Error('no arrancó');
  process.exit(codigo ?? 1);
}

function conNavegador(ejecutable: string): Promise<void> {
  return arrancar(plataformaNavegador(ejecutable, programa));
}

async function sinVentana(): Promise<void> {
  const url = await servir({
    modo: 'desarrollo',
    carpetaDatos: carpetaDatos(carpetasDelSistema().usuario),
    carpetaPantalla: carpetaPantalla(programa),
  });
  const falta = hayEscritorio
    ? 'No hay Electron, Chromium, Chrome ni Edge que abra'
    : 'No hay un escritorio donde abrir';
  console.log(`${falta} la ventana. Torvelo sigue andando: entrá con un navegador a ${url}`);
}
