/*
 * Checks how ideas are kept and exchanged with the service: what is accepted, how they go out, and
 * how the maker's answers come back. Ideas are stored first, unsent, and each call to synchronise
 * sends some and brings states back, so the tests alternate the two and then read the list, which
 * has the newest first. Some run against a real service with its own database, others against one
 * that gives a fixed answer, to try replies that the real one wouldn't give.
 */
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import {
  type Contestacion,
  direccionMuerta,
  servicioEnLineaDePrueba,
  servicioEnLineaReal,
} from '#pruebas/servicioEnLinea.ts';
import { cargarConfig } from '../../config.ts';
import { registrarServicio } from '../nucleo/servicioEnLinea.ts';
import { crearSugerencia, listarSugerencias, sincronizarSugerencias } from './sugerencias.ts';

/**
 * The double blank is on purpose: the name must come out as `ANA GÓMEZ`.
 */
const ANA = { id: 1, nombre: 'Ana  Gómez' };

/**
 * A bare test database has no service; registering the configuration is what gives it one.
 */
function conServicio(urlServicio: string) {
  const db = baseDePrueba();
  const config = cargarConfig({ carpetaDatos: carpetaDePrueba(), urlServicio });
  registrarServicio(db, config);
  return { db, config };
}

test('an idea is kept as written, between 5 and 1500 letters', () => {
  const db = baseDePrueba();
  const crear = (texto: unknown, pantalla?: unknown) => crearSugerencia(db, ANA, { texto, pantalla });
  // Eight characters, but only four once the blanks around are gone.
  expect(() => crear('  idea  ')).toThrow('Contanos un poco más tu idea.');
  // Six digits would be long enough, but a number isn't text.
  expect(() => crear(123456)).toThrow('Contanos un poco más tu idea.');
  expect(() => crear('a'.repeat(1501))).toThrow('La idea es muy larga.');

  // The limit applies after trimming: 1502 characters come in and 1500 are kept.
  const larga = crear(` ${'a'.repeat(1500)} `, ' \n ');
  expect([larga.texto.length, larga.pantalla]).toEqual([1500, null]);
  const nueva = crear('Más  color', `  Nueva   venta ${'x'.repeat(80)}`);
  expect(nueva).toMatchObject({ texto: 'Más  color', quien: 'ANA GÓMEZ', enviada: false, estado: 'nueva' });
  // `Nueva venta ` takes 12 characters, which leaves 68 x's of the 80 allowed. Blanks are joined
  // here, unlike in the idea's own text.
  expect(nueva.pantalla).toMatch(/^Nueva venta x{68}$/);
  expect(listarSugerencias(db)).toEqual([nueva, larga]);
});

test('ideas go out by fifties, oldest first, and the answers of the maker come back', async () => {
  const torvelo = await servicioEnLineaReal();
  const { db, config } = conServicio(torvelo.url);
  expect(await sincronizarSugerencias(db)).toBe(true);
  // With nothing to tell, a pass succeeds without even making the installation known to the
  // service.
  expect(torvelo.db.cifra`SELECT count(*) FROM instalaciones`).toBe(0);

  for (let i = 1; i <= 60; i++) crearSugerencia(db, ANA, { texto: `Idea número ${i}` });
  const pasada = sincronizarSugerencias(db);
  // A call during a pass gets the very same promise, so no idea is sent twice at once.
  expect(sincronizarSugerencias(db)).toBe(pasada);
  expect(await pasada).toBe(true);
  const recibidas = () => torvelo.db.filas`SELECT numero, texto, quien, version FROM sugerencias ORDER BY id`;
  // One pass sends a single batch; the other ten need the next.
  expect(recibidas()).toHaveLength(50);
  expect(recibidas()[0]).toEqual({
    numero: 1,
    texto: 'Idea número 1',
    quien: 'ANA GÓMEZ',
    version: config.version,
  });

  torvelo.db.ejecutar`UPDATE sugerencias SET estado = 'hecha' WHERE numero = 1`;
  // This pass does both things: it sends the ten that remain and learns the new state of one sent
  // before.
  expect(await sincronizarSugerencias(db)).toBe(true);
  expect(recibidas()).toHaveLength(60);
  // Turned round so that the oldest, whose state changed, comes first.
  const lista = listarSugerencias(db).reverse();
  expect(lista.filter((s) => !s.enviada)).toEqual([]);
  expect(lista.slice(0, 2)).toMatchObject([
    { estado: 'hecha', estadoCambiado: expect.any(String) },
    { estado: 'nueva', estadoCambiado: null },
  ]);
});

test('an idea that the service leaves out is sent again, and a state that nobody knows changes nothing', async () => {
  // The answer names only the first idea, and with an unknown state.
  const estados = [{ id: 1, estado: 'quizás', cambiado: '2026-03-01T12:00:00.000Z' }];
  const { url, llamadas } = await servicioEnLineaDePrueba(() => ({ cuerpo: { estados } }));
  const { db } = conServicio(url);
  for (const texto of ['Una idea', 'Otra idea']) crearSugerencia(db, ANA, { texto });
  for (const _ of [1, 2]) await sincronizarSugerencias(db);
  // Being named is enough to count as received, whatever the state, so the second call carries
  // only idea 2.
  expect(llamadas[1]?.cuerpo.sugerencias).toMatchObject([{ id: 2 }]);
  expect(listarSugerencias(db)).toMatchObject([
    { enviada: false },
    { enviada: true, estado: 'nueva', estadoCambiado: null },
  ]);
});

test('an idea waits while the service cannot take it', async () => {
  const conTorvelo = async (contestacion: Contestacion) =>
    conServicio((await servicioEnLineaDePrueba(() => contestacion)).url);
  // In turn: no service, an address where nobody answers, a 503, and a connection cut short. The
  // 503 carries a body that would be valid, to show that the status decides.
  const bases = [
    { db: baseDePrueba() },
    conServicio(await direccionMuerta()),
    await conTorvelo({ estado: 503, cuerpo: { estados: [{ id: 1, estado: 'nueva' }] } }),
    await conTorvelo('corte'),
  ];
  for (const { db } of bases) {
    crearSugerencia(db, ANA, { texto: 'Una idea' });
    expect(await sincronizarSugerencias(db)).toBe(false);
    expect(listarSugerencias(db)).toMatchObject([{ enviada: false }]);
  }
});

test("an idea doesn't get the answer to another that had its number before a restore", async () => {
  const torvelo = await servicioEnLineaReal();
  const { db, config } = conServicio(torvelo.url);
  // Both databases share one configuration, and so one installation in the service's eyes, while
  // each numbers its ideas from 1.
  const restaurada = baseDePrueba();
  registrarServicio(restaurada, config);
  for (const base of [db, restaurada]) {
    crearSugerencia(base, ANA, { texto: 'Una idea' });
    await sincronizarSugerencias(base);
  }
  // This is the service's own id: the second idea to arrive, which came from `restaurada`.
  torvelo.db.ejecutar`UPDATE sugerencias SET estado = 'hecha' WHERE id = 2`;
  for (const base of [db, restaurada]) await sincronizarSugerencias(base);
  // Number and even text are equal in both, yet only the one whose idea was answered may change.
  expect([db, restaurada].map(listarSugerencias)).toMatchObject([
    [{ estado: 'nueva' }],
    [{ estado: 'hecha' }],
  ]);
});
