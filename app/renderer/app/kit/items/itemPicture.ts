import { computed, ref, watch, type ComputedRef } from 'vue';
import type { FileNode } from '@shared/model/fileNode';
import { itemIcon } from './itemIcon';

/**
 * What stands for an item: the picture of an image or video, the file type picture where there is
 * none or it can't be loaded.
 */
export function useItemPicture(
  node: () => FileNode,
  size: number,
): { address: ComputedRef<string>; icon: ComputedRef<string | undefined>; fail: () => void } {
  const failed = ref(false);
  const address = computed(() => {
    const hasPicture = (node().isImage() || node().isVideo()) && !failed.value;
    return hasPicture && node().getThumbUrl() ? node().getThumbUrl(size) : '';
  });
  watch(
    () => node().getThumbUrl(size),
    () => (failed.value = false),
  );
  return {
    address,
    icon: computed(() => itemIcon(node(), address.value !== '')),
    fail: () => {
      failed.value = true;
      node().setPreviewError(true);
    },
  };
}
