import { openPort } from '@base/worker/port';
import { walkFolder } from './folderWalk';
import type { WalkEvent, WalkRequest } from './folderWalks';

const port = openPort<WalkRequest, WalkEvent>();
const walks = new Map<number, ReturnType<typeof walkFolder>>();

port.on('message', (requests) => {
  if (walks.size === 0) setImmediate(goOn);
  for (const { id, path, away } of requests) walks.set(id, walkFolder(path, away));
});

/** One part of each in turn, so that no small folder waits for a large one. */
function goOn(): void {
  for (const [id, walk] of walks) {
    const event = step(id, walk);
    if (event.part === undefined) walks.delete(id);
    port.postMessage([event]);
  }
  if (walks.size > 0) setImmediate(goOn);
}

/** The part is a text, which spares the main process the writing. */
function step(id: number, walk: ReturnType<typeof walkFolder>): WalkEvent {
  try {
    const { value, done } = walk.next();
    return done ? { id } : { id, part: JSON.stringify(value) };
  } catch (error) {
    // An error's own fields would stay behind.
    return { id, error: { ...(error as Error), message: (error as Error).message } };
  }
}
