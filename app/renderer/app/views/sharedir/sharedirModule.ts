/*
 * Holds the state of the shared groups view, which shows either the list of groups or a folder of
 * the open one. curShareDirNode decides between them: opened sets it, and returnRoot clears it.
 * The folder view from the recipe does the work inside a group, groupList loads the groups under
 * rootNode, and the actions here choose between the two. A load of the groups also checks that the
 * open one is still listed, and leaveLostGroup takes the user back to the list if it isn't.
 */
import type { SdkError } from '@bridge';
import { defineModule } from '@core/defineModule';
import { emitter } from '@core/emitter';
import { here, isShown } from '@core/place';
import { Listing } from '@core/listing';
import { cells } from '@kit';
import { chooseFilesDialog } from '@features/chooseFiles';
import { createGroup, fetchGroups, unnamedGroup, userAsMember } from '@features/groups';
import { newDriveRoot } from '@features/upload/destinations';
import { resultCodes } from '@protocol';
import { report } from '@shared/base/report';
import { shownName } from '@shared/base/shownName';
import { throttle } from '@shared/base/throttle';
import { FileNode } from '@shared/model/fileNode';
import { groupOf, type ShareDirNode } from '@shared/model/shareDirNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { groupSpace } from '@shared/spaces';
import { tellFailure, UNTIL_READ, zvToast, type Position } from '@shared/ui';
import {
  afterNamingIn,
  folderView,
  followPath,
  leaveFolder,
  showAreaMenu,
  type FolderViewState,
} from '../recipe';
import { askToPart, isBeingLeft } from './parting';

declare module '@core/store' {
  interface ViewModules {
    sharedir: typeof sharedirModule;
  }
}

interface SharedirState extends FolderViewState {
  /** Its children are the groups. */
  rootNode: FileNode;
  /**
   * The same node as rootNode while the list of groups is shown.
   */
  curNode: FileNode;
  /** None while the list of groups is shown. */
  curShareDirNode: ShareDirNode | null;
}

type Context = { state: SharedirState };

const ROOT_KEY = '__sharedir__';
const BY_NAME = 1;
const BY_TIME = 2;
const rootMenuItems = [
  { name: '刷新', method: 'refresh' },
  { name: '新建共享组', method: 'createShareDir' },
];

/** Pages of a folder may still be asked for after the user has gone back to the list. */
let lastOwner = { share_root_dir_uin: 0, share_root_dir_key: '' };

const view = folderView<SharedirState>({
  alias: 'sharedir',
  // An item keeps its group, whichever is open by the time an operation asks.
  space: (node) => groupSpace(groupOf(node)?.getOwner() ?? lastOwner),
  sortField: BY_TIME,
  // The request's flag runs the other way for names: ascending by name sends false, ascending by
  // time sends true.
  sortReverse: (sortField, ascending) => (sortField === BY_NAME ? !ascending : ascending),
  headerItems: [
    { text: '名称', name: 'name', sortable: true, reverse: true, sortField: BY_NAME },
    { text: '共享人', name: 'owner', cell: (node) => shownName(node.getOwnerNickname() || '-') },
    { text: '上次修改时间', name: 'time', cell: cells.time, sortable: true, sortField: BY_TIME },
  ],
  sortMenu: [
    { name: '文件名', value: BY_NAME, reverse: true },
    { name: '上次修改时间', value: BY_TIME, reverse: false },
  ],
  menuItems: () => [
    { name: '上传文件', method: 'uploadFile' },
    { name: '上传文件夹', method: 'uploadFolder' },
    { name: '从Zyvo添加文件', method: 'addFromZyvo' },
  ],
  topFolder: groupOf,
  // openDirNode below turns folders without a group away to the list, so groupOf has one to give
  // here.
  opened(state, folder): void {
    const group = groupOf(folder)!;
    state.curShareDirNode = group;
    lastOwner = group.getOwner();
    // Opening a folder deeper in the group leaves the dot, since the user may not have seen what
    // is new at the top.
    if (folder === group) group.clearRedDot();
  },
  listFailed(state, error): void {
    // Here the refusal means that the group is lost to the user, so the list is shown with a
    // warning in place of the bare error.
    if (error.ret === resultCodes.notInGroup) void leaveLostGroup({ state });
    else tellFailure(error);
  },
});

const groupList = new Listing<FileNode, FileNode>({
  // The groups come in a single answer, so the first page finishes the listing.
  request: () => fetchGroups().then((nodes) => ({ nodes, hidden: 0, finished: true })),
  failed: tellFailure,
});

/** The user's shared groups, and the folders of the open one. */
export const sharedirModule = defineModule({
  state(): SharedirState {
    const rootNode = new FileNode({ dir_key: ROOT_KEY, pdir_key: ROOT_KEY, dir_name: '共享组' });
    return { ...view.state(), rootNode, curNode: rootNode, curShareDirNode: null };
  },

  getters: {
    ...view.getters,
    inRootNode: (state: SharedirState): boolean => !state.curShareDirNode,
    listFailure: (): SdkError | undefined => groupList.failure,
  },

  mutations: view.mutations,

  actions: {
    ...view.actions,
    loadShareDirList,
    returnRoot,
    openDirNode,
    // A key that no listed node has gives the root node, and with it the list of groups.
    openDirByKey: (context, key: string): Promise<void> =>
      openDirNode(context, context.state.rootNode.getKid(key, true) ?? context.state.rootNode),
    /** Whatever has been listed of its group. */
    async location(context, node: FileNode): Promise<void> {
      const { state } = context;
      // A file leads to the folder that holds it.
      const key = node.isDir() ? node.getId() : node.getPdirKey();
      const known = state.rootNode.getKid(key, true);
      if (known) return openDirNode(context, known);
      const from = state.curNode;
      // The user may have opened another folder or view while the path was fetched. Then neither
      // the folder nor an error may come up any more.
      const isCurrent = () => state.curNode === from && isShown('sharedir');
      try {
        const { items = [] } = await diskServices('PERSON').fetchDirPath({ dirKey: key });
        if (isCurrent()) await openDirNode(context, followPath(state.rootNode, items));
      } catch (error) {
        if (isCurrent()) tellFailure(error);
      }
    },
    refresh(context): Promise<void> {
      if (context.state.curShareDirNode) {
        // Not awaited: it brings the group's current members and finds out whether the group still
        // exists, while the folder is listed by itself.
        void loadShareDirList(context, false);
        return view.actions.refresh(context);
      }
      leaveFolder(context.state.rootNode);
      return loadShareDirList(context);
    },
    /** Groups are joined in the browser, and others work in them meanwhile. */
    async catchUp(context): Promise<boolean> {
      // A load that is already under way is left to finish, without another beside it.
      if (!groupList.loading) void loadShareDirList(context, false);
      // At the list of groups this answers false at once, without waiting for the load begun
      // above.
      return Boolean(context.state.curShareDirNode) && view.actions.catchUp(context);
    },
    retryLoad: (context): Promise<void> =>
      context.state.curShareDirNode ? view.actions.retryLoad(context) : loadShareDirList(context),
    refreshShareDirNode: (context, folder: FileNode): void =>
      view.actions.copyToDir(context, folder.getId()),
    // What an upload answers doesn't say who brought the file.
    insertFileNode(context, { destDirKey }: { destDirKey: string }): void {
      view.actions.relistSoon(context, destDirKey);
      showNews(context);
    },

    createShareDir({ state: { rootNode } }): void {
      // A node whose name has been handed over doesn't count, so another group can be begun while
      // that one is made. An empty field keeps a second from being added.
      const isNaming = (node: FileNode) => node.isTempcreate() && !node.getTempname();
      if (!rootNode.getKidNodes().some(isNaming))
        rootNode.unshiftNode(unnamedGroup(userAsMember()));
    },
    async submitCreateShareDir({ state: { rootNode } }, unnamed: FileNode): Promise<void> {
      const group = await createGroup(unnamed.getTempname());
      // Without a group the unnamed node stays in the list and no success is told.
      if (!group) return;
      rootNode.replaceNode(unnamed, group);
      zvToast.ok('创建共享组成功');
    },
    // forget runs after the service has agreed, or after it has answered that the user isn't in
    // the group any more.
    disband: (context, group: ShareDirNode): void =>
      askToPart('disband', group, () => forget(context, group)),
    quit: (context, group: ShareDirNode): void =>
      askToPart('quit', group, () => forget(context, group)),
    share(_context, group: ShareDirNode): void {
      report.hot('sharedir_share2friend');
      emitter.emit('operator:action', 'share', [group], here());
    },
    addFromZyvo({ state }): Promise<void> {
      report.hot('sharedir_addfromzyvo');
      // Read before the dialog opens, so the files go to this folder and owner even if another is
      // open when the user submits.
      const options = { ...here(), destShareDirNode: state.curNode, owner: lastOwner };
      return chooseFilesDialog.show({
        title: '从Zyvo添加文件',
        submitText: '添加到共享组',
        rootNode: newDriveRoot(),
        submit: (nodes) => emitter.emit('operator:action', 'add2sharedir', nodes, options),
      });
    },
    showEmptyContextMenu(context, position: Position): void {
      if (context.state.curShareDirNode) view.actions.showEmptyContextMenu(context, position);
      else showAreaMenu('sharedir', rootMenuItems, position);
    },
  },
});

/** What is listed already stays in view until the answer comes. A group that is gone is left. */
async function loadShareDirList({ state }: Context, isAsked = true): Promise<void> {
  await groupList.load(state.rootNode, isAsked);
  // Read after the load, because the user may have opened or left a group while it ran.
  const group = state.curShareDirNode;
  if (group && !state.rootNode.getKid(group.getId())) await leaveLostGroup({ state });
}

/** Others have disbanded the open group, or put the user out of it. */
async function leaveLostGroup(context: Context): Promise<void> {
  const { state } = context;
  const group = state.curShareDirNode;
  const leave = () => {
    // By the time the name is done the user may be at the list or in another group, and that one
    // must not be closed.
    if (state.curShareDirNode === group) void leaveLostGroup(context);
  };
  // When a name is being changed in the open folder, leave is called later instead, so that the
  // field isn't taken away from under the typing.
  if (!group || afterNamingIn(state.curNode, leave)) return;
  const message = `共享组“${shownName(group.getName())}”已解散，或你已不是其成员`;
  // Who is quitting or disbanding the group already knows, and hears of the outcome from
  // askToPart.
  if (!isBeingLeft(group)) zvToast.warn({ message, ...UNTIL_READ });
  await returnRoot({ state });
}

/** The list of groups says what has come into each last. */
const showNews = throttle((context: Context): void => {
  if (context.state.curShareDirNode || !isShown('sharedir')) return;
  // The running load may have been answered before the latest news, so the call is put off through
  // the throttle instead of dropped.
  if (groupList.loading) showNews(context);
  else void loadShareDirList(context, false);
}, 1000);

async function openDirNode(context: Context, folder: FileNode): Promise<void> {
  const group = groupOf(folder);
  if (!group) return returnRoot(context);
  // The folder is opened first, since loadShareDirList checks whichever group is open when its
  // answer comes.
  await view.actions.openDirNode(context, folder);
  // Members may have come and gone since the groups were listed.
  if (folder === group) void loadShareDirList(context, false);
}

async function returnRoot({ state }: Context): Promise<void> {
  // With no group open there is nothing to leave, and the list isn't loaded again.
  if (!state.curShareDirNode) return;
  leaveFolder(state.curNode);
  // Cleared before the load, or loadShareDirList would find the lost group still open and call
  // leaveLostGroup for it once more.
  state.curShareDirNode = null;
  state.curNode = state.rootNode;
  await loadShareDirList({ state });
}

function forget({ state }: Context, group: ShareDirNode): void {
  // Taken out at once, without waiting for a new list. If the group was open, returnRoot loads one
  // as well.
  state.rootNode.removeNode(group);
  if (state.curShareDirNode === group) void returnRoot({ state });
}
