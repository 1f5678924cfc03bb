/*
 * Shows the form for a new account and creates the account from what is posted. A successful post
 * signs the browser in and sends it on to `s_url`, or to `/disk` if that address isn't accepted. A
 * `SignInError` leads back to the same form, with status 400 and the values typed before. The form
 * itself is exported, so that other pages can include it with their own button and destination.
 */
import { SignInError, signInErrors } from '../accounts/signIn';
import { networkOf } from '../http/networkOf';
import { html, type Markup } from './html';
import { signInBrowser, trustedAddress } from './webSignIn';
import { keep, recall } from './carryOutOnce';
import { problemLine, showPage } from './layout';
import { sendOn, type Routes, type Visit } from './visit';

/** Creating an account in a browser, which is signed in then and goes on where it came from. */
export const registrationRoutes: Routes = {
  'GET /register': (visit) => showForm(visit),

  async 'POST /register'(visit) {
    const { core, form, url, request, response } = visit;
    // A missing field becomes an empty string, and blanks around all three values are cut, those
    // of the password included.
    const [name, password, nickname] = ['account', 'password', 'nickname'].map((field) =>
      (form.get(field) ?? '').trim(),
    );
    const { store, signIn } = core;
    // A form sent again finds the account that its first sending made. `recall` then gives the
    // ticket kept at that time, and the browser is signed in with it instead of being told that
    // the name is taken.
    const known = store.accounts.byName('kesh', name);
    const made = store.tickets.find('web', (known && recall(visit, store, known.uin)) ?? '');
    try {
      const place = { network: networkOf(request) };
      // It is a function so that it runs only where no earlier ticket was found.
      const register = async () => {
        const { uin, web_st } = await signIn.register('kesh', name, password, nickname, place);
        // The ticket is kept before the answer goes out, since a lost answer is just what makes a
        // browser send the form again.
        await store.commits.run(() => keep(visit, store, uin, web_st));
        return store.tickets.find('web', web_st)!;
      };
      signInBrowser(core, response, made ?? (await register()));
    } catch (error) {
      if (error instanceof SignInError) return showForm(visit, error);
      throw error;
    }
    sendOn(visit, trustedAddress(visit, url.searchParams.get('s_url')) ?? '/disk');
  },
};

/** `next` is the address of the page to go on with. */
export function registrationForm(
  next: string,
  button: string,
  given = new URLSearchParams(),
  problem?: SignInError,
) {
  // Used for account and nickname only: after a problem the password must be typed anew.
  const value = (field: string) => given.get(field) ?? '';
  const text = problem?.message ?? '';
  const { badAccount, accountTaken } = signInErrors;
  // Decides where the message stands: under the account field for these two errors, else below the
  // password. Without a problem `ret` is undefined and matches neither.
  const isAboutAccount = [badAccount, accountTaken].some(([, ret]) => ret === problem?.ret);
  return html`<form method="post" action="/register?s_url=${encodeURIComponent(next)}">
    <label class="field">
      账号
      <input name="account" value="${value('account')}" autocomplete="username" required />
    </label>
    ${isAboutAccount ? problemLine(text) : ''}
    <label class="field">
      昵称（选填）
      <input name="nickname" value="${value('nickname')}" autocomplete="nickname" maxlength="64" />
    </label>
    <label class="field">
      密码
      <input type="password" name="password" autocomplete="new-password" minlength="6" required />
    </label>
    ${problemLine(isAboutAccount ? '' : text)}
    <div class="stack"><button class="primary">${button}</button></div>
  </form>`;
}

function showForm(visit: Visit, problem?: SignInError): void {
  // The wish is passed on as it came; `trustedAddress` judges it when the form is posted.
  const next = visit.url.searchParams.get('s_url') ?? '';
  const body: Markup = html`<div class="narrow">
    <h1>创建账号</h1>
    ${registrationForm(next, '创建账号', visit.form, problem)}
    <p class="quiet block">已有账号？<a href="/login${visit.url.search}">登录</a></p>
  </div>`;
  showPage(visit, '创建账号', body, { status: problem ? 400 : 200 });
}
