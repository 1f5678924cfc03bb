/*
 * Keeps the data of the personal account fresh while its menu is in use, and tells the menu
 * whether there is an opened safebox. Everything hangs on watchers of the store: the loaded user
 * starts the timers and the check on return, the safebox's status can raise the flag, and the
 * loaded notion may start the promotions. The flag is raised by whichever source says so first and
 * is not lowered again.
 */
import { readonly, ref, watch, type Ref } from 'vue';
import type { SdkError } from '@bridge';
import { useWindowStore } from '@core/store';
import { zvAdBox } from '@features/promotions/zvAdBox';
import { resultCodes } from '@protocol/resultCodes';
import { constants } from '@shared/base/constants';
import { pageSetting } from '@shared/base/pageSetting';
import { onReturn } from '@shared/base/returns';
import { serviceAddress } from '@shared/base/serviceAddress';
import { account, getTlTk } from '@shared/requests/account';
import { namespace as diskServices } from '@shared/requests/diskServices';

const MINUTE = 60_000;

/** What goes on behind the personal account menu while it is shown and the user is loaded. */
export function useAccountJobs(): { isSafeboxOpen: Readonly<Ref<boolean>> } {
  const store = useWindowStore();
  const { userInfo } = store.state;
  const isSafeboxOpen = ref(false);
  /** A drive is cleaned up in the browser, and an account may be frozen or reset meanwhile. */
  const catchUp = () => void store.dispatch('userInfo/catchUp');

  // `onEnd` runs before the next change is handled and when the watcher stops, so loading the user
  // again leaves no second set of timers.
  watch(
    () => userInfo.loaded,
    (loaded, _before, onEnd) => {
      if (!loaded) return;
      // The status may have raised the flag while the request was on its way; a late `false` must
      // not undo that.
      void hasSafebox().then((has) => (isSafeboxOpen.value ||= has));
      const timers = [
        setInterval(() => void store.dispatch('userInfo/loadSpaceFlowInfo'), 10 * MINUTE),
      ];
      onEnd(onReturn(catchUp));
      if (account.getType() === 'tolli') timers.push(setInterval(keepTolliSignedIn, 90 * MINUTE));
      onEnd(() => timers.forEach(clearInterval));
    },
    { immediate: true },
  );

  watch(
    () => store.state.safebox?.status,
    (status) => (isSafeboxOpen.value ||= Boolean(status) && status !== 'unopen'),
  );

  watch(
    () => userInfo.notionLoaded,
    (loaded) => {
      // Promotions give way to a popup of the notion and to any `user_status` other than 0.
      const isQuiet =
        !userInfo.notion?.popup?.need_popup && !userInfo.space_clean_info?.user_status;
      if (loaded && isQuiet) void zvAdBox.init();
    },
    { immediate: true },
  );

  return { isSafeboxOpen: readonly(isSafeboxOpen) };
}

/**
 * A locked safebox is answered with an error, yet it exists, so that code means yes. Any other
 * failure counts as no.
 */
function hasSafebox(): Promise<boolean> {
  return diskServices('PERSON')
    .checkSafeBoxStatus()
    .then(
      () => true,
      ({ ret }: SdkError) => ret === resultCodes.safeboxLocked,
    );
}

function keepTolliSignedIn(): void {
  const query = new URLSearchParams({
    appid: String(constants.APPID),
    g_tk: pageSetting('antiForgeryValue'),
    tl_tk: getTlTk(),
  });
  // Requested as an image, so the answer is not read and a failure passes unnoticed until the next
  // round.
  new Image().src = serviceAddress(`/newcgi/tolli_refresh.fcg?${query}`);
}
