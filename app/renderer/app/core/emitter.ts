import { shallowReactive } from 'vue';
import { sameWish } from '@shared/gestures';
import type { WindowEvents } from './windowEvents';

/** Takes what its event carries; a `Bus` knows what that is. */
type Listener = (...args: never[]) => void;

/**
 * Calls the listeners of an event at once, in the order in which they subscribed. One that throws
 * is reported and the others still run.
 *
 * Events named to `hold` before anyone listens wait for their first listener.
 */
export class Emitter {
  private readonly listeners = new Map<string, Listener[]>();
  private readonly held = shallowReactive(new Map<string, (() => void)[]>());

  constructor(private readonly report = (error: unknown): void => reportError(error)) {}

  on(event: string, listener: Listener): this {
    this.listeners.set(event, [...(this.listeners.get(event) ?? []), listener]);
    const waiting = this.held.get(event) ?? [];
    this.held.delete(event);
    for (const emit of waiting) emit();
    return this;
  }

  once(event: string, listener: Listener): this {
    const single: Listener & { original?: Listener } = (...args) => {
      this.off(event, single);
      listener(...args);
    };
    single.original = listener;
    return this.on(event, single);
  }

  /** Without a listener: all of the event; without an event: all. */
  off(event?: string, listener?: Listener): this {
    if (event === undefined) this.listeners.clear();
    else if (!listener) this.listeners.delete(event);
    else {
      const remaining = (this.listeners.get(event) ?? []).filter(
        (each: Listener & { original?: Listener }) =>
          each !== listener && each.original !== listener,
      );
      this.listeners.set(event, remaining);
    }
    return this;
  }

  emit(event: string, ...args: unknown[]): this {
    const waiting = this.held.get(event);
    if (waiting) this.held.set(event, [...waiting, this.later(event, args)]);
    for (const listener of this.listeners.get(event) ?? []) {
      try {
        listener(...(args as never[]));
      } catch (error) {
        this.report(error);
      }
    }
    return this;
  }

  /** It still belongs to the click or key that has set it off. */
  private later(event: string, args: unknown[]): () => void {
    const goOn = sameWish();
    return () => {
      goOn();
      this.emit(event, ...args);
    };
  }

  /** From now on the event waits for its first listener. */
  hold(...events: string[]): this {
    for (const event of events) {
      if (!this.listeners.get(event)?.length && !this.held.has(event)) this.held.set(event, []);
    }
    return this;
  }

  /** Some of these wait for their first listener. It can be watched. */
  isHolding(...events: string[]): boolean {
    return events.some((event) => this.held.get(event)?.length);
  }

  /** Nobody will come to listen: what was held is dropped. */
  release(...events: string[]): this {
    for (const event of events) this.held.delete(event);
    return this;
  }
}

/** An emitter whose events and their arguments the compiler knows. */
export interface Bus<Events extends Record<keyof Events, unknown[]>> {
  on<Name extends keyof Events>(event: Name, listener: (...args: Events[Name]) => void): this;
  once<Name extends keyof Events>(event: Name, listener: (...args: Events[Name]) => void): this;
  off<Name extends keyof Events>(event?: Name, listener?: (...args: Events[Name]) => void): this;
  emit<Name extends keyof Events>(event: Name, ...args: Events[Name]): this;
  hold(...events: (keyof Events)[]): this;
  isHolding(...events: (keyof Events)[]): boolean;
  release(...events: (keyof Events)[]): this;
}

/**
 * The window's event bus. Item actions, uploads and downloads that the user starts before the operations are
 * loaded are carried out once they are.
 */
export const emitter = (new Emitter() as unknown as Bus<WindowEvents>).hold(
  'operator:action',
  'teamOperator:action',
  'upload:uploadfile',
  'upload:uploadfolder',
  'upload:dndUpload',
  'upload:shellUpload',
  'offline:download',
);
