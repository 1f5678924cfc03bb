/** The desktop shell: `createShell` gives a program its `Shell`, see `api.ts`. */
export * from './api';
export { desktopCommand } from './application/desktopCommand';
export { createShell } from './createShell';
export { shareLive, shareMembers } from './remote/reachable';
export type { Desktop } from './page/desktop';
export type { RemoteFunction } from './page/remoteObjects';
