/*
 * Opens the program's page under an origin that has the port of a real local server, and checks
 * that frames, redirects and popups of a foreign page bring no server's answer under that origin.
 * Two servers note the requests they get in `asked` and `accepted`, which both runs share and
 * nothing empties. A mark on the page's window tells whether a server's script got at it, and the
 * lists tell which hosts were asked for.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, it, onTestFinished } from 'vitest';
import { startLoopbackProxy } from '@tests/e2e/harness/loopbackProxy';
import { openTestShell } from './testing';

/** Hosts and paths that any server of this machine was asked for. */
const asked: string[] = [];
const accepted = new Set<string>();
const serve = async (): Promise<number> => {
  const server = createServer(({ url = '', headers }, response) => {
    asked.push(headers.host! + url);
    accepted.add(headers.accept!);
    // Decoded once per request, which lets targets nest: the frame's address comes out with the
    // target behind its own `/on?` still encoded, and the redirect decodes that in turn.
    const target = decodeURIComponent(url.split('?')[1] ?? '');
    const html = { 'content-type': 'text/html' };
    if (url.startsWith('/on?')) response.writeHead(302, { location: target }).end();
    else if (url.startsWith('/frame?')) {
      response.writeHead(200, html).end(`<iframe src="${target}"
        onload="top.postMessage('loaded', '*')"></iframe>`);
    } else if (url.startsWith('/popup?')) {
      response.writeHead(200, html).end(`<script>open('${target}');
        setTimeout(() => top.postMessage('loaded', '*'), 1000)</script>`);
    } else
      response.writeHead(200, html).end('<script>(opener ?? window).top.taken = true</script>');
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  // `close` alone would wait for connections that are still in use.
  afterAll(() => void server.close().closeAllConnections());
  return (server.address() as AddressInfo).port;
};
const [port, otherPort] = [await serve(), await serve()];
const proxy = await startLoopbackProxy();
afterAll(() => proxy.close());

it.each(['localhost', 'test'])(
  'below "%s" no server speaks for the program, nor gets the cookies of another',
  async (domain) => {
    const service = `http://drive.${domain}:${port}`;
    const origin = `http://app.drive.${domain}:${port}`;
    const stranger = `http://stranger.${domain}:${port}`;
    const { shell, close } = await openTestShell(
      { origin, localServices: [service] },
      undefined,
      proxy,
    );
    onTestFinished(close);
    const window = shell.createWindow({ preload: '', remote: true });
    await window.loadPage('plain/index.html');
    // Settles with the next message to the page. The servers' pages post it to `top` once their
    // inner frame has loaded, or a second after opening the popup, which leaves that some time to
    // run its script.
    const show = (address: string) =>
      window.evaluate(`new Promise((resolve) => {
    onmessage = resolve;
    document.body.append(Object.assign(document.createElement('iframe'), { src: '${address}' }));
  }).then(({ data }) => data)`);

    const inner = encodeURIComponent(`${origin}/inner`);
    const ways = [
      `frame?${inner}`,
      `frame?${encodeURIComponent(`${stranger}/on?${inner}`)}`,
      `popup?${inner}`,
    ];
    for (const way of ways) expect(await show(`${stranger}/${way}`)).toBe('loaded');
    // The servers' plain pages set this on the top window of their opener, or on their own. The
    // browser lets a script do so only to a window of its own origin.
    expect(await window.evaluate('window.taken')).toBe(undefined);
    // Signed by the owner of a host, a page of any other is taken for one of that host.
    expect([...accepted].join()).not.toContain('signed-exchange');

    const reaches = (address: string) =>
      window.evaluate(`fetch('${address}', { mode: 'no-cors' }).then(() => true, () => false)`);
    // A local service counts by host and port together: the same host at the other port is
    // refused, and so is a name below it.
    expect(await reaches(`${service}/picture`)).toBe(true);
    expect(await reaches(`http://drive.${domain}:${otherPort}/picture`)).toBe(false);
    expect(await reaches(`http://below.drive.${domain}:${otherPort}/picture`)).toBe(false);
    // The second server listens all the while, so the refusals above do not come from a dead port.
    expect(
      asked.filter((place) => place.startsWith('app.') || place.includes(`:${otherPort}`)),
    ).toEqual([]);
  },
);
