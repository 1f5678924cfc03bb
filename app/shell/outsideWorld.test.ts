/*
 * Checks against a running shell which addresses the browser asks for, by way of a loopback proxy
 * that lists them in `proxy.asked`. A local HTTP server stands behind the made-up name
 * `site.test`, which a page reaches through the proxy alone. Both tests share one window, server
 * and proxy, and the list grows over the whole run.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, test } from 'vitest';
import { startDisplay } from '@tests/e2e/harness/display';
import { startLoopbackProxy } from '@tests/e2e/harness/loopbackProxy';
import { openTestShell } from './testing';

/** The browser's own services begin within its first seconds; nothing tells when they are done. */
const WATCHED_FOR = 4000;

const server = createServer((_request, response) => response.end('here'));
await once(server.listen(0, '127.0.0.1'), 'listening');
const site = `http://site.test:${(server.address() as AddressInfo).port}/`;
const [display, proxy] = await Promise.all([startDisplay(), startLoopbackProxy()]);
const { shell, close } = await openTestShell({}, display.name, proxy);
const window = shell.createWindow({ preload: '' });
await window.loadPage('plain/index.html');

afterAll(async () => {
  await close();
  for (const each of [display, proxy, server]) each.close();
});

/**
 * With `no-cors` an answer from another origin resolves too, though unreadable, so the result
 * tells only whether the request got through.
 */
const reaches = (address: string) =>
  window.evaluate(`fetch('${address}', { mode: 'no-cors' }).then(() => true, () => false)`);

test('the browser asks nothing of any outside host that no page has named', async () => {
  await window.evaluate(`new Promise((resolve) => {
    document.body.innerHTML = '<form><input name="email"><input type="password"><textarea></textarea></form>';
    document.querySelector('textarea').focus();
    document.execCommand('insertText', false, 'mispelt wrods ');
    setTimeout(resolve, ${WATCHED_FOR});
  })`);
  // Shows that the proxy does see what a page names; without it the empty list below would prove
  // nothing.
  expect(await reaches(`${site}named`)).toBe(true);
  expect(proxy.asked.filter((address) => !address.includes('site.test'))).toEqual([]);
  expect(proxy.asked).toContain(`${site}named`);
});

test('pages follow a change of the proxy at once, and a wrong password raises no box', async () => {
  shell.setProxy({ ...proxy, password: 'wrong' });
  expect(await reaches(site)).toBe(false);
  shell.setProxy(undefined);
  expect(await reaches(site)).toBe(false);
  shell.setProxy(proxy);
  expect(await reaches(site)).toBe(true);
  // Whether this one succeeds does not matter. For `https` a proxy is asked for a tunnel, so it
  // learns host and port but no path.
  await reaches('https://site.test:1234/');
  expect(proxy.asked).toContain('site.test:1234');
});
