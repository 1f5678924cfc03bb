/** The two editors of the notes view. Each writes only to the note that it was loaded from. */
import { defineAsyncComponent } from 'vue';

export { default as ZvNoteEditor } from './rich/ZvNoteEditor.vue';

const loadMarkdown = () => import('./markdown/ZvMarkdown.vue');
export const ZvMarkdown = defineAsyncComponent(loadMarkdown);
// Not only when the first such note is there: what is typed until then would be lost.
requestIdleCallback(() => void loadMarkdown());
