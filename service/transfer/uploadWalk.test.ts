/*
 * Uploads 40 files in random steps, six at a time, while the sender forgets most answers, and
 * checks that the folder ends up with one file for each wish. `goOn` takes a wish one step further
 * by announcing it or sending its content, and keeps in the `Wish` what the next step needs.
 */
import { randomBytes, randomInt, randomUUID } from 'node:crypto';
import { expect, it } from 'vitest';
import { mira, sendBlock, sha1 } from './testing';

interface Wish {
  upload_id: string;
  filename: string;
  content: Buffer;
  checkKey?: string;
  /** The sender has heard that its file is there. */
  isDone?: boolean;
}

/**
 * The two below 1000 bytes travel within the announcement. Forty wishes share four contents and
 * two names, so both surely repeat.
 */
const contents = [50, 70, 200_000, 300_000].map((size) => randomBytes(size));
const oneOf = <Item>(items: readonly Item[]) => items[randomInt(items.length)]!;
/** The sender never hears of most answers. */
const isLost = () => randomInt(10) < 6;

function announce(pdir_key: string, { content, filename, upload_id }: Wish) {
  return mira.command('DiskFileUpload', {
    ...{ pdir_key, filename, upload_id },
    file_size: content.length,
    file_sha: sha1(content),
    file_data: content.length < 1000 ? content.toString('base64') : undefined,
    file_exist_option: 6,
  });
}

async function goOn(folder: string, wish: Wish): Promise<void> {
  const { checkKey, content } = wish;
  if (checkKey && randomInt(10) < 7) {
    const { processed } = await sendBlock(mira, checkKey, 0, content);
    // Without the key the wish must be announced again, under the same `upload_id`.
    if (isLost()) wish.checkKey = undefined;
    else wish.isDone ||= processed === content.length;
    return;
  }
  const { check_key, file_exist } = await announce(folder, wish);
  if (isLost()) return;
  wish.isDone ||= file_exist;
  wish.checkKey = check_key;
}

// The numbers only tell the runs apart; nothing is seeded by them.
it.each([1, 2, 3, 4, 5, 6])('makes one file of each wish, whatever is lost (%i)', async () => {
  const place = { pdir_key: mira.mainFolder, dir_name: randomUUID() };
  const { dir_key: folder = '' } = await mira.command('DiskDirCreate', place);
  const wishes = Array.from({ length: 40 }, (): Wish => {
    return { upload_id: randomUUID(), filename: oneOf(['a', 'b']), content: oneOf(contents) };
  });
  // One wish can be drawn several times in a round, and so race with itself.
  for (let open = wishes; open.length > 0; open = open.filter(({ isDone }) => !isDone)) {
    await Promise.all(Array.from({ length: 6 }, () => goOn(folder, oneOf(open))));
  }
  const request = { dir_list: [{ dir_key: folder }] };
  const { dir_list: [listing] = [] } = await mira.command('DiskDirBatchList', request);
  const found = listing!.file_list!.map(({ file_sha }) => file_sha);
  // Equal contents count separately: two wishes for one content need two files.
  expect(found.sort()).toEqual(wishes.map(({ content }) => sha1(content)).sort());
});
