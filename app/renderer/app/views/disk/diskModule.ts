import type { ServiceRecord } from '@bridge';
import { namespace } from '@shared/base/console';
import { emitter } from '@core/emitter';
import { FileNode } from '@shared/model/fileNode';
import { report } from '@shared/base/report';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { pasteAvaliable } from '@operations/copyPaste';
import { createViewModule, showEmptyMenu, type ViewState } from '../recipe';
import { diskListing, firstListing } from './diskListing';

export interface DiskState {
  /** "全部"; there once the user is loaded. */
  rootNode: FileNode | null;
  /** The open folder. */
  curNode: FileNode | null;
  rootNodeInited: boolean;
  /** The root's first page has come. */
  firstloaded: boolean;
  /** The empty area's menu offers "粘贴". */
  canPaste: boolean;
  cutNodes: FileNode[];
  cate?: string;
}

type State = ViewState & DiskState;
interface Placed {
  fileNode: FileNode;
  dirNode: FileNode;
}

const newFolderName = '新建文件夹';
const logger = namespace('disk');

/** The drive's folders: the tree as far as it is loaded, and the open folder in it. */
export const diskModule = createViewModule<DiskState>({
  alias: 'disk',
  sortField: 2,
  headerItems: [
    { text: '名称', name: 'name', sortable: true, reverse: true, sortField: 2 },
    { text: '上次修改时间', name: 'time', sortable: true, reverse: false, sortField: 1 },
    { text: '大小', name: 'size', sortable: false, reverse: false, sortField: 3 },
  ],
  sortMenu: [
    { name: '文件名', value: 2, reverse: true },
    { name: '修改时间', value: 1, reverse: false },
  ],
  shown: ({ curNode }) => curNode ?? undefined,
  listing: () => diskListing,
  menuItems: ({ canPaste }) => [
    ...(canPaste ? [{ name: '粘贴', method: 'paste' }] : []),
    { name: '上传文件', method: 'uploadFile' },
    { name: '上传文件夹', method: 'uploadFolder' },
    { name: '新建文件夹', method: 'createFolder' },
  ],
  state: () => ({
    rootNode: null,
    curNode: null,
    rootNodeInited: false,
    firstloaded: false,
    canPaste: false,
    cutNodes: [],
  }),

  getters: {
    listHeader: ({ headerItems, loadParams, curNode }) => ({
      items:
        curNode?.getParent() && curNode.isInboxDir() ? [...headerItems, uploader] : headerItems,
      sortField: loadParams.sortField,
    }),
  },

  mutations: {
    initRootNode(state, user: ServiceRecord) {
      state.rootNode = new FileNode({
        dir_key: user.main_dir_key,
        pdir_key: user.root_dir_key,
        dir_name: '全部',
      });
      state.curNode = state.rootNode;
      state.rootNodeInited = true;
    },
    setCurNode(state, folder: FileNode) {
      state.curNode = folder;
    },
    setFirstLoaded(state, loaded: boolean) {
      state.firstloaded = loaded;
    },
    setCate(state, cate: string) {
      state.cate = cate;
    },
    changeCanPaste(state, canPaste: boolean) {
      state.canPaste = canPaste;
    },
    unshiftToCurNode: ({ curNode }, node: FileNode) => curNode?.unshiftNode(node),
    removeFromCurNode: ({ curNode }, node: FileNode) => curNode?.removeNode(node),
    unshiftToDirNode: (_state, { fileNode, dirNode }: Placed) => dirNode.unshiftNode(fileNode),
    removeFromDirNode: (_state, { fileNode, dirNode }: Placed) => dirNode.removeNode(fileNode),
    /** A folder was created somewhere in the drive. */
    createDir(state, { dirInfo, pdirKey }: { dirInfo: ServiceRecord; pdirKey: string }) {
      if (isOpen(state, pdirKey)) {
        state.curNode!.unshiftNode(new FileNode({ ...dirInfo, pdir_key: pdirKey }));
      } else {
        markDirty(state, pdirKey);
      }
    },
    markCut(state, nodes: FileNode[]) {
      for (const node of state.cutNodes) node.setIsCut(false);
      for (const node of nodes) node.setIsCut(true);
      state.cutNodes = nodes;
    },
  },

  actions: {
    async loadDiskRootFiles({ state, commit, rootState }) {
      commit('initRootNode', rootState.userInfo);
      await diskListing.load(state.rootNode!);
      firstListing.settle();
    },

    async openDirNode({ commit }, folder: FileNode) {
      logger.log('open folder', folder.getName(), folder.getId());
      commit('setCurNode', folder);
      if (folder.isDirty()) folder.removeAll();
      await diskListing.load(folder);
    },
    async returnRoot({ state, commit, dispatch }) {
      if (!state.rootNode) return;
      commit('setCate', 'personal');
      await dispatch('openDirNode', state.rootNode);
    },
    async openDirByKey({ state, commit, dispatch }, key: string) {
      await firstListing.settled;
      const from = state.curNode;
      const known = state.rootNode?.getKid(key, true);
      if (known) return known === from ? undefined : dispatch('openDirNode', known);
      try {
        const { items } = await diskServices('PERSON').fetchDirPath({ dirKey: key });
        const hasMovedOn = state.curNode !== from;
        if (!hasMovedOn) await dispatch('location', items);
      } catch (error) {
        logger.log('no path to folder', key, error);
        commit('control/reloadPage', null, { root: true });
      }
    },
    /** Opens the last of the folders, which lead there from the drive's root. */
    async location({ state, commit, dispatch }, path: ServiceRecord[]) {
      await firstListing.settled;
      if (!state.rootNode) return;
      commit('setCate', 'personal');
      const folder = path.reduce(stepInto, state.rootNode);
      await dispatch(folder === state.rootNode ? 'returnRoot' : 'openDirNode', folder);
    },

    /** Puts a folder without a name yet into the open one; the page creates it once it has one. */
    createFolder({ state, commit }) {
      const folder = state.curNode;
      if (!folder) return;
      const item = {
        dir_key: '__temp__',
        pdir_key: folder.getId(),
        ppdir_key: folder.getPdirKey(),
        dir_name: freeName(folder, newFolderName),
        tempcreate: true,
      };
      commit('unshiftToCurNode', new FileNode(item));
    },
    /** An upload has finished a file or made a folder. */
    async insertFileNode(context, item: { fileInfo: ServiceRecord; destDirKey: string }) {
      const { state, commit, dispatch } = context;
      if (!isOpen(state, item.destDirKey)) return markDirty(state, item.destDirKey);
      const node = new FileNode(item.fileInfo);
      // Only a new listing brings their thumbnails.
      if (node.isImage() || node.isVideo()) await dispatch('refresh');
      else commit('unshiftToCurNode', node);
    },
    moveToDir: ({ state, dispatch }, key: string) => contentsChanged(state, key, dispatch),
    copyToDir: ({ state, dispatch }, key: string) => contentsChanged(state, key, dispatch),

    paste({ state }) {
      emitter.emit('operator:action', 'paste', state.curNode, { mod: 'disk' });
    },
    cut: ({ commit }, nodes: FileNode[]) => commit('markCut', nodes),
    clearCut: ({ commit }) => commit('markCut', []),

    showEmptyContextMenu(context, position: { x: number; y: number }) {
      context.commit('changeCanPaste', pasteAvaliable(context.state.curNode));
      showEmptyMenu(context, position);
    },
    async refresh({ state }) {
      report.hot('ctxmenu_refresh');
      await firstListing.settled;
      if (state.curNode) await diskListing.load(state.curNode);
    },
  },
});

const uploader = {
  text: '上传者',
  name: 'uploader',
  sortable: false,
  reverse: false,
  sortField: 3,
};

function isOpen({ curNode }: State, key: string): boolean {
  return curNode?.getId() === key;
}

/** A loaded folder is listed anew when it is opened next. */
function markDirty({ rootNode }: State, key: string): void {
  rootNode?.getKid(key, true)?.setDirty(true);
}

async function contentsChanged(
  state: State,
  key: string,
  dispatch: (action: string) => Promise<unknown>,
): Promise<void> {
  if (isOpen(state, key)) await dispatch('refresh');
  else markDirty(state, key);
}

/** The child that stands for the item, made if need be. What lies around it is listed anew. */
function stepInto(folder: FileNode, item: ServiceRecord): FileNode {
  if (item.dir_key === folder.getId()) return folder;
  const known = folder.getKid(item.dir_key);
  const child = known ?? new FileNode(item);
  if (!known) folder.addNode(child);
  folder.setDirty(true);
  child.setDirty(true);
  return child;
}

function freeName(folder: FileNode, name: string): string {
  const taken = new Set(folder.getKidNodes().map((node) => node.getName()));
  let number = 0;
  while (taken.has(number ? `${name}${number}` : name)) number += 1;
  return number ? `${name}${number}` : name;
}
