import { nextTick, watch } from 'vue';
import type { SdkError } from '@bridge';
import type { DirItem, FileItem } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { namespace } from '@shared/base/console';
import { throttle } from '@shared/base/throttle';
import { FileNode } from '@shared/model/fileNode';
import { registerSpace, type FolderPage, type Space } from '@shared/spaces';
import { followUser, tellFailure } from '@shared/ui';
import { showsItems } from '@core/changes';
import { Listing } from '@core/listing';
import { folderSource } from '@core/listing/folderSource';
import { isShown } from '@core/place';
import { store } from '@core/store';
import type { FileLocation } from '@core/viewContracts';
import { findHeld, followPath, isInTree, newFolderIn, noteFolder } from './folderTree';
import { afterNamingIn, leaveFolder } from './leaveFolder';
import { noteOrder, orderOf, viewParts } from './viewParts';
import type { Context, ViewOptions, ViewState } from './viewParts';

export interface FolderViewState extends ViewState {
  rootNode: FileNode | null;
  /** The open folder. */
  curNode: FileNode | null;
  /** The page is to bring this item into view. */
  locatedNode: FileNode | null;
  rootNodeInited: boolean;
}

export interface FolderViewOptions<State> extends ViewOptions<State> {
  /** The space of an item, or of the open folder. Operations with this view's alias work in it too. */
  space(node?: FileNode): Space;
  /** The top folder of the open one's space, where that isn't the tree's root. */
  topFolder?(folder: FileNode): FileNode | undefined;
  opened?(state: State, folder: FileNode): void;
  /** A page has come, also one for a folder that the user has left. */
  listed?(state: State, folder: FileNode, page: FolderPage): void;
  /** Each of these shows the failure's text when missing. */
  listFailed?(state: State, error: SdkError): void;
  pathFailed?(state: State): void;
}

function nextChange(watched: () => unknown[]): Promise<void> {
  return new Promise((resolve) => watch(watched, () => resolve(), { once: true }));
}

/** Begins another tree; `loadRootFiles` lists it. */
export function setRoot(state: FolderViewState, root: FileNode): void {
  Object.assign(state, { rootNode: root, curNode: root, rootNodeInited: true });
}

/**
 * The parts of a store module for a view with folders: the tree as far as it is loaded, opening
 * and locating, new folders, and the members by which operations and uploads tell of changes.
 */
export function folderView<Own extends object>(options: FolderViewOptions<FolderViewState & Own>) {
  type State = FolderViewState & Own;
  const { alias } = options;
  const logger = namespace(alias);
  registerSpace(alias, (node) => options.space(node));
  const held = (key: string) => {
    const root = store.view(alias).rootFolder();
    return root && findHeld(root, key);
  };
  showsItems(alias, {
    // The service may have made a folder for it in the open one. An upload tells of each that it makes.
    lacks: ({ space, into, item }) =>
      into !== undefined && !item && space.home.alias === alias && !held(into),
    // The path above the open folder may name it.
    rename: (item) => held(item.getId())?.setName(item.getName()),
  });

  /** The first listing has come or failed: what came too early for it can go on. */
  let rootListed = () => {};
  const firstListing = new Promise<void>((resolve) => (rootListed = resolve));

  let created: Listing<FileNode, FileNode> | undefined;
  const listing = (state: State) => (created ??= new Listing(sourceOf(state)));
  const sourceOf = (state: State) =>
    folderSource({
      space: (folder) => options.space(folder),
      order: () => orderOf(state, options),
      listed(folder, page) {
        logger.log('listed', folder.getId(), 'finish_flag', page.finish_flag, 'at', Date.now());
        noteOrder(state, folder);
        options.listed?.(state, folder, page);
      },
      failed(error) {
        const open = state.curNode;
        const above = error.ret === resultCodes.folderGone && open?.getParent();
        // Who looks at something else needs no word of a folder that was deleted elsewhere.
        if (!above || (isShown(alias) && open !== ledTo)) tellOfFailedList(state, error);
        if (!above) return;
        const lead = () => {
          if (state.curNode === open) store.view(alias).dispatch('openDirNode', (ledTo = above));
        };
        if (!afterNamingIn(open!, lead)) lead();
      },
    });
  /** The last folder that was opened in place of one that is gone; if it is gone too, that was said. */
  let ledTo: FileNode | undefined;

  function tellOfFailedList(state: State, error: SdkError): void {
    if (options.listFailed) options.listFailed(state, error);
    else if (!followUp || error.ret === resultCodes.folderGone) tellFailure(error);
  }

  function showFolder(state: State, folder: FileNode): void {
    if (state.curNode && state.curNode !== folder) leaveFolder(state.curNode);
    if (state.rootNode) noteFolder(state.rootNode, folder);
    state.curNode = folder;
    state.locatedNode = null;
    options.opened?.(state, folder);
  }

  async function openDirNode({ state }: Context<State>, folder: FileNode): Promise<void> {
    logger.log('open folder', folder.getId(), 'at', Date.now());
    showFolder(state, folder);
    // The user comes back to their place in it: what has changed takes the old list's place.
    await listing(state).load(folder);
  }

  async function returnRoot(context: Context<State>): Promise<void> {
    if (context.state.rootNode) await openDirNode(context, context.state.rootNode);
  }

  /** Opens the last of the folders, which lead there from the root. */
  const location = (context: Context<State>, path: DirItem[]) => locate(context, { path });

  /** The same, and marks a file in it, however long the folder is. */
  async function locate(context: Context<State>, { path, file }: FileLocation): Promise<void> {
    await firstListing;
    const { state } = context;
    const root = state.rootNode;
    if (!root) return;
    const folder = followPath(root, path);
    const listed = openDirNode(context, folder);
    for (const other of folder.getSelectedKids()) other.setSelected(false);
    // What is held already needs no answer of the service, only a page that has shown the folder.
    await (file && folder.getKid(file) ? nextTick() : listed);
    void renewPath(state);
    const isOpen = () => state.curNode === folder;
    if (!file || !isOpen()) return;
    if (!folder.getKid(file)) await listing(state).loadAll();
    const hasGoneOn = followUser();
    // The list as this computer knew it has come first.
    while (isOpen() && !hasGoneOn() && !folder.getKid(file)) {
      await nextChange(() => [state.curNode, folder.getKidNodes()]);
      await listing(state).loadAll();
    }
    const node = folder.getKid(file);
    const hasChosen = folder.getSelectedKids().length > 0;
    if (!node || !isOpen() || hasGoneOn() || hasChosen) return;
    node.setSelected(true);
    state.locatedNode = node;
  }

  /**
   * The listing that follows a change. Only the page says when it fails: a toast would cover the one that
   * says that the change worked.
   */
  let followUp: Promise<void> | undefined;

  function contentsChanged({ state }: Context<State>, key: string): void {
    if (state.curNode?.getId() !== key || !isShown(alias)) return;
    const listed = store.view(alias).refresh();
    followUp = listed;
    void listed.then(() => {
      if (followUp === listed) followUp = undefined;
    });
  }

  /** Pictures may arrive by the hundred each second; a listing for each would never end. */
  const relistSoon = throttle((context: Context<State>, key: string): void => {
    if (listing(context.state).comesAnew) relistSoon(context, key);
    else contentsChanged(context, key);
  }, 1000);

  /** The path above the open folder is no part of its list. A failure leaves it as it is. */
  async function renewPath(state: State): Promise<void> {
    const { curNode: folder, rootNode: root } = state;
    if (!root || !folder) return;
    const top = options.topFolder?.(folder) ?? root;
    if (folder === top) return;
    const path = await options
      .space()
      .currentPath?.(folder.getId())
      .catch(() => undefined);
    const isOpen = state.curNode === folder && state.rootNode === root;
    if (!isOpen || path?.at(-1)?.dir_key !== folder.getId()) return;
    followPath(top, path);
    for (const item of path) {
      const known = item.dir_key !== root.getId() && held(item.dir_key ?? '');
      if (!known) continue;
      known.setName(item.dir_name ?? '');
      if (item.zyvo_team_dir_info) known.setTeamInfo(item.zyvo_team_dir_info);
    }
  }

  const parts = viewParts(options, {
    shown: ({ curNode }) => curNode ?? undefined,
    listing,
    topFolder({ rootNode, curNode }) {
      const top = options.topFolder ? curNode && options.topFolder(curNode) : rootNode;
      return top?.getId();
    },
  });
  return {
    state: (): FolderViewState => ({
      ...parts.state(),
      rootNode: null,
      curNode: null,
      locatedNode: null,
      rootNodeInited: false,
    }),
    getters: parts.getters,

    mutations: {
      /** Also what another view has shown. Of an open folder that goes the one above it is left. */
      remove(state: State, nodes: FileNode[]): void {
        const ids = new Set(nodes.map((node) => node.getId()));
        for (let folder = state.curNode; folder; folder = folder.getParent() ?? null) {
          const above = folder.getParent();
          if (!above || !ids.has(folder.getId())) continue;
          const removeThen = () => store.view(alias).commit('remove', nodes);
          if (afterNamingIn(state.curNode!, removeThen)) return;
          showFolder(state, above);
        }
        const root = store.view(alias).rootFolder();
        const keys = new Set(nodes.map((node) => node.getPdirKey()));
        const folders = [...nodes.map((node) => node.getParent()), ...[...keys].map(held)];
        for (const folder of new Set(folders)) {
          // Other views take them out of their own, be it a folder, a search or an activity.
          const isOwn = root && folder instanceof FileNode && isInTree(root, folder);
          if (isOwn) folder.removeNodes(nodes);
        }
      },
      /** Nothing is held or listed until the next `setRoot`. */
      dropTree(state: State): void {
        listing(state).stop();
        Object.assign(state, { rootNode: null, curNode: null, rootNodeInited: false });
      },
      /** A folder was created somewhere in the space. */
      createDir(state: State, { dirInfo, pdirKey }: { dirInfo: DirItem; pdirKey: string }): void {
        if (state.curNode?.getId() !== pdirKey) return;
        state.curNode.insertNode(new FileNode({ ...dirInfo, pdir_key: pdirKey }));
      },
    },

    actions: {
      ...parts.actions,
      async catchUp(context: Context<State>): Promise<boolean> {
        const hasChanged = await parts.actions.catchUp(context);
        if (hasChanged) await renewPath(context.state);
        return hasChanged;
      },
      async refresh(context: Context<State>): Promise<void> {
        await Promise.all([parts.actions.refresh(context), renewPath(context.state)]);
      },
      async loadRootFiles(context: Context<State>): Promise<void> {
        await returnRoot(context);
        rootListed();
      },
      openDirNode,
      returnRoot,
      location,
      locate,
      async openDirByKey(context: Context<State>, key: string): Promise<void> {
        await firstListing;
        const { state } = context;
        // eslint-disable-next-line zyvo/place -- only now is there a folder that the user could leave
        const from = state.curNode;
        const known = held(key);
        if (known) return known === from ? undefined : openDirNode(context, known);
        try {
          const path = (await options.space().path?.(key)) ?? [];
          const hasMovedOn = state.curNode !== from;
          if (!hasMovedOn) await location(context, path);
        } catch (error) {
          logger.log('no path to folder', key, error);
          if (options.pathFailed) options.pathFailed(state);
          else tellFailure(error);
        }
      },
      /** Puts a folder without a name yet into the open one; the page creates it once it has one. */
      createFolder({ state: { curNode } }: Context<State>): void {
        const isNaming = (node: FileNode) => node.isTempcreate() && node.isRenaming();
        if (curNode && !curNode.getKidNodes().some(isNaming))
          curNode.unshiftNode(newFolderIn(curNode));
      },
      /** An upload has finished a file or made a folder. */
      insertFileNode(
        context: Context<State>,
        { fileInfo, destDirKey }: { fileInfo: DirItem | FileItem; destDirKey: string },
      ): void {
        const { curNode } = context.state;
        if (curNode?.getId() !== destDirKey) return contentsChanged(context, destDirKey);
        const node = new FileNode(fileInfo);
        const replaced = curNode.getKid(node.getId());
        if (node.isImage() || node.isVideo()) return relistSoon(context, destDirKey);
        // A list that is on its way may tell of the former content.
        const hasFormer = 'file_version' in fileInfo && fileInfo.file_version! > 1;
        if (hasFormer && listing(context.state).loading) relistSoon(context, destDirKey);
        replaced?.update(node);
        // No two have one name: somebody has deleted, moved or renamed the other.
        if (!replaced && curNode.hasNamesake(node)) return relistSoon(context, destDirKey);
        const isListed = curNode.insertNode(replaced ?? node);
        // The page that it belongs to may have been on its way.
        if (!isListed && listing(context.state).loading) relistSoon(context, destDirKey);
      },
      /** For arrivals of which only a listing tells all. */
      relistSoon(context: Context<State>, key: string): void {
        if (context.state.curNode?.getId() === key) relistSoon(context, key);
        else contentsChanged(context, key);
      },
      moveToDir: contentsChanged,
      copyToDir: contentsChanged,
    },
  };
}
