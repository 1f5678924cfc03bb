import { defineConfig } from 'vitest/config';
import { alias } from './build/aliases.ts';

/** The built client against the built service, one file after another. */
export default defineConfig({
  resolve: { alias },
  test: {
    include: ['tests/e2e/**/*.test.ts'],
    testTimeout: 90_000,
    hookTimeout: 90_000,
    fileParallelism: false,
  },
});
