/*
 * Keeps a set of listeners for each event name and calls them synchronously, in the order they
 * were added. Subscribing is public while emitting is protected, so a subclass raises its own
 * events. Each subscription hands back the function that ends it.
 */
import type { Disposer, Events } from './api';

type Listener = (...args: never[]) => void;

/** Typed events. Listeners are called in their order; one that throws doesn't stop the others. */
export class Emitter<Names extends object> implements Events<Names> {
  private readonly listeners = new Map<keyof Names, Set<Listener>>();

  on<Name extends keyof Names>(name: Name, listener: Names[Name]): Disposer {
    // A new wrapper for each call lets the same function be registered twice, and each disposer
    // removes just its own entry.
    const entry = (...args: never[]): void => (listener as Listener)(...args);
    const listeners = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, listeners.add(entry));
    return () => listeners.delete(entry);
  }

  once<Name extends keyof Names>(name: Name, listener: Names[Name]): Disposer {
    const stop = this.on(name, ((...args: never[]) => {
      // Removed before the call, so that a listener that emits the same event again isn't run
      // twice.
      stop();
      (listener as Listener)(...args);
    }) as Names[Name]);
    return stop;
  }

  protected hasListeners(name: keyof Names): boolean {
    return (this.listeners.get(name)?.size ?? 0) > 0;
  }

  protected emit<Name extends keyof Names>(
    name: Name,
    ...args: Names[Name] extends (...args: infer Args) => void ? Args : never
  ): void {
    // Goes through a copy: a listener added meanwhile waits for the next emit.
    for (const listener of [...(this.listeners.get(name) ?? [])]) {
      try {
        listener(...(args as unknown as never[]));
      } catch (error) {
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }

  /** Raises a preventable event and answers whether a listener prevented it. */
  protected emitPreventable<Name extends keyof Names>(name: Name, ...args: unknown[]): boolean {
    let prevented = false;
    // Counts only while emit runs; after an await in a listener, the answer has already been
    // returned.
    const event = { preventDefault: () => (prevented = true) };
    this.emit(name, ...([event, ...args] as never));
    return prevented;
  }
}
