/*
 * Tests the site's pages over HTTP against a running service with one user and one partner site.
 * They cover what previews make of hostile names and contents, where a sign-in may lead, what
 * links to the client carry, who may frame a page, and when a browser's sign-in ends. `preview`
 * stores a file, asks for its address by command and fetches the page as the client would.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { archive } from '../seed/contents';
import {
  browserCookie,
  jumpAddress,
  startTestService,
  TEST_PASSWORD,
  type TestService,
  type TestUser,
} from '../testing';

let service: TestService;
let user: TestUser;

beforeAll(async () => {
  service = await startTestService({ partnerSites: ['docs.example'] });
  user = await service.addUser('reader');
});
afterAll(() => service.remove());

async function preview(name: string, content: Buffer, page = 'zyvo_previewer.html') {
  const file = service.addFile(user.mainFolder, name, content);
  const answer = await user.command('DiskFileDocDownloadAbs', { file_id: file.key });
  // The command's address names the ordinary previewer; another page is reached by changing only
  // that name and keeping the rest.
  const address = answer.https_download_url!.replace('zyvo_previewer.html', page);
  const cookie = `${answer.cookie_name}=${answer.cookie}`;
  const response = await fetch(address, { headers: { cookie } });
  return { address, response, text: await response.text() };
}

it('shows texts of both codings as text, whatever stands in them', async () => {
  const script = '<script>alert("中文")</script>';
  // The same two characters as in `script`, but in GBK. These bytes aren't valid UTF-8, so the
  // page has to recognise the other coding.
  const gbk = Buffer.from([0xd6, 0xd0, 0xce, 0xc4]);
  const { response, text, address } = await preview('</title><b>.txt', Buffer.from(script));
  expect(text).toContain('&#60;script&#62;alert(&#34;中文&#34;)&#60;/script&#62;');
  expect(text).not.toMatch(/<script>|<b>/);
  expect(response.headers.get('content-security-policy')).toContain("default-src 'none'");
  expect((await preview('old.txt', gbk)).text).toContain('<pre><div>中文</div></pre>');
  // The address alone opens nothing: without the cookie from the command's answer it is refused.
  expect((await fetch(address)).status).toBe(403);
});

it('shows an archive as a list', async () => {
  // The names carry markup and two kinds of unseen characters. U+202E turns the letters after it
  // round, so that "gnp.exe" looks like "exe.png"; U+200F can move an ending to another place.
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
  // `html` by itself replaces only U+202D and U+202E, so this name needs more than the escaping
  // that suffices for the one above.
  expect(text).toContain('\ufffdmoved.png\ufffd.exe');
  expect((await preview('broken.zip', Buffer.from('PK'), page)).text).toContain('无法预览');
});

// Only a site under the partner's name is reached. The refused rows include the service's host at
// other ports, a longer name that begins with that host, and `evildocs.example`, which ends like
// the partner's name but has no dot before it.
it.each([
  ['https://my.docs.example/page', 302],
  ['http://127.0.0.1/disk', 403],
  ['http://127.0.0.1:1/disk', 403],
  ['http://127.0.0.1.evil.example/', 403],
  ['https://evildocs.example/', 403],
  ['https://evil.example/', 403],
  ['javascript:alert(1)', 403],
])('signs the browser in and sends it on to %s: %i', async (page, status) => {
  const jump = await fetch(await jumpAddress(service, user, page), { redirect: 'manual' });
  expect(jump.status).toBe(status);
  // A refused page isn't named in the answer either, so nothing leads the browser there.
  expect(jump.headers.get('location')).toBe(status === 302 ? page : null);
});

it('sends whoever came by another of its names on by that one', async () => {
  const there = service.address.replace('127.0.0.1', 'localhost');
  const page = `${there}/callback/kesh_login_ok`;
  const leadsTo = async (address: string, options?: RequestInit) =>
    (await fetch(address, { redirect: 'manual', ...options })).headers.get('location');
  const jump = new URL(await jumpAddress(service, user, page));
  // `jumpAddress` gives an address under the first name, so its path and query are moved to the
  // other.
  expect(await leadsTo(there + jump.pathname + jump.search)).toBe(page);
  const body = new URLSearchParams({ account: 'reader', password: TEST_PASSWORD });
  const login = `${there}/cgi-bin/xlogin?${new URLSearchParams({ s_url: page })}`;
  expect(await leadsTo(login, { method: 'POST', body })).toBe(page);
});

it('names the signed-in account in links that open the client, and nothing unasked', async () => {
  const { uin } = user.tickets;
  // `uin=1` tries to name another account and `other` is unknown; neither may reach the link.
  // `%22%3E` is an encoded quote and bracket, which would end the attribute if it came out
  // decoded.
  const wanted = 'method=playVideo&fileId=f%22%3E&pDirKey=p&uin=1&other=2';
  const page = `${service.address}/open_client?${wanted}`;
  const link = async (headers: Record<string, string>) =>
    /href="(zyvo:[^"]*)"/.exec(await (await fetch(page, { headers })).text())?.[1];
  // The parameters come in an order of the page's own, not as they were asked for, and `&` is
  // escaped because the link stands in an attribute.
  const rest = 'pDirKey=p&#38;fileId=f%22%3E';
  expect(await link({ cookie: await browserCookie(service, user) })).toBe(
    `zyvo://playVideo?uin=${uin}&#38;${rest}`,
  );
  // Without a cookie the link has no `uin` at all, not even the one from the address.
  expect(await link({})).toBe(`zyvo://playVideo?${rest}`);
});

it("lets only the client's pages frame a preview, and nobody a page that acts", async () => {
  // Takes what follows `frame-ancestors`, which works because it is the policy's last directive.
  const framers = ({ headers }: Response) =>
    headers.get('content-security-policy')?.split('frame-ancestors ')[1];
  for (const name of ['framed.txt', 'framed.pdf']) {
    const { response } = await preview(name, Buffer.from('text'));
    // `ownPages` lists the service's own name and the one the visitor came by. Here they are the
    // same, so the list holds them once.
    expect(framers(response)).toBe(
      "'self' http://*.127.0.0.1 https://*.127.0.0.1 http://127.0.0.1",
    );
  }
  // `/open_client` is drawn by `showPage`, which lets nobody frame it.
  expect(framers(await fetch(`${service.address}/open_client?method=download`))).toBe("'none'");
});

it('signs the browser out with the client that signed it in', async () => {
  const { tickets, command } = await service.addUser('leaver');
  const { uin, refresh_ticket } = tickets;
  const { openid } = service.store.accounts.byUin(uin)!;
  const { ticket } = await command('TlLoginTicketGet', { openid });
  const s_url = `${service.address}/open_client?method=download`;
  const query = new URLSearchParams({ openid, tl_login_ticket: ticket!, s_url });
  // The redirect isn't followed, because the cookie is in this answer and not in that of the page
  // it leads to.
  const jump = await fetch(`${service.address}/?${query}`, { redirect: 'manual' });
  const [cookie] = jump.headers.get('set-cookie')!.split(';');
  const page = async () => (await fetch(s_url, { headers: { cookie } })).text();
  // Shows first that the cookie works; otherwise the last check would pass even if the sign-in had
  // never succeeded.
  expect(await page()).toContain(`uin=${uin}`);
  // Ends the client's own session by its refresh ticket. The browser sends the same cookie
  // afterwards, and the page must no longer name the account.
  service.signIn.signOut(uin, refresh_ticket);
  expect(await page()).not.toContain(`uin=${uin}`);
});
