/**
 * Makes a fresh clone ready to run: installs the dependencies when they are missing or aren't those of the lock file.
 * Plain JavaScript without dependencies, since it runs before there are any.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { fileURLToPath } from 'node:url';
import { acompanar } from './acompanar.mjs';
import { exigir, hay } from './sistema.mjs';

const RAIZ = new URL('../', import.meta.url);
const NODE_MINIMO = [20, 19];

export async function preparar() {
  controlarNode();
  if (estaInstalado()) return;
  console.log('Hay que instalar lo que Torvelo necesita: tarda unos 2 minutos y usa internet.');
  console.log('Las próximas veces no hace falta esperar.');
  let instalado = await instalar();
  // Only where there is no ready SQLite for the machine.
  if (instalado.salida.includes('gyp ERR!') && !hayCompilador()) {
    await exigir({ compilador: hayCompilador });
    instalado = await instalar();
  }
  if (!instalado.bien || !estaInstalado()) {
    console.error(instalado.salida);
    salir('No se pudo instalar. Hace falta internet.');
  }
  console.log('Quedó instalado.');
}

const instalar = () =>
  acompanar('Instalando', 'npm ci --no-audit --no-fund --loglevel=error', fileURLToPath(RAIZ));

const hayCompilador = () => hay('python3', 'make', 'g++');

function estaInstalado() {
  try {
    const fijados = leerPaquetes('package-lock.json');
    const instalados = leerPaquetes('node_modules/.package-lock.json');
    const iguales = Object.entries(fijados).every(
      ([ruta, { version, optional }]) => ruta === '' || optional || instalados[ruta]?.version === version,
    );
    return iguales && abreSqlite();
  } catch {
    return false;
  }
}

const leerPaquetes = (archivo) => JSON.parse(readFileSync(new URL(archivo, RAIZ), 'utf8')).packages;

// Its binary belongs to one version of Node: after an upgrade it is installed again.
function abreSqlite() {
  const Database = createRequire(import.meta.url)('better-sqlite3');
  new Database(':memory:').close();
  return true;
}

function controlarNode() {
  const [mayor, menor] = process.versions.node.split('.').map(Number);
  if (mayor > NODE_MINIMO[0] || (mayor === NODE_MINIMO[0] && menor >= NODE_MINIMO[1])) return;
  salir(`Hace falta Node ${NODE_MINIMO.join('.')} o más nuevo; este es ${process.versions.node}.`);
}

function salir(motivo) {
  console.error(motivo);
  process.exit(1);
}
