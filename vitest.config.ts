import { defineConfig } from 'vitest/config';
import { alias } from './frontend/vite.config.ts';

// After the others, which count on a machine that isn't busy running browsers.
const CON_NAVEGADOR = {
  sequence: { groupOrder: 1 },
  maxWorkers: 4,
  testTimeout: 120_000,
  expect: { poll: { timeout: 15_000 } },
};

export default defineConfig({
  test: {
    // The service tells its console what it does; a failing test shows it.
    silent: 'passed-only',
    projects: [
      {
        extends: true,
        test: {
          name: 'servidor',
          include: ['{backend,shared,ejemplo,scripts}/**/*.test.ts', 'en-linea/{src,paginas}/**/*.test.ts'],
          // Only for a test that hangs: some start several whole services, on a machine that may be busy.
          testTimeout: 120_000,
          expect: { poll: { timeout: 15_000 } },
        },
      },
      {
        extends: true,
        resolve: { alias },
        test: {
          name: 'pantallas',
          include: ['frontend/**/*.test.ts'],
          globalSetup: 'frontend/pruebas/preparar.ts',
          ...CON_NAVEGADOR,
        },
      },
      {
        extends: true,
        test: {
          name: 'celulares',
          include: ['en-linea/pruebas/*.test.ts'],
          ...CON_NAVEGADOR,
        },
      },
      { extends: true, test: { name: 'escritorio', include: ['src/**/*.test.ts'], ...CON_NAVEGADOR } },
    ],
  },
});
