/*
 * Runs a real browser through a test shell and checks what foreign pages, frames and pictures can
 * do to a window. One HTTP server answers under two host names and notes each request, so that
 * many tests prove their point by what was or wasn't asked for. Shell and server are started once
 * and shared, while windows last for one test. Pages are steered by evaluate through the shell,
 * and by a second connection to the debugging port where a real press or key is needed.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { chromium, type Browser, type Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { KEPT_SERVICE } from '@base/http';
import { isOwnPlace } from '@base/socketOwner';
import type { ShellWindow, WindowOptions } from './index';
import { openTestShell, type TestShell } from './testing';

// The rest of the module stays real. Every place counts as the own one until a test has the mock
// answer otherwise.
vi.mock(import('@base/socketOwner'), async (original) => ({
  ...(await original()),
  isOwnPlace: vi.fn(() => true),
}));

const patiently = { timeout: 15_000 };
/**
 * The width of 7 is read back as naturalWidth, which shows that the drawing was really decoded.
 */
const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>';
/** Each stands for two of the one before. */
const endless = `<svg xmlns="http://www.w3.org/2000/svg"><g id="a0"><rect/></g>${Array.from(
  { length: 40 },
  (_, at) => `<g id="a${at + 1}">${`<use href="#a${at}"/>`.repeat(2)}</g>`,
).join('')}</svg>`;
/**
 * An address that top refuses throws in the frame, and the request for /refused makes this visible
 * to the test.
 */
const takeOver = `<button>go</button><script>onclick = () => {
  try { top.location = URL.createObjectURL(new Blob(['taken'], { type: 'text/html' })) }
  catch { fetch('/refused') }
}</script>`;

/** Tries all ways at once, by itself and for a press. */
const opening = `<button>go</button><a href="/linked" target="_blank"></a><script>
  const openAll = () => {
    fetch('/tried');
    open('/opened');
    document.querySelector('a').click();
    location = '/file';
  };
  openAll();
  onclick = ({ isTrusted }) => isTrusted && openAll();
</script>`;

/**
 * The handler is set during the press because browsers heed an objection only in a page that the
 * user has touched. The request for /objected shows that the script got past its attempt to leave.
 */
const objecting = `<button>go</button><script>onclick = () => {
  onbeforeunload = (event) => event.preventDefault();
  location = '/page';
  setTimeout(() => fetch('/objected'));
}</script>`;

/**
 * Listening on the window in the capture phase comes before the listeners further down, so none of
 * those hears a key.
 */
const keepingKeys = `<script>
  for (const type of ['keydown', 'keyup'])
    addEventListener(type, (event) => event.stopImmediatePropagation(), true);
</script>`;

/** A refused address loads a page that says so; one that goes to the system loads nothing. */
const leaving = `<body><script>{
  const frame = Object.assign(document.createElement('iframe'), { src: location.hash.slice(1) });
  frame.onload = () => top.postMessage('refused', '*');
  document.body.append(frame);
}</script>`;

/**
 * Paths with their queries, never emptied between tests. A test that expects a path to be absent
 * therefore needs one that no other test asks for.
 */
const asked: string[] = [];
/** By which requests have shown who sends them. */
const shown = new Map<string, string | undefined>();
/**
 * While this is true, the server drops every connection without an answer, though it still notes
 * the path.
 */
let isDown = false;
let server: Server;
let stranger: string;
/**
 * The same server and port as the stranger; the host name alone makes it another origin.
 */
let friend: string;
let opened: TestShell;
let browser: Browser | undefined;

beforeAll(async () => {
  server = createServer(({ url = '', headers }, response) => {
    // Noted before an answer is chosen, so that dropped requests count as well.
    asked.push(url);
    shown.set(url, headers.authorization);
    const html = { 'content-type': 'text/html' };
    if (isDown) response.destroy();
    else if (url === '/nothing') response.writeHead(204).end();
    else if (url === '/call') response.writeHead(302, { location: 'test://redirected' }).end();
    else if (url === '/mail') response.writeHead(302, { location: 'mailto:a@b.test' }).end();
    else if (url === '/take-over') response.writeHead(200, html).end(takeOver);
    else if (url === '/objecting') response.writeHead(200, html).end(objecting);
    else if (url === '/leaving') response.writeHead(200, html).end(leaving);
    else if (url === '/keeping-keys') response.writeHead(200, html).end(keepingKeys);
    else if (url === '/opening') response.writeHead(200, html).end(opening);
    else if (url === '/file') {
      response.writeHead(200, { 'content-disposition': 'attachment' }).end('content');
    } else if (url === '/field') response.writeHead(200, html).end('<input value="word">');
    else if (url.startsWith('/picture')) {
      // The query is ignored here, so tests can tell their requests for one drawing apart by it.
      response.writeHead(200, { 'content-type': 'image/svg+xml' }).end(picture);
    } else if (url === '/endless-picture') {
      // Its last group, a40, stands for 2 to the power of 40 rectangles, about 1.1 trillion, in a
      // file of some forty short groups.
      response.writeHead(200, { 'content-type': 'image/svg+xml' }).end(endless);
    } else if (url === '/endless-part') {
      // The response names only the multipart type; that an SVG is inside stands in the header of
      // the part.
      response.writeHead(200, { 'content-type': 'multipart/x-mixed-replace; boundary=a' });
      response.end(`--a\r\ncontent-type: image/svg+xml\r\n\r\n${endless}\r\n--a--`);
    } else if (url === '/locked') {
      // A bare sandbox policy gives the page an opaque origin and lets it run no scripts.
      response.writeHead(200, { ...html, 'content-security-policy': 'sandbox' }).end('locked');
    } else response.writeHead(200, html).end('<script>parent.postMessage("framed", "*")</script>');
  });
  // Port 0 has the system choose a free port. It is known only once the server listens, and the
  // shell needs it in the addresses below.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  stranger = `http://stranger.localhost:${port}`;
  friend = `http://test.localhost:${port}`;
  opened = await openTestShell({ localServices: [stranger, friend] });
});

afterEach(async () => {
  isDown = false;
  // Ends the connection made by debuggedPage; the shell's own windows are destroyed separately.
  await browser?.close();
  browser = undefined;
  // Left open, a window of an earlier test could be the one that debuggedPage finds, as it takes
  // the first page with a matching address.
  for (const window of opened.shell.windows()) window.destroy();
});

afterAll(async () => {
  await opened.close();
  server.close();
});

test('a frame cannot send the window to a page of its own', async () => {
  const window = await openOwnPage();
  const page = await debuggedPage('/plain/');
  await window.evaluate(`document.body.insertAdjacentHTML('beforeend',
    '<iframe src="${friend}/take-over"></iframe>')`);
  // The click shall not wait for the navigation that it sets off, since that one is meant to fail.
  await page.frameLocator('iframe').getByRole('button').click({ noWaitAfter: true });
  // Waits until the frame has tried and been refused; before that, an unchanged address would
  // prove nothing.
  await vi.waitFor(() => expect(asked).toContain('/refused'), patiently);
  expect(await window.evaluate('location.pathname')).toBe('/plain/index.html');
});

test.each([
  ['picture', 'load'],
  ['endless-picture', 'error'],
  ['endless-part', 'error'],
])('a drawing from "%s" ends with "%s", and never holds up the window', async (path, end) => {
  // The result comes from a script in the window itself, so a window held up by the drawing would
  // never give one.
  expect(await endOfPicture(await openOwnPage(), `${stranger}/${path}`)).toBe(end);
});

test('a picture of the own page comes by the way that the program names, and no other one does', async () => {
  const url = `${friend}/picture?led`;
  // Pictures of the stranger are led to the friend with a header added; for others the undefined
  // leaves the address as it is.
  opened.shell.leadPictures((address) =>
    address.startsWith(stranger) ? { url, headers: { authorization: 'secret' } } : undefined,
  );
  // The shell is shared, so the next tests must not inherit this way.
  onTestFinished(() => opened.shell.leadPictures(() => undefined));
  const window = await openOwnPage();
  expect(await endOfPicture(window, `${stranger}/picture?own`)).toBe('load');
  expect(await endOfPicture(window, `${friend}/picture?direct`)).toBe('load');
  // The stranger's address was loaded by the page, yet never reached the server: the request came
  // as /picture?led instead.
  expect(asked).not.toContain('/picture?own');
  expect(asked).toContain('/picture?direct');
  expect(shown.get('/picture?led')).toBe('secret');
});

test('nobody who could have taken the place of the own service is asked for anything', async () => {
  vi.stubEnv(KEPT_SERVICE, friend);
  onTestFinished(() => void vi.unstubAllEnvs());
  const window = await openOwnPage();
  // Switched only now, when the window is open and its page loaded, so that just the picture meets
  // the refusal.
  vi.mocked(isOwnPlace).mockReturnValue(false);
  expect(await endOfPicture(window, `${friend}/picture?secret`)).toBe('error');
  expect(asked).not.toContain('/picture?secret');
  vi.mocked(isOwnPlace).mockReturnValue(true);
  // Tries new pictures until one loads, so the change need not take effect at once.
  await vi.waitFor(
    async () => expect(await endOfPicture(window, `${friend}/picture`)).toBe('load'),
    patiently,
  );
});

test('text fields have a menu in frames of the service, and none in those of strangers', async () => {
  const window = await openOwnPage();
  const page = await debuggedPage('/plain/');
  await window.evaluate(`document.body.insertAdjacentHTML('beforeend',
    '<iframe height="300" src="${stranger}/field"></iframe><iframe height="300" src="${friend}/field"></iframe>')`);
  // In the order of insertion: the stranger's frame is the first, the friend's the second.
  const [strange, friendly] = [0, 1].map((at) => page.locator('iframe').nth(at).contentFrame());
  await strange!.locator('input').click({ button: 'right' });
  // Looked for in the document of the own page, not in that of the frame.
  expect(await page.getByRole('menuitem').count()).toBe(0);
  await friendly!.locator('input').click({ button: 'right' });
  // Where the frame can neither hide nor stretch it.
  await page.getByRole('menuitem', { name: '全选' }).click();
  const selected = (): Promise<string> =>
    friendly!.locator('input').evaluate((field: HTMLInputElement) => {
      // Gives the whole "word" only if the selection reaches from 0 to 4.
      return field.value.slice(field.selectionStart!, field.selectionEnd!);
    });
  await vi.waitFor(async () => expect(await selected()).toBe('word'), patiently);
});

test('a frame opens one page elsewhere for each press, and none by itself', async () => {
  const window = await openOwnPage();
  const openedElsewhere: string[] = [];
  window.setWindowOpenHandler((address) => openedElsewhere.push(address));
  const page = await debuggedPage('/plain/');
  await window.evaluate(`document.body.insertAdjacentHTML('beforeend',
    '<iframe src="${friend}/opening"></iframe>')`);
  const countTries = () => asked.filter((path) => path === '/tried').length;
  // The run that the frame starts by itself must have begun first; a second /tried can then come
  // only from the press.
  await vi.waitFor(() => expect(countTries()).toBeGreaterThan(0), patiently);
  await page.frameLocator('iframe').getByRole('button').click({ noWaitAfter: true });
  await vi.waitFor(() => expect(countTries()).toBeGreaterThan(1), patiently);
  // Two runs try a window, a link and a download each. Of these six attempts one may arrive, the
  // first of the press.
  await vi.waitFor(() => expect(openedElsewhere).toEqual([`${friend}/opened`]), patiently);
  expect(asked).not.toContain('/opened');
});

test('a frame that objects to leaving does not close the window', async () => {
  const window = await openOwnPage();
  const closing = vi.fn();
  window.on('close', closing);
  const page = await debuggedPage('/plain/');
  // Without a listener Playwright dismisses dialogs by itself; an empty one keeps it from
  // interfering here.
  page.on('dialog', () => {});
  await window.evaluate(`document.body.insertAdjacentHTML('beforeend',
    '<iframe src="${stranger}/objecting"></iframe>')`);
  await page.frameLocator('iframe').getByRole('button').click({ noWaitAfter: true });
  await vi.waitFor(() => expect(asked).toContain('/objected'), patiently);
  expect(closing).not.toHaveBeenCalled();
});

test('a document from memory gets no road, and gives way to the own page again', async () => {
  const visits: unknown[] = [];
  opened.shell.messages.on('visit', (_sender, scheme) => visits.push(scheme));
  const window = await openOwnPage(`desktop.send('visit', location.protocol)`);
  await window.evaluate(
    `void (location.href = URL.createObjectURL(new Blob(['x'], { type: 'text/html' })))`,
  );
  // The first visit is the own page, the second its return. A bridge in the document from memory
  // would have put "blob:" between them.
  await vi.waitFor(() => expect(visits).toEqual(['http:', 'http:']), patiently);
});

test('a document of the own origin that the shell has not answered gets no road', async () => {
  const window = await openOwnPage();
  const page = await debuggedPage('/plain/');
  // Playwright answers this request in the browser, so the document has the right origin but did
  // not come from the shell.
  await page.route('**/forged.html', (route) =>
    route.fulfill({ contentType: 'text/html', body: 'forged' }),
  );
  // Shows that a proper page has the bridge, which gives the "undefined" below its meaning.
  expect(await window.evaluate('typeof desktop')).toBe('object');
  await window.loadPage('plain/forged.html');
  expect(await window.evaluate('[document.body.innerText, typeof desktop]')).toEqual([
    'forged',
    'undefined',
  ]);
});

test('an own page runs only its own scripts', async () => {
  const window = await openOwnPage();
  // Four attempts are made: an onerror attribute, an inline script, a script of another origin and
  // an eval. Each reports its directive, and the fourth report settles the promise; a script that
  // does run settles it with a text instead.
  const refused = await window.evaluate(`new Promise((resolve) => {
    const refused = [];
    addEventListener('securitypolicyviolation', ({ effectiveDirective }) => {
      if (refused.push(effectiveDirective) === 4) resolve(refused.sort());
    });
    window.ran = () => resolve('a script ran');
    document.body.insertAdjacentHTML('beforeend', '<img src="/missing" onerror="ran()">');
    const script = (fields) => document.body.append(Object.assign(document.createElement('script'), fields));
    script({ text: 'ran()' });
    script({ src: '${friend}/script.js' });
    setTimeout(() => { try { eval('ran()') } catch {} });
  })`);
  expect(refused).toEqual(['script-src', 'script-src-attr', 'script-src-elem', 'script-src-elem']);
  expect(await window.evaluate('window.writtenInPage')).toBe(true);
});

test('an own page has frames, pictures and films of the web, and workers', async () => {
  const window = await openOwnPage();
  // The handlers are set after the frame and the workers are started, yet miss nothing, since
  // messages arrive in a later task.
  const seen = await window.evaluate(`(() => {
    const add = (name, src) => document.body.appendChild(Object.assign(document.createElement(name), { src }));
    const heard = (from) => new Promise((resolve) => (from.onmessage = ({ data }) => resolve(data)));
    const image = add('img', '${friend}/picture');
    add('iframe', '${friend}/page');
    add('video', '${friend}/film');
    return Promise.all([
      heard(window),
      image.decode().then(() => image.naturalWidth),
      heard(new Worker('worker.js')),
      heard(new Worker(URL.createObjectURL(new Blob(['postMessage("from memory")'])))),
    ]);
  })()`);
  expect(seen).toEqual(['framed', 7, 'from worker', 'from memory']);
  // The server answers /film with HTML, so nothing can play; that it was asked for is the proof.
  await vi.waitFor(() => expect(asked).toContain('/film'), patiently);
});

test('a call is told with the origin that made it, wherever the page only set out for', async () => {
  const window = await openWebPage(`${stranger}/page`);
  const calls: string[][] = [];
  window.on('will-navigate', (_event, address, from) => {
    if (address.startsWith('test:')) calls.push([address, from]);
  });
  // The answer is 204, which leaves the stranger's page in place although the window had set out
  // for the friend.
  await window.evaluate(`void (location.href = '${friend}/nothing')`);
  await vi.waitFor(() => expect(asked).toContain('/nothing'), patiently);
  await window.evaluate(`void (location.href = 'test://direct')`);
  // The call still counts as the stranger's, because its page is the one that made it.
  await vi.waitFor(() => expect(calls).toEqual([['test://direct', stranger]]), patiently);
  await window.evaluate(`void (location.href = '${friend}/call')`);
  // Here the friend's server answered with the redirect, so the call is told as the friend's
  // although the stranger's page is still shown.
  await vi.waitFor(() => expect(calls[1]).toEqual(['test://redirected', friend]), patiently);
});

test.each(['test://call', 'mailto:a@b.test'])(
  'no frame leaves the web by %s, however deep it lies',
  async (address) => {
    const window = await openWebPage(`${friend}/page`);
    // The address travels in the hash to the stranger's frame, which opens it in a frame within
    // itself. If no message comes, the promise settles with "nothing" after 15 seconds rather than
    // hang.
    const outcome = await window.evaluate(`new Promise((resolve) => {
      onmessage = ({ data }) => resolve(data);
      setTimeout(resolve, ${patiently.timeout}, 'nothing');
      document.body.append(Object.assign(document.createElement('iframe'), { src: '${stranger}/leaving#${address}' }));
    })`);
    expect(outcome).toBe('refused');
  },
);

test('a frame that a server sends out of the web only fails', async () => {
  const window = await openWebPage(`${friend}/page`);
  // The first load is the stranger's page, which is then sent to /mail and redirected to a mailto
  // address. The failure has to end in a second load event, hence 2.
  const loads = await window.evaluate(`new Promise((resolve) => {
    const frame = Object.assign(document.createElement('iframe'), { src: '${stranger}/page' });
    let loads = 0;
    frame.onload = () => (++loads === 1 ? (frame.contentWindow.location = '${stranger}/mail') : resolve(loads));
    document.body.append(frame);
  })`);
  expect(loads).toBe(2);
});

test('a page that could not be fetched says so, in a window and a frame, and can be asked for again', async () => {
  isDown = true;
  const window = await openWebPage(`${friend}/late`);
  const page = await debuggedPage('/late');
  const again = { name: '重新加载' };
  await page.getByRole('link', again).waitFor();
  isDown = false;
  await page.getByRole('link', again).click();
  // The link belongs to the page shown in place of the missing one, so its disappearance means
  // that the real page has come.
  await page.getByRole('link', again).waitFor({ state: 'detached' });

  isDown = true;
  await window.evaluate(`document.body.insertAdjacentHTML('beforeend',
    '<iframe src="${stranger}/late"></iframe>')`);
  const frame = page.frameLocator('iframe');
  // Not awaited yet: the page must be listening before Escape is pressed in the frame.
  const heard = window.evaluate(
    `new Promise((resolve) => (onmessage = ({ data }) => resolve(data)))`,
  );
  await frame.getByRole('link', again).press('Escape');
  expect(await heard).toEqual({ action: 'close' });
  isDown = false;
  await frame.getByRole('link', again).click();
  await frame.getByRole('link', again).waitFor({ state: 'detached' });
});

// The paths are awkward on purpose: /locked runs no scripts, and /keeping-keys stops key events
// before other listeners in the page get them.
test.each([
  ['the close button', '/page'],
  ['the close button', '/locked'],
  ['Escape', '/locked'],
  ['Escape', '/keeping-keys'],
])('%s closes the foreign %s', async (way, path) => {
  const window = await openWebPage(`${friend}/first`, { closeButton: '关闭' });
  // The window starts at the friend and moves on to the stranger, so both ways of closing must
  // outlast a change of origin.
  await window.loadAddress(stranger + path);
  const page = await debuggedPage(stranger + path);
  const width = await window.evaluate<number>('innerWidth');
  await vi.waitFor(async () => {
    // The button is hit 26 units from the right and top edges: at a width of 800, the click goes
    // to 774, 26.
    const closing =
      way === 'Escape' ? page.keyboard.press('Escape') : page.mouse.click(width - 26, 26);
    // The page can vanish while the press is under way, which makes Playwright reject; only the
    // state of the window counts.
    await closing.catch(() => {});
    expect(window.isDestroyed).toBe(true);
  }, patiently);
});

async function openOwnPage(preload = ''): Promise<ShellWindow> {
  const window = opened.shell.createWindow({ preload, remote: true });
  await window.loadPage('plain/index.html');
  return window;
}

function endOfPicture(window: ShellWindow, address: string): Promise<unknown> {
  // Gives the type of whichever event comes first, "load" or "error".
  return window.evaluate(`new Promise((resolve) => {
    const image = Object.assign(new Image(), { src: '${address}' });
    image.onload = image.onerror = ({ type }) => resolve(type);
    document.body.append(image);
  })`);
}

async function openWebPage(address: string, options: WindowOptions = {}): Promise<ShellWindow> {
  const window = opened.shell.createWindow(options);
  await window.loadAddress(address);
  return window;
}

async function debuggedPage(part: string): Promise<Page> {
  const debugged = await chromium.connectOverCDP(`http://127.0.0.1:${opened.debugPort}`);
  // Kept before the search begins, so that afterEach closes the connection even if no page is
  // found.
  browser = debugged;
  // Repeated because a page may be listed late or still show its former address.
  return vi.waitFor(() => {
    const pages = debugged.contexts().flatMap((context) => context.pages());
    const found = pages.find((page) => page.url().includes(part));
    if (!found) throw new Error(`No page at ${part}`);
    return found;
  }, patiently);
}
