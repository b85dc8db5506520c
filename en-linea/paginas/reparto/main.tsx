/*
 * Starts the driver's page, spreading the fields of the catalogue into Reparto as its props.
 */
import type { CatalogoChofer } from '#shared/preventa.ts';
import { mostrarVinculada } from '../comun/arranque.tsx';
import { paginaDeCalle } from '../comun/telefono.ts';
import { Reparto } from './Reparto.tsx';

mostrarVinculada<CatalogoChofer>(paginaDeCalle('reparto'), (catalogo) => <Reparto {...catalogo} />);
