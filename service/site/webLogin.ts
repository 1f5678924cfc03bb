/*
 * Handles signing in by a password form, for the client's two frames and for a browser's own login
 * page. Each page calls `formUntilSignedIn`, which returns a form to show or `undefined` once the
 * sign-in has worked; only then does the handler redirect. `signIn` puts the browser's cookies on
 * the response, and for the client `signInClient` adds a short-lived one. Cookies must be set
 * before the redirect, because that ends the response.
 */
import { SignInError } from '../accounts/signIn';
import { networkOf } from '../http/networkOf';
import { ownProof } from '../http/ownProof';
import type { AccountKind } from '../store/accounts';
import { newTicket } from '../store/keys';
import type { Ticket } from '../store/tickets';
import { html, type Markup } from './html';
import {
  browserMachine,
  browserTicket,
  setCookie,
  signInBrowser,
  trustedAddress,
} from './webSignIn';
import { problemLine, showPage, showPanel } from './layout';
import { acknowledge, sendOn, type Routes, type Visit } from './visit';

/**
 * In milliseconds, as ticket lifetimes are; `signInBrowser` divides by 1000, so the cookie gets
 * `Max-Age=2592000`.
 */
const REMEMBERED_FOR = 30 * 24 * 60 * 60 * 1000;
/** The client takes it at once. */
const CLIENT_SIGN_IN_LIFETIME = 60 * 1000;
const kindNames = { kesh: 'Kesh账号', tolli: 'Tolli账号' };

/** The client has the box "下次自动登录" beside the frames. */
const HEAR_CHOICE = `addEventListener('message', ({ data }) => {
  const address = new URL(location);
  address.searchParams.set('low_login', data.low_login);
  document.forms[0].action = address;
});`;

/** A page in a frame isn't given the keyboard for its first field. */
const TAKE_KEYBOARD = `const first = document.querySelector('[autofocus]');
if (document.hasFocus()) first.focus();
else addEventListener('focus', () => first.focus(), { once: true });`;

/** Signing in on the web: in the two frames of the client's login panel, and in a browser. */
export const loginRoutes: Routes = {
  'GET /cgi-bin/xlogin': signInToKesh,
  'POST /cgi-bin/xlogin': signInToKesh,
  'GET /callback/kesh_login_ok': (visit) => tellSignedIn(visit, 'kesh_login_ok'),
  'GET /callback/tl_login_ok': (visit) => tellSignedIn(visit, 'tl_login_ok'),
  'GET /newcgi/web_tl_login.fcg': signInToTolli,
  'POST /newcgi/web_tl_login.fcg': signInToTolli,
  'GET /login': signInToSite,
  'POST /login': signInToSite,

  /** Keeps a sign-in alive, and makes none. */
  'GET /newcgi/tolli_refresh.fcg'(visit) {
    const { core, request, response } = visit;
    const ticket = browserTicket(core, request);
    // Has to come before `acknowledge`, which sends the headers. Without a ticket the reply is the
    // same 204, but no cookie is set.
    if (ticket) signInBrowser(core, response, ticket);
    acknowledge(visit);
  },
};

async function signInToKesh(visit: Visit): Promise<void> {
  const form = await formUntilSignedIn(visit, 'kesh', signInClient);
  // The script writes the client's choice into the form's address, and `signIn` reads `low_login`
  // from there when the form is posted.
  if (form) showPanel(visit, '登录', form, { script: HEAR_CHOICE + TAKE_KEYBOARD });
  else goOn(visit);
}

async function signInToTolli(visit: Visit): Promise<void> {
  const form = await formUntilSignedIn(visit, 'tolli', signInClient);
  if (form) showPanel(visit, '登录', form, { script: HEAR_CHOICE + TAKE_KEYBOARD });
  else sendOn(visit, '/callback/tl_login_ok');
}

async function signInToSite(visit: Visit): Promise<void> {
  // Any value other than `tolli`, or none, opens the Kesh form.
  const chosen = visit.url.searchParams.get('kind') === 'tolli' ? 'tolli' : 'kesh';
  const form = await formUntilSignedIn(visit, chosen);
  if (!form) return goOn(visit);
  const tab = (kind: AccountKind) => {
    // Works on a copy of the query, so changing tabs keeps the other parameters, such as `s_url`,
    // and leaves `visit.url` as it was.
    const query = new URLSearchParams(visit.url.search);
    query.set('kind', kind);
    const current = kind === chosen ? 'aria-current' : '';
    return html`<a href="?${String(query)}" ${current}>${kindNames[kind]}登录</a>`;
  };
  const tabs = html`<nav class="row tabs narrow">${tab('kesh')} ${tab('tolli')}</nav>`;
  const register = html`<p class="quiet block">
    没有账号？<a href="/register${visit.url.search}">创建账号</a>
  </p>`;
  showPage(visit, '登录', html`${tabs}${form}${register}`);
}

async function formUntilSignedIn(
  visit: Visit,
  kind: AccountKind,
  onSignedIn?: typeof signInClient,
): Promise<Markup | undefined> {
  const given = visit.form.get('account')?.trim() ?? '';
  // Without a name, as on a GET, no sign-in is tried and no failure is counted as one: the form is
  // simply shown.
  const problem = given ? await signIn(visit, kind, given, onSignedIn) : '';
  // Compared with `undefined` and not tested for truth, since "nothing tried yet" must lead to the
  // form and not to the redirect.
  if (problem === undefined) return undefined;
  const name = given || (visit.url.searchParams.get('account') ?? '');
  // The cursor goes to the first field still to be filled: `?account=abc` puts it in the password,
  // no name puts it in the account field.
  const [atName, atPassword] = name ? ['', 'autofocus'] : ['autofocus', ''];
  // The form has no action, so it posts to the page's own URL and the query is still there for
  // `signIn` and `goOn`.
  return html`<form method="post">
    <label class="field">
      ${kindNames[kind]}
      <input name="account" value="${name}" autocomplete="username" required ${atName} />
    </label>
    <label class="field">
      密码
      <input
        type="password"
        name="password"
        autocomplete="current-password"
        required
        ${atPassword}
      />
    </label>
    ${problemLine(problem)}
    <div class="stack"><button class="primary">登录</button></div>
  </form>`;
}

/** Answers why it failed. */
async function signIn(
  visit: Visit,
  kind: AccountKind,
  name: string,
  onSignedIn?: typeof signInClient,
): Promise<string | undefined> {
  const { core, url, form, request, response } = visit;
  const place = { network: networkOf(request), machine: browserMachine(request) };
  try {
    const { web_st } = await core.signIn.signIn(kind, name, form.get('password') ?? '', place);
    // `undefined` lets the default of `signInBrowser` apply, which is one day; `low_login=1` asks
    // for 30.
    const lifetime = url.searchParams.get('low_login') === '1' ? REMEMBERED_FOR : undefined;
    // The sign-in yields only the ticket's text, while the cookies need the account and session
    // stored with it.
    const ticket = core.store.tickets.find('web', web_st)!;
    signInBrowser(core, response, ticket, lifetime);
    onSignedIn?.(visit, ticket);
    return undefined;
  } catch (error) {
    // Only a refused sign-in becomes a message above the button; other errors go on to the caller.
    if (error instanceof SignInError) return error.message;
    throw error;
  }
}

/** The client that frames the page goes on with the same sign-in: its password was given here. */
function signInClient({ core, request, response }: Visit, { uin, session }: Ticket): void {
  const ticket = newTicket();
  // The store gets the proof and the cookie gets the ticket itself, so whoever checks the cookie
  // has to derive the proof again.
  const proof = ownProof(ticket, request);
  core.store.tickets.keep('client sign-in', proof, uin, session, CLIENT_SIGN_IN_LIFETIME);
  // The store counts in milliseconds and `Max-Age` in seconds: 60000 becomes 60, so both run out
  // together.
  const lifetime = CLIENT_SIGN_IN_LIFETIME / 1000;
  setCookie(core, response, `zyvo_client=${uin}.${ticket}; Max-Age=${lifetime}`, '/account');
}

/**
 * An `s_url` that is absent or that `trustedAddress` turns down leads to the drive.
 */
function goOn(visit: Visit): void {
  sendOn(visit, trustedAddress(visit, visit.url.searchParams.get('s_url')) ?? '/disk');
}

function tellSignedIn(visit: Visit, message: 'kesh_login_ok' | 'tl_login_ok'): void {
  const body = html`<p class="mark done" aria-hidden="true">✓</p>
    <h1>登录成功</h1>`;
  showPanel(visit, '登录成功', body, { script: `parent.postMessage('${message}', '*');` });
}
