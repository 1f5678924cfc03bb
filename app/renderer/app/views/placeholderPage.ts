import { defineComponent, h } from 'vue';

/** The page of a view that is not built yet: its name. */
export function placeholderPage(title: string) {
  return defineComponent({
    render: () => h('section', { class: 'placeholder-page' }, h('h1', title)),
  });
}
