/** npm run en-linea: the online service, until somebody stops it. */
import { leerConfig } from './config.ts';
import { construirPaginas } from './paginas.ts';
import { iniciarServicio } from './servicio.ts';

try {
  const config = leerConfig(process.env);
  // The pages are built before the service starts, so a page that doesn't compile ends the process
  // with code 1 here. Later requests reuse this same build, because `construirPaginas` keeps its
  // promise.
  await construirPaginas();
  const servicio = await iniciarServicio(config);
  for (const senal of ['SIGTERM', 'SIGINT']) {
    process.on(senal, () => servicio.cerrar().then(() => process.exit(0)));
  }
  if (config.simular) console.log('Mercado Pago, las tiendas y la lectura de documentos son una SIMULACIÓN.');
  console.log(`Servicio en línea listo en ${servicio.url}`);
} catch (error) {
  console.error(`El servicio en línea no pudo empezar: ${error instanceof Error ? error.message : error}`);
  process.exit(1);
}
