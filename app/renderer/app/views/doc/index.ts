/*
 * Registers the documents' store module, then exports their view.
 */
import { store } from '@core/store';
import { docModule } from './docModule';
import ZvDoc from './ZvDoc.vue';

store.registerModule('doc', docModule);

export default ZvDoc;
