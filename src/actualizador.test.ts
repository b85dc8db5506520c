import { afterEach, expect, test, vi } from 'vitest';
import type { EventosActualizacion } from './plataforma/index.ts';

const CAMINO = '/descargas/actualizacion/ABCDE23456/';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

/** A program just started, with an update client that reaches every address but those of `caidas`. */
async function programa({
  instalado = true,
  url = 'https://uno/api/x' as string | null,
  caidas = /^$/,
} = {}) {
  vi.resetModules();
  const { plataformaDePrueba } = await import('./pruebas/plataforma.ts');
  const actualizador = await import('./actualizador.ts');
  vi.useFakeTimers();
  const visto = { revisadas: [] as string[], alSalir: false, instalo: false, copias: 0, copiaSale: true };
  let fuente = '';
  let eventos: EventosActualizacion | undefined;
  const pedir = plataformaDePrueba({
    programa: { instalado, version: '1.0.0', carpeta: '' },
    actualizaciones: {
      apuntarA: (nueva) => (fuente = nueva),
      escuchar: (oyentes) => (eventos = oyentes),
      async revisar() {
        visto.revisadas.push(fuente.replace(CAMINO, ''));
        eventos?.buscando();
        if (!caidas.test(fuente)) return eventos?.alDia();
        eventos?.error(new Error('sin red'));
        throw new Error('sin red');
      },
      instalarAlSalir: (instalar) => (visto.alSalir = instalar),
      salirEInstalar: () => (visto.instalo = true),
    },
  });
  actualizador.activarActualizaciones(() => true, url, 'ABCDE-23456', ['https://dos', 'https://tres']);
  actualizador.usarCopiaAntesDeActualizar(() => ++visto.copias > 0 && visto.copiaSale);
  const pasos = {
    avanza: () => eventos?.progreso(41.6),
    baja: () => eventos?.descargada(),
    falla: () => eventos?.error(new Error('firma ajena')),
    discoLleno: () => (visto.copiaSale = false),
    discoLibre: () => (visto.copiaSale = true),
    buscar: () => pedir('tvl:buscarActualizacion'),
    instalar: () => pedir('tvl:instalarActualizacion').then(() => vi.advanceTimersByTime(1)),
    cerrar: actualizador.antesDeCerrar,
  };
  return { visto, pasos, estado: () => pedir('tvl:actualizacion') };
}

test.each([
  [[], { estado: 'buscando', revisada: null }, { alSalir: true }],
  [['buscar'], { estado: 'al-dia', revisada: expect.any(String) }, { revisadas: ['https://uno'] }],
  [['avanza', 'buscar', 'instalar'], { estado: 'descargando', progreso: 42 }, { revisadas: [], copias: 0 }],
  [['avanza', 'falla', 'instalar'], { estado: 'error' }, { instalo: false }],
  [['baja', 'falla', 'buscar'], { estado: 'lista' }, { revisadas: [] }],
  [['baja', 'cerrar'], { estado: 'lista' }, { copias: 1, alSalir: true, instalo: false }],
  [['baja', 'instalar', 'cerrar'], { estado: 'lista' }, { copias: 1, instalo: true }],
  [['baja', 'instalar', 'falla', 'discoLleno', 'cerrar'], { estado: 'sin-copia' }, { alSalir: false }],
  [
    ['baja', 'discoLleno', 'instalar', 'buscar', 'cerrar'],
    { estado: 'sin-copia' },
    { alSalir: false, instalo: false, revisadas: [] },
  ],
  [
    ['baja', 'discoLleno', 'instalar', 'discoLibre', 'instalar'],
    { estado: 'lista' },
    { copias: 2, alSalir: true, instalo: true },
  ],
  [['avanza', 'cerrar', 'baja'], { estado: 'lista' }, { copias: 0, alSalir: false }],
] as const)('after %j the update is %j', async (historia, esperado, efectos) => {
  const { visto, pasos, estado } = await programa();
  for (const paso of historia) await pasos[paso]();
  expect(await estado()).toMatchObject(esperado);
  expect(visto).toMatchObject(efectos);
});

test.each([{ instalado: false }, { url: null }])('updates stay off with %j', async (opciones) => {
  const { visto, pasos } = await programa(opciones);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await pasos.buscar()).toEqual({ estado: 'apagada', revisada: null });
  expect(visto.revisadas).toEqual([]);
});

test('checks after 20 seconds and every 6 hours, each time trying one more address when it fails', async () => {
  const { visto, estado } = await programa({ caidas: /uno|dos/ });
  await vi.advanceTimersByTimeAsync(19_999);
  expect(visto.revisadas).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(await estado()).toMatchObject({ estado: 'error' });
  await vi.advanceTimersByTimeAsync(12 * 3_600_000 - 20_000);
  expect(visto.revisadas).toEqual(['uno', 'dos', 'dos', 'tres', 'tres'].map((n) => `https://${n}`));
  expect(await estado()).toMatchObject({ estado: 'al-dia' });
});

test('an address of its own for updates is the only one', async () => {
  vi.stubEnv('TVL_ACTUALIZACIONES_URL', 'https://prueba');
  const { visto, pasos } = await programa({ caidas: /prueba/ });
  expect(await pasos.buscar()).toMatchObject({ estado: 'error' });
  expect(visto.revisadas).toEqual(['https://prueba']);
});
