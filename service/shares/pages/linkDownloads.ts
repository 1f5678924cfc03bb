/*
 * Sends what a link holds: a single file as its own content, anything else as a zip archive.
 * sendItems resolves the key first, so a key that the guest may not read fails before a download
 * is counted. downloadAddress builds the matching address, with an empty `download` for the whole
 * link.
 */
import { askerOf } from '../../asker';
import { findFolder, requireFile } from '../../commands/access';
import { isFile, type Item } from '../../rights';
import type { Share } from '../../store/shares';
import { sendArchive } from '../../transfer/packageRoad';
import { checkVersion, sendContent } from '../../transfer/sendContent';
import { zipOf } from '../../transfer/zipOf';
import { requireSharedFiles } from '../sharedItems';
import { countUse } from '../shareGate';
import { sharePath } from '../shareItem';
import type { LinkVisit } from './linkVisit';

/** One item of the link, or without a key all of them: a single file as it is, else an archive. */
export async function sendItems(visit: LinkVisit, key: string): Promise<void> {
  const { core, request, response, url, share, guest } = visit;
  const items = chosenItems(visit, key);
  // A browser that resumes with `bytes=500-` is not counted again, while `bytes=0-` or no range
  // counts as a new download.
  const isContinued = /^bytes=[1-9]/.test(request.headers.range ?? '');
  if (!isContinued) await core.store.commits.run(() => countUse(guest, share, 'downloads'));
  const only = items.length === 1 ? items[0] : undefined;
  if (only && isFile(only)) {
    const { name, sha } = only;
    checkVersion(request, url, only);
    return core.blobs.read(sha, (path) =>
      sendContent(request, response, { path, name, sha, isShown: false }),
    );
  }
  const archive = zipOf(askerOf(guest.caller.uin, request), guest, core.blobs, {
    folders: items.filter((item) => !isFile(item)).map((item) => item.key),
    files: items.filter(isFile).map((item) => item.key),
  });
  // A single folder gives the archive its own name; several items take the link's.
  await sendArchive(response, `${(only ?? share).name}.zip`, archive);
}

/** Of that item, or without one of all that the link holds. */
export function downloadAddress(share: Share, item?: Item): string {
  // Only files carry a version, which sendItems leaves to checkVersion when the address is used.
  const version: Record<string, string> =
    item && isFile(item) ? { version: String(item.version) } : {};
  return sharePath(share, { download: item?.key ?? '', ...version });
}

function chosenItems({ guest, share }: LinkVisit, key: string): Item[] {
  if (key) return [findFolder(guest, 'read', key) ?? requireFile(guest, 'read', key)];
  const { folders, files } = requireSharedFiles(guest, share);
  return [...folders, ...files];
}
