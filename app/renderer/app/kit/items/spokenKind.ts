import { toRaw } from 'vue';
import type { ListItem } from '@shared/model/listItem';

/** What a screen reader adds to an item's name: others see it by the picture. */
export function spokenKind(item: ListItem): string | undefined {
  return toRaw(item).isDir?.() ? '文件夹' : undefined;
}
