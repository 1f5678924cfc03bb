import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Asker } from '../asker';
import { answer } from '../http/bodies';
import {
  html,
  LATER,
  ownPages,
  PAGE_TYPE,
  sendLongPage,
  shownName,
  type LongMarkup,
  type Markup,
} from '../site/html';
import { howToKeepDownloads } from '../site/keepDownloads';
import type { ServiceCore } from '../part';
import { Unreadable } from '../readers';
import type { DriveFile } from '../store/files';
import { extensionOf } from '../store/libraries';
import { checkVersion, sendContent } from '../transfer/sendContent';
import { ASSETS } from './assets';
import type { NotShown } from './markup';
import { watermarkLayer } from './watermark';

export interface Visit {
  request: IncomingMessage;
  response: ServerResponse;
  url: URL;
  /** The page stands in a previewer of the client, which has the name and the download. */
  isFramed?: boolean;
  /** The visitor may look at the file and not take it along. */
  isOnlyShown?: boolean;
  /** Drawn all over the page. */
  watermark?: string;
  /** Beside the name, in place of "只读". */
  state?: string;
}

type Document = Pick<DriveFile, 'name' | 'sha'>;

/** With this in its query, the address of a document's page gives the file itself. */
export const CONTENT = 'content';

const refusals = {
  'too large': '文件过大，请下载后查看',
  unreadable: '该文件无法预览，请下载后查看',
};

const policy = [
  "default-src 'none'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "media-src 'self'",
  "font-src 'self' data:",
  "connect-src 'self'",
  "form-action 'none'",
  "base-uri 'none'",
].join('; ');

/** The page of a document that the visitor may read: the caller has checked that. */
export async function showDocument(
  core: ServiceCore,
  asker: Asker,
  visit: Visit,
  file: Document,
): Promise<void> {
  const { request, response, url } = visit;
  const { name, sha } = file;
  if (url.searchParams.has(CONTENT)) {
    // A PDF's page is drawn from the file itself, which its script fetches.
    const isDrawn = extensionOf(name) === 'pdf' && request.headers['sec-fetch-dest'] === 'empty';
    if (visit.isOnlyShown && !isDrawn) return showNotice(visit, 403, '该文件只能查看');
    checkVersion(request, url, { version: sha });
    return core.blobs.read(sha, (path) =>
      sendContent(request, response, { path, name, sha, isShown: false }),
    );
  }
  const content = `${url.search || '?'}&${CONTENT}&version=${sha}`;
  // Without the attribute "download", a page that comes in its place is shown, and not saved as the file.
  const download = html`<a href="${content}">下载</a>`;
  if (extensionOf(name) === 'pdf') return showFile(visit, name, pdfMarkup(content), download);
  if (isPlayed(name) && !visit.isOnlyShown)
    return showFile(visit, name, filmMarkup(content), download);
  const markup = await markupOf(core, asker, file);
  if (typeof markup === 'string') return showFile(visit, name, notice(refusals[markup]), download);
  const { page, headers } = viewerPage(visit, name, filePage(visit, name, LATER, download));
  await sendLongPage(visit.response, page, markup, headers);
}

/** The page of a picture that the browser fetches from the address. */
export function showPicture(visit: Visit, name: string, address: string): void {
  const body = html`<img class="picture" src="${address}" alt="${name}" draggable="false" />`;
  showFile(visit, name, body, html`<a href="${address}" download="${name}">下载</a>`);
}

function showFile(visit: Visit, name: string, body: Markup, download: Markup): void {
  answerViewerPage(visit, 200, name, filePage(visit, name, body, download));
}

function filePage(visit: Visit, name: string, body: Markup, download: Markup): Markup {
  // However long it is, its ending shows.
  const [, stem = '', ending = ''] = /^(.+?)(\.[^.]{1,16})?$/su.exec(shownName(name)) ?? [];
  const bar = html`<header class="bar">
      <h1><bdi>${stem}</bdi>${ending}</h1>
      <span>${visit.state ?? '只读'}</span>
      ${visit.isOnlyShown ? '' : download}
    </header>
    ${visit.isOnlyShown ? '' : howToKeepDownloads(visit)}`;
  return html`${visit.isFramed ? '' : bar}
    <main>${body}</main>`;
}

export function showNotice(visit: Visit, status: number, text: string): void {
  answerViewerPage(visit, status, text, html`<main>${notice(text)}</main>`);
}

async function markupOf(
  { readers, blobs, markupFiles }: ServiceCore,
  asker: Asker,
  file: Document,
): Promise<LongMarkup | NotShown> {
  try {
    return await blobs.read(file.sha, (path) =>
      markupFiles.made((target) =>
        readers.read(asker, 'documentMarkup', target, path, extensionOf(file.name)),
      ),
    );
  } catch (error) {
    if (error instanceof Unreadable) return 'unreadable';
    throw error;
  }
}

function pdfMarkup(content: string): Markup {
  return html`<link rel="stylesheet" href="${ASSETS}legacy/web/pdf_viewer.css" />
    <div class="pdf" tabindex="0" data-content="${content}"><div class="pdfViewer"></div></div>
    <p class="notice" role="status">正在加载…</p>
    <script type="module" src="${ASSETS}pdf.js"></script>`;
}

/** Films that browsers play, as far as the name tells. */
export function isPlayed(name: string): boolean {
  return ['mp4', 'm4v', 'mov', 'webm'].includes(extensionOf(name));
}

function filmMarkup(content: string): Markup {
  return html`<video class="picture" src="${content}" controls autoplay playsinline></video>`;
}

function notice(text: string): Markup {
  return html`<p class="notice">${text}</p>`;
}

export function answerViewerPage(visit: Visit, status: number, title: string, body: Markup): void {
  const { page, headers } = viewerPage(visit, title, body);
  answer(visit.response, status, PAGE_TYPE, Buffer.from(page.text), headers);
}

function viewerPage(visit: Visit, title: string, body: Markup) {
  const { isFramed, watermark } = visit;
  const page = html`<!doctype html>
    <html lang="zh-CN" class="${isFramed ? 'is-framed' : ''}">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width" />
      <meta name="color-scheme" content="only light" />
      <title>${title}</title>
      <link rel="stylesheet" href="${ASSETS}page.css" />
      ${isFramed ? html`<script src="${ASSETS}keys.js"></script>` : ''} ${body}
      ${watermark ? watermarkLayer(watermark) : ''}
    </html>`;
  const headers = {
    'content-security-policy': `${policy}; frame-ancestors ${isFramed ? ownPages(visit) : "'none'"}`,
    'referrer-policy': 'no-referrer',
  };
  return { page, headers };
}
