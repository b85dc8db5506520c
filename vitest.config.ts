import { defineConfig } from 'vitest/config';
import { alias } from './frontend/vite.config.ts';

export default defineConfig({
  test: {
    // The service tells its console what it does; a failing test shows it.
    silent: 'passed-only',
    projects: [
      { extends: true, test: { name: 'servicio', include: ['{backend,shared,src,ejemplo}/**/*.test.ts'] } },
      {
        extends: true,
        resolve: { alias },
        test: {
          name: 'pantallas',
          include: ['frontend/**/*.test.ts'],
          globalSetup: 'frontend/pruebas/preparar.ts',
          testTimeout: 120_000,
          expect: { poll: { timeout: 15_000 } },
          // After the others, which count on a machine that isn't busy running browsers.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
        },
      },
    ],
  },
});
