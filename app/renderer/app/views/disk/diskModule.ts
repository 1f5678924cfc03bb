/*
 * Holds the state of the user's own drive and adapts the shared folder view to it. Loading starts
 * with a root node made from the user info, so that info has to be in the store first; the shared
 * view then fetches the pages and hands them to the listed hook, which looks for collecting
 * folders and reports the first list. Cut marks, pasting and the menu of the empty area are added
 * on top.
 */
import { monitor } from '@shared/base/monitor';
import { FileNode } from '@shared/model/fileNode';
import { pause } from '@shared/base/pause';
import { shownName } from '@shared/base/shownName';
import { driveSpace, type FolderPage } from '@shared/spaces';
import type { Position } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { emitter } from '@core/emitter';
import { here } from '@core/place';
import { store } from '@core/store';
import type { ListColumn, ListHeader } from '@kit';
import { pasteAvaliable } from '@operations/copyPaste';
import { folderOptions, folderView, setRoot, type FolderViewState } from '../recipe';

/**
 * Tells the types of the store about this module; at run time register() adds it.
 */
declare module '@core/store' {
  interface ViewModules {
    disk: typeof diskModule;
  }
}

interface DiskState extends FolderViewState {
  /** The root's first page has come. */
  firstloaded: boolean;
  /** The empty area's menu offers "粘贴". */
  canPaste: boolean;
  /**
   * Kept so that the next cut can take the marks off these nodes.
   */
  cutNodes: FileNode[];
  cate?: string;
}

/**
 * How many milliseconds the menu waits for the clipboard at most.
 */
const SLOW_CLIPBOARD = 300;

const view = folderView<DiskState>({
  alias: 'disk',
  space: () => driveSpace,
  ...folderOptions,
  menuItems: ({ canPaste }) => [
    ...(canPaste ? [{ name: '粘贴', method: 'paste' }] : []),
    { name: '上传文件', method: 'uploadFile' },
    { name: '上传文件夹', method: 'uploadFolder' },
    { name: '新建文件夹', method: 'createFolder' },
  ],
  opened(state): void {
    state.cate = 'personal';
  },
  // Runs for pages of any folder, hence the comparison with the root before the first list is
  // reported.
  listed(state, folder, page): void {
    noticeInbox(folder, page);
    if (folder === state.rootNode) reportFirstList(state);
  },
  pathFailed: (): void => store.commit('control/reloadPage'),
});

/** The folders of the user's own drive. */
export const diskModule = defineModule({
  state: (): DiskState => ({ ...view.state(), firstloaded: false, canPaste: false, cutNodes: [] }),

  getters: {
    ...view.getters,
    // The root has no parent and so doesn't get the uploader column. The column goes into a new
    // array, which leaves headerItems in the state unchanged.
    listHeader({ headerItems, loadParams, curNode }: DiskState): ListHeader {
      const isInbox = curNode?.getParent() && curNode.isInboxDir();
      const items = isInbox ? [...headerItems, uploader] : headerItems;
      return { items, sortField: loadParams.sortField };
    },
  },

  mutations: {
    ...view.mutations,
    initRootNode(state: DiskState, user: RootKeys) {
      const keys = { dir_key: user.main_dir_key ?? '', pdir_key: user.root_dir_key ?? '' };
      setRoot(state, new FileNode({ ...keys, dir_name: '全部' }));
    },
    changeCanPaste(state: DiskState, canPaste: boolean) {
      state.canPaste = canPaste;
    },
    // The old marks go before the new ones are set, so a node that is in both lists stays marked.
    // An empty list just clears them.
    markCut(state: DiskState, nodes: FileNode[]) {
      for (const node of state.cutNodes) node.setIsCut(false);
      for (const node of nodes) node.setIsCut(true);
      state.cutNodes = nodes;
    },
  },

  actions: {
    ...view.actions,
    // The root must be set before the shared action runs, as that lists the root's files.
    loadDiskRootFiles(context): Promise<void> {
      context.commit('initRootNode', context.rootState.userInfo);
      return view.actions.loadRootFiles(context);
    },
    paste({ state }): void {
      emitter.emit('operator:action', 'paste', state.curNode, here());
    },
    cut: ({ commit }, nodes: FileNode[]): void => commit('markCut', nodes),
    clearCut: ({ commit }): void => commit('markCut', []),
    async showEmptyContextMenu(context, position: Position): Promise<void> {
      const folder = context.state.curNode;
      // The program that holds the clipboard may take its time, which the menu doesn't wait for.
      const canPaste = await Promise.race([pasteAvaliable(folder), pause(SLOW_CLIPBOARD)]);
      // The user may have opened another folder during the wait, and the answer was about the old
      // one.
      if (context.state.curNode !== folder) return;
      // If the clipboard is too slow, the value is undefined and pasting is offered all the same;
      // only a definite false hides it. It is stored before the menu is shown, since menuItems
      // reads it from the state.
      context.commit('changeCanPaste', canPaste ?? true);
      view.actions.showEmptyContextMenu.call(this, context, position);
    },
  },
});

type RootKeys = { main_dir_key?: string | null; root_dir_key?: string | null };

const uploader: ListColumn = {
  text: '上传者',
  name: 'uploader',
  cell: (node) => shownName(node.getExtInfo().upload_nickname ?? ''),
};

/** Only its files tell that a folder collects them from other people. */
function noticeInbox(folder: FileNode, { file_list = [] }: FolderPage): void {
  // The first file with a key decides. A page without one changes nothing, so a mark set earlier
  // stays.
  const key = file_list.find(({ ext_info }) => ext_info?.inbox_key)?.ext_info?.inbox_key;
  if (key && !folder.isInboxDir()) folder.setInboxDir(key);
}

/** A user who had to type a password first would spoil the measurement. */
function reportFirstList(state: DiskState): void {
  if (state.firstloaded) return;
  // Set before the password check, so a start with a password counts as done and no later page is
  // reported in its place.
  state.firstloaded = true;
  if (!store.state.userInfo.is_pwd_open) monitor.reportCurrentTime('listShowTime', true);
}
