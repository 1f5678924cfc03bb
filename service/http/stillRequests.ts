import type { Server } from 'node:http';

const LONGEST_SILENCE = 60_000;

/**
 * A request may take as long as its line needs: a block of an upload shares a slow one with many others.
 * One of which nothing more comes is ended, and with it what it holds.
 */
export function endStillRequests(server: Server): void {
  server.requestTimeout = 0;
  server.on('request', (request, response) => {
    const { socket } = request;
    let heard = socket.bytesRead;
    const look = setInterval(() => {
      if (request.complete) clearInterval(look);
      else if (socket.bytesRead === heard) socket.destroy();
      heard = socket.bytesRead;
    }, LONGEST_SILENCE).unref();
    response.once('close', () => clearInterval(look));
  });
}
