import { hash } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Readable } from 'node:stream';
import { escapeMarkup } from '@base/escapeMarkup';
import { pagesOriginOf } from '@base/settings';
import { answer, answerAround } from '../http/bodies';

export const PAGE_TYPE = 'text/html; charset=utf-8';

/** Markup that is safe to put into a page; only `html` and `join` make it. */
export class Markup {
  constructor(readonly text: string) {}
}

/** A template whose values come out as text, never as markup. */
export function html(parts: TemplateStringsArray, ...values: (string | Markup)[]): Markup {
  let text = parts[0]!;
  for (const [index, value] of values.entries()) {
    text += (value instanceof Markup ? value.text : escape(value)) + parts[index + 1]!;
  }
  return new Markup(text);
}

export function join(parts: Markup[]): Markup {
  return new Markup(parts.reduce((text, part) => text + part.text, ''));
}

/** Safe markup of any length, which is never in the memory as a whole. */
export type LongMarkup = Readable;

/** The place of `LongMarkup` in a page. No text from outside can hold it. */
export const LATER = new Markup('<!-- later -->');

/** What a page brings beside its body. Both texts are the service's own, never from outside. */
export interface PageExtras {
  style: string;
  /** The only script that runs. */
  script?: string;
}

/** Only the sites of `framedBy` may put the page into a frame. */
export function answerPage(
  response: ServerResponse,
  status: number,
  title: string,
  body: Markup,
  framedBy: string,
  extras: PageExtras,
): void {
  const { page, headers } = wholePage(title, body, framedBy, extras);
  answer(response, status, PAGE_TYPE, Buffer.from(page.text), headers);
}

/** The same for a body in which `LATER` stands. */
export function answerLongPage(
  response: ServerResponse,
  title: string,
  body: Markup,
  later: LongMarkup,
  extras: PageExtras,
): Promise<void> {
  const { page, headers } = wholePage(title, body, "'none'", extras);
  return sendLongPage(response, page, later, headers);
}

export function sendLongPage(
  response: ServerResponse,
  page: Markup,
  later: LongMarkup,
  headers: Record<string, string>,
): Promise<void> {
  const [start = '', end = ''] = page.text.split(LATER.text);
  return answerAround(response, PAGE_TYPE, [start, end], later, headers);
}

function wholePage(title: string, body: Markup, framedBy: string, extras: PageExtras) {
  const page = html`<!doctype html>
    <html lang="zh-CN">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width" />
      <title>${title}</title>
      ${new Markup(`<style>${extras.style}</style>`)} ${body}
      ${new Markup(extras.script ? `<script>${extras.script}</script>` : '')}
    </html>`;
  const scripts = extras.script ? `'sha256-${hash('sha256', extras.script, 'base64')}'` : "'none'";
  const headers = {
    'content-security-policy': `default-src 'none'; img-src 'self' data:; style-src 'unsafe-inline'; script-src ${scripts}; connect-src 'self'; frame-ancestors ${framedBy}`,
    // Without a referrer a form names no origin, and is refused.
    'referrer-policy': 'same-origin',
  };
  return { page, headers };
}

/**
 * For `framedBy`: the service's pages and the client's, under the service's own name and under the one by which
 * its visitor came.
 */
export function ownPages({ url, request }: { url: URL; request: IncomingMessage }): string {
  const names = [url, new URL(`${url.protocol}//${request.headers.host}`)].map(
    ({ hostname, origin }) => `http://*.${hostname} https://*.${hostname} ${pagesOriginOf(origin)}`,
  );
  return ["'self'", ...new Set(names)].join(' ');
}

/** A file's name as pages show it: nothing unseen in it moves its ending to another place. */
export function shownName(name: string): string {
  return name.replace(/[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '\ufffd');
}

/** These turn letters round, and "exe.png" could stand for what is "gnp.exe". */
const overrides = /[\u202d\u202e]/g;

function escape(text: string): string {
  return escapeMarkup(text.replace(overrides, '\ufffd'));
}
