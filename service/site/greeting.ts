import { html, type Markup } from './html';
import { showPage } from './layout';
import { registrationForm } from './registration';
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
    <p class="quiet block">
      Zyvo客户端把文件、照片和笔记保存在云端，在每台电脑上都能打开，也能与他人一起使用。
      <a href="/update/">下载客户端</a>
    </p>
  </div>`;
  showPage(visit, title, body);
}

/**
 * How somebody who is invited comes in. It takes a button: any page could lead them to this one. Who
 * isn't signed in does that first, maybe with a new account, and comes back.
 */
export function joinChoice({ url }: Visit, isSignedIn: boolean, purpose: string): Markup {
  if (isSignedIn) {
    return html`<form class="stack block" method="post">
      <button class="primary">${purpose}</button>
    </form>`;
  }
  const address = `/login?s_url=${encodeURIComponent(url.href)}`;
  return html`<p class="stack block">
      <a class="button primary" href="${address}">登录后${purpose}</a>
    </p>
    <details class="stack">
      <summary>没有账号？创建一个</summary>
      ${registrationForm(url.href, '创建账号')}
    </details>`;
}
