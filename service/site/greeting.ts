import { html, type Markup } from '../pages/html';
import { showPage } from './layout';
import type { Visit } from './visit';

interface Greeting {
  title: string;
  /** What the page says above the title, and below it. */
  lead: string;
  detail: string;
  /** Already done, so that nothing is left to decide. */
  isDone: boolean;
  next: Markup;
}

/** A page that invites somebody, or tells them that they are in. */
export function showGreeting(visit: Visit, greeting: Greeting): void {
  const { title, lead, detail, isDone, next } = greeting;
  const mark = isDone
    ? html`<p class="mark done" aria-hidden="true">✓</p>`
    : html`<p class="mark" aria-hidden="true">${[...title][0]}</p>`;
  const body = html`<div class="greeting narrow">
    ${mark}
    <p class="quiet">${lead}</p>
    <h1>${title}</h1>
    <p class="quiet">${detail}</p>
    ${next}
  </div>`;
  showPage(visit, title, body);
}

/** Leads to the sign-in page, and from there back to this one. */
export function signInButton({ url }: Visit, text: string): Markup {
  const address = `/login?s_url=${encodeURIComponent(url.href)}`;
  return html`<p class="stack block"><a class="button primary" href="${address}">${text}</a></p>`;
}
