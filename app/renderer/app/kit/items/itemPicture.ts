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
): {
  address: ComputedRef<string>;
  icon: ComputedRef<string | undefined>;
  fail: (event: Event) => void;
} {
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
    fail: ({ target }) => {
      // One whose address has changed meanwhile says nothing about the new one.
      if ((target as HTMLImageElement).getAttribute('src') !== address.value) return;
      failed.value = true;
      node().setPreviewError(true);
      // The network may be away, or the service.
      window.addEventListener('online', () => (failed.value = false), { once: true });
    },
  };
}
