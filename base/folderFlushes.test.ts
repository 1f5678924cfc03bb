/*
 * Hands `FolderFlushes` a flush that ends only when the test says so, which lets calls fall in
 * while another is under way.
 */
import { expect, it } from 'vitest';
import { FolderFlushes } from './folderFlushes';

it('lets the names that come during a flush share the next one, and not that one', async () => {
  const begun: { folder: string; end: () => void }[] = [];
  const folders = new FolderFlushes((folder) => new Promise((end) => begun.push({ folder, end })));
  const first = folders.flush('a');
  await expect.poll(() => begun).toHaveLength(1);
  let ended = 0;
  for (const folder of ['a', 'a', 'a', 'b']) void folders.flush(folder).then(() => (ended += 1));
  begun[0].end();
  await first;
  // 'b' waits for nobody; the second 'a' waits for the first one's end and rest.
  await expect.poll(() => begun.map(({ folder }) => folder)).toEqual(['a', 'b', 'a']);
  expect(ended).toBe(0);
  begun[2].end();
  await expect.poll(() => ended).toBe(3);
});
