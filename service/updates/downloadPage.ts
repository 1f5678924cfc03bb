import { load } from 'js-yaml';
import { readdir, readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import { answerPage, html, join as joinMarkup, type Markup } from '../pages/html';

/** Names the newest archive of the client for each kind of system. */
export async function showDownloads(response: ServerResponse, feed: string): Promise<void> {
  const files = (await readdir(feed).catch(() => [])).filter((file) => file.endsWith('.yml'));
  const rows = await Promise.all(files.sort().map((file) => describe(join(feed, file))));
  const body =
    rows.length > 0
      ? html`<h1>下载 Zyvo 客户端</h1>
          <table>
            ${joinMarkup(rows)}
          </table>
          <p>
            需要 Node.js 20 或更高版本。解压后在终端运行
            <code>node out/installer.js</code> 即可安装或更新。
          </p>`
      : html`<p class="notice">暂无可下载的客户端</p>`;
  answerPage(response, 200, '下载 Zyvo 客户端', body);
}

async function describe(feedFile: string): Promise<Markup> {
  const { path, version, size } = load(await readFile(feedFile, 'utf8')) as Record<string, unknown>;
  const megabytes = `${Math.ceil(Number(size) / 1e6)} MB`;
  return html`<tr>
    <td><a href="feed/${String(path)}">${String(path)}</a></td>
    <td>${String(version)}</td>
    <td>${megabytes}</td>
  </tr>`;
}
