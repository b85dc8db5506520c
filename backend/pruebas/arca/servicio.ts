/** The service in a process of its own, invoicing with the agency whose addresses its argument gives. */
import { servir } from '#servidor/proceso.ts';

await servir({ modo: 'desarrollo', urlsArca: JSON.parse(process.argv[2] ?? '') });
