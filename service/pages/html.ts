/*
 * Builds pages from template strings and sends them under a strict content policy. `html` turns
 * plain strings into escaped text and wraps the result in `Markup`; as it takes over `Markup`
 * values unchanged, pieces can be nested without being escaped twice. `answerPage` sets a finished
 * body into the common frame in the same way, so its title is escaped too.
 */
import type { ServerResponse } from 'node:http';
import { answer } from '../http/bodies';

/** Markup that is safe to put into a page; only `html` and `join` make it. */
export class Markup {
  constructor(readonly text: string) {}
}

/** A template whose values come out as text, never as markup. */
export function html(parts: TemplateStringsArray, ...values: (string | Markup)[]): Markup {
  const text = values.map((value) => (value instanceof Markup ? value.text : escape(value)));
  // There is one more part than values, hence the empty string after the last one.
  return new Markup(parts.map((part, index) => part + (text[index] ?? '')).join(''));
}

export function join(parts: Markup[]): Markup {
  return new Markup(parts.map((part) => part.text).join(''));
}

/** A page without scripts. Only the sites of `framedBy` may put it into a frame. */
export function answerPage(
  response: ServerResponse,
  status: number,
  title: string,
  body: Markup,
  framedBy = "'none'",
): void {
  const page = html`<!doctype html>
    <html lang="zh-CN">
      <meta charset="utf-8" />
      <title>${title}</title>
      <style>
        body {
          margin: 0 auto;
          max-width: 916px;
          padding: 32px;
          background: #fff;
          color: #1d2129;
          font:
            14px/22px system-ui,
            'PingFang SC',
            'Microsoft YaHei',
            'Noto Sans CJK SC',
            sans-serif;
        }
        pre {
          margin: 0;
          font: inherit;
          white-space: pre-wrap;
          overflow-wrap: anywhere;
        }
        table {
          width: 100%;
          border-collapse: collapse;
        }
        td {
          padding: 10px 8px;
          border-bottom: 1px solid #e5e8ef;
          overflow-wrap: anywhere;
        }
        td + td {
          width: 120px;
          color: #626b79;
        }
        h1 {
          font-size: 18px;
        }
        h2 {
          margin: 28px 0 4px;
          font-size: 15px;
        }
        h2 + p {
          margin: 0;
          color: #4e5969;
        }
        .notice {
          padding-top: 160px;
          color: #626b79;
          text-align: center;
        }
        .notice a {
          padding: 10px 24px;
          border-radius: 8px;
          background: #245eeb;
          color: #fff;
          text-decoration: none;
        }
        .hint {
          margin-top: 28px;
          color: #626b79;
          font-size: 13px;
        }
        .notice + .hint {
          text-align: center;
        }
      </style>
      ${body}
    </html>`;
  // The policy forbids every load that it doesn't name, so scripts and pictures don't work here;
  // inline style is allowed for the block above. `framedBy` goes into the header as it is and has
  // to be a valid source list.
  answer(response, status, 'text/html; charset=utf-8', Buffer.from(page.text), {
    'content-security-policy': `default-src 'none'; style-src 'unsafe-inline'; frame-ancestors ${framedBy}`,
    'referrer-policy': 'no-referrer',
  });
}

/** For `framedBy`: the service's pages and the client's, which lie below the service's name. */
export function ownPages({ hostname }: URL): string {
  // For the host `a.example` the wildcard covers `x.a.example` but not `a.example` itself, which
  // is why `'self'` stands beside it.
  return `'self' http://*.${hostname} https://*.${hostname}`;
}

/**
 * Works in one pass, so the ampersands that it writes aren't escaped again: `a<b` becomes
 * `a&#60;b`. With both quotes covered, it also suits quoted attributes.
 */
function escape(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);
}
