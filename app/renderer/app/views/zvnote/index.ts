import { store } from '@core/store';
import { noteModule } from '@features/notes';
import { keepNotesSaved } from './keepNotesSaved';
import ZvNotePage from './ZvNotePage.vue';

store.registerModule('zvnote', noteModule);
keepNotesSaved();

export default ZvNotePage;
