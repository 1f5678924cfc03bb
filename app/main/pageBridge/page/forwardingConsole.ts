export interface ConsoleRecord {
  level: string;
  message: string;
}

const GATHERING_TIME = 200;

/** Printing costs the page more than a call of the main process, so only trouble is printed too. */
const printed = ['warn', 'error'];

/** A console whose lines reach the main log, several at a time. */
export function createForwardingConsole(
  local: Console,
  forward: (records: ConsoleRecord[]) => void,
): Console {
  let waiting: ConsoleRecord[] = [];
  const flush = (): void => {
    if (waiting.length > 0) forward(waiting);
    waiting = [];
  };
  addEventListener('pagehide', flush);
  return new Proxy(local, {
    get(target, name) {
      const method: unknown = Reflect.get(target, name);
      if (typeof method !== 'function' || typeof name !== 'string') return method;
      return (...args: unknown[]) => {
        if (printed.includes(name)) Reflect.apply(method, target, args);
        if (waiting.length === 0) setTimeout(flush, GATHERING_TIME);
        waiting.push({
          level: name,
          message: args.map((argument) => ` ${textOf(argument)}`).join(''),
        });
      };
    },
  });
}

function textOf(value: unknown): string {
  try {
    return value instanceof Error ? (value.stack ?? String(value)) : String(value);
  } catch {
    return '?';
  }
}
