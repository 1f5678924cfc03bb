import { hash } from 'node:crypto';
import type { PageFile } from './pageFiles';

/** Frames inherit this. What is left out is `top-navigation`: no frame sends the window elsewhere. */
const allowances = [
  'scripts',
  'same-origin',
  'forms',
  'modals',
  'downloads',
  'popups',
  'popups-to-escape-sandbox',
];

/** What is shown may come from anywhere; what runs is the program's own. */
const rules = [
  "default-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self' data: blob:",
  'img-src http: https: data: blob:',
  'media-src http: https: data: blob:',
  'connect-src http: https: data: blob:',
  'frame-src http: https:',
  "worker-src 'self' blob:",
  'form-action http: https:',
  "object-src 'none'",
  "base-uri 'none'",
  "frame-ancestors 'self'",
  `sandbox ${allowances.map((allowance) => `allow-${allowance}`).join(' ')}`,
];

/** A file of the program with its content security policy. Scripts written into a page may run. */
export function withContentPolicy(file: PageFile): PageFile {
  const isPage = file.headers['content-type']?.startsWith('text/html');
  const written = isPage ? digestsOfScripts(file.body.toString()) : [];
  const scripts = ["script-src 'self' 'wasm-unsafe-eval'", ...written].join(' ');
  const policy = [...rules, scripts].join('; ');
  return { ...file, headers: { ...file.headers, 'content-security-policy': policy } };
}

/** The browser reads every kind of line end as a line feed before it compares. */
function digestsOfScripts(markup: string): string[] {
  return [...markup.replace(/\r\n?/g, '\n').matchAll(/<script\b[^>]*>(.*?)<\/script>/gs)]
    .filter(([, script]) => script)
    .map(([, script]) => `'sha256-${hash('sha256', script!, 'base64')}'`);
}
