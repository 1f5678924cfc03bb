/*
 * Runs every test outside tests/e2e, with Vue components compiled and at most four workers.
 */
import vue from '@vitejs/plugin-vue';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { defineConfig } from 'vitest/config';
import { alias } from './build/aliases.ts';

/** Newer versions of Node.js have a `localStorage` of their own, which hides the page's. */
const withoutStorage = '--no-experimental-webstorage';

/**
 * A Node.js that doesn't know the storage flag would refuse to start with it, so the filter drops
 * it there. The user id keeps accounts sharing one temporary folder apart.
 */
export default defineConfig({
  plugins: [vue()],
  resolve: { alias },
  test: {
    include: ['**/*.test.ts'],
    exclude: ['node_modules/**', 'out/**', 'tests/e2e/**'],
    setupFiles: ['tests/patience.ts'],
    expect: { poll: { timeout: 15_000 } },
    testTimeout: 60_000,
    hookTimeout: 60_000,
    maxWorkers: 4,
    execArgv: [withoutStorage].filter((flag) => process.allowedNodeEnvironmentFlags.has(flag)),
    env: { ZYVO_DATA: join(tmpdir(), `zyvo-unit-tests-${process.getuid?.()}`) },
  },
});
