import { bridge } from '@shared/bridge';
import { zvConfirm, zvLimit, zvToast } from '@shared/ui';
import { editedCopies, type EditedCopy } from './editedCopies';
import { stateOf, UNKNOWN_STATE } from './fileState';
import { LocalEditSession } from './localEditSession';
import { documentsBeside, localEditWatcher } from './localEditWatcher';

const MOST_NAMED = 10;

/**
 * Begins to follow what a program has saved beside an edited copy under another name. It is an edited copy
 * from then on, whose document the cloud has still to get.
 */
export async function followOther(path: string, beside: string): Promise<void> {
  const known = await editedCopies.find(path);
  const neighbour = known ?? (await editedCopies.find(beside));
  if (neighbour) LocalEditSession.resume(known ?? (await keepOther(path, neighbour)), undefined);
}

/**
 * Records what has turned up beside the copies since the last run of the window. What lies there from before
 * such documents were followed waits for its user's word.
 */
export async function findOthers(copies: EditedCopy[]): Promise<EditedCopy[]> {
  const byPath = new Map(copies.map((copy) => [copy.path, copy]));
  const found = copies.length > 0 ? await documentsBeside([...byPath.keys()]) : [];
  const others: EditedCopy[] = [];
  for (const [path, beside] of found) {
    const neighbour = byPath.get(beside)!;
    if (!byPath.has(path)) others.push(await keepOther(path, neighbour));
  }
  for (const { path, seesOthers } of copies) {
    if (!seesOthers) await editedCopies.change(path, { seesOthers: true });
  }
  return others;
}

async function keepOther(path: string, neighbour: EditedCopy): Promise<EditedCopy> {
  const { file, space, beside = file.file_id, seesOthers } = neighbour;
  const filename = path.slice(path.lastIndexOf('/') + 1);
  const copy: EditedCopy = {
    path,
    opened: Date.now(),
    file: { ...file, file_id: crypto.randomUUID(), filename },
    space,
    beside,
    stored: UNKNOWN_STATE,
    sha1: '',
    seesOthers: true,
    ...(!seesOthers && { givenUp: await stateOf(path), isOffered: true }),
  };
  await editedCopies.keep(copy);
  return copy;
}

/** Says what earlier versions have left on this computer alone. Nothing of it comes into the cloud unasked. */
export function offerOthers(copies: EditedCopy[]): void {
  const offered = copies.filter(({ isOffered }) => isOffered);
  if (offered.length === 0) return;
  const names = offered.slice(0, MOST_NAMED).map(({ file, space }) =>
    // The safebox is locked at a start.
    space.downloadContext.safebox ? '保险箱中文档的另存版本' : zvLimit(file.filename, 40),
  );
  if (offered.length > MOST_NAMED) names.push(`等${offered.length}个文档`);
  const answer = (change: Partial<EditedCopy>) =>
    offered.map(({ path }) => editedCopies.change(path, { ...change, isOffered: undefined }));
  zvConfirm.info({
    title: '本地编辑',
    msg: '编辑时另存的这些文档只在这台电脑上，要上传到原文档旁边吗？',
    desc: names.join('\n'),
    okBtnText: '上传',
    cancelBtnText: '不上传',
    ok() {
      void Promise.all(answer({ givenUp: undefined }));
      for (const { path } of offered) localEditWatcher.lookAgain(path, UNKNOWN_STATE);
    },
    cancel() {
      void Promise.all(answer({}));
      const folders = new Set(offered.map(({ path }) => path.slice(0, path.lastIndexOf('/'))));
      const shown = folders.size === 1 ? offered[0].path : bridge().env.localEditPath;
      zvToast.info({
        message: '这些文档仍保留在这台电脑上',
        actionText: '查看',
        actionClick: () => bridge().fs.openSaveDirectory(shown),
      });
    },
  });
}
