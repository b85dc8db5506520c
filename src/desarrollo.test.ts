import { mkdirSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { activarDesarrollo, baseInicial, basesDesarrollo } from './desarrollo.ts';
import type { OpcionMenu, Ventana } from './plataforma/index.ts';
import { enParte, plataformaDePrueba } from './pruebas/plataforma.ts';

function raizCon(...ejemplos: string[]) {
  const raiz = carpetaDePrueba();
  for (const id of ejemplos) {
    mkdirSync(join(raiz, 'bases-ejemplo', id), { recursive: true });
    writeFileSync(join(raiz, 'bases-ejemplo', id, 'tvl.db'), '');
  }
  return { raiz, bases: basesDesarrollo(raiz, 'mia') };
}

test.each([
  ['taller', '{"base":"ropa"}', 'taller'],
  ['otra', '{"base":"ropa"}', 'ropa'],
  [undefined, '{"base":"taller"}', 'mi-base'],
  [undefined, '{"base', 'mi-base'],
])('asked for %s, with %s remembered, it opens %s', (pedida, recordada, id) => {
  const { raiz, bases } = raizCon('ropa');
  writeFileSync(join(raiz, '.tvl-desarrollo.json'), recordada);
  expect(baseInicial(raiz, bases, pedida).id).toBe(id);
});

test('switches one at a time, remembers it, and goes back when a database will not open', async () => {
  const { raiz, bases } = raizCon('kiosco', 'ropa');
  const hechos: string[] = [];
  let titulo = '';
  let menu: OpcionMenu[] = [];
  plataformaDePrueba({ avisar: async ({ mensaje }) => void hechos.push(mensaje) });
  const ventana = enParte<Ventana>({
    fijarTitulo: (nuevo) => (titulo = nuevo),
    ponerMenu: (_, opciones) => (menu = opciones),
    recargar: () => hechos.push('recarga'),
    cortarConexiones: async () => {},
  });
  const reabrir = async (carpeta: string) => {
    hechos.push(basename(carpeta));
    if (carpeta.endsWith('ropa')) throw new Error('rota');
  };
  const elecciones = () => menu.filter((o) => o !== 'separador' && 'elegir' in o);
  const elegir = (atajo: number) =>
    elecciones()
      .find((o) => o.atajo === atajo)
      ?.elegir();
  activarDesarrollo(ventana, { raiz, reabrir }, bases, bases[0]);

  await Promise.all([elegir(2), elegir(5)]);
  for (const atajo of [2, 3, 5, 10]) await elegir(atajo);
  expect(hechos).toEqual([
    ...['kiosco', 'recarga'],
    'Todavía no existe la base "Supermercado de ejemplo".',
    ...['ropa', 'No se pudo abrir "Ropa de ejemplo".', 'kiosco', 'recarga'],
  ]);
  expect(titulo).toBe('Torvelo · Desarrollo · Kiosco de ejemplo');
  expect(elecciones().filter((o) => o.marcada)).toMatchObject([{ texto: 'Kiosco de ejemplo' }]);
  expect(baseInicial(raiz, bases).id).toBe('kiosco');
});
