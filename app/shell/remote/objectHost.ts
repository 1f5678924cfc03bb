/*
 * Answers a page's questions about objects that stay in this process. A question is resolved to a
 * value, and the value is turned into a wire form: plain data is copied, other objects and
 * functions are replaced by numbers that the page can use in later questions. Arguments take the
 * opposite way, and functions of the page become local functions that deliver an `invoke`. Both
 * sides count how often a number has travelled, so that neither drops one that is still under way.
 * After `end()` nothing more is delivered.
 */
import type { Answer, Call, Delivery, Question, Releases, Tag, Wire } from './wire';
import { hasMember, isCopied, isPublicName, methodNames } from './reachable';

/**
 * The function is run at each `get`, so a root can give a different object each time.
 */
export type Roots = ReadonlyMap<string, () => unknown>;

/**
 * Also ends the copying of a record that contains itself, which would otherwise recurse until the
 * stack is full.
 */
const DEEPEST = 64;

/** Counts on over all pages, so that what is late for one page never meets another's. */
let lastId = 0;

/**
 * What one page of one window may use of the main process: the published roots, and what their
 * members answered to this page. Nothing that a page sends makes it throw.
 */
export class ObjectHost {
  /**
   * `sent` is how often the number has gone to the page, less what the page has released.
   */
  private readonly objects = new Map<number, { value: object; sent: number }>();
  private readonly ids = new Map<object, number>();
  /**
   * Held weakly, so that a page's function lives here only as long as something in this process
   * uses it.
   */
  private readonly callbacks = new Map<number, { call: WeakRef<object>; received: number }>();
  private readonly idsOfCallbacks = new WeakMap<object, number>();
  private readonly abandoned = new FinalizationRegistry<number>((id) => this.forgetCallback(id));
  /** What was opened for the page alone. */
  private readonly belongings = new Set<AsyncDisposable>();
  private ended = false;

  constructor(
    private readonly roots: Roots,
    private readonly deliver: (delivery: Delivery) => void,
  ) {}

  answer(question: Question): Answer {
    try {
      return { value: this.toWire(this.resolve(question)) };
    } catch (error) {
      return { error: this.failureToWire(error) };
    }
  }

  /** Makes a call for which the page does not wait, and settles the page's promise of that number. */
  post(promise: number, call: Call): void {
    try {
      const result = this.resolve(call);
      // A promise is followed under the number the page chose; any other result settles that
      // number at once.
      if (result instanceof Promise) this.follow(result, promise);
      else this.settle(promise, () => ({ value: this.toWire(result) }));
    } catch (error) {
      this.settle(promise, () => ({ error: this.failureToWire(error) }));
    }
  }

  /** The page has let go of references. */
  release(releases: Releases): void {
    for (const [id, received] of releases) {
      const entry = this.objects.get(id);
      // If the number went out three times and the page releases two, one is still on its way or
      // in use, and the entry stays. The object goes only when the count reaches zero.
      if (!entry || (entry.sent -= received) > 0) continue;
      this.objects.delete(id);
      this.ids.delete(entry.value);
    }
  }

  /**
   * The page is gone: its references end and its functions are called no more. What it was given
   * that has an `asyncDispose` is closed.
   */
  end(): void {
    // Set first, so that promises settling from now on, even through the disposals below, deliver
    // nothing.
    this.ended = true;
    for (const belonging of this.belongings) void belonging[Symbol.asyncDispose]();
    this.belongings.clear();
    this.objects.clear();
    this.ids.clear();
    this.callbacks.clear();
  }

  private resolve(question: Question): unknown {
    switch (question.kind) {
      case 'get':
        return this.roots.get(question.name)?.();
      case 'read':
        return this.read(this.target(question.id), question.member);
      case 'write': {
        const target = this.target(question.id);
        // Asks for the name only, not whether the member exists. Names that only `shareMembers`
        // opened can be read but not written.
        if (typeof target === 'function' || !isPublicName(question.member)) {
          throw new TypeError(`"${question.member}" can't be written`);
        }
        Reflect.set(target, question.member, this.fromWire(question.value));
        return undefined;
      }
      case 'call': {
        const target = this.target(question.id);
        // Goes through `read`, so a member closed to pages looks like a missing one and fails the
        // same way.
        const method = this.read(target, question.member);
        if (typeof method !== 'function') {
          throw new TypeError(`"${question.member}" is not a method`);
        }
        return Reflect.apply(method, target, this.argumentsFromWire(question.args));
      }
      case 'apply': {
        const target = this.target(question.id);
        if (typeof target !== 'function') throw new TypeError('Not a function');
        return Reflect.apply(target, undefined, this.argumentsFromWire(question.args));
      }
      default:
        throw new TypeError('Unknown question');
    }
  }

  private target(id: number): object {
    // Numbers are looked up in this host's own map: one given to another page, or already
    // released, throws here.
    const entry = this.objects.get(id);
    if (!entry) throw new ReferenceError('The object is no longer shared with this page');
    return entry.value;
  }

  private read(target: object, member: string): unknown {
    if (typeof target === 'function' || !hasMember(target, member)) return undefined;
    return Reflect.get(target, member);
  }

  private toWire(value: unknown, depth = 0): Wire {
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
    if (typeof value === 'number') {
      return Number.isFinite(value) ? value : tag({ $: 'number', text: String(value) });
    }
    if (typeof value === 'bigint') return tag({ $: 'bigint', text: String(value) });
    if (typeof value === 'function') return this.functionToWire(value);
    if (typeof value !== 'object') return tag({ $: 'undefined' });
    // Promises, dates, bytes and errors have classes of their own, so they must be caught before
    // `isCopied` would turn them into references.
    if (value instanceof Promise) return tag({ $: 'promise', id: this.follow(value) });
    if (value instanceof Date) return tag({ $: 'date', time: value.getTime() });
    if (value instanceof Uint8Array) {
      return tag({ $: 'bytes', text: Buffer.from(value).toString('base64') });
    }
    if (value instanceof Error) return this.errorToWire(value, depth);
    if (!isCopied(value)) return this.objectToWire(value);
    if (depth > DEEPEST) throw new TypeError('The value is nested too deeply to be copied');
    if (Array.isArray(value)) return value.map((item) => this.toWire(item, depth + 1));
    return this.recordToWire(value, depth);
  }

  private recordToWire(record: object, depth: number): Wire {
    const entries = Object.entries(record).map(([key, value]): [string, Wire] => [
      key,
      this.toWire(value, depth + 1),
    ]);
    // A record with a `$` of its own would be read as a tag on the other side, so it travels as a
    // list of entries.
    if (Object.hasOwn(record, '$')) return tag({ $: 'record', entries });
    return Object.fromEntries(entries);
  }

  /** The page gets a function of its own back as such, and calls it without asking here. */
  private functionToWire(value: object): Wire {
    // A number here means the function came from the page; it goes back under the page's number
    // and needs no reference.
    const id = this.idsOfCallbacks.get(value);
    return tag(
      id === undefined ? { $: 'function', id: this.reference(value) } : { $: 'callback', id },
    );
  }

  private objectToWire(value: object): Wire {
    return tag({ $: 'object', id: this.reference(value), methods: methodNames(value) });
  }

  private errorToWire(error: Error, depth: number): Wire {
    // The spread takes own enumerable fields, such as a `code`; name and message are not among
    // them as a rule and go separately.
    const fields = this.recordToWire({ ...error }, depth + 1);
    return tag({ $: 'error', name: error.name, message: error.message, fields });
  }

  private failureToWire(failure: unknown): Wire {
    // Even a failure may not be convertible, for instance when its fields are nested too deeply.
    // The fixed text then takes its place.
    try {
      return this.toWire(failure);
    } catch {
      return tag({ $: 'error', name: 'Error', message: 'The call failed', fields: {} });
    }
  }

  /** Whoever calls a page's function must not fail because of what it hands over. */
  private argumentToWire(value: unknown): Wire {
    try {
      return this.toWire(value);
    } catch (error) {
      return this.failureToWire(error);
    }
  }

  private reference(value: object): number {
    // Remembered until `end()`, even if the page releases the reference earlier.
    if (Symbol.asyncDispose in value) this.belongings.add(value as AsyncDisposable);
    // An object already shared keeps its number, so the page can recognise it; each sending raises
    // the count by one.
    const id = this.ids.get(value) ?? ++lastId;
    const entry = this.objects.get(id) ?? { value, sent: 0 };
    entry.sent++;
    this.ids.set(value, id);
    this.objects.set(id, entry);
    return id;
  }

  private follow(promise: Promise<unknown>, id = ++lastId): number {
    promise.then(
      (value) => this.settle(id, () => ({ value: this.toWire(value) })),
      (error) => this.settle(id, () => ({ error: this.failureToWire(error) })),
    );
    return id;
  }

  private settle(id: number, outcome: () => { value?: Wire; error?: Wire }): void {
    // The outcome is a function so that it is converted only after this check, when no references
    // can be added to an ended host, and inside the `try`, where a failed conversion rejects the
    // page's promise.
    if (this.ended) return;
    try {
      this.deliver({ kind: 'settle', id, ...outcome() });
    } catch (error) {
      this.deliver({ kind: 'settle', id, error: this.failureToWire(error) });
    }
  }

  private argumentsFromWire(args: Wire[]): unknown[] {
    if (!Array.isArray(args)) throw new TypeError('The arguments are no list');
    return args.map((argument) => this.fromWire(argument));
  }

  private fromWire(wire: Wire): unknown {
    if (typeof wire !== 'object' || wire === null) return wire;
    if (Array.isArray(wire)) return wire.map((item) => this.fromWire(item));
    if (Object.hasOwn(wire, '$')) return this.fromTag(wire as unknown as Tag);
    return this.recordFromWire(Object.entries(wire));
  }

  private recordFromWire(entries: [string, Wire][]): object {
    // `fromEntries` defines own properties, so a key like `__proto__` becomes an ordinary field
    // and doesn't change the prototype.
    return Object.fromEntries(entries.map(([key, value]) => [key, this.fromWire(value)]));
  }

  private fromTag(wire: Tag): unknown {
    switch (wire.$) {
      case 'undefined':
        return undefined;
      case 'number':
        return Number(wire.text);
      case 'bigint':
        return BigInt(wire.text);
      case 'date':
        return new Date(wire.time);
      case 'bytes':
        return new Uint8Array(Buffer.from(wire.text, 'base64'));
      case 'error':
        return Object.assign(new Error(String(wire.message)), this.fromWire(wire.fields));
      case 'record':
        return this.recordFromWire(wire.entries);
      case 'object':
      case 'function':
        // The page hands a reference back, and the call gets the original object, not a copy.
        return this.target(wire.id);
      case 'callback':
        return this.callback(wire.id);
      default:
        throw new TypeError('Unknown kind of value');
    }
  }

  /** The same function of the page is the same function here, so that it can be unsubscribed. */
  private callback(id: number): unknown {
    if (!Number.isSafeInteger(id)) throw new TypeError('A function of the page has no number');
    const known = this.callbacks.get(id);
    const alive = known?.call.deref();
    if (known && alive) {
      known.received++;
      return alive;
    }
    // Returns nothing: what the page's function answers doesn't come back to the caller.
    const call = (...args: unknown[]): void => {
      if (this.ended) return;
      this.deliver({
        kind: 'invoke',
        id,
        args: args.map((argument) => this.argumentToWire(argument)),
      });
    };
    // The count carries on when an earlier function was collected but not yet reported: after 2
    // receipts the new one starts at 3, and the later report covers them all.
    this.callbacks.set(id, { call: new WeakRef(call), received: (known?.received ?? 0) + 1 });
    this.idsOfCallbacks.set(call, id);
    this.abandoned.register(call, id);
    return call;
  }

  private forgetCallback(id: number): void {
    const entry = this.callbacks.get(id);
    // The number may have come in again since the collected function was made. If its new function
    // is alive, the number is still in use and must not be forgotten.
    if (this.ended || !entry || entry.call.deref()) return;
    this.callbacks.delete(id);
    this.deliver({ kind: 'forget', callbacks: [[id, entry.received]] });
  }
}

function tag(value: Tag): Wire {
  return value as unknown as Wire;
}
