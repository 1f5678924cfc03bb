/*
 * Translates values between the page and the main process, so that objects living there can be
 * used here much like local ones. Arguments go out through `toWire`, with a blocking `ask` or with
 * `post`; answers and deliveries come in through `fromWire`, which turns tags into proxies,
 * functions, promises and plain values. Crossings of each reference and callback are counted, and
 * the count goes along when one is given up, as another copy may be under way by then. All maps
 * belong to one `createRemote` call, so ids mean nothing outside it.
 */
import type { Answer, Call, Delivery, Question, Releases, Tag, Wire } from '../remote/wire';

/** A function or method of the main process as a page holds it. */
export interface RemoteFunction {
  /** Blocks the page until the main process has answered. */
  (...args: unknown[]): unknown;
  /** Returns at once, and settles with what the call answers or throws. It keeps its place in the order. */
  post(...args: unknown[]): Promise<unknown>;
}

export interface PageRemote {
  /** The value of an answer; throws what the main process threw. */
  open(answer: Answer): unknown;
  receive(delivery: Delivery): void;
}

/** Live references to objects of the main process. Runs in the page, see `desktop.ts`. */
export function createRemote(
  ask: (question: Question) => Answer,
  post: (promise: number, call: Call) => void,
  release: (objects: Releases) => void,
): PageRemote {
  // Weak, so that the page's garbage collection decides how long a reference lives. `received`
  // counts arrivals of the id, not the objects made for it.
  const references = new Map<number, { value: WeakRef<object>; received: number }>();
  const idsOfReferences = new WeakMap<object, number>();
  // Holds promises that came as a tag as well as those of `post`. Their numbers cannot meet, as
  // the latter are negative.
  const promises = new Map<
    number,
    { resolve(value: unknown): void; reject(error: unknown): void }
  >();
  // Strong, as the page may have dropped a function that the main process can still call. An entry
  // stays until a `forget` matches its `sent`.
  const callbacks = new Map<number, { call: (...args: unknown[]) => void; sent: number }>();
  const idsOfCallbacks = new WeakMap<object, number>();
  // A random start makes it unlikely that two documents use the same ids.
  let lastCallback = Math.floor(Math.random() * 2 ** 40);
  /** Below zero, where the main process numbers none of its own. */
  let lastPosted = -lastCallback;
  let released: Releases = [];

  const abandoned = new FinalizationRegistry<number>((id) => {
    const entry = references.get(id);
    // The id may have arrived again after its old object was collected, but before this ran. The
    // entry then holds a living successor and must stay.
    if (!entry || entry.value.deref()) return;
    references.delete(id);
    // The first id of a batch starts the timer; those that follow before it fires leave in the
    // same message.
    if (released.push([id, entry.received]) > 1) return;
    setTimeout(() => {
      release(released);
      released = [];
    }, 200);
  });

  const open = (answer: Answer): unknown => {
    if ('error' in answer) throw fromWire(answer.error);
    return answer.value === undefined ? undefined : fromWire(answer.value);
  };

  const receive = (delivery: Delivery): void => {
    if (delivery.kind === 'invoke') {
      try {
        callbacks.get(delivery.id)?.call(...delivery.args.map(fromWire));
      } catch (error) {
        // Reported instead of thrown, so that the deliveries which came along with this one are
        // still dealt with.
        reportError(error);
      }
    } else if (delivery.kind === 'settle') {
      const promise = promises.get(delivery.id);
      promises.delete(delivery.id);
      if (delivery.error !== undefined) promise?.reject(fromWire(delivery.error));
      else promise?.resolve(fromWire(delivery.value ?? null));
    } else if (delivery.kind === 'forget') {
      for (const [id, received] of delivery.callbacks) {
        // If a callback was sent three times and the main process gives it up after receiving two,
        // the third is still on its way, and the function must stay callable.
        if (callbacks.get(id)?.sent === received) callbacks.delete(id);
      }
    }
  };

  const toWire = (value: unknown, depth = 0): Wire => {
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
    if (typeof value === 'number') {
      // JSON would turn `NaN` and the infinities into `null`.
      return Number.isFinite(value) ? value : tag({ $: 'number', text: String(value) });
    }
    if (typeof value === 'bigint') return tag({ $: 'bigint', text: String(value) });
    if (typeof value !== 'function' && typeof value !== 'object') return tag({ $: 'undefined' });
    // Comes before the test for functions: a remote function would otherwise go back as a callback
    // of the page.
    const id = idsOfReferences.get(value);
    if (id !== undefined) return tag({ $: 'object', id });
    if (typeof value === 'function') return tag({ $: 'callback', id: callbackId(value) });
    // Also ends the walk through an object that contains itself.
    if (depth > 64) throw new TypeError('The value is nested too deeply to be handed over');
    if (Array.isArray(value)) return value.map((item) => toWire(item, depth + 1));
    if (value instanceof Date) return tag({ $: 'date', time: value.getTime() });
    if (value instanceof Uint8Array) return tag({ $: 'bytes', text: base64(value) });
    const entries = Object.entries(value).map(([key, item]): [string, Wire] => [
      key,
      toWire(item, depth + 1),
    ]);
    if (value instanceof Error) {
      const fields = Object.fromEntries(entries);
      return tag({ $: 'error', name: value.name, message: value.message, fields });
    }
    // An object with a `$` of its own would be taken for a tag on arrival, so it travels as a list
    // of entries.
    return '$' in value ? tag({ $: 'record', entries }) : Object.fromEntries(entries);
  };

  const fromWire = (wire: Wire): unknown => {
    if (typeof wire !== 'object' || wire === null) return wire;
    if (Array.isArray(wire)) return wire.map(fromWire);
    if (!('$' in wire)) {
      for (const key in wire) wire[key] = fromWire(wire[key]!) as Wire;
      return wire;
    }
    const marked = wire as unknown as Tag;
    if (marked.$ === 'undefined') return undefined;
    if (marked.$ === 'number') return Number(marked.text);
    if (marked.$ === 'bigint') return BigInt(marked.text);
    if (marked.$ === 'date') return new Date(marked.time);
    if (marked.$ === 'bytes') {
      return Uint8Array.from(atob(marked.text), (character) => character.charCodeAt(0));
    }
    if (marked.$ === 'error') {
      const error = new Error(marked.message);
      // Defined rather than assigned, which keeps it out of `Object.entries`: sent back, the error
      // does not list its name among its fields.
      Object.defineProperty(error, 'name', { value: marked.name, configurable: true });
      return Object.assign(error, fromWire(marked.fields));
    }
    if (marked.$ === 'record') {
      return Object.fromEntries(marked.entries.map(([key, value]) => [key, fromWire(value)]));
    }
    if (marked.$ === 'promise') {
      return new Promise((resolve, reject) => promises.set(marked.id, { resolve, reject }));
    }
    // Its own function, which it calls without a question.
    if (marked.$ === 'callback') return callbacks.get(marked.id)?.call;
    if (marked.$ === 'object') {
      return reference(marked.id, () => createObject(marked.id, new Set(marked.methods)));
    }
    return reference(marked.id, () => {
      const call = createFunction((args) => ({ kind: 'apply', id: idOf(call), args }));
      return call;
    });
  };

  /** Asked for with each call, so that whoever holds no more than a method or a `post` keeps the reference. */
  const idOf = (value: object): number => idsOfReferences.get(value)!;

  const tag = (value: Tag): Wire => value as unknown as Wire;

  const reference = (id: number, create: () => object): object => {
    const known = references.get(id);
    const alive = known?.value.deref();
    // Counts even if the object is gone. When id 7 arrives, is collected and arrives again before
    // the registry has noticed, the new object starts with 2, and both arrivals are given back
    // together.
    if (known) known.received++;
    if (alive) return alive;
    const created = create();
    references.set(id, { value: new WeakRef(created), received: known?.received ?? 1 });
    idsOfReferences.set(created, id);
    abandoned.register(created, id);
    return created;
  };

  const createFunction = (describe: (args: Wire[]) => Call): RemoteFunction => {
    const callOf = (args: unknown[]): Call => describe(args.map((argument) => toWire(argument)));
    return Object.assign((...args: unknown[]) => open(ask(callOf(args))), {
      post: (...args: unknown[]) =>
        new Promise((resolve, reject) => {
          // Within the promise, so that an argument which cannot be sent rejects it; nothing has
          // been registered by then.
          const call = callOf(args);
          promises.set(--lastPosted, { resolve, reject });
          post(lastPosted, call);
        }),
    });
  };

  /** Methods are known beforehand, every other member is read where it lives. */
  const createObject = (id: number, methods: Set<string>): object => {
    const made = new Map<string, unknown>();
    const isPrivate = (member: string | symbol): boolean =>
      typeof member === 'symbol' || member.startsWith('_') || member.endsWith('_');
    const method = (member: string): unknown => {
      const call = createFunction((args) => ({ kind: 'call', id: idOf(object), member, args }));
      made.set(member, call);
      return call;
    };
    const object = new Proxy(Object.preventExtensions({}), {
      get(target, member) {
        // Symbols and names such as `toString` are answered by the empty target, without blocking
        // the page.
        if (typeof member !== 'string' || member in Object.prototype) {
          return Reflect.get(target, member) as unknown;
        }
        if (methods.has(member)) return made.get(member) ?? method(member);
        // With a `then` the object would pass for a promise when awaited, and `JSON.stringify`
        // would call a `toJSON`.
        if (isPrivate(member) || member === 'then' || member === 'toJSON') return undefined;
        return open(ask({ kind: 'read', id, member }));
      },
      set(_target, member, value) {
        // Makes the assignment throw a `TypeError` in strict code.
        if (isPrivate(member)) return false;
        open(ask({ kind: 'write', id, member: member as string, value: toWire(value) }));
        return true;
      },
      // Asks nobody, so `in` finds methods but no other members.
      has: (_target, member) => typeof member === 'string' && methods.has(member),
    });
    return object;
  };

  // One function keeps one id, even after a `forget`; its count then begins at 1 again.
  const callbackId = (value: object): number => {
    const id = idsOfCallbacks.get(value) ?? ++lastCallback;
    const sent = (callbacks.get(id)?.sent ?? 0) + 1;
    idsOfCallbacks.set(value, id);
    callbacks.set(id, { call: value as (...args: unknown[]) => void, sent });
    return id;
  };

  const base64 = (bytes: Uint8Array): string => {
    let text = '';
    // Byte by byte, as spreading a large array into one call can exceed the limit on arguments.
    for (const byte of bytes) text += String.fromCharCode(byte);
    return btoa(text);
  };

  return { open, receive };
}
