/**
 * The desktop shell: `createShell` gives a program its `Shell`, see `api.ts`. It drives one Chromium through
 * its debugging pipe.
 *
 * - Only a top document that the shell has answered itself gets the bridge, and proves it with every call.
 *   No server speaks for the program's origin (`reach.ts`). Its pages show anything and run only their own
 *   files (`contentPolicy.ts`); frames can't send the window elsewhere, and no page starts another program.
 * - What acts for the user is drawn into the program's own pages only, and a page of the web opens another one
 *   only for a press.
 * - The window itself draws pictures, and an SVG of a few lines can stand for endless ones: such are refused
 *   (`pictureWeight.ts`).
 * - A page calls the main process in two ways: a question blocks it for some milliseconds, `method.post(…)`
 *   does not. Posted calls of one turn leave together; a question carries along those not yet acknowledged,
 *   so order holds.
 * - The browser keeps only the keys that type and edit; every other key with a modifier reaches the page
 *   already cancelled. Its own menu never opens: text fields have the shell's.
 * - Windows, and their smallest sizes, give way to what the screen has free; a desktop's scale never leaves
 *   less than 960 × 600 units. Sizes and places are in the browser's units, on the primary monitor.
 */
export * from './api';
export { desktopCommand } from './application/desktopCommand';
export { createShell } from './createShell';
export { shareLive, shareMembers } from './remote/reachable';
export type { Desktop } from './page/desktop';
export type { RemoteFunction } from './page/remoteObjects';
