import { useStore, type Store } from 'vuex';
import type { RootState } from '@core/store';
import type { LayoutState } from './layoutModule';
import type { NavState } from './navModule';

/** A team space as far as the frame shows it. */
export interface TeamSpace {
  getId(): string;
  getName(): string;
  hasTeamAuth(right: string): boolean;
  /** Days until its plan ends when few are left, else 0. */
  getNearExpiredDay(): number;
}

/** What the frame reads of the window's store. Modules with "?" come with their views. */
export type WindowState = RootState & {
  nav: NavState;
  layout: LayoutState;
  team?: {
    teamList: TeamSpace[];
    curTeamNode?: TeamSpace;
    unreadInfo?: { unread_notice_count: number; unprocessed_notice_count: number };
  };
  safebox?: { status: string };
  search?: { keyword: string };
  teamSearch?: object;
  manager?: object;
};

export function useWindowStore(): Store<WindowState> {
  return useStore<WindowState>();
}

/** Dispatches to a view's module, or does nothing while that view was never opened. */
export function dispatchToModule(
  store: Store<WindowState>,
  module: string,
  action: string,
  payload?: unknown,
): void {
  if (store.hasModule(module)) void store.dispatch(`${module}/${action}`, payload);
}
