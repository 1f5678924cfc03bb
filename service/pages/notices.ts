import type { ServerResponse } from 'node:http';
import { answerPage, html } from './html';

/** A page of one sentence. */
export function answerNotice(response: ServerResponse, status: number, text: string): void {
  answerPage(response, status, text, html`<p class="notice">${text}</p>`);
}

/** After a change: the page that the browser then shows can be reloaded without harm. */
export function answerRedirect(response: ServerResponse, path: string): void {
  response.writeHead(303, { location: path, 'cache-control': 'no-store' }).end();
}
