import { installDesktop, type PageSettings } from './desktop';
import { createOutbox } from './outbox';
import { locateFiles } from './locateFiles';
import { createRemote } from './remoteObjects';
import { watchWindow } from './watchWindow';

/**
 * The script that runs before a page's own ones. Only the pages of `origin` get it: neither their
 * frames, nor a document that was put in their place without a request (`blob:`, `about:blank`).
 */
export function pageScript(origin: string, settings: PageSettings, preload: string): string {
  return `if (window === top && location.href.startsWith(${JSON.stringify(`${origin}/`)})) {
${callInPage(installDesktop, JSON.stringify(settings), `{ createOutbox: ${createOutbox}, createRemote: ${createRemote}, locateFiles: ${locateFiles}, watchWindow: ${watchWindow} }`)}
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
