import { store } from '@core/store';
import { keepNoteSaved } from './keepNoteSaved';
import { noteModule } from './noteModule';
import { publishEditorHooks } from './editorHooks';
import OldBrowserNotice from './OldBrowserNotice.vue';

store.registerModule('note', noteModule);
publishEditorHooks();
keepNoteSaved();

/** The notes of old browsers. Their page says only that the browser is too old. */
export default OldBrowserNotice;
