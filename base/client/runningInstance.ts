import { connectToFile, socketPath } from '../socketFile';

/** A later start of the program, as the running one hears of it. */
export interface OtherStart {
  argv: string[];
  workingFolder: string;
  /** The service that it names, if any: only a client of that one takes the start. */
  service?: string;
}

const ANSWER_TAKES_AT_MOST = 3000;

/** What the running one answers. With the first it asks its user, however long that takes. */
export const answersToStart = { asking: 'asking\n', taken: 'ok\n' };

/** Where the program that uses the data folder hears of later starts. */
export function instanceSocket(dataFolder: string): string {
  return socketPath(dataFolder, 'instance.sock');
}

/**
 * One that hangs is there all the same; a socket that nobody serves is left over. One that belongs to another
 * service has "gone", unless its user stays.
 */
export function tellRunningInstance(
  socketFile: string,
  start: OtherStart,
): Promise<'told' | 'silent' | 'gone' | 'nobody'> {
  return new Promise((resolve) => {
    const socket = connectToFile(socketFile);
    socket.once('connect', () => socket.write(`${JSON.stringify(start)}\n`));
    socket.setTimeout(ANSWER_TAKES_AT_MOST, () => socket.destroy());
    let isAsking = false;
    socket.on('data', (answer) => {
      isAsking = String(answer) === answersToStart.asking;
      if (isAsking) return void socket.setTimeout(0);
      resolve('told');
      socket.destroy();
    });
    socket.once('error', () => resolve(isAsking ? 'gone' : 'nobody'));
    socket.once('close', () => resolve(isAsking ? 'gone' : 'silent'));
  });
}
