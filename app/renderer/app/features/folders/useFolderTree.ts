import { shallowRef } from 'vue';
import { resultCodes } from '@protocol/resultCodes';
import { FileNode } from '@shared/model/fileNode';
import { placeOf, type Space } from '@shared/spaces';
import { tellFailure } from '@shared/ui';

/** What the owner of a `ZvTree` has to do: it marks the chosen folder, and lists what is opened. */
export function useFolderTree<First extends FileNode | undefined>(space: Space, first: First) {
  const chosen = shallowRef<FileNode | First>(first);
  return {
    chosen,

    chooseDir(folder: FileNode): void {
      chosen.value?.setSelected(false);
      folder.setSelected(true);
      chosen.value = folder;
    },

    /** A second answer takes away what only the first one knew. */
    expandDir(folder: FileNode): void {
      if (folder.isLoadDone()) return;
      let earlier: FileNode[] = [];
      space.listFolders?.(placeOf(folder)).then(
        (items) => {
          const keys = new Set(items.map(({ dir_key }) => dir_key));
          folder.removeNodes(earlier.filter((node) => !keys.has(node.getId())));
          earlier = items.map((item) => new FileNode(item));
          for (const node of earlier) folder.getKid(node.getId())?.update(node);
          folder.addNodes(earlier);
          folder.setLoadDone(true);
        },
        (error) => {
          // What the first answer brought may be old: the next opening asks again.
          folder.setLoadDone(false);
          if (error.ret === resultCodes.folderGone) folder.getParent()?.removeNode(folder);
          tellFailure(error);
        },
      );
    },
  };
}
