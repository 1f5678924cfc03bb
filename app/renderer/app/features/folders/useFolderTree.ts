import { onScopeDispose, ref, shallowRef } from 'vue';
import type { SdkError } from '@bridge';
import type { DirItem } from '@protocol';
import { resultCodes, resultText } from '@protocol/resultCodes';
import { FileNode } from '@shared/model/fileNode';
import { placeOf, type Space } from '@shared/spaces';
import { showWhile, tellFailure } from '@shared/ui';

/** What the owner of a `ZvTree` has to do: it marks the chosen folder, and lists what is opened. */
export function useFolderTree<First extends FileNode | undefined>(space: Space, first: First) {
  const chosen = shallowRef<FileNode | First>(first);
  /** Why nothing is marked until the user chooses again. */
  const loss = ref('');
  const closed = new AbortController();
  onScopeDispose(() => closed.abort());

  /** Tells why the folder wasn't listed, or took no new one. It goes when that was deleted elsewhere. */
  function refuse(folder: FileNode, error: SdkError): void {
    if (error.ret === resultCodes.folderGone) folder.getParent()?.removeNode(folder);
    tellFailure(error);
  }

  return {
    chosen,
    loss,
    refuse,

    chooseDir(folder: FileNode): void {
      chosen.value?.setSelected(false);
      folder.setSelected(true);
      chosen.value = folder;
      loss.value = '';
    },

    loseDir(): void {
      loss.value = resultText(resultCodes.folderGone);
    },

    /** A second answer takes away what only the first one knew. */
    expandDir(folder: FileNode): void {
      const answers = folder.isLoadDone() ? undefined : space.listFolders?.(placeOf(folder));
      if (!answers) return;
      let earlier: FileNode[] = [];
      const take = (items: DirItem[]) => {
        const keys = new Set(items.map(({ dir_key }) => dir_key));
        folder.removeNodes(earlier.filter((node) => !keys.has(node.getId())));
        earlier = items.map((item) => new FileNode(item));
        for (const node of earlier) folder.getKid(node.getId())?.update(node);
        folder.addNodes(earlier);
        folder.setLoadDone(true);
      };
      const fail = (error: SdkError) => {
        // What the first answer brought may be old: the next opening asks again.
        folder.setLoadDone(false);
        if (!closed.signal.aborted) refuse(folder, error);
      };
      const firstAnswer = new Promise<void>((settle) => {
        closed.signal.addEventListener('abort', () => settle());
        answers.then(
          (items) => settle(take(items)),
          (error) => settle(fail(error)),
        );
      });
      void showWhile(firstAnswer);
    },
  };
}
