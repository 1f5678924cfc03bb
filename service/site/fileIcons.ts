/*
 * Chooses the picture for a file by its name and serves the pictures. `kindOf` turns a name into
 * the kind, `icon` puts that into an address under `/icon/`, and the route reads the SVG of the
 * same name from the folder of pictures. A kind therefore needs a file of its name there.
 */
import { readFile } from 'node:fs/promises';
import { answer, HttpError } from '../http/bodies';
import { html, type Markup } from '../pages/html';
import { DocumentGroup, extensionOf, Library, libraryOf } from '../store/libraries';
import type { Routes } from './visit';

/** Where the client's pictures lie, beside the sources and beside the built program. */
const here = import.meta.url;
const PICTURES = here.endsWith('.ts') ? '../../app/static/icons/types/' : '../static/icons/types/';

/**
 * Documents are missing here because their group decides, not the library.
 */
const ofLibrary: Record<number, string> = {
  [Library.pictures]: 'pic',
  [Library.music]: 'audio',
  [Library.videos]: 'video',
};
const ofDocuments: Record<number, string> = {
  [DocumentGroup.text]: 'doc',
  [DocumentGroup.sheet]: 'xls',
  [DocumentGroup.slides]: 'ppt',
  [DocumentGroup.pdf]: 'pdf',
};
/** What the libraries don't tell apart. */
const others = Object.entries({
  txt: 'txt text',
  zip: 'zip rar tar jar 7z z 7-zip ace lzh arj gzip bz2 cab compress uue iso dmg',
  code: 'ini css js java py as php c cpp h cs plist html htm xml ipe proto',
  keynote: 'key',
  numbers: 'numbers',
  pages: 'pages',
  vsd: 'vsd vsdx',
  ps: 'psd psb',
  ai: 'ai eps svg',
  sketch: 'sketch',
  font: 'ttf opt fon ttc',
  apk: 'apk',
  ipa: 'ipa',
  msg: 'msg oft',
  bt: 'torrent',
  nor: 'md csv chm',
});
/**
 * Turned round for looking up: `ai eps svg` under `ai` becomes three entries that all lead to
 * `ai`. An ending listed twice would go to the later kind.
 */
const kinds = new Map(
  others.flatMap(([kind, endings]) => endings.split(' ').map((ending) => [ending, kind] as const)),
);

/** The name of the picture by which the client shows such files. */
export function kindOf(name: string): string {
  const { library, group } = libraryOf(name);
  const known = library === Library.documents ? ofDocuments[group] : ofLibrary[library];
  // The endings listed above come before the library, so `csv` gets `nor` whatever group it
  // belongs to. A name known to neither gets `nor` as well.
  return kinds.get(extensionOf(name)) ?? known ?? 'nor';
}

export const folderIcon = icon('file');

/** With the address of a small copy of a picture, that covers it. */
export function fileIcon(name: string, thumbnail?: string): Markup {
  // Without a thumbnail the cover stays empty and the picture of the kind shows.
  return icon(kindOf(name), thumbnail && html`<img src="${thumbnail}" alt="" loading="lazy" />`);
}

function icon(kind: string, cover: Markup | string = ''): Markup {
  return html`<i class="kind" style="background-image: url('/icon/${kind}')">${cover}</i>`;
}

export const fileIconRoutes: Routes = {
  async 'GET /icon/*'({ response, key }) {
    // Lets through letters, digits and underscores only; a dot or slash could lead out of the
    // folder.
    if (!/^\w+$/.test(key)) throw new HttpError(404, 'There is no such picture');
    // Any failure to read, not just a missing file, ends in the 404 below.
    const picture = await readFile(new URL(`${PICTURES}${key}.svg`, here)).catch(() => undefined);
    if (!picture) throw new HttpError(404, 'There is no such picture');
    // Browsers may keep a picture for a day, so a changed one can show up that much later.
    answer(response, 200, 'image/svg+xml', picture, { 'cache-control': 'max-age=86400' });
  },
};
