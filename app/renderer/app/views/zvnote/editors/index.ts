/** The two editors of the notes view. Each writes only to the note that it was loaded from. */
import { defineAsyncComponent } from 'vue';

export { default as ZvNoteEditor } from './rich/ZvNoteEditor.vue';
export const ZvMarkdown = defineAsyncComponent(() => import('./markdown/ZvMarkdown.vue'));
