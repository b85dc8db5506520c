/*
 * Starts the preseller's page and hands the catalogue that mostrarVinculada provides to Preventa,
 * unchanged.
 */
import type { CatalogoPreventista } from '#shared/preventa.ts';
import { mostrarVinculada } from '../comun/arranque.tsx';
import { paginaDeCalle } from '../comun/telefono.ts';
import { Preventa } from './Preventa.tsx';

mostrarVinculada<CatalogoPreventista>(paginaDeCalle('preventa'), (catalogo) => (
  <Preventa recibido={catalogo} />
));
