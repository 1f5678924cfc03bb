/*
 * Builds the download page from the feed files in one folder. Each `.yml` record becomes a
 * heading, a Node.js requirement and one shell command that fetches, checks and runs the
 * installer. The listing is read anew on each request, and the service's own address travels down
 * into the command, which uses it both to fetch the archive and to tell the installer where it
 * came from.
 */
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
  // A folder that can't be read counts as an empty one, which leads to the notice below and not to
  // a failure.
  const files = (await readdir(feed).catch(() => [])).filter((file) => file.endsWith('.yml'));
  if (files.length === 0) {
    const next = html`<p class="quiet">如需安装，请联系提供此服务的人</p>`;
    return showOutcome(visit, { status: 200, mark: 'busy', text: '暂无可下载的客户端', next });
  }
  const service = visit.core.address();
  // The records are read side by side, yet the results keep the sorted order of the file names.
  const clients = await Promise.all(
    files.sort().map((file) => describe(join(feed, file), service)),
  );
  const body = html`<h1>下载 Zyvo 客户端</h1>
    <p class="quiet">
      客户端用于电脑，不能装在手机上。需要 Chromium 或 Google Chrome、unzip，以及下面注明的
      <a href="https://nodejs.org">Node.js</a
      >。在电脑的终端运行命令即可安装或更新，还缺少什么，它会告诉你。
    </p>
    ${joinMarkup(clients)}`;
  showPage(visit, '下载 Zyvo 客户端', body, { style });
}

async function describe(feedFile: string, service: string): Promise<Markup> {
  const record = load(await readFile(feedFile, 'utf8')) as Record<string, unknown>;
  const { path, version, size, sha512, node = '20.19' } = record;
  const [line = 20, least = 0] = String(node).split('.').map(Number);
  const megabytes = `${Math.ceil(Number(size) / 1e6)} MB`;
  // The record holds the digest in base64, while sha512sum compares hexadecimal digits.
  const digest = Buffer.from(String(sha512), 'base64').toString('hex');
  const wanted = `Node.js ${line}.${least} 或更新的 ${line}.x 版本`;
  // The shell gets this script in double quotes, so the script itself may use single ones only.
  // The major version must be equal, the minor one at least as high.
  const check = `node -e "const [a, b] = process.versions.node.split('.'); if (a != ${line} || b < ${least}) { console.error('需要 ${wanted}，当前是 ' + process.version); process.exit(1) }"`;
  const install = installCommand(`${service}/update/feed/${String(path)}`, digest, service);
  return html`<h2>${String(version)}（${megabytes}）</h2>
    <p>需要 ${wanted}</p>
    <pre>${`${check} &&\n${install}`}</pre>`;
}

/** Browsers hold archives back that come over plain HTTP, and only Node.js is sure to be there. */
function installCommand(archive: string, digest: string, service: string): string {
  // Each step runs only if the one before succeeded, so nothing is unpacked until the digest
  // matches.
  return `cd "$(mktemp -d)" &&
node -e "fetch('${archive}').then(r => r.arrayBuffer()).then(b => fs.writeFileSync('zyvo.zip', Buffer.from(b)))" &&
echo '${digest}  zyvo.zip' | sha512sum --check --quiet &&
unzip -q zyvo.zip && ZYVO_SERVICE=${service} node out/installer.js`;
}
