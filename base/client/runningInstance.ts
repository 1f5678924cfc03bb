import { connectToFile, socketPath } from '../socketFile';

/** A later start of the program, as the running one hears of it. */
export interface OtherStart {
  argv: string[];
  workingFolder: string;
}

const ANSWER_TAKES_AT_MOST = 3000;

/** Where the program that uses the data folder hears of later starts. */
export function instanceSocket(dataFolder: string): string {
  return socketPath(dataFolder, 'instance.sock');
}

/** One that hangs is there all the same; a socket that nobody serves is left over. */
export function tellRunningInstance(
  socketFile: string,
  start: OtherStart,
): Promise<'told' | 'silent' | 'nobody'> {
  return new Promise((resolve) => {
    const socket = connectToFile(socketFile);
    socket.once('connect', () => socket.write(`${JSON.stringify(start)}\n`));
    socket.setTimeout(ANSWER_TAKES_AT_MOST, () => socket.destroy());
    socket.once('data', () => {
      resolve('told');
      socket.destroy();
    });
    socket.once('error', () => resolve('nobody'));
    socket.once('close', () => resolve('silent'));
  });
}
