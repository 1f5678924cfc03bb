import { defineComponent, h } from 'vue';
import { ZvEmpty } from '../kit';

/** The page of a view that is not built yet: its name. */
export function placeholderPage(title: string) {
  return defineComponent({ render: () => h(ZvEmpty, { title, desc: '' }) });
}
