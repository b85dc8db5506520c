import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { juntar } from '#shared/formato.ts';

/** The service counts them from 1. */
export { DIAS_DE_VISITA } from '#shared/preventa.ts';

/** "N.º 1004 · 11 5555 1234" */
export const senasDe = ({ codigo, telefono }: Cliente) => juntar(codigo && `N.º ${codigo}`, telefono);
