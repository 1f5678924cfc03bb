import type { RemoteFunction } from '@shell';

type Method = (...args: never[]) => unknown;

/** The methods of a member whose result is needed at once; the compiler holds the list complete. */
export type Blocking<Member> = {
  [
    Name in keyof Member as Member[Name] extends (...args: never[]) => infer Result
      ? [Result] extends [void | Promise<unknown>]
        ? never
        : Name
      : never
  ]: true;
};

/** A member all of whose methods answer promises. */
export type Posted<Member> = {
  [Name in keyof Member]: Member[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never;
};

/** An object of the main process whose methods answer promises, except for the `blocking` ones. */
export function unblocked(
  target: object,
  blocking: Partial<Record<string, true>> = {},
  finish: (result: unknown) => unknown = withoutBlocking,
): object {
  const methods = new Map<string, Method>();
  return new Proxy(Object.preventExtensions({}), {
    get(_, name) {
      if (typeof name !== 'string' || name === 'then' || name in Object.prototype) return undefined;
      const known = methods.get(name);
      if (known) return known;
      const member = (target as Record<string, unknown>)[name];
      if (typeof member !== 'function') return member;
      const call = member as RemoteFunction;
      const method = (...args: unknown[]): unknown =>
        finish(blocking[name] ? call(...args) : call.post(...args));
      methods.set(name, method);
      return method;
    },
  });
}

/** Functions that an answer brings along are the main process's, too. */
function withoutBlocking(result: unknown): unknown {
  if (!(result instanceof Promise)) return result;
  return result.then((answer: unknown) => {
    if (typeof answer !== 'object' || answer === null || Array.isArray(answer)) return answer;
    const members = answer as Record<string, unknown>;
    for (const [name, member] of Object.entries(members)) {
      if (typeof member === 'function') members[name] = (member as RemoteFunction).post ?? member;
    }
    return answer;
  });
}
