import { parentPort } from 'node:worker_threads';

export interface WorkerPort<Request, Event> {
  on(event: 'message', receive: (requests: Request[]) => void): unknown;
  postMessage(events: Event[], moved?: ArrayBuffer[]): void;
}

/** A worker program's way to whoever started it, as a thread or as a process of its own. */
export function openPort<Request, Event>(): WorkerPort<Request, Event> {
  if (parentPort) return parentPort;
  // Nothing is left to do for anybody.
  process.on('disconnect', () => process.exit());
  return {
    on: (event, receive) => process.on(event, receive as (message: unknown) => void),
    postMessage: (events) => void process.send!(events, () => {}),
  };
}
