import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { alias } from './build/aliases.ts';

/** The built client against the built service. Files run side by side and share nothing. */
export default defineConfig({
  resolve: { alias },
  test: {
    include: ['tests/e2e/**/*.test.ts'],
    setupFiles: ['tests/patience.ts'],
    // A busy machine takes its time, and only a failure waits so long.
    testTimeout: 900_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 60_000 } },
    maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
    // Nothing reaches the desktop of whoever runs the tests. Without an address a display would get a
    // bus of its own, whose services mount folders in the home and outlive the test.
    env: { DISPLAY: '', WAYLAND_DISPLAY: '', DBUS_SESSION_BUS_ADDRESS: 'disabled:' },
  },
});
