/**
 * Keeps a list of listeners per event name and calls them synchronously with the typed payload.
 * Subscribing and unsubscribing replace the list instead of changing it, so an `$emit` under way
 * still goes through the list it began with.
 */
type Listeners<Events extends Record<keyof Events, unknown[]>> = {
  [Name in keyof Events]?: ((...payload: Events[Name]) => void)[];
};

/** Calls listeners at once, in the order in which they subscribed. One that throws hinders nobody. */
export class Observable<Events extends Record<keyof Events, unknown[]>> {
  private readonly event_: Listeners<Events> = {};

  $on<Name extends keyof Events>(name: Name, listener: (...payload: Events[Name]) => void): void {
    this.event_[name] = [...(this.event_[name] ?? []), listener];
  }

  $off<Name extends keyof Events>(name: Name, listener: (...payload: Events[Name]) => void): void {
    // Removes every subscription of this listener, if it was added twice.
    this.event_[name] = this.event_[name]?.filter((other) => other !== listener);
  }

  $emit<Name extends keyof Events>(name: Name, ...payload: Events[Name]): void {
    for (const listener of this.event_[name] ?? []) {
      try {
        listener(...payload);
      } catch (error) {
        // Catches only what is thrown synchronously; a promise that a listener returns isn't
        // awaited.
        console.error(error);
      }
    }
  }
}
