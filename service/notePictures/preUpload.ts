/*
 * Answers the announcement of a note's picture with the address where it will be found. A file
 * with a SHA-1 gets an ordinary upload unless its content is there already, while the older form
 * has an MD5 and gets back the key and the address. Both pass through announce(), which checks
 * digest, size and room before anything is uploaded.
 */
import { resultCodes, type NotePic, type NoteUploadRsp, type UploadFileItem } from '@protocol';
import type { CommandContext, Commands } from '../commands/command';
import { Refusal } from '../refusal';
import { remembered } from '../rights';
import type { NotePicture } from '../store/notePictures';
import { announcement } from '../transfer/commands';
import { LIFETIME_OF_UPLOADS } from '../transfer/uploadRoad';
import { LARGEST_PICTURE } from './pictureType';

/** Pictures that no note names take no room of their account, but nobody shall fill the disk with them. */
const MOST_WAITING = 1024 ** 3;

export const preUploadCommands: Commands = {
  // The file goes before the older form, of which only the first picture is read.
  NotePreUpload(context, { file, pics: [older] = [] }) {
    if (file) return { file: announceFile(context, file) };
    if (older) return { pics: [announceOlder(context, older)] };
    throw new Refusal(resultCodes.badRequest);
  },
};

/** The content comes by the data road of all uploads, marked with the picture's key. */
function announceFile(context: CommandContext, file: UploadFileItem): NoteUploadRsp {
  const { store, account, caller } = context;
  const picture = announce(context, file.file_sha, 40, file.file_size);
  const https_raw_url = addressOf(context, picture);
  if (picture.sha) return { fast_flag: true, file_exist: true, https_raw_url };
  const wanted = {
    uin: account.uin,
    uploader: account.uin,
    caller: JSON.stringify(remembered(caller)),
    mark: picture.key,
    folder: store.folders.byId(store.spaces.driveOf(account.uin).top_folder)!,
    // No file can have this name, so no file's upload is ever taken for this one.
    name: '',
    size: picture.size,
    sha: picture.announced,
    replace: false,
    details: {},
    modified: context.now(),
    batch: '',
  };
  const upload = store.uploads.begin(wanted, LIFETIME_OF_UPLOADS);
  return { ...announcement(context, upload), fast_flag: false, https_raw_url };
}

function announceOlder(context: CommandContext, { pic_md5, pic_size }: NotePic): NotePic {
  const picture = announce(context, pic_md5, 32, pic_size);
  return { pic_id: picture.key, pic_url: addressOf(context, picture) };
}

/**
 * Takes 40 hex digits for SHA-1 or 32 for MD5. They are stored in lower case, the form in which
 * hash() gives the digest that an upload is compared with.
 */
function announce(context: CommandContext, digest = '', digits: number, size = 0): NotePicture {
  const { store, account, drive } = context;
  const isDigest = digest.length === digits && /^[0-9a-f]+$/i.test(digest);
  if (!isDigest || size <= 0) throw new Refusal(resultCodes.badRequest);
  if (size > LARGEST_PICTURE) throw new Refusal(resultCodes.fileTooLarge);
  const picture = store.notePictures.announce(account.uin, digest.toLowerCase(), size);
  // A picture that has its content waits for nothing, so the limit cannot refuse it. Otherwise
  // 1,073,000,000 bytes waiting and a size of 1,000,000 exceed the 1,073,741,824 allowed.
  const waiting = picture.sha ? 0 : store.notePictures.waitingBytes(account.uin) + size;
  const bytes = store.notePictures.bytesOf(account.uin, picture);
  if (waiting > MOST_WAITING || bytes > store.spaces.freeBytes(drive)) {
    throw new Refusal(resultCodes.noSpaceLeft);
  }
  if (bytes > 0) store.notePictures.hold(picture);
  return picture;
}

function addressOf({ address }: CommandContext, { key }: NotePicture): string {
  return `${address}/notepic/${key}`;
}
