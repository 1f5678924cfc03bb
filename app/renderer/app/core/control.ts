import type { Store } from 'vuex';
import { defineModule } from '@core/defineModule';
import { reloadPage } from '@shared/base/reloadPage';
import { serviceAddress } from '@shared/base/serviceAddress';

export interface ControlState {
  /** Search results cover the current view. */
  searching: boolean;
  noteFullscreen: boolean;
  /** The window is neither minimised nor put away into the tray. */
  isInSight: boolean;
  /** The view reloads when it is shown next. */
  recentNeedUpdate: boolean;
  recycleNeedUpdate: boolean;
  hasTeam: boolean;
  diskMode: 'person' | 'team';
  /** The current view has selected items. */
  isSelectionMode: boolean;
  /** An action for a view that has not loaded yet: that view invokes it. */
  deferAction: { action: string; payload: unknown } | null;
  novipMaxDownloadSize: number;
}

/** The window-wide flags that no single view owns. */
export const controlModule = defineModule({
  state: (): ControlState => ({
    searching: false,
    noteFullscreen: false,
    isInSight: true,
    recentNeedUpdate: false,
    recycleNeedUpdate: false,
    hasTeam: false,
    diskMode: 'person',
    isSelectionMode: false,
    deferAction: null,
    novipMaxDownloadSize: 100 * 2 ** 20,
  }),
  mutations: {
    defer(state, { action, payload }: { action: string; payload: unknown }) {
      state.deferAction = { action, payload };
    },
    /** Dispatches the deferred action of that name; without a name it is dropped. */
    invoke(state, action?: string) {
      const deferred = state.deferAction;
      if (action && deferred?.action !== action) return;
      state.deferAction = null;
      if (!action || !deferred) return;
      void (this as unknown as Store<unknown>).dispatch(action, deferred.payload);
    },
    triggerSearching(state, { searching }: { searching: boolean }) {
      state.searching = searching;
    },
    triggerNoteFullscreen(state, fullscreen: boolean = !state.noteFullscreen) {
      state.noteFullscreen = fullscreen;
      document.body.classList.toggle('fullscreen', Boolean(fullscreen));
    },
    setInSight(state, isInSight: boolean) {
      state.isInSight = isInSight;
    },
    triggerSelectionMode(state, selecting: unknown) {
      state.isSelectionMode = Boolean(selecting);
    },
    setHasTeam(state, hasTeam: boolean) {
      state.hasTeam = hasTeam;
      if (hasTeam) document.body.classList.add('page-home-team');
    },
    setRecentNeedUpdate(state, needed: unknown) {
      state.recentNeedUpdate = Boolean(needed);
    },
    setRecycleNeedUpdate(state, needed: unknown) {
      state.recycleNeedUpdate = Boolean(needed);
    },
    setTitle(_state, title?: string) {
      document.title = title || 'MorvaneZyvo';
    },
    switchDiskMode(state, mode: ControlState['diskMode']) {
      state.diskMode = mode;
      document.body.classList.toggle('page-team', mode === 'team');
    },
    /** Opens the address in the system's browser. */
    goLink(_state, address: string) {
      openOutside(address);
    },
    goDownload() {
      openOutside(serviceAddress('/download.html'));
    },
    goUpdateBrowser() {
      openOutside(serviceAddress('/browser'));
    },
    reloadPage() {
      reloadPage();
    },
  },
});

/** The main process takes the new window's address and opens it outside. */
function openOutside(address: string): void {
  if (/^https?:\/\//i.test(address)) window.open(address);
}
