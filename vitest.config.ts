import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { alias } from './frontend/vite.config.ts';

const LARGAS = /\/(rubros\/\w+|main|todas|disparates|cajaConectada|cortes|simulacion|ejemplo)\.test\.ts$/;

/** Begun last, they would keep one core busy for minutes after the others are done. */
class LasLargasPrimero extends BaseSequencer {
  override async sort(archivos: TestSpecification[]): Promise<TestSpecification[]> {
    const esLarga = ({ moduleId }: TestSpecification) => Number(LARGAS.test(moduleId));
    return (await super.sort(archivos)).sort((a, b) => esLarga(b) - esLarga(a));
  }
}

export default defineConfig({
  resolve: { alias },
  test: {
    // The service tells its console what it does; a failing test shows it.
    silent: 'passed-only',
    // A process reads the sources once, for all the files that it tests: what one leaves behind, the next one meets.
    isolate: false,
    restoreMocks: true,
    unstubEnvs: true,
    // Only for what hangs: some start several whole services, on a machine that may be busy.
    testTimeout: 600_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 30_000 } },
    sequence: { sequencer: LasLargasPrimero },
    globalSetup: 'frontend/pruebas/preparar.ts',
    setupFiles: 'backend/pruebas/huellasBaratas.ts',
  },
});
