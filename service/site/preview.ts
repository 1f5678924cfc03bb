/*
 * Gives out addresses that open one file for viewing, and answers the pages behind them. A command
 * checks the right to read, records the view and puts a new key into the address. When such an
 * address is opened, the key alone tells which file is meant and for whom it was made. Both pages
 * go the same way: read the key, prepare a framed visit, then show the content, or a 403 notice if
 * the key yields nothing.
 */
import { archivePage } from '../archives/archivePage';
import { contentOf } from '../archives/listings';
import { askerOf } from '../asker';
import { requireFile } from '../commands/access';
import type { CommandContext, Commands } from '../commands/command';
import { Refusal } from '../refusal';
import { COOKIE_NAME, type Access, type AccessKeys } from '../transfer/accessKeys';
import { checkCookie, LIFETIME_OF_KEYS } from '../transfer/downloadRoad';
import { answerViewerPage, showDocument, showNotice } from '../viewer';
import type { Routes, Visit } from './visit';

const ENDED = '预览地址已失效，请重新打开';

/** The commands that give a previewer's address. */
export function previewCommands(keys: AccessKeys): Commands {
  function addressesOf(context: CommandContext, fileKey?: string) {
    const file = requireFile(context, 'read', fileKey);
    // The view is recorded when the address is given out, so loading the page again adds no
    // further record here.
    context.rights.record(context.caller, { action: 'viewed', item: file, batch: file.key });
    const key = keys.create(context.caller, file, context.now() + LIFETIME_OF_KEYS);
    // A name may hold `&` or `#`, which would otherwise cut the query short before `key`.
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

/** Each shows one file: a document as it reads, an archive as its list. */
export const previewRoutes: Routes = {
  async 'GET /zyvo_previewer.html'(visit) {
    const access = accessOf(visit);
    const shown = framed(visit, access);
    if (!access) return showNotice(shown, 403, ENDED);
    await showDocument(visit.core, askerOf(access.caller.uin, visit.request), shown, access);
  },

  async 'GET /compress_file_previewer.html'(visit) {
    const access = accessOf(visit);
    // This comes before the check of `access`, as the notice needs the framed visit too; without
    // access it simply has no watermark.
    const shown = framed(visit, access);
    if (!access) return showNotice(shown, 403, ENDED);
    try {
      const asker = askerOf(access.caller.uin, visit.request);
      const content = await contentOf(visit.core, asker, access.sha);
      answerViewerPage(shown, 200, access.name, archivePage(access.name, content));
    } catch (error) {
      // Only a refusal has a message meant for the user. It is shown with status 200, and other
      // errors go on to the caller.
      if (!(error instanceof Refusal)) throw error;
      showNotice(shown, 200, `无法预览：${error.message}`);
    }
  },
};

function accessOf({ core, request, url }: Visit): Access | undefined {
  const access = core.keys.read(url.searchParams.get('key') ?? '', 'content');
  // The result isn't used, so this check can stop the visit only by throwing.
  if (access) checkCookie(core.keys, request, access.caller);
  return access;
}

function framed(visit: Visit, access?: Access) {
  const { teams } = visit.core.store;
  // The watermark follows the caller for whom the key was made and the space of the file, not who
  // is signed in at the browser.
  const watermark = access && teams.watermark(access.file.space, access.caller.uin);
  return { ...visit, isFramed: true, watermark };
}
