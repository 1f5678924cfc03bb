import { installDesktop, type PageSettings } from './desktop';
import { createOutbox } from './outbox';
import { holdDoubleClicks } from './holdDoubleClicks';
import { locateFiles } from './locateFiles';
import { createRemote } from './remoteObjects';
import { watchWindow } from './watchWindow';

/**
 * The script that runs before a page's own ones. Only a document that the shell has answered itself can use
 * it: neither its frames, nor what was put in its place (`blob:`, `about:blank`) or came from elsewhere.
 */
export function pageScript(settings: PageSettings, preload: string): string {
  return `if (window === top && (${visitOf})()) {
${callInPage(holdDoubleClicks)}
${callInPage(installDesktop, `(${visitOf})()`, JSON.stringify(settings), `{ createOutbox: ${createOutbox}, createRemote: ${createRemote}, locateFiles: ${locateFiles}, watchWindow: ${watchWindow} }`)}
${preload}
}`;
}

/** The only field of an answer's head that scripts can read. */
export function visitHeader(visit: string): Record<string, string> {
  return { 'server-timing': `visit;desc="${visit}"` };
}

function visitOf(): string | undefined {
  const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return visit?.serverTiming[0]?.description;
}

/** A call of one of this folder's functions, as text. Some compilers wrap functions in `__name`. */
export function callInPage(
  install: (...args: never[]) => unknown,
  ...args: readonly string[]
): string {
  return `((__name) => (${install})(${args.join(', ')}))((named) => named);`;
}
