/*
 * Makes group nodes from the service's records, or from a local record under a placeholder key
 * while a group has no name yet. A failed `fetchGroups` rejects and leaves the telling to its
 * caller, whereas `createGroup` tells the user itself and returns undefined.
 */
import type { ShareDirUser } from '@protocol';
import { report } from '@shared/base/report';
import { placeholderKey } from '@shared/model/fileNode';
import { ShareDirNode } from '@shared/model/shareDirNode';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { tellFailure } from '@shared/ui';

const MOST_SHOWN_MEMBERS = 4;

export async function fetchGroups(): Promise<ShareDirNode[]> {
  // An answer without a list counts as no groups.
  const { dir_list = [] } = await shareServices('PERSON').fetchShareDirList();
  return dir_list.map((record) => new ShareDirNode(record));
}

/** A group that is still to be named, and that the service doesn't know yet. */
export function unnamedGroup(user: ShareDirUser): ShareDirNode {
  const record = {
    dir_item: { dir_key: placeholderKey(), dir_name: `${user.nickname}创建的共享组` },
    user_list: [user],
    recent_op_info: { create_time: Date.now(), desc: `${user.nickname}创建了共享组` },
  };
  // The flag marks the node as not yet created, beside its placeholder key.
  return new ShareDirNode(record, { tempcreate: true });
}

/** None when the service refuses; the user has been told why. */
export async function createGroup(dirName: string): Promise<ShareDirNode | undefined> {
  report.hot('sharedir_create');
  try {
    const { dir } = await shareServices('PERSON').createShareDir({ dirName });
    return new ShareDirNode(dir!);
  } catch (error) {
    tellFailure(error);
    return undefined;
  }
}

export function shownMembers(group: ShareDirNode): ShareDirUser[] {
  // Of six members the first four are shown; a shorter list is shown whole.
  return group.getUserList().slice(0, MOST_SHOWN_MEMBERS);
}
