import { markRaw, type Raw } from 'vue';
import { AccountStatus } from '@protocol/accountStatus';
import { resultCodes } from '@protocol/resultCodes';
import { announce } from '@core/changes';
import { defineModule } from '@core/defineModule';
import { emitter } from '@core/emitter';
import { here, isShown } from '@core/place';
import { store, type RootState } from '@core/store';
import { nextTurn } from '@shared/base/inSteps';
import { throttle } from '@shared/base/throttle';
import { onReturn } from '@shared/base/returns';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { driveSpace } from '@shared/spaces';
import { tellFailure, zvToast } from '@shared/ui';
import { zvDownload } from '@transfer/download';
import {
  OfflineTask,
  OfflineTaskQueue,
  type OfflineFileNode,
  type ParsedLink,
} from '@transfer/offline';
import { taskRecorder } from '@transfer/records';
import { TaskQueueState, TaskState, type zvTask, type zvTaskQueue } from '@transfer/tasks';
import { endPreUploads, BelongTask, FileTask, zvUploader } from '@transfer/upload';
import { loadCloudConfig, type Privileges } from '../account/vip';
import { goOnAfter, isHeldUpBy, lacksSpace, spaceLeft, wouldFit } from './failures';
import {
  groupFolderOf,
  isOffline,
  isOfSafebox,
  isOfTeam,
  isSafeboxGroup,
  wantsPassword,
  type ListedParent,
  type ListedTask,
  type WindowTask,
} from './listedTask';
import { restoreTasks } from './restoreTasks';
import { sayTransfers } from './sayTransfers';
import { badgeOf, countOf, managerStateOf, queuesOf } from './summary';
import { TaskRootNode } from './taskRootNode';
import { tracesOf } from './tracesOf';

declare module '@core/store' {
  interface ViewModules {
    manager: typeof managerModule;
  }
}

interface State {
  modAlias: string;
  /** Tasks and queues are not reactive. Whoever shows them reads this, which counts their changes. */
  revision: number;
  taskRootNode: Raw<TaskRootNode>;
  /** The tasks of earlier runs are back. */
  isRestored: boolean;
  uploadTaskQueue: zvTaskQueue | null;
  wishQueue: zvTaskQueue | null;
  downloadTaskQueue: zvTaskQueue | null;
  offlineTaskQueue: Raw<OfflineTaskQueue>;
  privilege: Privileges | null;
  safeboxTaskNode: BelongTask | null;
  /** The folder task that is open in the list, and the way to it from the top. */
  curMutiTask: ListedParent | null;
  curMutilTaskQueue: ListedParent[];
  /** An upload that hasn't ended was refused for lack of space, and none that was would fit by now. */
  spaceNotEnough: boolean;
  tempVip: boolean;
  uploadingTipShowed: boolean;
}

interface OfflineDownload {
  offlineInfo: ParsedLink;
  fileNodes: readonly OfflineFileNode[];
  destDir?: FileNode;
}

const SPACE_REFRESH_INTERVAL = 30_000;
const OFFLINE_FAILURE = '添加离线任务失败';

const refreshSpace = throttle(() => void readSpace(), SPACE_REFRESH_INTERVAL);

async function readSpace(): Promise<void> {
  await store.dispatch('userInfo/loadSpaceFlowInfo');
  // The figure may be the same as before, where something was refused just before there was room.
  store.commit('manager/followSpace');
}

/** After the last upload nobody waits for the figure. */
function showSpaceAtRest(uploads: TaskQueueState): void {
  if (uploads !== TaskQueueState.RUNNING) refreshSpace.flush();
}

/** Whoever needs the module first brings it. */
export function registerManager(): void {
  if (store.hasModule('manager')) return;
  store.registerModule('manager', managerModule);
  store.commit('manager/init');
  store.watch(
    ({ safebox }) => safebox?.loginTimeout === false,
    (isGiven) => isGiven && store.commit('manager/passwordGiven'),
  );
  store.watch(spaceLeft, () => store.commit('manager/followSpace'));
  // The record is read anew where the user looks what their account lacks.
  store.watch(({ userInfo }) => userInfo.space_clean_info, resumeHeldUp);
  onReturn(() => void resumeInGroups());
  sayTransfers();
}

const managerModule = defineModule({
  state: (): State => ({
    modAlias: 'taskmanager',
    revision: 0,
    taskRootNode: markRaw(new TaskRootNode()),
    isRestored: false,
    uploadTaskQueue: null,
    wishQueue: null,
    downloadTaskQueue: null,
    offlineTaskQueue: markRaw(new OfflineTaskQueue()),
    privilege: null,
    safeboxTaskNode: null,
    curMutiTask: null,
    curMutilTaskQueue: [],
    spaceNotEnough: false,
    tempVip: false,
    uploadingTipShowed: false,
  }),
  getters: {
    actived: (state, _getters, window): boolean => isShown(state.modAlias, window),
    managerState: (state) => managerStateOf(current(state)),
    doneCount: (state) => countOf(current(state), 'getDoneCount'),
    runningTaskCnt: (state) => badgeOf(current(state)),
    /** Of those that `clearAll` cancels. */
    hasUnfinishedTasks: (state) =>
      countOf(current(state), 'getExecuteCount') > unfinishedSaves(state).size,
    hasSafeboxTransfers: (state): boolean =>
      current(state)
        .taskRootNode.getAllTasks()
        .some((task) => isOfSafebox(task) && task.isAlive()),
  },
  mutations: {
    init(state) {
      state.uploadTaskQueue = markRaw(zvUploader.taskQueue);
      state.wishQueue = markRaw(zvUploader.wishQueue);
      state.downloadTaskQueue = markRaw(zvDownload.taskQueue);
      for (const queue of queuesOf(state)) queue.$on('refresh', () => redraw(state));
      state.uploadTaskQueue.$on('statechange', showSpaceAtRest);
      state.offlineTaskQueue.$on('refresh', () => redraw(state));
      state.offlineTaskQueue.$on('arrived', (task) => {
        announce({ space: driveSpace, into: task.getPdirKey() });
        void store.dispatch('userInfo/loadSpaceFlowInfo');
      });
      state.offlineTaskQueue.$on('gone', (tasks) => remove(state, tasks));
    },
    setPrivilege(state, privilege: Privileges) {
      state.privilege = privilege;
    },
    setSpaceNotEnough(state, isLacking: boolean) {
      state.spaceNotEnough = isLacking;
    },
    /** Others make room, too, or a larger quota does. What is on its way takes some as it arrives. */
    followSpace(state) {
      const refused = state.taskRootNode.getAllTasks().filter(lacksSpace);
      const hasUploads = refused.some((task) => !isOffline(task));
      state.spaceNotEnough = hasUploads && !refused.some(wouldFit);
    },
    setTempVip(state, isVip: boolean) {
      state.tempVip = isVip;
    },
    setUploadingTipShowed(state, wasShown: boolean) {
      state.uploadingTipShowed = wasShown;
    },
    /** The first group is adopted; a later one hands its children over to it. */
    getSafeboxTask(state, group: BelongTask) {
      adoptGroup(state, group);
    },
    addTasks(state, tasks: readonly WindowTask[]) {
      list(state, tasks);
      taskRecorder.recordAll(tasks);
    },
    openMutiTask(state, task: ListedParent) {
      const path = state.curMutilTaskQueue;
      const above = path.includes(task) ? path.slice(0, path.indexOf(task)) : path;
      openPath(state, [...above, task]);
    },
    /** Asks for the password that the task waits for. */
    resumeWithPassword(state, task: ListedTask) {
      (task as WindowTask).setAwaited(true);
      openPath(state, [task as ListedParent]);
    },
    passwordGiven(state) {
      for (const task of state.taskRootNode.getAllTasks().filter(isOfSafebox) as WindowTask[]) {
        const isToldTo = task.isAwaited_;
        task.setAwaited(false);
        // Refused as nobody had opened the safebox, since the client or the service has started anew.
        goOnAfter(resultCodes.safeTokenEnded, [task]);
        if (isToldTo && (task.isPause() || task.isFail())) task.changeState(TaskState.IDLE);
      }
    },
    exitMutiTask(state) {
      openPath(state, []);
    },
    saveRecordList() {
      void taskRecorder.flush();
    },
    stopUploads() {
      endPreUploads();
    },
    closeRecordList(state) {
      taskRecorder.close();
      // What became a task now would come a second time after the next start.
      state.wishQueue?.pause();
    },
  },
  actions: {
    async loadCloudConfig({ commit }) {
      commit('setPrivilege', (await loadCloudConfig()).cloudPrivilege);
      bridge().upload.vipSpeedup();
    },
    async loadRecordList({ state, rootState }) {
      const tasks = await restoreTasks(() => state.taskRootNode.getAllTasks());
      const open = tasks.filter((task) => !isSafeboxGroup(task));
      list(state, open);
      for (const group of tasks.filter((task) => task instanceof BelongTask)) {
        adoptGroup(state, group);
        if (group.isAwaited_) resumeGroup(state, rootState, 'takeUp');
      }
      for (const queue of queuesOf(state)) queue.updateTaskstate();
      // The list is drawn first.
      await nextTurn();
      // The user has signed in again since.
      goOnAfter(resultCodes.sessionEnded, open);
      resumeHeldUp();
      void resumeInGroups();
      state.isRestored = true;
    },
    /** Resolves when records and service know what became of the tasks. */
    async storeRecordList({ state }) {
      await Promise.all([taskRecorder.flush(), state.offlineTaskQueue.lazyRemoveTask()]);
      // What was on its way has arrived meanwhile.
      await taskRecorder.flush();
    },
    /** Adds the service's downloads that aren't listed yet; `auto`: nobody asked for it. */
    async loadOfflineTasks({ state }, auto?: boolean) {
      try {
        const { task_list: records = [] } = await diskServices('PERSON').fetchOfflineDownloadList();
        const queue = state.offlineTaskQueue;
        for (const record of records) {
          const task = new OfflineTask(record);
          if (queue.hasTask(task)) continue;
          queue.tail(task);
          state.taskRootNode.addTasks([task]);
          task.follow(record);
        }
        if (records.length > 0) queue.start();
      } catch (error) {
        if (!auto) tellFailure(error, OFFLINE_FAILURE);
      }
    },
    /** Has the service fetch the chosen files of what it has parsed. */
    async downloadOffline(_context, { offlineInfo, fileNodes, destDir }: OfflineDownload) {
      try {
        await diskServices('PERSON').addBtOfflineDownloadTask({
          torrentHex: offlineInfo.torrent_hex ?? '',
          isDefaultDir: !destDir,
          ppdirKey: destDir?.getPdirKey() ?? '',
          pdirKey: destDir?.getId() ?? '',
          dirName: offlineInfo.dir_name ?? '',
          fileNodes,
        });
      } catch (error) {
        tellFailure(error, OFFLINE_FAILURE);
        throw error;
      }
      void this.dispatch('loadOfflineTasks');
    },
    refreshSpaceFlowInfo() {
      refreshSpace();
    },
    /** Shows where the task's item lives. */
    location(_context, task: ListedTask) {
      if (isOffline(task))
        return emitter.emit('operator:action', 'location', task.getFileNode()!, here());
      const folder = task.getDestDirNode?.();
      if (isSafeboxGroup(task)) {
        this.root.commit('nav/switchModule', { mod: { alias: 'safebox', path: '/disk/safebox' } });
      } else if (task.getBizType() === 'download') {
        emitter.emit(isOfTeam(task) ? 'teamOperator:action' : 'operator:action', 'explore', task);
      } else if (folder) {
        const [category, file, name] = [task.getCategory(), task.getCloudId?.(), task.getName()];
        const options = { ...here(), category, file, name };
        const { team_uin: teamUin } = task.getExtraInfo() ?? {};
        if (!isOfTeam(task)) emitter.emit('operator:action', 'location', folder, options);
        else emitter.emit('teamOperator:action', 'location', folder, { ...options, teamUin });
      }
    },
    startAll({ state, rootState }) {
      for (const queue of queuesOf(state)) queue.restart();
      state.offlineTaskQueue.restart();
      resumeAllInGroup(state, rootState, 'takeUp');
    },
    pauseAll({ state }) {
      for (const queue of queuesOf(state)) queue.pause();
      state.safeboxTaskNode?.changeState(TaskState.PAUSE);
    },
    retryError({ state, rootState }) {
      for (const queue of queuesOf(state)) queue.retry();
      for (const task of state.offlineTaskQueue.getErrorTasks()) task.changeState(TaskState.IDLE);
      if (state.safeboxTaskNode?.isFail()) resumeAllInGroup(state, rootState, 'restart');
    },
    cancelError({ state }) {
      removeWhere(state, (task) => task.isFail());
    },
    cancelPause({ state }) {
      removeWhere(state, (task) => task.isPause() && !isOffline(task));
    },
    /** Clears the finished ones. */
    removeRecord({ state }) {
      if (state.safeboxTaskNode?.isDone()) remove(state, [state.safeboxTaskNode]);
      removeWhere(state, (task) => task.isDone());
    },
    cancelAll: ({ state }) => removeAll(state),
    /** For another space. What the user has saved in a document goes on, or others would never get it. */
    clearAll({ state }) {
      const saves = unfinishedSaves(state);
      if (saves.size === 0) return removeAll(state);
      const group = state.safeboxTaskNode;
      if (group && !group.getSubTasks().some((task) => saves.has(task))) remove(state, [group]);
      removeWhere(state, (task) => !saves.has(task));
    },
    /** Items have gone into the safebox, and what was done with them is no longer told. */
    async forgetTraces({ state }, hidden: readonly FileNode[]) {
      remove(state, await tracesOf(hidden, state.taskRootNode.getAllTasks()));
    },
    removeTask: ({ state }, task: ListedTask) => removeOne(state, task),
    /** Its tasks stand in its place. Its row goes only when theirs are there, so that no crash costs any. */
    async endWish({ state }, wish: WindowTask) {
      state.taskRootNode.removeTasks([wish]);
      wish.holder?.removeTask(wish);
      redraw(state);
      await taskRecorder.settle();
      taskRecorder.forget([wish]);
    },
    cancelTask({ state }, task: ListedTask) {
      removeOne(state, task);
      task.destroy();
    },
  },
});

/** What a frozen account has held up goes on once it may. Until that is cleaned up, nothing is added to it. */
function resumeHeldUp(): void {
  const { manager, userInfo } = store.state;
  const status = userInfo.space_clean_info?.user_status ?? AccountStatus.frozen;
  if (status === AccountStatus.frozen) return;
  const mayGoOn = (task: ListedTask) =>
    status !== AccountStatus.cleanup || task.getBizType() === 'download';
  goOnAfter(resultCodes.accountRestricted, manager!.taskRootNode.getAllTasks().filter(mayGoOn));
}

/** The same for a group's frozen owner: until they are free, the service tells no mark of what is theirs. */
async function resumeInGroups(): Promise<void> {
  const { taskRootNode } = store.state.manager!;
  const drive = diskServices('PERSON');
  const { ownerRestricted } = resultCodes;
  const heldUp = taskRootNode.getAllTasks().filter((task) => isHeldUpBy(ownerRestricted, task));
  for (const folder of new Set(heldUp.map(groupFolderOf))) {
    const mark = folder && (await drive.fetchSpaceMark(folder).catch(() => undefined));
    if (!mark) continue;
    const tasks = taskRootNode.getAllTasks().filter((task) => groupFolderOf(task) === folder);
    goOnAfter(ownerRestricted, tasks);
  }
}

function current(state: State): State {
  void state.revision;
  return state;
}

function redraw(state: State): void {
  state.revision += 1;
  const hasUploads = state.uploadTaskQueue?.getExecuteCount() || state.safeboxTaskNode?.isExecute();
  if (!hasUploads) state.spaceNotEnough = false;
}

function list(state: State, tasks: readonly WindowTask[]): void {
  state.taskRootNode.addTasks(tasks);
  for (const task of tasks) taskRecorder.follow(task);
  redraw(state);
}

function adoptGroup(state: State, group: BelongTask): void {
  if (state.safeboxTaskNode) return state.safeboxTaskNode.addSubTasks(group.getSubTasks());
  state.safeboxTaskNode = markRaw(group);
  state.taskRootNode.unshiftTask(group);
  taskRecorder.follow(group);
  taskRecorder.record(group);
  group.$on('speedUpdate', () => redraw(state));
  group.$on('statechange', () => {
    redraw(state);
    if (!group.isAlive()) refreshSpace.flush();
  });
  redraw(state);
}

type GoingOn = 'takeUp' | 'restart';

/** Answers whether it waits for the password. */
function resumeGroup({ safeboxTaskNode: group }: State, root: RootState, how: GoingOn): boolean {
  if (!group?.isPause() && !group?.isFail()) return false;
  const isLocked = wantsPassword(group, root);
  group.setAwaited(isLocked);
  if (!isLocked) group[how]();
  return isLocked;
}

function resumeAllInGroup(state: State, root: RootState, how: GoingOn): void {
  if (resumeGroup(state, root, how)) zvToast.info('保险箱已锁定，输入密码后会继续其中的任务');
}

function openPath(state: State, path: ListedParent[]): void {
  state.curMutilTaskQueue = path.map((task) => markRaw(task));
  state.curMutiTask = path.at(-1) ?? null;
}

function removeOne(state: State, task: ListedTask): void {
  const parent = isOffline(task) ? undefined : task.getParent();
  if (!parent) return remove(state, [task]);
  parent.removeSubTask(task as WindowTask);
  const [topmost] = state.curMutilTaskQueue;
  if (topmost) taskRecorder.record(topmost);
  redraw(state);
}

function unfinishedSaves({ taskRootNode, safeboxTaskNode }: State): Set<ListedTask | zvTask> {
  const tasks = [...taskRootNode.getAllTasks(), ...(safeboxTaskNode?.getSubTasks() ?? [])];
  const files = tasks.filter((task) => task instanceof FileTask);
  return new Set(files.filter((task) => task.deletesFile() && task.isExecute()));
}

/** Of the safebox group only the children go. */
function removeWhere(state: State, test: (task: ListedTask | zvTask) => boolean): void {
  const group = state.safeboxTaskNode;
  group?.removeSubTasks(group.getSubTasks().filter(test));
  remove(
    state,
    state.taskRootNode.getAllTasks().filter((task) => task !== group && test(task)),
  );
}

function removeAll(state: State): void {
  for (const queue of queuesOf(state)) queue.clear();
  taskRecorder.forgetAll();
  remove(state, [...state.taskRootNode.getAllTasks()]);
}

/**
 * Top-level tasks leave list, queue and records; those that aren't done are cancelled. The service
 * forgets its own in any case, or they would be listed again at the next start.
 */
function remove(state: State, tasks: readonly ListedTask[]): void {
  for (const queue of queuesOf(state)) queue.finishAdding();
  state.taskRootNode.removeTasks(tasks);
  const own = tasks.filter((task): task is WindowTask => !isOffline(task));
  taskRecorder.forget(own);
  for (const task of tasks.filter(isOffline)) task.destroy();
  for (const task of own) {
    if (task === state.safeboxTaskNode) state.safeboxTaskNode = null;
    if (task === state.curMutilTaskQueue[0]) openPath(state, []);
    task.holder?.removeTask(task);
    if (!task.isDone()) task.destroy();
  }
  redraw(state);
}
