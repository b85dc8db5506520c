import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{backend,shared,src,ejemplo}/**/*.test.ts'],
    // The service tells its console what it does; a failing test shows it.
    silent: 'passed-only',
  },
});
