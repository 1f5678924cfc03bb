import { defineAsyncComponent } from 'vue';

/** Its libraries load when it is first shown. */
export const ZvMarkdownPreview = defineAsyncComponent(() => import('./ZvMarkdownPreview.vue'));
