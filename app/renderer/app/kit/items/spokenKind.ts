import { toRaw } from 'vue';
import type { ListItem } from '@shared/model/listItem';

/** What a screen reader adds to an item's name: others see it by the picture. */
export function spokenKind(item: ListItem): { 'aria-description'?: string } {
  return toRaw(item).isDir?.() ? { 'aria-description': '文件夹' } : {};
}
