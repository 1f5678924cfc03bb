/*
 * Serves a user's drive as web pages: one handler shows a folder, the other sends a file's
 * content. Both run behind `forDriveOwners`, which hands them the member, and both look up their
 * item with the right to read before using it. `content` fills the folder page with one paged
 * table, and its links lead back to these same routes.
 */
import { findFile, findFolder, knownPath, may } from '../commands/access';
import type { Folder } from '../store/folders';
import { checkVersion, sendContent } from '../transfer/sendContent';
import { html, join, type Markup } from './html';
import { fileRow, fileTable, pageTurner } from './fileTable';
import { howToKeepDownloads } from './keepDownloads';
import { showMessage, showPage } from './layout';
import { forDriveOwners, type Member } from './member';
import { sendOn, type Routes, type Visit } from './visit';

const PAGE_LENGTH = 200;

const showFolder = forDriveOwners((visit, member) => {
  const { store, account } = member;
  // Checked before any folder is looked up: a frozen account gets the clean-up page in place of
  // its listing.
  if (store.accountStates.isFrozen(account.uin)) return sendOn(visit, '/disk/cleardir');
  // The plain `/disk` routes have no "*" to supply a key, so they open the account's top folder.
  const key = visit.url.pathname.startsWith('/disk/folder/')
    ? visit.key
    : store.folders.byId(store.spaces.driveOf(account.uin).top_folder)!.key;
  const folder = findFolder(member, 'read', key);
  if (!folder) return showMessage(visit, 410, '文件夹不存在或已被删除');
  // The last step of the path is dropped because the heading shows the open folder.
  const above = knownPath(member, folder)
    .slice(0, -1)
    .map(({ key, name }) => html`<a class="quiet" href="/disk/folder/${key}">${name}</a>`);
  const body = html`<div class="row apart">
      <nav class="row path" aria-label="路径">
        ${join(above)}
        <h1>${folder.name}</h1>
      </nav>
      <span class="row">
        <a class="button" href="/team/new">创建团队</a>
        <a class="button" href="/disk/cleardir">清理云盘</a>
      </span>
    </div>
    ${content(visit, member, folder)}`;
  showPage(visit, folder.name, body);
});

const sendFile = forDriveOwners((visit, member) => {
  const file = findFile(member, 'read', visit.key);
  if (!file) return showMessage(visit, 410, '文件不存在或已被删除');
  const { name, sha } = file;
  checkVersion(visit.request, visit.url, file);
  return visit.core.blobs.read(sha, (path) =>
    sendContent(visit.request, visit.response, { path, name, sha, isShown: false }),
  );
});

/** The drive in a browser: its folders, and their files to download. */
export const webDriveRoutes: Routes = {
  'GET /disk': showFolder,
  'POST /disk': showFolder,
  'GET /disk/folder/*': showFolder,
  'POST /disk/folder/*': showFolder,
  'GET /disk/file/*': sendFile,
  'POST /disk/file/*': sendFile,
};

function content(visit: Visit, member: Member, folder: Folder): Markup {
  const { url } = visit;
  const { folders, files } = member.store;
  const { id } = folder;
  const sight = member.rights.sightIn(member.caller, folder);
  const folderCount = folders.count(id, sight);
  const total = folderCount + files.count(id);
  const pages = Math.max(1, Math.ceil(total / PAGE_LENGTH));
  // Missing, zero or unreadable numbers give page 1, and the rest are cut to whole pages in range:
  // of 3 pages, `2.7` gives 2, `99` gives 3 and `-4` gives 1.
  const page = Math.min(pages, Math.max(1, Math.trunc(Number(url.searchParams.get('page'))) || 1));
  const start = (page - 1) * PAGE_LENGTH;
  const ownFolders = folders.list(id, 'name', false, start, PAGE_LENGTH, sight);
  // Folders come first and files follow in the same numbering. With 250 folders and 300 files,
  // page 2 starts at 200 and takes 50 folders and files 0 to 149; page 3 starts at 400, so its
  // files begin at 150.
  const firstFile = Math.max(0, start - folderCount);
  const ownFiles = files.list(id, 'name', false, firstFile, PAGE_LENGTH - ownFolders.length);
  const rows = [
    ...ownFolders
      .filter((folder) => may(member, 'read', folder))
      .map((folder) => fileRow(folder, { address: `/disk/folder/${folder.key}` })),
    ...ownFiles.map((file) =>
      fileRow(file, { address: `/disk/file/${file.key}?version=${file.version}` }),
    ),
  ];
  const advice = html`，可以用<a href="/update/">Zyvo客户端</a>上传`;
  return html`${fileTable(rows, advice)} ${ownFiles.length > 0 ? howToKeepDownloads(visit) : ''}
  ${pageTurner(total, page, PAGE_LENGTH, (to) => `?page=${to}`)}`;
}
