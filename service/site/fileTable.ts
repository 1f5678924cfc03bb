import { html, join, type Markup } from '../pages/html';
import { sizeText } from '../pages/sizeText';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';

export function fileRow(item: Folder | DriveFile, name: Markup): Markup {
  return html`<tr>
    <td>${name}</td>
    <td>${new Date(item.modified).toLocaleDateString('sv')}</td>
    <td>${'size' in item ? sizeText(item.size) : ''}</td>
  </tr>`;
}

export function fileTable(rows: Markup[]): Markup {
  if (rows.length === 0) return html`<p class="empty">暂无文件</p>`;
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
