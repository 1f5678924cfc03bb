/*
 * Takes a folder and a collection through the same removal, in which the item being named outlasts
 * the other.
 */
import { nextTick } from 'vue';
import { expect, it } from 'vitest';
import { FileNode } from './fileNode';
import { ItemCollection } from './itemCollection';

it.each([new FileNode({ dir_key: 'folder' }), new ItemCollection<FileNode>()])(
  'removes an item once its name is typed, and the others at once',
  async (holder) => {
    const [named, other] = ['1', '2'].map((file_id) => new FileNode({ file_id }));
    holder.setKidNodes([named!, other!]);
    named!.setRenaming(true);
    // These are new nodes with the same ids: what is held is found by id, not by object.
    holder.removeNodes(['1', '2'].map((file_id) => new FileNode({ file_id })));
    expect(holder.getKidNodes()).toEqual([named]);
    named!.setRenaming(false);
    // The watcher that waits for the end of the naming runs with Vue's next flush, not at once.
    await nextTick();
    expect(holder.getKidNodes()).toEqual([]);
    expect(holder.takeRemovedIds().sort()).toEqual(['1', '2']);
  },
);
