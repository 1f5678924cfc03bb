import {
  answerLongPage,
  answerPage,
  html,
  ownPages,
  type LongMarkup,
  type Markup,
  type PageExtras,
} from './html';
import { browserAccount } from './webSignIn';
import { GUARD_FORMS, HIDE_CALLS, PASS_ON_ESCAPE, SEND_ONCE } from './panelForms';
import { siteStyle } from './style';
import type { Visit } from './visit';

/** What a page without content of its own needs to know of a visit. */
export type Visitor = Pick<Visit, 'core' | 'request' | 'response'>;

interface PageOptions {
  status?: number;
  script?: string;
  /** The page's own, beside the site's. */
  style?: string;
}

/** A page for the browser, under the service's name. */
export function showPage(
  visit: Visitor,
  title: string,
  body: Markup,
  options: PageOptions = {},
): void {
  const [page, extras] = sitePage(visit, body, options);
  answerPage(visit.response, options.status ?? 200, title, page, "'none'", extras);
}

/** The same for a body in which `LATER` stands. */
export function showLongPage(
  visit: Visit,
  title: string,
  body: Markup,
  later: LongMarkup,
  options: PageOptions,
): Promise<void> {
  const [page, extras] = sitePage(visit, body, options);
  return answerLongPage(visit.response, title, page, later, extras);
}

/** It names the account: what visitors do here is done in its name, and it may not be theirs. */
function sitePage(
  { core, request }: Visitor,
  body: Markup,
  options: PageOptions,
): [Markup, PageExtras] {
  const account = core.store.accounts.byUin(browserAccount(core, request) ?? 0);
  const page = html`<header class="brand row apart">
      <a href="/disk"><img src="/favicon.ico" width="28" alt="" />MorvaneZyvo</a>
      ${account ? html`<span class="quiet">账号 <bdi>${account.name}</bdi></span>` : ''}
    </header>
    <main>${body}</main>`;
  const style = siteStyle + (options.style ?? '');
  const guard = page.text.includes('<form') ? SEND_ONCE : '';
  return [page, { style, script: guard + (options.script ?? '') }];
}

/** A page that fills a frame or a small window of the client. */
export function showPanel(
  visit: Visit,
  title: string,
  body: Markup,
  options: PageOptions = {},
): void {
  const page = html`<main class="panel">${body}</main>`;
  const script = GUARD_FORMS + PASS_ON_ESCAPE + HIDE_CALLS + (options.script ?? '');
  const extras = { style: siteStyle + (options.style ?? ''), script };
  answerPage(visit.response, options.status ?? 200, title, page, ownPages(visit), extras);
}

/** Tells why there is no other page. */
export function showMessage(visit: Visitor, status: number, text: string): void {
  showOutcome(visit, { status, mark: 'alert', text });
}

/** A sign, a line of text, and what can be done next. */
export function showOutcome(
  visit: Visitor,
  outcome: { status: number; mark: 'alert' | 'done' | 'busy'; text: string; next?: Markup },
): void {
  const { status, mark, text, next = '' } = outcome;
  const sign = { alert: '!', done: '✓', busy: '…' }[mark];
  const body = html`<div class="narrow centred">
    <p class="mark ${mark}" aria-hidden="true">${sign}</p>
    <h1>${text}</h1>
    ${next}
  </div>`;
  showPage(visit, text, body, { status });
}

/** The line that tells why a form was not taken; it keeps its place while it is empty. */
export function problemLine(problem: string): Markup {
  return html`<p class="problem" role="alert">${problem}</p>`;
}

/** The address by which a page in a window of the client has the browser open another. */
export function openOutside(address: string): string {
  return `zyvo://web/open?url=${encodeURIComponent(address)}`;
}

/** The script by which such a page calls the client once it stands. */
export function callClient(call: string): string {
  return `onload = () => setTimeout(() => (location = 'zyvo://${call}'));`;
}
