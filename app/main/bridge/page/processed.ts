import type { JsonEnvelope } from '@bridge';

type Method = (...args: unknown[]) => unknown;

/** An object of the main process whose results arrive as the window's own plain data. */
export function processed(target: object): unknown {
  const methods = new Map<string, Method>();
  return new Proxy(Object.preventExtensions({}), {
    get(_, name) {
      if (typeof name !== 'string' || name === 'then' || name in Object.prototype) return undefined;
      const known = methods.get(name);
      if (known) return known;
      const member = (target as Record<string, unknown>)[name];
      if (typeof member !== 'function') return member;
      const method: Method = (...args) => processResult((member as Method)(...args));
      methods.set(name, method);
      return method;
    },
  });
}

export function processResult(result: unknown): unknown {
  if (result === undefined || result === null) return result;
  if (isMultiShot(result)) return result;
  if (result instanceof Promise) return result.then(ownValue);
  return copy(result);
}

function ownValue(value: unknown): unknown {
  const envelope = value as Partial<JsonEnvelope> | null | undefined;
  return envelope?.needParse ? JSON.parse(envelope.str!) : copy(value);
}

/** Asked without a question to the main process: its methods are known here. */
function isMultiShot(result: unknown): boolean {
  return typeof result === 'object' && result !== null && 'nocopy' in result;
}

function copy(value: unknown): unknown {
  try {
    return JSON.parse(JSON.stringify(value));
  } catch {
    return value;
  }
}
