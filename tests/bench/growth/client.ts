/** The engine of a client in a process of its own: lists libraries as it is told, and says how long each took. */
import { parsed, signInClient, type SignInTickets } from '@main/sdk/testing';

const [address, tickets, folder] = process.argv.slice(2) as [string, string, string];
const client = await signInClient(address, JSON.parse(tickets) as SignInTickets, folder);
const firstPage = { start: 0, count: 100, sortField: 1, sortReverse: false };

const PICTURES = 2;
const UNGROUPED = 1;

/** Milliseconds until the page is the service's. */
function list(library: number, group = 0): Promise<number> {
  const started = performance.now();
  return new Promise((resolve, reject) => {
    client.disk.fetchLibFileList(library, group, {}, firstPage).then((answer) => {
      if (!parsed(answer).notComplete) resolve(performance.now() - started);
    }, reject);
  });
}

process.on('message', (order: number | 'group' | 'memory' | 'end') => {
  if (order === 'memory') process.send!(process.memoryUsage().rss / 2 ** 20);
  else if (order === 'group') void list(PICTURES, UNGROUPED).then((time) => process.send!(time));
  else if (order !== 'end') void list(order).then((time) => process.send!(time));
  else {
    client.close(true);
    process.exit();
  }
});
process.send!(0);
