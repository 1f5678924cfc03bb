/*
 * Passes messages from windows to the functions registered for a channel. Notices go to all
 * listeners, questions to the responders in order until one answers; separate maps keep the two
 * apart.
 */
import type { Disposer, Messages, MessageSender, ShellWindow } from './api';

type Listener = (sender: MessageSender, ...args: unknown[]) => unknown;

export class MessageChannels implements Messages {
  private readonly listeners = new Map<string, Set<Listener>>();
  private readonly responders = new Map<string, Set<Listener>>();

  on(channel: string, listener: (sender: MessageSender, ...args: unknown[]) => void): Disposer {
    return add(this.listeners, channel, listener);
  }

  answer(channel: string, responder: Listener): Disposer {
    return add(this.responders, channel, responder);
  }

  receive(window: ShellWindow, channel: string, args: unknown[]): void {
    // A copy, so listeners may come and go during the loop; an error from one ends it.
    for (const listener of [...(this.listeners.get(channel) ?? [])]) listener({ window }, ...args);
  }

  ask(window: ShellWindow, channel: string, args: unknown[]): unknown {
    for (const responder of this.responders.get(channel) ?? []) {
      const answer = responder({ window }, ...args);
      // Only undefined passes the question on: null, false and 0 are answers.
      if (answer !== undefined) return answer;
    }
    return undefined;
  }
}

function add(map: Map<string, Set<Listener>>, channel: string, listener: Listener): Disposer {
  // The wrapper makes each registration distinct, so a disposer removes no other one of the same
  // function.
  const entry: Listener = (...args) => listener(...args);
  map.set(channel, (map.get(channel) ?? new Set()).add(entry));
  return () => map.get(channel)?.delete(entry);
}
