/** npm run servicio: the local service alone, without a window. */
import { servir } from './proceso.ts';

await servir({ modo: 'desarrollo' });
