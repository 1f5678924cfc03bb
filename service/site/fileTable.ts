import { html, join, type Markup } from '../pages/html';
import { sizeText } from '../pages/sizeText';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';

export const folderIcon = html`<svg width="28" height="28" viewBox="0 0 28 28" aria-hidden="true">
  <path
    d="M2 7a2 2 0 0 1 2-2h7l3 3h10a2 2 0 0 1 2 2v11a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2z"
    fill="#ffbf47"
  />
</svg>`;

export const fileIcon = html`<svg width="28" height="28" viewBox="0 0 28 28" aria-hidden="true">
  <path d="M5 4a2 2 0 0 1 2-2h10l6 6v16a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2z" fill="#8b96a8" />
  <path d="m17 2 6 6h-6z" fill="#c9cdd8" />
</svg>`;

export function fileRow(item: Folder | DriveFile, name: Markup): Markup {
  return html`<tr>
    <td>${name}</td>
    <td>${new Date(item.modified).toLocaleDateString('sv')}</td>
    <td>${'size' in item ? sizeText(item.size) : '-'}</td>
  </tr>`;
}

export function fileTable(rows: Markup[]): Markup {
  if (rows.length === 0) return html`<p class="empty">暂无文件</p>`;
  return html`<table>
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
