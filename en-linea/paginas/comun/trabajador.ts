/** The service worker: keeps a page's files on the phone, so that it opens without a signal and waits for none. */

/** Filled in by the build. With other files comes another version, which the browser installs by itself. */
declare const PAGINA: { nombre: string; version: string; caminos: string[] };

interface Evento {
  request: Request;
  waitUntil(tarea: Promise<unknown>): void;
  respondWith(respuesta: Promise<Response>): void;
}

declare const self: {
  addEventListener(tipo: 'install' | 'activate' | 'fetch', atender: (evento: Evento) => void): void;
  skipWaiting(): Promise<void>;
};

const CAJON = `${PAGINA.nombre}-${PAGINA.version}`;

self.addEventListener('install', (evento) => evento.waitUntil(guardar()));
self.addEventListener('activate', (evento) => evento.waitUntil(tirarLasAnteriores()));
self.addEventListener('fetch', (evento) => {
  const { pathname } = new URL(evento.request.url);
  if (PAGINA.caminos.includes(pathname)) evento.respondWith(servir(pathname));
});

async function guardar(): Promise<void> {
  await (await caches.open(CAJON)).addAll(PAGINA.caminos);
  await self.skipWaiting();
}

async function tirarLasAnteriores(): Promise<void> {
  for (const cajon of await caches.keys()) {
    if (cajon.startsWith(`${PAGINA.nombre}-`) && cajon !== CAJON) await caches.delete(cajon);
  }
}

async function servir(camino: string): Promise<Response> {
  return (await caches.match(camino, { cacheName: CAJON, ignoreVary: true })) ?? fetch(camino);
}

export {};
