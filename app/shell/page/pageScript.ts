import { installDesktop, type PageSettings } from './desktop';
import { createRemote } from './remoteObjects';
import { watchFiles } from './watchFiles';
import { watchWindow } from './watchWindow';

/** The script that runs before a page's own ones. Frames inside the page get nothing. */
export function pageScript(settings: PageSettings, preload: string): string {
  return `if (window === top) {
${callInPage(installDesktop, JSON.stringify(settings), `{ createRemote: ${createRemote}, watchFiles: ${watchFiles}, watchWindow: ${watchWindow} }`)}
${preload}
}`;
}

/** A call of one of this folder's functions, as text. Some compilers wrap functions in `__name`. */
export function callInPage(
  install: (...args: never[]) => unknown,
  ...args: readonly string[]
): string {
  return `((__name) => (${install})(${args.join(', ')}))((named) => named);`;
}
