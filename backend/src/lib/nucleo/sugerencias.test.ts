import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import {
  type Contestacion,
  direccionMuerta,
  type Llamada,
  servicioEnLineaDePrueba,
} from '#pruebas/servicioEnLinea.ts';
import { cargarConfig } from '../../config.ts';
import { identidad, registrarServicio } from './servicioEnLinea.ts';
import { crearSugerencia, listarSugerencias, sincronizarSugerencias } from './sugerencias.ts';

/**
 * The double space is deliberate: the stored `quien` is expected as "ANA GÓMEZ".
 */
const ANA = { id: 1, nombre: 'Ana  Gómez' };

/**
 * Without `registrarServicio` a database has no service to call, which the last test uses as a
 * case of its own.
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
  // Six digits would be long enough, but a number isn't text. "idea" has four letters once its
  // spaces are gone.
  expect(() => crear('  idea  ')).toThrow('Contanos un poco más tu idea.');
  expect(() => crear(123456)).toThrow('Contanos un poco más tu idea.');
  expect(() => crear('a'.repeat(1501))).toThrow('La idea es muy larga.');

  // 1502 characters come down to exactly 1500 after trimming, so the limit applies to the trimmed
  // text. A blank screen name becomes null.
  const larga = crear(` ${'a'.repeat(1500)} `, ' \n ');
  expect([larga.texto.length, larga.pantalla]).toEqual([1500, null]);
  // Inner spaces stay in the idea but are collapsed in the screen name, which is cut at 80: "Nueva
  // venta " takes 12, leaving 68 of the 80 x's.
  const nueva = crear('Más  color', `  Nueva   venta ${'x'.repeat(80)}`);
  expect(nueva).toMatchObject({ texto: 'Más  color', quien: 'ANA GÓMEZ', enviada: false, estado: 'nueva' });
  expect(nueva.pantalla).toMatch(/^Nueva venta x{68}$/);
  expect(listarSugerencias(db)).toEqual([nueva, larga]);
});

test('ideas go out by fifties, oldest first, and the answers of the maker come back', async () => {
  const cambiado = '2026-03-01T12:00:00.000Z';
  const idsDe = ({ cuerpo }: Llamada): number[] => cuerpo.sugerencias.map((s: { id: number }) => s.id);
  const { url, llamadas } = await servicioEnLineaDePrueba((llamada) => {
    // The service says nothing of the second idea: it didn't keep it.
    const guardadas = idsDe(llamada).filter((id) => id !== 2);
    // Idea 1 comes twice in the first answer, and the later "hecha" must win. Idea 3 gets a state
    // that doesn't exist, which must change nothing.
    const estados = guardadas.map((id) => ({ id, estado: 'nueva', cambiado: null }));
    return {
      cuerpo: {
        estados: [...estados, { id: 1, estado: 'hecha', cambiado }, { id: 3, estado: 'quizás', cambiado }],
      },
    };
  });
  const { db, config } = conServicio(url);
  // With nothing to send, a pass succeeds without a call.
  expect(await sincronizarSugerencias(db)).toBe(true);
  expect(llamadas).toEqual([]);

  for (let i = 1; i <= 60; i++) crearSugerencia(db, ANA, { texto: `Idea número ${i}` });
  // A call made during a pass gets that same promise, so no idea is sent twice at once.
  const pasada = sincronizarSugerencias(db);
  expect(sincronizarSugerencias(db)).toBe(pasada);
  expect(await pasada).toBe(true);
  expect(await sincronizarSugerencias(db)).toBe(true);

  const deAHasta = (desde: number, hasta: number) =>
    Array.from({ length: hasta - desde + 1 }, (_, i) => desde + i);
  expect(llamadas[0]).toMatchObject({
    metodo: 'POST',
    camino: '/api/v1/sugerencias',
    cuerpo: { ...identidad(config), version: config.version },
  });
  // Idea 2 was never confirmed, so it goes out again, ahead of 51 to 60.
  expect(llamadas.map(idsDe)).toEqual([deAHasta(1, 50), [2, ...deAHasta(51, 60)]]);
  const lista = listarSugerencias(db).reverse();
  expect(lista.filter((s) => !s.enviada).map((s) => s.id)).toEqual([2]);
  expect(lista.slice(0, 3)).toMatchObject([
    { estado: 'hecha', estadoCambiado: cambiado },
    { estado: 'nueva' },
    { estado: 'nueva', estadoCambiado: null },
  ]);
});

test('an idea waits while the service cannot take it', async () => {
  const conTorvelo = async (contestacion: Contestacion) =>
    conServicio((await servicioEnLineaDePrueba(() => contestacion)).url);
  // The 503 carries a body that would confirm idea 1, so the test fails if the body is believed
  // without looking at the status.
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
