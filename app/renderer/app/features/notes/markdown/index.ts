/**
 * The preview of Markdown notes: a frame without scripts. It renders and draws in workers (`previewWorker`),
 * for a few words of somebody else's note can take for ever: what exceeds its time is ended and stays as it
 * was written. Unchanged blocks are kept; changed ones take their place once they are drawn.
 */
import { defineAsyncComponent } from 'vue';

/** Its libraries load when it is first shown. */
export const ZvMarkdownPreview = defineAsyncComponent(() => import('./ZvMarkdownPreview.vue'));
