/*
 * Speaks just enough SMTP for a mail client to deliver to it, and keeps each line so that a test
 * can look at what was sent.
 */
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { createInterface } from 'node:readline';
import { onTestFinished } from 'vitest';

/** For tests: a mail server that takes all but what names `refused`, and the lines that it hears. */
export async function startMailServer(refused?: string): Promise<{ url: string; heard: string[] }> {
  const heard: string[] = [];
  const server = createServer((socket) => {
    let isInMail = false;
    socket.write('220 ready\r\n');
    createInterface(socket).on('line', (line) => {
      heard.push(line);
      // After "DATA" the lines are content and get no reply until a single "." ends them; that
      // line already counts as outside and is answered with 250.
      isInMail = isInMail ? line !== '.' : line === 'DATA';
      if (line === 'DATA') socket.write('354 go on\r\n');
      else if (!isInMail) {
        // Matches any part of a command, so an address is enough to have its RCPT line refused.
        const isRefused = refused !== undefined && line.includes(refused);
        socket.write(isRefused ? '550 nobody\r\n' : '250 ok\r\n');
      }
    });
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  return { url: `smtp://127.0.0.1:${(server.address() as AddressInfo).port}`, heard };
}
