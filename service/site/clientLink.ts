import { showMessage, showPage } from './layout';
import type { Visit } from './visit';
import { html } from './html';
import { browserAccount } from './webSignIn';

/** What a link can ask the client for, and the names of the values that it needs. */
const methods: Record<string, { title: string; names: string[] }> = {
  download: { title: '用客户端下载', names: ['share_key'] },
  playVideo: {
    title: '用客户端播放',
    names: ['shareKey', 'sharePwd', 'pDirKey', 'fileId'],
  },
};

/**
 * `GET /open_client`: a page whose link opens the client of the person who reads it. The link names
 * their account, so that the client notices when it is signed in as somebody else.
 */
export function showClientLink(visit: Visit): void {
  const { core, request, url } = visit;
  const { searchParams } = url;
  const name = searchParams.get('method') ?? '';
  const method = Object.hasOwn(methods, name) ? methods[name] : undefined;
  if (!method) return showMessage(visit, 404, '链接无效');
  const uin = browserAccount(core, request);
  const query = new URLSearchParams(uin === undefined ? {} : { uin: String(uin) });
  for (const wanted of method.names) {
    const value = searchParams.get(wanted);
    if (value) query.set(wanted, value);
  }
  const link = `zyvo://${name}?${query}`;
  const { title } = method;
  const body = html`<div class="greeting narrow">
    <img src="/favicon.ico" width="48" alt="" />
    <h1>打开Zyvo客户端</h1>
    <p class="on-phone quiet block">客户端用于电脑，请在电脑的浏览器中打开此页面</p>
    <p class="on-computer stack block"><a class="button primary" href="${link}">${title}</a></p>
    <p class="on-computer quiet block">
      没有反应？请先安装并启动客户端，然后重试。<a href="/update/">下载客户端</a>
    </p>
  </div>`;
  showPage(visit, title, body);
}
