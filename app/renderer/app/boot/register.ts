import { adModule } from '@features/promotions/adModule';
import { controlModule } from '@core/control';
import { isShown } from '@core/place';
import { store } from '@core/store';
import { registerTeamSpaces, teamModule } from '@features/team';
import { userInfoModule } from '@core/user/userInfo';
import { layoutModule, navModule } from '@frame';
import { letIn, setGate } from '@shared/base/gate';
import { onReturn } from '@shared/base/returns';

const TIME_BETWEEN_NOTICES = 10_000;

/** Registers the modules that are there from the start and begins to load the signed-in user. */
export function register(): void {
  store.registerModule('nav', navModule);
  store.registerModule('userInfo', userInfoModule);
  store.registerModule('layout', layoutModule);
  store.registerModule('control', controlModule);
  store.registerModule('ad', adModule);
  store.registerModule('team', teamModule);
  registerTeamSpaces();
  guardWindow();
  // The action has told the user.
  store.dispatch('userInfo/loadUserInfo').catch(() => undefined);
  // Before the independent password a window shows no team, nor lets anybody into one.
  letIn(() => void store.dispatch('team/loadUserTeamList').then(followTeams));
}

/** Until the user is in, and once they are out again. What is open stays, but out of sight. */
function guardWindow(): void {
  store.watch(({ userInfo }) => userInfo.loaded, setGate, { immediate: true, flush: 'sync' });
  store.watch(
    () => store.getters['userInfo/isLocked'],
    (isLocked) => document.body.classList.toggle('is-locked', isLocked),
  );
}

/**
 * The user joins teams in the browser, too. What others do with the user's rights and in the open folder
 * shows soon, also while the window is in use.
 */
function followTeams(): void {
  const catchUp = () => void store.dispatch('team/catchUp');
  onReturn(catchUp);
  setInterval(() => {
    const isTeamShown = store.state.control.diskMode === 'team' && !document.hidden;
    if (isTeamShown) void store.dispatch('team/followNotices');
    if (isShown('teamFile') && !document.hidden) store.view('teamFile').dispatch('catchUp');
  }, TIME_BETWEEN_NOTICES);
}
