/** The process of a second PC. As a register it checks only when it is asked to, and takes every new copy. */
import { crearServidor } from '#servidor/servidor.ts';

console.log = () => {};

const { url } = await crearServidor({
  carpetaDatos: process.argv[2],
  urlServicio: null,
  modo: 'desarrollo',
  puerto: 0,
  sinCopiasAutomaticas: true,
  terminal: { sinReloj: true, plazos: { entreCopias: 0 } },
}).iniciar();
process.on('disconnect', () => process.exit());
process.send?.(url);
