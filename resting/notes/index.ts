import { store } from '@core/store';
import { keepNoteSaved } from './keepNoteSaved';
import { inPlaceOfNewer, noteModule } from './noteModule';
import { publishEditorHooks } from './editorHooks';
import OldBrowserNotice from './OldBrowserNotice.vue';

store.registerModule('note', noteModule);
store.registerModule('zvnote', inPlaceOfNewer as never);
publishEditorHooks();
keepNoteSaved();

/** The notes of old browsers. Their page says only that the browser is too old. */
export default OldBrowserNotice;
