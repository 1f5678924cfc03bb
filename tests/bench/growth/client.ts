/** The engine of a client in a process of its own: lists libraries as it is told, and says how long each took. */
import { parsed, signInClient, type SignInTickets } from '@main/sdk/testing';

const [address, tickets, folder] = process.argv.slice(2) as [string, string, string];
const client = await signInClient(address, JSON.parse(tickets) as SignInTickets, folder);
const firstPage = { start: 0, count: 100, sortField: 1, sortReverse: false };

export interface Order {
  library: number;
  group?: number;
  /** The file that has just got this name is on the first page. */
  awaited?: string;
}

/** Milliseconds until the page shows the awaited file, or else until the whole list has come. */
function list({ library, group = 0, awaited }: Order): Promise<number> {
  const started = performance.now();
  return new Promise((resolve, reject) => {
    client.disk.fetchLibFileList(library, group, {}, firstPage).then((answer) => {
      const { FileItem_items: files, notComplete } = parsed(answer);
      const isCurrent = awaited ? files.some(({ filename }) => filename === awaited) : !notComplete;
      if (isCurrent) resolve(performance.now() - started);
    }, reject);
  });
}

process.on('message', (order: Order | 'memory' | 'end') => {
  if (order === 'memory') process.send!(process.memoryUsage().rss / 2 ** 20);
  else if (order !== 'end') void list(order).then((time) => process.send!(time));
  else {
    client.close(true);
    process.exit();
  }
});
process.send!(0);
