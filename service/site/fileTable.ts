/*
 * Builds the table in which pages list files, folders and notes. `fileRow` picks the icon and
 * hands over to `tableRow`, which notes use directly; `fileTable` puts the finished rows under the
 * headings, and `pageTurner` goes below a list shown in pages.
 */
import { sizeText } from '@base/sizeText';
import { isFile, type Item } from '../rights';
import { html, join, shownName, type Markup } from './html';
import { fileIcon, folderIcon } from './clientLook';

interface RowParts {
  /** Where the name leads. */
  address?: string;
  /** Address of a small copy of the picture. */
  thumbnail?: string;
  /** A box that the name's line ticks. */
  tick?: Markup;
  /**
   * Gets a cell of its own at the end of the row, which is left out without it.
   */
  actions?: Markup;
}

/**
 * Folders never show a thumbnail, even if one is given.
 */
export function fileRow(item: Item, parts: RowParts): Markup {
  if (!isFile(item)) return tableRow(folderIcon, item, parts);
  return tableRow(fileIcon(item.name, parts.thumbnail), item, parts);
}

export function tableRow(
  icon: Markup,
  { name: ownName, modified, size }: { name: string; modified: number; size?: number },
  { address, tick, actions }: RowParts,
): Markup {
  // `bdi` keeps a name written from right to left from reordering what stands around it.
  const line = html`${icon} <bdi>${shownName(ownName)}</bdi>`;
  // A name is either a link or the label of its box: with an address, `tick` is not shown.
  const name = address
    ? html`<a class="row" href="${address}">${line}</a>`
    : html`<label class="row">${tick ?? ''}${line}</label>`;
  // The locale `sv` writes dates as 2024-05-01. A size of 0 is shown, while an undefined one
  // leaves the cell empty.
  return html`<tr>
    <td>${name}</td>
    <td>${new Date(modified).toLocaleDateString('sv')}</td>
    <td>${size === undefined ? '' : sizeText(size)}</td>
    ${actions ? html`<td>${actions}</td>` : ''}
  </tr>`;
}

export function fileTable(rows: Markup[], advice: Markup | string = ''): Markup {
  if (rows.length === 0) return html`<p class="empty">暂无文件${advice}</p>`;
  return html`<table class="files">
    <thead>
      <tr>
        <th>名称</th>
        <th>修改时间</th>
        <th>大小</th>
      </tr>
    </thead>
    <tbody>
      ${join(rows)}
    </tbody>
  </table>`;
}

/** Below a list of which one page is shown. */
export function pageTurner(
  total: number,
  page: number,
  length: number,
  addressOf: (page: number) => string,
): Markup | string {
  if (total === 0) return '';
  // Pages count from 1. With 45 items, 20 to a page, page 2 links to 3 because 40 < 45, but page 3
  // not to 4, as 60 is beyond the end. Going back needs no such test.
  const turn = (to: number, text: string) =>
    to >= 1 && (to < page || (to - 1) * length < total)
      ? html`<a class="button" href="${addressOf(to)}">${text}</a>`
      : '';
  return html`<p class="row middle block">
    <span class="quiet">共${String(total)}项</span>
    ${turn(page - 1, '上一页')} ${turn(page + 1, '下一页')}
  </p>`;
}
