/** The process of a second PC. As a register it checks only when it is asked to, and takes every new copy. */
import { AISLADO } from '#pruebas/aislado.ts';
import { crearServidor } from '#servidor/servidor.ts';

console.log = () => {};

const { url } = await crearServidor({
  ...AISLADO,
  carpetaDatos: process.argv[2],
  terminal: { sinReloj: true, plazos: { entreCopias: 0, alRevisar: 600_000 } },
}).iniciar();
process.on('disconnect', () => process.exit());
process.send?.(url);
