/*
 * Checks which source wins when the configuration is loaded, and how the installation secret is
 * made, read and replaced. The table covers the options, the environment and the built-in values;
 * the two tests after it work on a real `secreto.key` in a test folder.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { type Config, cargarConfig, cargarSecreto, type Opciones } from './config.ts';
import { URL_SERVICIO, URLS_SERVICIO_RESPALDO } from './fabrica.ts';

// Without this, a variable set for one case, such as TVL_PUERTO, would still be there for the
// next.
afterEach(() => vi.unstubAllEnvs());

/**
 * Name, options, environment, and the part of the configuration that is compared.
 */
type Caso = [string, Opciones, Record<string, string>, Partial<Config>];

const PROPIA = 'https://otra.example';
/**
 * An option of null or 0 is a choice and wins over the environment: port 0 stays 0 beside 4317. An
 * empty variable counts as not set.
 */
const casos: Caso[] = [
  [
    'production knows the maker',
    {},
    {},
    { urlServicio: URL_SERVICIO, urlsServicioRespaldo: URLS_SERVICIO_RESPALDO },
  ],
  ['development has no service', { modo: 'desarrollo' }, {}, { urlServicio: null, urlsServicioRespaldo: [] }],
  [
    'a named address stands alone',
    {},
    { TVL_SERVICIO_URL: PROPIA },
    { urlServicio: PROPIA, urlsServicioRespaldo: [] },
  ],
  ['an empty address is none', {}, { TVL_SERVICIO_URL: '' }, { urlServicio: URL_SERVICIO }],
  [
    'the option can say: no service',
    { urlServicio: null },
    {},
    { urlServicio: null, urlsServicioRespaldo: [] },
  ],
  ['port 0 of the option wins', { puerto: 0 }, { TVL_PUERTO: '4317' }, { puerto: 0 }],
  ['the port of the environment', {}, { TVL_PUERTO: '4317' }, { puerto: 4317 }],
  ['an empty version is none', {}, { TVL_VERSION: '' }, { version: '0.1.0' }],
  ['support can be switched off', { clavePublicaTvl: null }, {}, { clavePublicaTvl: null }],
];

test.each(casos)('%s', (_nombre, opciones, entorno, esperado) => {
  // Set before the call, since `cargarConfig` reads the environment each time it runs.
  for (const [clave, valor] of Object.entries(entorno)) vi.stubEnv(clave, valor);
  expect(cargarConfig({ carpetaDatos: carpetaDePrueba(), ...opciones })).toMatchObject(esperado);
});

test('the secret is made once, for its owner only, and read with or without a line break', () => {
  const carpeta = carpetaDePrueba();
  const archivo = join(carpeta, 'secreto.key');
  const secreto = cargarSecreto(carpeta);
  expect(secreto).toMatch(/^[0-9a-f]{64}$/);
  // The mask leaves only the permission bits; `mode` also holds the file type.
  expect(statSync(archivo).mode & 0o777).toBe(0o600);
  writeFileSync(archivo, `${secreto}\n`);
  expect(cargarSecreto(carpeta)).toBe(secreto);
});

test('a damaged secret is replaced, but kept beside the new one and told in the log', () => {
  const carpetaDatos = carpetaDePrueba();
  writeFileSync(join(carpetaDatos, 'secreto.key'), 'ABC');
  const { secreto, carpetaRegistros } = cargarConfig({ carpetaDatos });

  // Reading again gives the same secret, so the new one was saved and not just returned.
  expect(cargarSecreto(carpetaDatos)).toBe(secreto);
  // The dot at the end leaves out `secreto.key` itself.
  const apartados = readdirSync(carpetaDatos).filter((a) => a.startsWith('secreto.key.'));
  expect(apartados.map((a) => readFileSync(join(carpetaDatos, a), 'utf8'))).toEqual(['ABC']);
  const [registro = ''] = readdirSync(carpetaRegistros);
  expect(readFileSync(join(carpetaRegistros, registro), 'utf8')).toContain('[aviso] ');
});
