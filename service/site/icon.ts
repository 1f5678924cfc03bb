import { answer } from '../http/bodies';
import type { Routes } from './visit';

const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 28 28">
  <rect width="28" height="28" rx="7" fill="#245eeb" />
  <path d="M9.5 9.8h9l-9 8.4h9" fill="none" stroke="#fff" stroke-width="2.2" stroke-linecap="round" stroke-linejoin="round" />
</svg>`;

/** What browsers ask for by themselves, to show on a page's tab. */
export const iconRoutes: Routes = {
  'GET /favicon.ico': ({ response }) =>
    answer(response, 200, 'image/svg+xml', Buffer.from(LOGO), { 'cache-control': 'max-age=86400' }),
};
