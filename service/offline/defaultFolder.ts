import type { Actor } from '../commands/command';
import type { Folder } from '../store/folders';

const NAME = '离线下载';

/** Receives what nobody chose a folder for. Within a commit: it is made when it is missing. */
export function defaultFolder(actor: Actor): Folder {
  const { folders } = actor.store;
  const top = mainFolder(actor);
  return folders.inFolder(top.id, NAME) ?? folders.add(top, NAME, actor.caller.uin);
}

export function mainFolder({ store, caller }: Actor): Folder {
  return store.folders.byId(store.spaces.driveOf(caller.uin).top_folder)!;
}
