import { createRouter, createWebHashHistory } from 'vue-router';

/** Routes stand behind the "#" of the page's address. Views add their guards to it. */
export const router = createRouter({ history: createWebHashHistory(), routes: [] });
