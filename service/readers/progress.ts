import type { Report } from './readings';

const PAUSE = 100;
let lastReport = -Infinity;

/** Tells whoever asked for the reading how far it is, from 0 to 1. It arrives also from a busy thread. */
export function reportProgress(part: number): void {
  if (part < 1 && performance.now() - lastReport < PAUSE) return;
  lastReport = performance.now();
  process.send?.({ kind: 'progress', part } satisfies Report);
}
