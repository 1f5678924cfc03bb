/*
 * Serves buffers over HTTP on a free local port and keeps each request for the test to look at.
 * With `answer` given, that function replaces the file serving altogether; otherwise a path is
 * looked up without its leading slash, and a Range header selects a part. The `pauses` flag is
 * read at each request, so a test can switch it while the server runs.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface WebHost {
  /** With its port. */
  name: string;
  address: string;
  requests: IncomingMessage[];
  /** Parts of more than 100 KB stop half-way through the file, however often they are asked for. */
  pauses: boolean;
  close(): void;
}

/** A web server on this machine. It serves the files by their paths, also in parts. */
export async function startWebHost(
  files: Record<string, Buffer>,
  answer?: (request: IncomingMessage, response: ServerResponse) => void,
): Promise<WebHost> {
  const server = createServer((request, response) => {
    host.requests.push(request);
    if (answer) answer(request, response);
    else serve(host, files, request, response);
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const name = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  const host: WebHost = {
    name,
    address: `http://${name}`,
    requests: [],
    pauses: false,
    // Closing the server alone would wait for open connections, and a paused answer does not end
    // by itself.
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
  return host;
}

function serve(
  { pauses }: WebHost,
  files: Record<string, Buffer | undefined>,
  { url, headers }: IncomingMessage,
  response: ServerResponse,
): void {
  const content = files[decodeURIComponent(new URL(url!, 'http://host').pathname.slice(1))];
  if (!content) return void response.writeHead(404).end();
  const [, from = '0', to] = /^bytes=(\d+)-(\d*)/.exec(headers.range ?? '') ?? [];
  // The last byte of a range is included, so bytes=0-99 gives 100 bytes; without an end it runs to
  // the end of the file.
  const part = content.subarray(Number(from), to ? Number(to) + 1 : undefined);
  response.writeHead(headers.range ? 206 : 200, {
    etag: '"one"',
    'last-modified': 'Sun, 04 Mar 2012 05:06:07 GMT',
    'content-length': part.length,
    'content-range': `bytes ${from}-${Number(from) + part.length - 1}/${content.length}`,
  });
  if (!pauses || part.length <= 100_000) return void response.end(part);
  response.flushHeaders();
  // Half is counted from the start of the file: of 1,000,000 bytes, a part from 200,000 gets
  // 300,000 and one from 600,000 gets none.
  response.write(part.subarray(0, Math.max(0, content.length / 2 - Number(from))));
}
