/** The desktop shell: `createShell` gives a program its `Shell`, see `api.ts`. */
export * from './api';
export { desktopCommand } from './application/desktopCommand';
export { createShell } from './createShell';
export { shareLive } from './remote/reachable';
export type { Desktop } from './page/desktop';
