/*
 * Answers the commands that come before or instead of the transfer of bytes: it checks rights and
 * room, then hands out keys and addresses by which the data roads are used. An announced upload
 * ends in one of three ways: as a finished file when no bytes need to be sent, as a ticket for a
 * resumed or new upload, or as an empty answer when the sender only asks whether the file can fit.
 * Downloads, packages and playing get an address with a key and the account's cookie. Dropped
 * uploads leave the store within the commit, and the upload road only after it.
 */
import { isIP } from 'node:net';
import { isLocalName } from '@base/settings/localAddress';
import {
  resultCodes,
  type DiskFileUploadMsgReq,
  type DiskFileUploadMsgRsp,
  type DownloadItem,
} from '@protocol';
import { checkSpace, may, requireFile, requireFolder, withoutToken } from '../commands/access';
import type { CommandContext, Commands } from '../commands/command';
import { mapInSteps } from '../commands/inSteps';
import { LARGEST_FILE } from '../commands/limits';
import { checkRoom } from '../commands/room';
import { Refusal } from '../refusal';
import { remembered } from '../rights';
import type { DriveFile, MediaDetails } from '../store/files';
import { checkName } from '../store/names';
import type { Upload } from '../store/uploads';
import { COOKIE_NAME, type AccessKeys } from './accessKeys';
import { arrivalOf, putFile } from './arrival';
import type { BlobStore } from './blobStore';
import { LIFETIME_OF_KEYS } from './downloadRoad';
import type { EnclosedContents } from './enclosedContents';
import { identify } from './identify';
import type { PackageRoad } from './packageRoad';
import { destinationOf, fileToReplace, keyOfNew, withKey } from './replacing';
import { blockSize, LIFETIME_OF_UPLOADS, type UploadRoad } from './uploadRoad';

/**
 * Only this option makes `announceUpload` look at `replaced_file`; with another one that field is
 * ignored.
 */
const REPLACE_EXISTING = 3;
const FULL_PICTURE = 16;
const CHANNELS = 4;
const EXTRA_CHANNELS = 1;
const DOWNLOAD_BLOCK_SIZE = 1 << 20;
/**
 * Used whenever the size is zero or missing, whatever digest the request gives, so that all empty
 * files share one content.
 */
const emptyContent = {
  sha: 'da39a3ee5e6b4b0d3255bfef95601890afd80709',
  md5: 'd41d8cd98f00b204e9800998ecf8427e',
};

/** The commands that open the data roads. */
export function transferCommands(
  keys: AccessKeys,
  blobs: BlobStore,
  enclosed: EnclosedContents,
  uploadRoad: UploadRoad,
  packageRoad: PackageRoad,
): Commands {
  return {
    DiskFileUpload(context, request) {
      // The empty blob must have its place before `announceUpload` records a file over it, for no
      // upload will ever bring it.
      if (!request.file_size) blobs.addEmpty(emptyContent.sha);
      return announceUpload(context, request, keys, blobs, enclosed);
    },

    *DiskFileBatchDownload(context, request) {
      const isPicture = request.download_type === FULL_PICTURE;
      return {
        file_list: yield* mapInSteps(request.file_list, ({ file_id }) => {
          const file = requireFile(context, 'read', file_id);
          // Being allowed to read the file doesn't open its neighbours: each is checked by itself,
          // and the names of the others stay untold.
          const beside = context.store.files
            .beside(file)
            .filter((each) => may(context, 'read', each));
          return {
            ...downloadItem(context, keys, file, isPicture),
            beside: beside.map(({ key, name }) => ({ file_id: key, filename: name })),
          };
        }),
      };
    },

    *DiskFilePackageDownload(context, request) {
      const chosen = request.pdir_list ?? [];
      const folders = chosen.flatMap(({ dir_list }) => dir_list ?? []);
      const files = chosen.flatMap(({ file_list }) => file_list ?? []);
      // The rights are checked now, item by item, while the archive is fetched later by the key
      // alone. That is why the offer takes the caller along, and keys instead of the files
      // themselves.
      const key = packageRoad.offer({
        caller: remembered(context.caller),
        name: `${decodeName(request.zip_filename)}.zip`,
        folders: yield* mapInSteps(
          folders,
          ({ dir_key }) => requireFolder(context, 'read', dir_key).key,
        ),
        files: yield* mapInSteps(files, ({ file_id }) => requireFile(context, 'read', file_id).key),
      });
      return addressItem(context, keys, `/package?key=${key}`);
    },

    DiskFileCloudPlay(context, request) {
      const file = requireFile(context, 'read', request.file_id);
      context.rights.record(context.caller, { action: 'played', item: file, batch: file.key });
      const path = `/play?key=${keyOf(context, keys, file)}`;
      return { hd_video_exists: false, origin_video_play_info: addressItem(context, keys, path) };
    },

    *DiskTempFileBatchDelete(context, request) {
      const dropped = yield* mapInSteps(request.file_list, ({ file_id = '' }) =>
        context.store.uploads.removeMarked(context.account.uin, file_id),
      );
      // Only after the commit: if it fails, the uploads are still in the store and their transfers
      // must go on. `removeMarked` gives a list for each entry, hence `flat`.
      context.afterCommit(() => uploadRoad.drop(dropped.flat()));
      return {};
    },

    DiskDirFileBatchDeleteEx(context) {
      // The request isn't looked at: every upload of the account goes, whatever was named.
      const dropped = context.store.uploads.removeAll(context.account.uin);
      context.afterCommit(() => uploadRoad.drop(dropped));
      return {};
    },
  };
}

/**
 * The order of the steps matters. What has arrived before or has the same content is answered
 * before room is asked for, so a full folder doesn't hinder it; a resumed upload is found before
 * space is checked, and `endUpload` checks that again at the end.
 */
function announceUpload(
  asker: CommandContext,
  request: DiskFileUploadMsgReq,
  keys: AccessKeys,
  blobs: BlobStore,
  enclosed: EnclosedContents,
): DiskFileUploadMsgRsp {
  // All that follows asks with this context, except the look at the caller's own copies, which
  // goes back to `asker`.
  const context = withoutToken(asker);
  const { store, account } = context;
  const hasContent = !request.file_size || enclosed.has(request);
  const replace = request.file_exist_option === REPLACE_EXISTING;
  const replaced = replace ? withKey(context, keys, request.replaced_file) : undefined;
  // `identify` knows it again.
  if (request.upload_id && !replace) context.spareAnswer();
  // Kept beside the final name, because `arrivalOf` tells a sender who can't read the file only
  // the name that was sent.
  const asked = request.filename ?? '';
  const { folder, name } = destinationOf(context, request.pdir_key, asked, replaced);
  const size = request.file_size ?? 0;
  // Lower case, since the pattern below and the blob store take no capitals. A missing digest
  // becomes empty, which for a size above zero leads to the question whether the file would fit.
  const sha = size === 0 ? emptyContent.sha : (request.file_sha ?? '').toLowerCase();
  checkName(name);
  if (size > LARGEST_FILE) throw new Refusal(resultCodes.fileTooLarge);
  // To read it first would take minutes, so its sender asks whether it can fit at all.
  if (!sha && size > 0) {
    const hasPlace = store.uploads.hasPlace({ uin: account.uin, folder: folder.id, name, size });
    // What it is to replace may have the same content, and then needs no more.
    const former = replaced && fileToReplace(context, folder, { name, sha, replace, replaced });
    // The empty answer means that it fits; otherwise one of the checks refuses. Nothing is
    // reserved, so the announcement with a digest is checked anew.
    if (hasPlace || former?.size === size) return {};
    checkSpace(context, folder, size);
    blobs.checkDiskRoom(size);
    return {};
  }
  if (!/^[0-9a-f]{40}$/.test(sha) || size < 0) throw new Refusal(resultCodes.badRequest);
  // `file_exist` tells the client that there is nothing to send.
  const end = (made: DriveFile) => ({
    ...arrivalOf(context, made, { name: asked, folder }),
    file_exist: true,
  });
  const { sender, key, arrived } = identify(context, keys, request, { folder, name, sha });
  if (arrived) return end(arrived);
  const target = fileToReplace(context, folder, { name, sha, replace, replaced });
  // Same content for a file named to be replaced makes no new version; at most its time changes.
  // With a stored time of 1000, a request with 0 or none leaves the file as it is, and one with
  // 2000 sets 2000.
  if (replaced && target?.sha === sha) {
    const modified = request.file_attr_mtime || target.modified;
    return end(
      modified === target.modified ? target : store.files.setModified(target.id, modified),
    );
  }
  checkRoom(store, folder, 1);

  const file = {
    uin: account.uin,
    uploader: account.uin,
    folder,
    name,
    size,
    sha,
    replace,
    replaced,
    details: detailsOf(request),
    modified: request.file_attr_mtime || context.now(),
    batch: request.ext_info?.batch_id ?? '',
    key: keyOfNew(context, replaced) ?? key,
  };
  if (size === 0) store.uploads.addContent(sha, 0, emptyContent.md5);
  // A digest proves nothing: it spares the upload only of what the caller can read anyway.
  const isKnown = store.uploads
    .ownFilesWith(account.uin, sha, size)
    .some((own) => may(asker, 'read', own));
  if (isKnown || hasContent) {
    checkSpace(context, folder, size);
    // Kept only once the space check has passed, and before `putFile` makes a file over it. Empty
    // content has its blob already.
    if (size > 0 && hasContent) enclosed.keep(request);
    return end(putFile(context, folder, file));
  }
  // Who names the file to replace is told at the end which one it was.
  const mark = (!replaced && target?.key) || file.key;
  // The mark is answered as `file_id`. Without a named file it is the key of the target, if there
  // is one, and otherwise the new file's key. `endUpload` gives the mark to the new file only if
  // no file has that key, and reads the caller back from this JSON to ask for the rights again.
  const wanted = { ...file, mark, sender, caller: JSON.stringify(remembered(context.caller)) };
  const resumed = store.uploads.resume(wanted, request.file_id, LIFETIME_OF_UPLOADS);
  if (resumed) return announcement(context, resumed);
  checkSpace(context, folder, size);
  blobs.checkDiskRoom(size);
  return announcement(context, store.uploads.begin(wanted, LIFETIME_OF_UPLOADS));
}

/** Where and how the content is to be sent. */
export function announcement(context: CommandContext, upload: Upload): DiskFileUploadMsgRsp {
  // `URL` leaves the port empty when it is the scheme's default, and `Number('')` is 0, so the
  // fallback applies: an https address without a port gives 443, one with 8443 gives 8443.
  const { hostname, port } = new URL(context.address);
  return {
    check_key: upload.check_key,
    file_exist: false,
    file_id: upload.mark,
    filename: upload.name,
    file_ctime: context.now(),
    file_mtime: upload.modified,
    file_version: 1,
    server_name: hostname,
    server_port: Number(port) || (context.address.startsWith('https:') ? 443 : 80),
    inside_upload_ip: addressOf(hostname),
    channel_count: CHANNELS,
    ext_channel_count: EXTRA_CHANNELS,
    block_size: blockSize,
    upload_ext_info: '',
    pdir_key: context.store.folders.byId(upload.folder)!.key,
  };
}

/**
 * Copies just these six fields, so nothing else that the client puts into `ext_info` reaches the
 * stored details.
 */
function detailsOf({ ext_info: info = {} }: DiskFileUploadMsgReq): MediaDetails {
  const { take_time, long_time, width, height, latitude, longitude } = info;
  return { take_time, long_time, width, height, latitude, longitude };
}

export function downloadItem(
  context: CommandContext,
  keys: AccessKeys,
  file: DriveFile,
  isPicture: boolean,
): DownloadItem {
  const path = `/download?key=${keyOf(context, keys, file, isPicture)}`;
  return {
    ...addressItem(context, keys, path),
    outside_download_ip: addressOf(new URL(context.address).hostname),
    file_size: file.size,
    file_sha: file.sha,
    file_mtime: file.modified,
    concurrent: CHANNELS,
    block_size: DOWNLOAD_BLOCK_SIZE,
  };
}

function keyOf(context: CommandContext, keys: AccessKeys, file: DriveFile, isPicture = false) {
  // The key is made for this caller and this file, and its lifetime counts from the moment of the
  // answer, not from the first use.
  return keys.create(context.caller, file, context.now() + LIFETIME_OF_KEYS, isPicture);
}

function addressItem(context: CommandContext, keys: AccessKeys, path: string) {
  // The path is appended as it stands and so has to begin with a slash. Both address fields get
  // the same result, whatever its scheme.
  const address = context.address + path;
  return {
    https_download_url: address,
    download_url: address,
    https_server_name: new URL(address).hostname,
    cookie_name: COOKIE_NAME,
    cookie_value: keys.cookieOf(context.account.uin),
  };
}

/** Numbers spare the client a look-up; other names it finds itself. */
function addressOf(hostname: string): string {
  if (isLocalName(hostname)) return '127.0.0.1';
  return isIP(hostname) ? hostname : '';
}

/** The archive's name arrives encoded as in an address. */
function decodeName(name = ''): string {
  // `a%20b` becomes `a b`, and a missing or empty name becomes `download`. A stray percent sign,
  // as in `100%`, makes the decoding throw, and the name is then used as it came.
  try {
    return decodeURIComponent(name) || 'download';
  } catch {
    return name;
  }
}
