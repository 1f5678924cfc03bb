import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { resultCodes } from '@protocol';
import { archivePage } from '../archives/archivePage';
import { entriesOf } from '../archives/listings';
import { requireFile } from '../commands/access';
import type { Commands } from '../commands/command';
import { decodeText } from '../contents/decodeText';
import type { Readers } from '../readers';
import { Refusal } from '../refusal';
import { extensionOf } from '../store/libraries';
import { COOKIE_NAME, type Access, type AccessKeys } from '../transfer/accessKeys';
import type { BlobStore } from '../transfer/blobStore';
import { checkCookie, LIFETIME_OF_KEYS } from '../transfer/downloadRoad';
import { answerPage, html, ownPages } from './html';

const LARGEST_TEXT = 4 * 1024 * 1024;

/** The command that gives a previewer's address. */
export function previewCommands(keys: AccessKeys): Commands {
  return {
    DiskFileDocDownloadAbs(context, request) {
      const file = requireFile(context, 'read', request.file_id);
      const { uin } = context.account;
      context.rights.record(context.caller, { action: 'viewed', item: file, batch: file.key });
      const key = keys.create(context.caller, file, context.now() + LIFETIME_OF_KEYS);
      const name = encodeURIComponent(file.name);
      const address = `${context.address}/zyvo_previewer.html?fname=${name}&key=${key}`;
      return {
        https_download_url: address,
        download_url: address,
        https_downloaddns: new URL(context.address).hostname,
        cookie_name: COOKIE_NAME,
        cookie: keys.cookieOf(uin),
      };
    },
  };
}

/** Shows one file: a PDF in the browser's own viewer, a text as text, an archive as its list. */
export class Previewer {
  constructor(
    private readonly keys: AccessKeys,
    private readonly blobs: BlobStore,
    private readonly readers: Readers,
  ) {}

  async showDocument(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    const access = this.access(request, url);
    if (!access) return answerNotice(response, url, 403, '预览地址已失效，请重新打开');
    const path = this.blobs.path(access.sha);
    if (extensionOf(access.name) === 'pdf') return sendPdf(response, url, path);
    const { size } = await stat(path);
    if (size > LARGEST_TEXT) return answerNotice(response, url, 200, '文件过大，请下载后查看');
    const text = decodeText(await readFile(path));
    if (text === undefined) return answerNotice(response, url, 200, '该文件无法预览，请下载后查看');
    answerPage(response, 200, access.name, html`<pre>${text}</pre>`, ownPages(url));
  }

  async showArchive(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    const access = this.access(request, url);
    if (!access) return answerNotice(response, url, 403, '预览地址已失效，请重新打开');
    try {
      const entries = await entriesOf(
        { readers: this.readers, blobs: this.blobs },
        { ...access.file, sha: access.sha },
      );
      answerPage(response, 200, access.name, archivePage(access.name, entries), ownPages(url));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      const isLocked = error.code === resultCodes.archivePassword;
      const reason = isLocked ? '该压缩包已加密' : error.message;
      answerNotice(response, url, 200, `${reason}，无法预览，请下载后查看`);
    }
  }

  private access(request: IncomingMessage, url: URL): Access | undefined {
    const access = this.keys.read(url.searchParams.get('key') ?? '');
    if (access) checkCookie(this.keys, request, access.caller);
    return access;
  }
}

function answerNotice(response: ServerResponse, url: URL, status: number, text: string): void {
  answerPage(response, status, text, html`<p class="notice">${text}</p>`, ownPages(url));
}

async function sendPdf(response: ServerResponse, url: URL, path: string): Promise<void> {
  const { size } = await stat(path);
  response.writeHead(200, {
    'content-type': 'application/pdf',
    'content-length': size,
    'content-disposition': 'inline',
    'content-security-policy': `frame-ancestors ${ownPages(url)}`,
    'cache-control': 'private, no-store',
    'x-content-type-options': 'nosniff',
  });
  await pipeline(createReadStream(path), response);
}
