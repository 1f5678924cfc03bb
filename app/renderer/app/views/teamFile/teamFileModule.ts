import type { TeamDirBasicInfo, TeamRecord } from '@protocol';
import { here } from '@core/place';
import { store, type AddressedView } from '@core/store';
import { defineModule } from '@core/defineModule';
import type { FileLocation } from '@core/viewContracts';
import { requestsFor, spaceInTeam, teamOf, type TeamNode } from '@features/team';
import { importIntoTeam } from '@operations/team/importIntoTeam';
import { chooseFilesDialog } from '@features/chooseFiles';
import { newDriveRoot } from '@features/upload/destinations';
import { FileNode } from '@shared/model/fileNode';
import { nameMistake } from '@shared/model/nameMistake';
import { unasked } from '@shared/requests/asked';
import { driveOf } from '@shared/requests/diskServices';
import { placeOf, type Space } from '@shared/spaces';
import { tellFailure, zvInputBox, zvLimit, zvToast } from '@shared/ui';
import { folderOptions, folderView, setRoot, type FolderViewState } from '../recipe';
import { deliverDirOwner } from './deliverDirOwner';

declare module '@core/store' {
  interface ViewModules {
    teamFile: typeof teamFileModule;
  }
}

/** A folder's activity as far as it has been loaded. */
export interface DirRecordList {
  records: TeamRecord[];
  /** Where the next page begins. */
  localVersion: string;
  isLoadDone: boolean;
  isLoading: boolean;
  /** The next page has not come. */
  hasFailed: boolean;
}

interface TeamFileState extends FolderViewState {
  /** The folder that the sidebar tells of; never the root. */
  curInfoShowDirNode: FileNode | null;
  /** The page is to open this folder's permissions. */
  managingDirNode: FileNode | null;
  /** What was sought when a result of the search led here; empty otherwise. */
  sourceKeyword: string;
  /** By folder key, which no other team has. */
  dirBaseInfo: Record<string, TeamDirBasicInfo>;
  /** The folder of which nothing could be learned. */
  unknownDirKey: string;
  dirRecords: Record<string, DirRecordList>;
}

const RECORDS_IN_PAGE = 50;

const own: AddressedView = store.view('teamFile');

const view = folderView<TeamFileState>({
  alias: 'teamFile',
  space: (node): Space => spaceInTeam(node ?? own.rootFolder()),
  ...folderOptions,
  menuItems: (state) => [
    ...(mayUpload(state)
      ? [
          { name: '上传文件', method: 'uploadFile' },
          { name: '上传文件夹', method: 'uploadFolder' },
        ]
      : []),
    ...(mayCreate(state) ? [{ name: '新建文件夹', method: 'createFolder' }] : []),
  ],
  opened(state, folder) {
    showInSidebar(state, folder);
    void learnLevel(folder);
  },
  pathFailed: () => own.dispatch('returnRoot'),
});

/** The files of the current team, and what its sidebar tells of the folders. */
export const teamFileModule = defineModule({
  state: (): TeamFileState => ({
    ...view.state(),
    curInfoShowDirNode: null,
    managingDirNode: null,
    sourceKeyword: '',
    dirBaseInfo: {},
    unknownDirKey: '',
    dirRecords: {},
  }),

  getters: {
    ...view.getters,
    isInRoot,
    uploadEnable: mayUpload,
    createEnable: mayCreate,
    curDirBaseInfo: ({ curInfoShowDirNode, dirBaseInfo }: TeamFileState) =>
      dirBaseInfo[curInfoShowDirNode?.getId() ?? ''],
    curDirRecordInfo: ({ curInfoShowDirNode, dirRecords }: TeamFileState) =>
      dirRecords[curInfoShowDirNode?.getId() ?? ''],
  },

  mutations: {
    ...view.mutations,
    setCurTeamNode(state: TeamFileState, team: TeamNode) {
      setRoot(state, team);
      state.sourceKeyword = '';
      state.curInfoShowDirNode = null;
    },
    setCurInfoShowDirNode: showInSidebar,
    setManagingDirNode(state: TeamFileState, folder: FileNode | null) {
      state.managingDirNode = folder;
    },
  },

  actions: {
    ...view.actions,

    teamSwitch({ commit }, team: TeamNode): void {
      commit('setCurTeamNode', team);
    },

    async refresh(context): Promise<void> {
      void this.dispatch('followInSidebar');
      await view.actions.refresh(context);
    },
    async catchUp(context): Promise<boolean> {
      const hasChanged = await view.actions.catchUp(context);
      if (hasChanged) void this.dispatch('followInSidebar');
      return hasChanged;
    },
    followInSidebar({ state }): void {
      const folder = state.curNode;
      if (!folder || isInRoot(state)) return;
      void this.dispatch('loadDirBaseInfo', folder);
      void this.dispatch('refreshLoadDirRecordList', folder);
    },

    createFolder(context): void {
      if (isInRoot(context.state)) void this.dispatch('createTopFolder');
      else view.actions.createFolder(context);
    },

    /** A folder of the whole team: who may work in it is asked right away. */
    createTopFolder({ state: { rootNode: root }, commit }): void {
      if (!root) return;
      const place = here();
      let folder: FileNode;
      const create = async (name: string) => {
        const mistake = nameMistake(name);
        if (mistake) throw new Error(mistake);
        const record = await spaceInTeam(root)
          .createDir(placeOf(root), name)
          .catch((error: unknown) => {
            // Another manager may have taken the name.
            void this.dispatch('catchUp');
            throw error;
          });
        folder = new FileNode(record);
        root.insertNode(folder);
      };
      zvInputBox.show({
        title: '创建文件夹',
        placeholder: '输入名称',
        okBtnText: '新建',
        submit: create,
        done() {
          if (place.isCurrent()) commit('setManagingDirNode', folder);
          else zvToast.ok(`“${zvLimit(folder.getName(), 20)}”已创建`);
        },
      });
    },

    /** Keeps the search's words, for the way back to its hits. */
    async locationFromSearch(context, wish: FileLocation & { keyword: string }) {
      context.state.sourceKeyword = wish.keyword;
      await view.actions.locate(context, wish);
    },

    resetSourcePayload({ state }): void {
      state.sourceKeyword = '';
    },

    async loadDirBaseInfo({ state }, folder: FileNode): Promise<void> {
      if (folder.isRoot()) return;
      state.unknownDirKey = '';
      try {
        const info = await requestsFor(folder).fetchTeamDirBaseInfo({ dirKey: folder.getId() });
        if (info) state.dirBaseInfo[folder.getId()] = info;
        else state.unknownDirKey = folder.getId();
      } catch (error) {
        state.unknownDirKey = folder.getId();
        tellFailure(error);
      }
    },

    /** The next page of the folder's activity; nothing while one is on its way. */
    async loadDirRecordList({ state }, folder: FileNode): Promise<void> {
      const dirKey = folder.getId();
      state.dirRecords[dirKey] ??= {
        records: [],
        localVersion: '',
        isLoadDone: false,
        isLoading: false,
        hasFailed: false,
      };
      const list = state.dirRecords[dirKey];
      if (folder.isRoot() || list.isLoadDone || list.isLoading) return;
      list.isLoading = true;
      list.hasFailed = false;
      try {
        const { localVersion } = list;
        const page = { dirKey, localVersion, count: RECORDS_IN_PAGE };
        const answer = await unasked(() => requestsFor(folder).fetchDirRecordList(page));
        list.records.push(...(answer.record_list ?? []));
        list.localVersion = answer.server_version || localVersion;
        list.isLoadDone = Boolean(answer.finish_flag);
      } catch (error) {
        list.hasFailed = true;
        tellFailure(error);
      }
      list.isLoading = false;
    },

    /** What has happened since comes ahead of the records that are there. */
    async refreshLoadDirRecordList({ state }, folder: FileNode): Promise<void> {
      const dirKey = folder.getId();
      const list = state.dirRecords[dirKey];
      if (!list) return this.dispatch('loadDirRecordList', folder);
      const page = { dirKey, localVersion: '', count: RECORDS_IN_PAGE };
      const answer = await requestsFor(folder)
        .fetchDirRecordList(page)
        .catch(() => undefined);
      if (!answer || state.dirRecords[dirKey] !== list) return;
      const newest = answer.record_list ?? [];
      // A record within them that is missing now has gone into a newer one.
      const last = newest.at(-1)?.record_id ?? 0;
      const older = list.records.filter(({ record_id = 0 }) => record_id < last);
      if (older.length < list.records.length) {
        list.records = [...newest, ...older];
        return;
      }
      state.dirRecords[dirKey] = {
        records: newest,
        localVersion: answer.server_version ?? '',
        isLoadDone: Boolean(answer.finish_flag),
        isLoading: false,
        hasFailed: false,
      };
    },

    deliverDirOwner(_context, delivery: Parameters<typeof deliverDirOwner>[0]): Promise<void> {
      return deliverDirOwner(delivery);
    },

    /** A member has another name now. */
    handleOwnerRename({ state: { curInfoShowDirNode } }): void {
      if (curInfoShowDirNode) void this.dispatch('loadDirBaseInfo', curInfoShowDirNode);
    },

    /** Lets the user pick files of the own drive, and copies them into the open folder. */
    showImportBox({ state: { rootNode, curNode } }): void {
      if (!rootNode || !curNode) return;
      const target = placeOf(curNode);
      void chooseFilesDialog.show({
        rootNode: newDriveRoot(),
        title: '从个人云盘导入',
        submitText: '导入',
        submit: (chosen) => void importIntoTeam(rootNode as TeamNode, target, chosen),
      });
    },
  },
});

function isInRoot({ curNode, rootNode }: TeamFileState): boolean {
  return curNode === rootNode;
}

function mayUpload(state: TeamFileState): boolean {
  return Boolean(state.curNode) && !isInRoot(state) && state.curNode!.hasTeamAuth('UPLOAD');
}

function mayCreate(state: TeamFileState): boolean {
  return state.curNode?.mayHoldNewFolder() ?? false;
}

/** Others change what the user may do in a folder, and no listing of the folder itself tells it. */
async function learnLevel(folder: FileNode): Promise<void> {
  if (folder.isRoot()) return;
  const dirKey = folder.getId();
  const drive = driveOf(teamOf(folder)!.getTeamUin());
  const answer = await drive.fetchCurrentDirPath({ dirKey }).catch(() => undefined);
  const record = answer?.items?.find((item) => item.dir_key === dirKey);
  if (record?.zyvo_team_dir_info) folder.setTeamInfo(record.zyvo_team_dir_info);
}

function showInSidebar(state: TeamFileState, folder: FileNode): void {
  state.curInfoShowDirNode = folder.isRoot() ? null : folder;
}
