import { store } from '@core/store';
import { keepDrafts, noteModule } from '@features/notes';
import { keepNotesSaved } from './keepNotesSaved';
import ZvNotePage from './ZvNotePage.vue';

store.registerModule('zvnote', noteModule);
// Another view may open one of them as soon as this one is there.
await keepDrafts(store.state.zvnote!);
keepNotesSaved();

export default ZvNotePage;
