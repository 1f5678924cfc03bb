import type { EventEmitter } from 'node:events';
import { Message, sessionBus, type MessageBus } from '@jellybrick/dbus-next';

/** The bus on which the desktop's programs talk. Where there is none, `failed` hears of it. */
export function openSessionBus(failed: () => void = () => {}): MessageBus {
  const bus = sessionBus();
  // Its type doesn't say so, but it raises "error", also when the bus goes away later.
  (bus as EventEmitter).on('error', failed);
  return bus;
}

/** Has the bus hand on the signals that the rule describes; they come as its "message" events. */
export async function subscribe(bus: MessageBus, rule: string): Promise<void> {
  await bus.call(
    new Message({
      destination: 'org.freedesktop.DBus',
      path: '/org/freedesktop/DBus',
      interface: 'org.freedesktop.DBus',
      member: 'AddMatch',
      signature: 's',
      body: [rule],
    }),
  );
}
