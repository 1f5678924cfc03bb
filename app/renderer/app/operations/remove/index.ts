import { announce } from '@core/changes';
import { store } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import { request } from '@shared/requests/request';
import { driveSpace, type Space } from '@shared/spaces';
import { leading, leadOfFullSpace, showWhile, tellFailure, zvConfirm, zvToast } from '@shared/ui';
import { closeWithSpace } from '../closeWithSpace';
import { callerSpace, listOf, type Nodes, type OperatorOptions } from '../operatorOptions';
import { runBatch, type BatchTexts } from '../runBatch';
import { whereverTheyLie } from '../whereverTheyLie';
import { removalQuestion, subjectOf } from './removalQuestion';
import { removeUnchanged } from './removeUnchanged';

const texts = {
  running: '正在删除',
  success: '删除成功',
  allFailed: '文件删除失败:',
  someFailed: '部分文件删除失败:',
};

/**
 * Deletes items once the user has agreed. Answers the deleted files and folders, and rejects when a
 * request fails; it stays pending when the user declines, and for notes alone.
 */
export function remove(items: Nodes, options: OperatorOptions): Promise<FileNode[]> {
  const nodes = listOf(items);
  const notes = nodes.filter((node) => node.isNote());
  const files = nodes.filter((node) => !node.isNote());
  const space = callerSpace(options, files[0]);
  const removed = new Promise<FileNode[]>((resolve) => {
    if (nodes.length === 0) return;
    function ok(): void {
      if (notes.length > 0) void removeNotes(notes, options.mod);
      if (files.length > 0) resolve(removeFiles(files, options, space));
    }
    if (options.silent) return ok();
    const { type, ...question } = removalQuestion(nodes, options);
    const item = subjectOf(nodes);
    zvConfirm[type]({ ...question, item, ok, shown: (dialog) => closeWithSpace(space, dialog) });
  });
  // The user has been told of a failure, and most callers don't wait.
  removed.catch(() => {});
  return removed;
}

/** What goes into the recycle bin of a full drive still takes its space. */
function textsFor(space: Space): BatchTexts {
  const isFull = space === driveSpace && store.getters['userInfo/spaceNotEnough'];
  const lacksSpace = isFull || store.state.manager?.spaceNotEnough;
  const lead = lacksSpace && space.hasRecycleBin && leadOfFullSpace();
  if (!lead) return texts;
  const message = `${texts.success}，清空回收站后才会释放空间`;
  return {
    ...texts,
    // It ends the message before it, so not before it shows.
    get success() {
      return leading(lead, message);
    },
  };
}

async function removeFiles(nodes: FileNode[], { mod, contents }: OperatorOptions, space: Space) {
  const send = whereverTheyLie(mod, space, (step) => space.remove(step));
  const { done, error } = await runBatch({
    name: 'remove',
    texts: textsFor(space),
    nodes,
    mod,
    goneIsDone: true,
    changes: (gone) => [{ space, gone }],
    request: (step) => (contents ? removeUnchanged(step, contents, send) : send(step)),
  });
  if (done.length > 0) void store.dispatch('userInfo/loadSpaceFlowInfo');
  if (error) throw error;
  return done;
}

async function removeNotes(notes: FileNode[], mod: string): Promise<void> {
  try {
    const note_ids = notes.map((note) => note.getId());
    await showWhile(request.webapp({ name: 'NoteDelete', data: { note_ids } }), texts.running);
  } catch (error) {
    return tellFailure(error);
  }
  store.view(mod).commit('remove', notes);
  announce({ space: driveSpace });
  zvToast.ok(texts.success);
}
