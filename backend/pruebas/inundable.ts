/** A main PC and the online service in a process of their own, which tells what it has used whenever it is asked. */
import { leerConfig } from '#en-linea/src/config.ts';
import { iniciarServicio } from '#en-linea/src/servicio.ts';
import { servir } from '#servidor/proceso.ts';

const [opciones = '', carpeta] = process.argv.slice(2);
const principal = await servir(JSON.parse(opciones));
const { url: enLinea } = await iniciarServicio({ ...leerConfig({ TVL_DATOS: carpeta }), puerto: 0 });
process.on('message', () => process.send?.(process.resourceUsage()));
process.send?.({ principal, enLinea });
