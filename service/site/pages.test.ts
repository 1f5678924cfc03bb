import { afterAll, beforeAll, expect, it } from 'vitest';
import { archive } from '../seed/contents';
import { startTestService, TEST_PASSWORD, type TestService, type TestUser } from '../testing';

let service: TestService;
let user: TestUser;

beforeAll(async () => {
  service = await startTestService({ partnerSites: ['docs.example'] });
  user = await service.addUser('reader');
});
afterAll(() => service.remove());

/** As a browser asks for an address that its user has opened. */
const byHand = { redirect: 'manual', headers: { 'sec-fetch-site': 'none' } } as const;

async function preview(name: string, content: Buffer, page = 'zyvo_previewer.html') {
  const file = service.addFile(user.mainFolder, name, content);
  const answer = await user.command('DiskFileDocDownloadAbs', { file_id: file.key });
  const address = answer.https_download_url!.replace('zyvo_previewer.html', page);
  const cookie = `${answer.cookie_name}=${answer.cookie}`;
  const response = await fetch(address, { headers: { cookie } });
  return { address, response, text: await response.text() };
}

it('shows texts of both codings as text, whatever stands in them', async () => {
  const script = '<script>alert("中文")</script>';
  const gbk = Buffer.from([0xd6, 0xd0, 0xce, 0xc4]);
  const { response, text, address } = await preview('</title><b>.txt', Buffer.from(script));
  expect(text).toContain('&#60;script&#62;alert(&#34;中文&#34;)&#60;/script&#62;');
  expect(text).not.toMatch(/<script>|<b>/);
  expect(response.headers.get('content-security-policy')).toContain("default-src 'none'");
  expect((await preview('old.txt', gbk)).text).toContain('<pre><div>中文</div></pre>');
  expect((await fetch(address)).status).toBe(403);
});

it('shows an archive as a list', async () => {
  const zip = await archive({
    'folder/<i>name.txt': Buffer.alloc(2048),
    'folder/turned \u202egnp.exe': Buffer.alloc(1),
    'folder/\u200fmoved.png\u200f.exe': Buffer.alloc(1),
  });
  const page = 'compress_file_previewer.html';
  const { text } = await preview('a.zip', zip, page);
  expect(text).toMatch(/folder<\/summary>.*&#60;i&#62;name.txt/s);
  expect(text).toContain('2 KB');
  expect(text).toContain('turned \ufffdgnp.exe');
  expect(text).toContain('\ufffdmoved.png\ufffd.exe');
  expect((await preview('broken.zip', Buffer.from('PK'), page)).text).toContain('无法预览');
});

it.each([
  ['http://127.0.0.1/disk?a=1', 302],
  ['http://127.0.0.1:1/disk', 403],
  ['https://my.docs.example/page', 302],
  ['http://127.0.0.1.evil.example/', 403],
  ['https://evildocs.example/', 403],
  ['https://evil.example/', 403],
  ['javascript:alert(1)', 403],
])('signs the browser in and sends it on to %s: %i', async (s_url, status) => {
  const { uin, web_st: clientkey } = user.tickets;
  const query = new URLSearchParams({ clientuin: String(uin), clientkey, s_url });
  const jump = (parameters: URLSearchParams) =>
    fetch(`${service.address}/zvclient_jump?${parameters}`, byHand);
  const response = await jump(query);
  expect(response.status).toBe(status);
  expect(response.headers.get('location')).toBe(status === 302 ? s_url : null);
  query.set('clientkey', 'guessed');
  expect((await jump(query)).headers.get('set-cookie')).toBeNull();
});

it('sends whoever came by another of its names on by that one', async () => {
  const there = service.address.replace('127.0.0.1', 'localhost');
  const s_url = `${there}/callback/kesh_login_ok`;
  const leadsOn = async (path: string, query: Record<string, string>, options: RequestInit) => {
    const address = `${there}${path}?${new URLSearchParams({ s_url, ...query })}`;
    return (await fetch(address, { ...byHand, ...options })).headers.get('location');
  };
  const { uin, web_st: clientkey } = user.tickets;
  expect(await leadsOn('/zvclient_jump', { clientuin: String(uin), clientkey }, {})).toBe(s_url);
  const body = new URLSearchParams({ account: 'reader', password: TEST_PASSWORD });
  expect(await leadsOn('/cgi-bin/xlogin', {}, { method: 'POST', body })).toBe(s_url);
});

it.each([
  ['by its ticket', 'clientkey', () => user.tickets.web_st, '/zvclient_jump'],
  ['by its session', 'tl_tk', () => user.authorization.split(' ')[2]!, '/newcgi/tolli_refresh.fcg'],
])('lets nobody else sign its visitors in %s', async (_name, field, secret, path) => {
  const query = new URLSearchParams({
    [field]: secret(),
    clientuin: String(user.tickets.uin),
    s_url: service.address,
  });
  const isSignedIn = async (headers: Record<string, string>) => {
    const options = { redirect: 'manual', headers } as const;
    const response = await fetch(`${service.address}${path}?${query}`, options);
    return response.headers.has('set-cookie');
  };
  const leads: [Record<string, string>, boolean][] = [
    [{ 'sec-fetch-site': 'none' }, true],
    [{ 'sec-fetch-site': 'same-site', referer: 'http://127.0.0.1/' }, true],
    [{ 'sec-fetch-site': 'same-site', referer: 'http://127.0.0.1:1/' }, false],
    [{ 'sec-fetch-site': 'same-site' }, false],
    [{ 'sec-fetch-site': 'cross-site' }, false],
    // At plain addresses of a network browsers tell no more.
    [{}, false],
  ];
  for (const [headers, mayLead] of leads) {
    expect([headers, await isSignedIn(headers)]).toEqual([headers, mayLead]);
  }
});

it('names the signed-in account in links that open the client, and nothing unasked', async () => {
  const { uin, web_st: clientkey } = user.tickets;
  const wanted = 'method=playVideo&fileId=f%22%3E&pDirKey=p&uin=1&other=2';
  const s_url = `${service.address}/open_client?${wanted}`;
  const query = new URLSearchParams({ clientuin: String(uin), clientkey, s_url });
  const jump = await fetch(`${service.address}/zvclient_jump?${query}`, byHand);
  const [cookie] = jump.headers.get('set-cookie')!.split(';');
  const link = async (headers: Record<string, string>) =>
    /href="(zyvo:[^"]*)"/.exec(await (await fetch(s_url, { headers })).text())?.[1];
  const rest = 'pDirKey=p&#38;fileId=f%22%3E';
  expect(await link({ cookie: cookie! })).toBe(`zyvo://playVideo?uin=${uin}&#38;${rest}`);
  expect(await link({})).toBe(`zyvo://playVideo?${rest}`);
});

it("lets only the client's pages frame a preview, and nobody a page that acts", async () => {
  const framers = ({ headers }: Response) =>
    headers.get('content-security-policy')?.split('frame-ancestors ')[1];
  for (const name of ['framed.txt', 'framed.pdf']) {
    const { response } = await preview(name, Buffer.from('text'));
    expect(framers(response)).toBe(
      "'self' http://*.127.0.0.1 https://*.127.0.0.1 http://127.0.0.1",
    );
  }
  expect(framers(await fetch(`${service.address}/open_client?method=download`))).toBe("'none'");
});

it('signs a browser in once with a ticket that others may have seen', async () => {
  const { uin } = user.tickets;
  const { openid } = service.store.accounts.byUin(uin)!;
  const { ticket } = await user.command('TlLoginTicketGet', { openid });
  const s_url = `${service.address}/disk`;
  const query = new URLSearchParams({ clientuin: String(uin), clientkey: ticket!, s_url });
  const jump = (cookie = '', headers = {}) =>
    fetch(`${service.address}/zvclient_jump?${query}`, {
      redirect: 'manual',
      headers: { ...headers, cookie },
    });
  expect((await jump('', { 'sec-fetch-site': 'cross-site' })).status).toBe(403);
  const first = await jump();
  expect([first.status, (await jump()).status]).toEqual([302, 403]);
  // The same browser loads the page anew.
  const [cookie] = first.headers.get('set-cookie')!.split(';');
  expect((await jump(cookie)).headers.get('location')).toBe(s_url);
  query.set('clientuin', '1');
  expect((await jump(cookie)).status).toBe(403);
});

it('signs the browser out with the client that signed it in', async () => {
  const { tickets, command } = await service.addUser('leaver');
  const { uin, refresh_ticket } = tickets;
  const { openid } = service.store.accounts.byUin(uin)!;
  const { ticket } = await command('TlLoginTicketGet', { openid });
  const s_url = `${service.address}/open_client?method=download`;
  const query = new URLSearchParams({ openid, tl_login_ticket: ticket!, s_url });
  const jump = await fetch(`${service.address}/?${query}`, { redirect: 'manual' });
  const [cookie] = jump.headers.get('set-cookie')!.split(';');
  const page = async () => (await fetch(s_url, { headers: { cookie } })).text();
  expect(await page()).toContain(`uin=${uin}`);
  service.signIn.signOut(uin, refresh_ticket);
  expect(await page()).not.toContain(`uin=${uin}`);
});
