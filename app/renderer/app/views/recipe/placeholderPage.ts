import { defineComponent, h } from 'vue';
import { ZvEmpty } from '@kit';

/** The page of a view that is not built yet: its name and a word about it. */
export function placeholderPage(title: string) {
  return defineComponent({ render: () => h(ZvEmpty, { title, desc: '该功能暂未开放' }) });
}
