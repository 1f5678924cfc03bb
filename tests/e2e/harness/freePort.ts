import { createServer, type Server } from 'node:net';

/** Below the ports that systems give to whoever asks for any. */
const FIRST_PORT = 24_000;
const BLOCKS = 160;
const BLOCK_SIZE = 50;

let block: Promise<number> | undefined;
let given = 0;

/** A port that is free and that nobody else is given, however late it is used. */
export async function freePort(): Promise<number> {
  for (;;) {
    const place = 1 + (given++ % (BLOCK_SIZE - 1));
    if (place === 1) block = claimBlock();
    const port = (await block!) + place;
    const server = await listen(port);
    if (server) return new Promise((resolve) => server.close(() => resolve(port)));
  }
}

/** A block belongs to the process that listens on its first port. */
async function claimBlock(): Promise<number> {
  for (let tries = 0; tries < BLOCKS; tries++) {
    const first = FIRST_PORT + ((process.pid + tries) % BLOCKS) * BLOCK_SIZE;
    if ((await listen(first))?.unref()) return first;
  }
  throw new Error('There are no ports left for tests');
}

function listen(port: number): Promise<Server | undefined> {
  return new Promise((resolve) => {
    const server = createServer().once('error', () => resolve(undefined));
    server.listen(port, '127.0.0.1', () => resolve(server));
  });
}
