import { folderAbove, isFile, type Deed, type Item } from '../rights';
import type { Store } from '../store';
import type { Folder } from '../store/folders';
import type { Space } from '../store/spaces';
import type { LoggedFolder } from '../store/teamLog';

interface Operation {
  /** What members read. */
  text: string;
  /** `op_type` of the commands, for a folder and for a file. */
  folder: number;
  file: number;
}

export const OUTSIDER = 0;

/** What the log tells of. Looking at something is nobody else's business. */
export const operations: Partial<Record<string, Operation>> = {
  made: { text: '新建', folder: 10, file: 20 },
  uploaded: { text: '上传', folder: 10, file: 20 },
  copied: { text: '复制', folder: 10, file: 20 },
  saved: { text: '保存', folder: 10, file: 20 },
  replaced: { text: '更新', folder: 12, file: 24 },
  renamed: { text: '重命名', folder: 12, file: 22 },
  moved: { text: '移动', folder: 12, file: 22 },
  restored: { text: '还原', folder: 12, file: 22 },
  deleted: { text: '删除', folder: 14, file: 21 },
  cleared: { text: '永久删除', folder: 17, file: 17 },
};

/** Told of all that members do to the items of a team, within the commit that does it. */
export function recordDeed(store: Store, uin: number, deed: Deed, space: Space): void {
  const operation = operations[deed.action];
  if (!operation) return;
  const { action, item, batch, target, newName = '', giver } = deed;
  const isTop = item.id === space.top_folder && !isFile(item);
  store.teamLog.add({
    space: space.id,
    uin: giver ? OUTSIDER : uin,
    member: giver ?? store.teams.member(space.id, uin)?.name ?? store.accounts.byUin(uin)!.nickname,
    action,
    type: isFile(item) ? operation.file : operation.folder,
    batch,
    path: target ? pathOf(store, target) : pathAbove(store, item),
    item: {
      key: item.key,
      name: isTop ? '回收站' : item.name,
      detail: newName,
      isFile: isFile(item),
      isOwn: !isTop && !isFile(item) && store.teamLevels.differsFromAbove(item),
    },
  });
}

function pathAbove(store: Store, item: Item): LoggedFolder[] {
  const { folders, recycleBin } = store;
  const above = folderAbove(item);
  if (above !== null) return pathOf(store, folders.byId(above)!);
  if (item.recycled === null) return [];
  const { old_folder_key, old_path } = recycleBin.entryOf(item);
  const old = folders.byKey(old_folder_key);
  if (old) return pathOf(store, old);
  return (JSON.parse(old_path) as string[]).map((name) => ({ key: '', name, isOwn: true }));
}

/** The top folder has the team's name and is left out. */
function pathOf({ folders, teamLevels }: Store, folder: Folder): LoggedFolder[] {
  const path = folders.path(folder);
  return path.slice(path[0].recycled === null ? 1 : 0).map((each) => ({
    key: each.key,
    name: each.name,
    isOwn: teamLevels.differsFromAbove(each),
  }));
}
