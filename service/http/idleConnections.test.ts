/*
 * Opens real connections from one network to a server that keeps two resting ones, and watches
 * which of them it closes.
 */
import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import { expect, it, onTestFinished } from 'vitest';
import { keepIdleConnections } from './idleConnections';

it('ends the connection of a network that has rested the longest, and none in use', async () => {
  const answers: ServerResponse[] = [];
  const server = createServer((_request, response) => void answers.push(response));
  keepIdleConnections(server, 2);
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  onTestFinished(() => void server.close().closeAllConnections());

  const open = async () => {
    const socket = connect(port, '127.0.0.1').resume();
    // Waiting for the server's side fixes the order in which the sockets come to rest.
    await once(server, 'connection');
    return socket;
  };
  const [busy, oldest] = [await open(), await open()];
  // A request takes `busy` out of the resting, so `oldest` is the first of three once `youngest`
  // comes.
  busy.write('GET / HTTP/1.1\r\nhost: a\r\n\r\n');
  await once(server, 'request');
  const young = await open();
  const ended = once(oldest, 'close');
  const youngest = await open();
  await ended;
  expect([busy, young, youngest].map(({ closed }) => closed)).toEqual([false, false, false]);
  // Answered, `busy` rests again as the last of three, and `young` has to go.
  answers[0]!.end();
  await once(young, 'close');
  expect([busy, youngest].map(({ closed }) => closed)).toEqual([false, false]);
});
