import { nextTick } from 'vue';
import type { FileNode } from '@shared/model/fileNode';

/** Remembers how far the folders on the user's way were scrolled, until the root shows again. */
export class FolderScroll {
  private readonly offsets = new Map<string, { mode: string; offset: number }>();

  /** `scrollBox` answers the element that scrolls the items now. */
  constructor(
    private readonly scrollBox: () => HTMLElement | undefined,
    private readonly viewMode: () => string,
  ) {}

  save(folder: FileNode): void {
    const offset = this.scrollBox()?.scrollTop;
    if (offset !== undefined) this.offsets.set(folder.getId(), { mode: this.viewMode(), offset });
  }

  async restore(folder: FileNode): Promise<void> {
    const saved = this.offsets.get(folder.getId());
    if (folder.isRoot()) this.offsets.clear();
    if (!saved) return;
    // The items are drawn in one step, and the place for them is there after it.
    await nextTick();
    await nextTick();
    const scrollBox = this.scrollBox();
    if (scrollBox) scrollBox.scrollTop = saved.mode === this.viewMode() ? saved.offset : 0;
  }
}
