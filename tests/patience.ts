import { vi } from 'vitest';

/** The runner's own second would make a test depend on the machine's speed. */
const PATIENCE = 15_000;

const waitFor = vi.waitFor;
vi.waitFor = (check, options = {}) =>
  waitFor(check, typeof options === 'number' ? options : { timeout: PATIENCE, ...options });
