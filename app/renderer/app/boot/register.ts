import { adModule } from '@features/promotions/adModule';
import { controlModule } from '@core/control';
import { isShown } from '@core/place';
import { store } from '@core/store';
import { registerTeamSpaces, teamModule } from '@features/team';
import { userInfoModule } from '@core/user/userInfo';
import { layoutModule, navModule } from '@frame';
import { isUserIn, letIn, setGate } from '@shared/base/gate';
import { onReturn } from '@shared/base/returns';
import { bridge } from '@shared/bridge';

const TIME_BETWEEN_NOTICES = 10_000;
const SIGNED_OUT = '0';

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
  if (bridge().loginInfo.loginState === SIGNED_OUT) store.commit('userInfo/showLogin');
  // Before the independent password a window shows no team, nor lets anybody into one.
  letIn(() => void store.dispatch('team/loadUserTeamList').then(followTeams));
}

/** Until the user is in, and once they are out again. What is open stays, but out of sight. */
function guardWindow(): void {
  store.watch(({ userInfo }) => userInfo.loaded, setGate, { immediate: true, flush: 'sync' });
  let covered: Element | null = null;
  store.watch(
    () => store.getters['userInfo/isLocked'],
    (isLocked) => {
      if (isLocked) covered = document.activeElement;
      document.body.classList.toggle('is-locked', isLocked);
      if (!isLocked) (covered as HTMLElement | null)?.focus({ preventScroll: true });
    },
  );
  window.addEventListener('blur', keepHalfTyped, { capture: true });
}

/** Fields take it for an answer that they are left. Nobody leaves one that a sign-in covers. */
function keepHalfTyped(event: FocusEvent): void {
  const { target } = event;
  const isCovered = document.body.matches('.is-locked') && target instanceof Element;
  if (isCovered && !target.closest('.before-sign-in')) event.stopPropagation();
}

/**
 * The user joins teams in the browser, too. What others do with the user's rights and in the open folder
 * shows soon, also while the window is in use.
 */
function followTeams(): void {
  const catchUp = () => void store.dispatch('team/catchUp');
  onReturn(catchUp);
  setInterval(() => {
    if (!isUserIn()) return;
    const isTeamShown = store.state.control.diskMode === 'team' && !document.hidden;
    if (isTeamShown) void store.dispatch('team/followNotices');
    if (isShown('teamFile') && !document.hidden) store.view('teamFile').dispatch('catchUp');
  }, TIME_BETWEEN_NOTICES);
}
