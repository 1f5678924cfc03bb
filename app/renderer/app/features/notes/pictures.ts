import { accountTable } from '@core/accountTable';
import { store } from '@core/store';
import { setNotePictures, uploadNotePicture } from '@features/upload';
import { resultCodes } from '@protocol/resultCodes';
import { failureText } from '@shared/base/failureText';
import { translateNotepicUrl } from '@shared/base/urlTranslator';
import { tellOfFailure, zvToast } from '@shared/ui';
import { toErrorInfo } from '@transfer/tasks';
import { addressOf, previewAddresses, refusals } from './previewAddresses';
import { replacePreviews } from './storedForm/previews';

/** A picture that was put into a note, as it is kept on this computer until the client's next start. */
interface KeptPicture {
  preview: string;
  picture?: File;
  /** Where it is now; empty: it was damaged. */
  address?: string;
}

/** There may be room by then. */
const TRIED_AGAIN_AFTER = 60_000;

const inPictures = accountTable<KeptPicture>('zyvoApp_notepictures', 'pictures', 'preview');
/** They are uploaded one after the other: the addresses in the notes' store are those of the first. */
const waiting = new Map<string, File>();
let isUploading = false;
let nextTry: ReturnType<typeof setTimeout> | undefined;

/** Uploads the picture, and answers the address under which it stands in notes meanwhile. */
export function takePicture(picture: File): string {
  const preview = URL.createObjectURL(picture);
  previewAddresses.set(preview, preview);
  waiting.set(preview, picture);
  void keep(preview, picture);
  if (!isUploading) void uploadAll();
  return preview;
}

/** The original may be gone before its turn comes, with the card on which it lies. */
async function keep(preview: string, picture: File): Promise<void> {
  await inPictures((table) => table.put({ preview, picture }));
  const kept = await inPictures((table) => table.get(preview));
  if (kept?.picture && waiting.has(preview)) waiting.set(preview, kept.picture);
}

/**
 * Takes up what the last run could not end. Answers how to bring the texts of that time up to date; what
 * none of them names is forgotten.
 */
export async function resumePictures(texts: string[]): Promise<(text: string) => string> {
  const rows = (await inPictures((table) => table.toArray())) ?? [];
  const named = new Map<string, string>();
  for (const { preview, picture, address } of rows) {
    if (!texts.some((text) => text.includes(preview))) {
      void inPictures((table) => table.delete(preview));
    } else named.set(preview, address ?? (picture ? resume(picture) : ''));
  }
  return (text) => replacePreviews(text, (preview) => named.get(preview) ?? '');
}

/** What may keep it from the drive was told when it was put in. */
function resume(picture: File): string {
  const preview = takePicture(picture);
  refusals.set(preview, '');
  return preview;
}

async function uploadAll(): Promise<void> {
  isUploading = true;
  clearTimeout(nextTry);
  for (const [preview, picture] of waiting) {
    store.commitIfLoaded('zvnote/setUploadStatus', true);
    store.commitIfLoaded('zvnote/setPreviewUrl', preview);
    if (await isReadable(picture)) {
      await uploadNotePicture(picture, () => waiting.get(preview)!).catch(refuse);
    } else {
      zvToast.error('图片上传出错，请稍后重试');
      settle(preview, '');
    }
    if (!refusals.has(preview)) waiting.delete(preview);
  }
  isUploading = false;
  store.commitIfLoaded('zvnote/setUploadStatus', false);
  if (waiting.size > 0) nextTry = setTimeout(() => void uploadAll(), TRIED_AGAIN_AFTER);
}

/** The service may know itself by another address than this window, which would load nothing from there. */
setNotePictures({
  settle: (preview, address) => settle(preview, translateNotepicUrl(address)),
  refuse,
});

/** It may exist nowhere else, so it stays in its notes. */
function refuse(failure: unknown): void {
  const preview = store.getters['zvnote/getPreviewUrl'] ?? '';
  const reason = `图片未上传：${failureText(failure, '请稍后重试')}`;
  if (!refusals.has(preview)) tellOfFailure(failure, reason);
  refusals.set(preview, reason);
  if (toErrorInfo(failure).ret === resultCodes.fileTooLarge) waiting.delete(preview);
}

/** Answers whether a note has the picture. Its editor sees to what it shows by itself. */
function settle(preview: string, address: string): boolean {
  previewAddresses.set(preview, address);
  refusals.delete(preview);
  URL.revokeObjectURL(preview);
  void inPictures((table) => table.put({ preview, address }));
  const notes = [...(store.state.zvnote?.written ?? [])];
  const holders = notes.filter((note) => note.getContent().includes(preview));
  for (const note of holders) {
    const content = replacePreviews(note.getContent(), addressOf);
    const [, first = ''] = /<img\b[^>]*? src="(http[^"]*)"/.exec(content) ?? [];
    const thumbUrl = first.replaceAll('&amp;', '&');
    store.commitIfLoaded('zvnote/edit', { note, content, thumbUrl, isEmpty: false });
  }
  return holders.length > 0;
}

/** A damaged picture would sit in the note unseen. */
function isReadable(picture: File): Promise<boolean> {
  const src = URL.createObjectURL(picture);
  return new Promise<boolean>((answer) =>
    Object.assign(new Image(), { onload: () => answer(true), onerror: () => answer(false), src }),
  ).finally(() => URL.revokeObjectURL(src));
}
