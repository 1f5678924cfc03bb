/**
 * The two editors of the notes view. Each writes only to the note that it was loaded from, in the stored
 * form (`features/notes/storedForm`), after each change by the user; loading changes nothing.
 *
 * A key must not cost the whole note (`npm run bench typing`): rich text writes only the blocks that
 * changed, and what hands on a whole text by itself (saves, drafts) waits for a pause between two keys. The
 * pictures of a pasted office text come from the clipboard's RTF (`officePictures.ts`), never from files
 * that its HTML names.
 */
import { defineAsyncComponent } from 'vue';

export { writeAhead } from './writeAhead';
export { default as ZvNoteEditor } from './rich/ZvNoteEditor.vue';

const loadMarkdown = () => import('./markdown/ZvMarkdown.vue');
export const ZvMarkdown = defineAsyncComponent(loadMarkdown);
// Not only when the first such note is there: what is typed until then would be lost.
requestIdleCallback(() => void loadMarkdown());
