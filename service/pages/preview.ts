/*
 * Gives out preview addresses and shows the pages behind them. A command makes a key for one file
 * and puts it into the address; `Previewer` later reads that key from the URL and learns from it
 * the file and the caller for whom it was made. The key joins the two halves, so both need the
 * same `AccessKeys`.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { archivePage } from '../archives/archivePage';
import { contentOf } from '../archives/listings';
import { askerOf } from '../asker';
import { requireFile } from '../commands/access';
import type { CommandContext, Commands } from '../commands/command';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import { COOKIE_NAME, type Access, type AccessKeys } from '../transfer/accessKeys';
import { checkCookie, LIFETIME_OF_KEYS } from '../transfer/downloadRoad';
import { answerViewerPage, showDocument, showNotice } from '../viewer';

/** The commands that give a previewer's address. */
export function previewCommands(keys: AccessKeys): Commands {
  function addressesOf(context: CommandContext, fileKey?: string) {
    // Comes first, so that a refusal here leaves neither a record nor a key.
    const file = requireFile(context, 'read', fileKey);
    context.rights.record(context.caller, { action: 'viewed', item: file, batch: file.key });
    const key = keys.create(context.caller, file, context.now() + LIFETIME_OF_KEYS);
    // Encoding keeps a file name such as `a&key=b` from adding parameters of its own to the
    // address.
    const name = encodeURIComponent(file.name);
    const address = `${context.address}/zyvo_previewer.html?fname=${name}&key=${key}`;
    return { https_download_url: address, download_url: address };
  }
  return {
    DiskFileDocDownloadAbs: (context, request) => ({
      ...addressesOf(context, request.file_id),
      https_downloaddns: new URL(context.address).hostname,
      cookie_name: COOKIE_NAME,
      cookie: keys.cookieOf(context.account.uin),
    }),
    FilePreviewDocPreview: (context, request) => addressesOf(context, request.file_id),
  };
}

/** Shows one file: a document as it reads, an archive as its list. */
export class Previewer {
  constructor(private readonly core: ServiceCore) {}

  async showDocument(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    const access = this.access(request, url);
    const visit = { request, response, url, isFramed: true, watermark: this.watermark(access) };
    // The visit is built before this test because the notice needs it too; without access its
    // watermark is undefined.
    if (!access) return showNotice(visit, 403, '预览地址已失效，请重新打开');
    await showDocument(this.core, askerOf(access.caller.uin, request), visit, access);
  }

  async showArchive(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    const access = this.access(request, url);
    const visit = { request, response, url, isFramed: true, watermark: this.watermark(access) };
    if (!access) return showNotice(visit, 403, '预览地址已失效，请重新打开');
    try {
      const content = await contentOf(this.core, askerOf(access.caller.uin, request), access.sha);
      answerViewerPage(visit, 200, access.name, archivePage(access.name, content));
    } catch (error) {
      // Only a refusal becomes a notice, with status 200 and its message in the text; other errors
      // go on to the caller.
      if (!(error instanceof Refusal)) throw error;
      showNotice(visit, 200, `无法预览：${error.message}`);
    }
  }

  private watermark(access?: Access): string | undefined {
    return access && this.core.store.teams.watermark(access.file.space, access.caller.uin);
  }

  private access(request: IncomingMessage, url: URL): Access | undefined {
    const access = this.core.keys.read(url.searchParams.get('key') ?? '', 'content');
    // The result isn't used, so a cookie that doesn't fit can stop the preview only by throwing.
    if (access) checkCookie(this.core.keys, request, access.caller);
    return access;
  }
}
