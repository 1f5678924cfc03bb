import type { TestUser } from '../../../service/testing';

/** The other keeps making folders, each of which has to be committed, until the work is done. */
export async function longestWait(other: TestUser, work: Promise<unknown>): Promise<number> {
  let isDone = false;
  let longest = 0;
  const keepAsking = async () => {
    while (!isDone) {
      const start = performance.now();
      await other.command('DiskDirCreate', { pdir_key: other.mainFolder, dir_name: `${start}` });
      longest = Math.max(longest, performance.now() - start);
    }
  };
  await Promise.all([work.finally(() => (isDone = true)), keepAsking()]);
  return longest;
}
