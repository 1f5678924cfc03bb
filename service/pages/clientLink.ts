import type { Visit } from '../site/visit';
import { answerPage, html } from './html';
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
export function showClientLink({ core, request, response, url }: Visit): void {
  const { searchParams } = url;
  const name = searchParams.get('method') ?? '';
  const method = Object.hasOwn(methods, name) ? methods[name] : undefined;
  if (!method) {
    answerPage(response, 404, '链接无效', html`<p class="notice">链接无效</p>`);
    return;
  }
  const uin = browserAccount(core, request);
  const query = new URLSearchParams(uin === undefined ? {} : { uin: String(uin) });
  for (const wanted of method.names) {
    const value = searchParams.get(wanted);
    if (value) query.set(wanted, value);
  }
  const link = `zyvo://${name}?${query}`;
  const { title } = method;
  answerPage(
    response,
    200,
    title,
    html`<p class="notice"><a href="${link}">${title}</a></p>
      <p class="hint">没有反应？请先安装并启动客户端，然后重试</p>`,
  );
}
