import { once } from 'node:events';
import { createServer, request, type IncomingMessage } from 'node:http';
import { connect, type AddressInfo, type Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { proxyHeaders, type Proxy } from '@base/http';

export interface LoopbackProxy extends Proxy {
  /** Every address, or "host:port" of a tunnel, that it was asked for. */
  readonly asked: string[];
  close(): void;
}

/** An HTTP proxy that wants a password. Every name below "test" is this machine to it, and it knows no other. */
export async function startLoopbackProxy(password = 'pass word'): Promise<LoopbackProxy> {
  const proxy = { address: '127.0.0.1', port: 0, user: 'gate', password };
  const asked: string[] = [];
  // Records before it checks, so refused attempts stand in `asked` too. The password comes first:
  // a wrong one gets 407 even for an unknown name. `undefined` means go on.
  const refusalOf = ({ url, headers }: IncomingMessage, { hostname }: URL) => {
    asked.push(url!);
    if (headers['proxy-authorization'] !== proxyHeaders(proxy)['Proxy-Authorization']) return 407;
    return hostname.endsWith('.test') ? undefined : 502;
  };
  const server = createServer((question, answer) => {
    const url = new URL(question.url!);
    const refusal = refusalOf(question, url);
    if (refusal) return void answer.writeHead(refusal, { 'proxy-authenticate': 'Basic' }).end();
    const { method, headers } = question;
    // Only the connection is turned to loopback: the headers pass as they came, so the target
    // still sees the asked name in `host`.
    const onward = request(url, { method, headers, hostname: proxy.address, agent: false });
    onward.on('response', (given) => {
      pipeline(given, answer.writeHead(given.statusCode!, given.headers), () => {});
    });
    question.pipe(onward).on('error', () => answer.destroy());
  });
  server.on('connect', (question, socket: Socket) => {
    // A tunnel is asked for without a scheme, so one is put in front to parse it:
    // "files.test:8443" gives the name "files.test" and the port 8443.
    const url = new URL(`http://${question.url}`);
    const refusal = refusalOf(question, url);
    socket.on('error', () => {}).write(`HTTP/1.1 ${refusal ?? 200} \r\n\r\n`);
    if (refusal) socket.end();
    else pipeline(socket, connect(Number(url.port), proxy.address), socket, () => {});
  });
  await once(server.listen(0, proxy.address), 'listening');
  const { port } = server.address() as AddressInfo;
  return { ...proxy, port, asked, close: () => server.close().closeAllConnections() };
}
