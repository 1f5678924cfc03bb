import { join } from 'node:path';

/**
 * Little room for new objects: the engine would keep the 16 MB that a busy start fills for as long as
 * the program rests.
 */
const engineOptions = ['--max-semi-space-size=1'];

/** What Node.js is started with to run the client's main process. */
export function clientCommand(programs: string, options: readonly string[]): string[] {
  return [...engineOptions, join(programs, 'main/index.js'), ...options];
}
