import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { typeOfEnding } from '@base/fileKinds';
import { signFace } from '@base/textFont';
import { answer, HttpError } from '../http/bodies';
import { extensionOf } from '../store/libraries';
import { html, type Markup } from './html';
import type { Routes } from './visit';

/** Beside the sources and beside the built program. */
const here = import.meta.url;
const STATICS = here.endsWith('.ts') ? '../../app/static/' : '../static/';

/** Scroll bars, signs and pictures of files as in the client's windows, for all pages. */
export const commonStyle = `${readFileSync(new URL(`${STATICS}styles/scrollBars.css`, here), 'utf8')}
${signFace}
.kind { flex: none; width: 28px; height: 28px; background: center / contain no-repeat }
.kind img { display: block; width: 28px; height: 28px; border-radius: 4px; object-fit: cover }
`;

export const folderIcon = icon('file');
export const noteIcon = icon('note');

/** With the address of a small copy of a picture, that covers it. */
export function fileIcon(name: string, thumbnail?: string): Markup {
  const cover = thumbnail && html`<img src="${thumbnail}" alt="" loading="lazy" />`;
  return icon(typeOfEnding(extensionOf(name)), cover);
}

function icon(kind: string, cover: Markup | string = ''): Markup {
  return html`<i class="kind" style="background-image: url('/icon/${kind}')">${cover}</i>`;
}

export const fileIconRoutes: Routes = {
  async 'GET /icon/*'({ response, key }) {
    if (!/^\w+$/.test(key)) throw new HttpError(404, 'There is no such picture');
    const place = new URL(`${STATICS}icons/types/${key}.svg`, here);
    const picture = await readFile(place).catch(() => undefined);
    if (!picture) throw new HttpError(404, 'There is no such picture');
    answer(response, 200, 'image/svg+xml', picture, { 'cache-control': 'max-age=86400' });
  },
};
