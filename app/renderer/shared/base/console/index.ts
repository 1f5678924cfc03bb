import { EntryCache, levels, type Entry, type Level } from './entries';
import { DebugPanel } from './debugPanel';
import { toText } from './toText';

/**
 * The loggers of the window's modules. An entry goes to the window's console, which in production
 * reaches the main log, and to a panel that Ctrl+Shift+backquote (Cmd on macOS) opens.
 */
export type Logger = Record<Level, (...args: unknown[]) => void>;

export const { log, error, warn, debug, dir } = makeLogger();

/** A logger whose entries carry the name. */
export function namespace(name: string): Logger {
  return makeLogger(name);
}

/** The cached entries of a level; without one, all as lines of text. */
export function get_log(level?: Level): readonly Entry[] | string[] {
  if (level) return cache.ofLevel(level);
  return cache.all().map(({ level, args, namespace: name = 'global' }) => {
    return `[${name}][${level}]:${args.map(toText).join(',')}`;
  });
}

/** Makes the panel reachable by its keys. The page's body must exist. */
export function installDebugPanel(): void {
  if (!document.body) throw new Error('console init fail, please init after domready');
  document.addEventListener('keydown', (event) => {
    const opens = (event.ctrlKey || event.metaKey) && event.shiftKey && event.code === 'Backquote';
    if (opens) (panel ??= new DebugPanel(cache, { log, error, warn, debug, dir })).show();
  });
  debug('console init ok.');
}

const cache = new EntryCache();
let panel: DebugPanel | undefined;

function makeLogger(name?: string): Logger {
  const writers = levels.map((level) => [
    level,
    (...args: unknown[]) => {
      const entry: Entry = { level, args, namespace: name };
      cache.add(entry);
      panel?.add(entry);
      if (level === 'error') console.error(args);
      else console[level](...args);
    },
  ]);
  return Object.fromEntries(writers) as Logger;
}
