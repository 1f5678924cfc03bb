/*
 * Renders the listing of an archive as nested `<details>` elements. `treeOf` turns the two flat
 * lists into branches, for which `branchAt` finds or makes the folder of each path, and `rowsOf`
 * walks the finished tree recursively. Entries and depth are both limited while the tree is built,
 * which also bounds that recursion.
 */
import { compareNames } from '@base/compareNames';
import { sizeText } from '@base/sizeText';
import { DEEPEST_FOLDER } from '../commands/limits';
import { html, join, shownName, type Markup } from '../site/html';
import { fileIcon, folderIcon } from '../site/clientLook';
import type { ArchiveContent } from './archiveContent';

const MOST_SHOWN = 10_000;

interface Branch {
  /**
   * Keyed by name, so that paths which share a folder meet in one branch.
   */
  folders: Map<string, Branch>;
  files: { name: string; size: number }[];
}

/** An archive's content as a tree whose folders open without a script. */
export function archivePage(name: string, content: ArchiveContent): Markup {
  const top = treeOf(content);
  // Counts the lists as they came, because the tree has already been cut.
  const isCut = content.dir_list.length + content.file_list.length > MOST_SHOWN;
  const isEmpty = top.folders.size + top.files.length === 0;
  return html`${style}
    <article>
      <h1>${name}</h1>
      ${isEmpty ? html`<p class="notice">文件夹为空</p>` : rowsOf(top)}
      ${isCut ? html`<p class="hint">仅显示前${String(MOST_SHOWN)}项</p>` : ''}
    </article>`;
}

function treeOf({ dir_list, file_list }: ArchiveContent): Branch {
  const top: Branch = { folders: new Map(), files: [] };
  // Folders take their share first: 9,990 of them leave room for 10 files, and 10,000 for none. As
  // the folders are cut before they are counted, the second limit can't become negative.
  const folders = dir_list.slice(0, MOST_SHOWN);
  const files = file_list.slice(0, MOST_SHOWN - folders.length);
  // Called for its effect, so that empty folders show up too. A folder `d` at the top gives `//d`,
  // whose empty parts are dropped in `branchAt`.
  for (const { dir_path, dir_name } of folders) branchAt(top, `${dir_path}/${dir_name}`);
  for (const { file_path = '', file_name = '', file_size = 0 } of files) {
    branchAt(top, file_path).files.push({ name: file_name, size: file_size });
  }
  return top;
}

/**
 * Walks down from `top` and makes what is missing, so a file gets its folder even if the archive
 * lists none. `/a/b` leads to `b` within `a`, and `/` to `top` itself. Names beyond
 * `DEEPEST_FOLDER` are ignored, which puts deeper files into the last folder that is kept.
 */
function branchAt(top: Branch, path: string): Branch {
  let branch = top;
  for (const name of path.split('/').filter(Boolean).slice(0, DEEPEST_FOLDER)) {
    if (!branch.folders.has(name)) branch.folders.set(name, { folders: new Map(), files: [] });
    branch = branch.folders.get(name)!;
  }
  return branch;
}

/** A folder that is alone is open. */
function rowsOf({ folders, files }: Branch): Markup {
  const state = folders.size === 1 && files.length === 0 ? 'open' : '';
  const folderRows = [...folders]
    .sort(([a], [b]) => compareNames(a, b))
    .map(
      ([name, branch]) =>
        html`<details ${state}>
          <summary>${folderIcon}${name}</summary>
          ${rowsOf(branch)}
        </details>`,
    );
  // Files keep the order in which `file_list` has them. Folders need the sorting above, because a
  // path can create a parent before its turn.
  const fileRows = files.map(
    ({ name, size }) =>
      html`<p class="file">
        ${fileIcon(name)}<bdi>${shownName(name)}</bdi><span>${sizeText(size)}</span>
      </p>`,
  );
  return join([...folderRows, ...fileRows]);
}

/**
 * May stand below its use: `archivePage` reads it only when called, after the module has run.
 */
const style = html`<style>
  .is-framed article {
    padding: 16px 24px;
    font-size: 14px;
  }
  h1 {
    margin: 0 0 8px;
    padding: 0 32px 16px 12px;
    font-size: 15px;
    border-bottom: 1px solid #e5e8ef;
  }
  h1,
  summary,
  .file {
    overflow-wrap: anywhere;
  }
  summary,
  .file {
    display: flex;
    align-items: center;
    gap: 12px;
    min-height: 44px;
    margin: 0;
    padding: 4px 12px;
    border-radius: 8px;
    line-height: 20px;
  }
  summary:hover,
  .file:hover {
    background: #f5f7fa;
  }
  summary {
    cursor: pointer;
  }
  summary::before {
    flex: none;
    width: 6px;
    height: 6px;
    margin: 0 4px 4px 2px;
    border: solid #626b79;
    border-width: 0 1.5px 1.5px 0;
    rotate: -45deg;
    transform-origin: 75% 75%;
    content: '';
  }
  [open] > summary::before {
    rotate: 45deg;
  }
  details > details,
  details > .file {
    margin-left: 24px;
  }
  .file {
    padding-left: 36px;
  }
  .file span {
    flex: none;
    margin-left: auto;
    color: #626b79;
  }
</style>`;
