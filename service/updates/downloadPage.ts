import { load } from 'js-yaml';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { html, join as joinMarkup, type Markup } from '../site/html';
import { showOutcome, showPage } from '../site/layout';
import type { Visit } from '../site/visit';

const style = `
pre { margin: 8px 0 0; padding: 16px; border-radius: 8px; background: #f4f5f7; font: 13px/20px monospace;
  white-space: pre-wrap; overflow-wrap: anywhere; user-select: all }
`;

/** Hands out the newest client for each kind of system. */
export async function showDownloads(visit: Visit, feed: string): Promise<void> {
  const files = (await readdir(feed).catch(() => [])).filter((file) => file.endsWith('.yml'));
  if (files.length === 0) {
    const next = html`<p class="quiet">如需安装，请联系提供此服务的人</p>`;
    return showOutcome(visit, { status: 200, mark: 'busy', text: '暂无可下载的客户端', next });
  }
  const service = visit.core.address();
  const clients = await Promise.all(
    files.sort().map((file) => describe(join(feed, file), service)),
  );
  const body = html`<h1>下载 Zyvo 客户端</h1>
    <p class="quiet">
      需要 <a href="https://nodejs.org">Node.js</a> 20 或更高版本，Chromium 或 Google Chrome，以及
      unzip。在终端运行下面的命令即可安装或更新，还缺少什么，它会告诉你。
    </p>
    ${joinMarkup(clients)}`;
  showPage(visit, '下载 Zyvo 客户端', body, { style });
}

async function describe(feedFile: string, service: string): Promise<Markup> {
  const record = load(await readFile(feedFile, 'utf8')) as Record<string, unknown>;
  const { path, version, size, sha512 } = record;
  const megabytes = `${Math.ceil(Number(size) / 1e6)} MB`;
  const digest = Buffer.from(String(sha512), 'base64').toString('hex');
  return html`<h2>${String(version)}（${megabytes}）</h2>
    <pre>${installCommand(`${service}/update/feed/${String(path)}`, digest, service)}</pre>`;
}

/** Browsers hold archives back that come over plain HTTP, and only Node.js is sure to be there. */
function installCommand(archive: string, digest: string, service: string): string {
  return `cd "$(mktemp -d)" &&
node -e "fetch('${archive}').then(r => r.arrayBuffer()).then(b => fs.writeFileSync('zyvo.zip', Buffer.from(b)))" &&
echo '${digest}  zyvo.zip' | sha512sum --check --quiet &&
unzip -q zyvo.zip && ZYVO_SERVICE=${service} node out/installer.js`;
}
