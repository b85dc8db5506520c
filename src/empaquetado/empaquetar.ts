/** npm run empaquetar: the Windows installer, in dist/instalador. */
import { existsSync } from 'node:fs';
import { build } from 'electron-builder';
import { construirPantallas } from '../../frontend/construir.ts';
import { armarPrograma, CARPETA_PROGRAMA } from './armar.ts';
import { AYUDA_REMOTA, INSTALADOR } from './instalador.ts';

if (!existsSync(AYUDA_REMOTA)) console.warn(`Falta ${AYUDA_REMOTA}: el programa sale sin ayuda remota.`);
if (!process.env.CSC_LINK && !process.env.WIN_CSC_LINK) {
  console.warn(
    'Falta el certificado (CSC_LINK): este instalador sirve para instalar, pero no como actualización.',
  );
}

await construirPantallas();
await armarPrograma('win32', 'x64');
const archivos = await build({ projectDir: CARPETA_PROGRAMA, config: INSTALADOR, win: [], publish: 'never' });
console.log(archivos.join('\n'));
