/** The service in a process of its own, with the options that its argument gives. */
import { servir } from '#servidor/proceso.ts';

await servir({ modo: 'desarrollo', ...JSON.parse(process.argv[2] ?? '') });
