import { store } from '@core/store';
import { onWake } from '@shared/base/onWake';
import { whenSafeTokenEnds } from '@shared/requests/safeTokenEnd';
import { safeboxModule } from './safeboxModule';

const TOKEN_REFRESH_INTERVAL = 290_000;
const LOGIN_TIMEOUT = 300_000;

/**
 * Adds the store module, keeps the token fresh while the safebox is in use, and closes it after.
 * Transfers that are under way then keep a token of their own, though nothing shows, until they end.
 */
export function register(): void {
  store.registerModule('safebox', safeboxModule);
  whenSafeTokenEnds(() => void store.dispatch('safebox/lock'));

  let timer: ReturnType<typeof setTimeout> | undefined;
  let endSleepCheck = () => {};
  store.watch(
    ({ safebox, nav, control }) => {
      if (safebox!.loginTimeout && !safebox!.safeKey) {
        const isNeeded = safebox!.safeToken && store.getters['manager/hasSafeboxTransfers'];
        return isNeeded ? 'transferring' : 'closed';
      }
      const isShown = nav.curModAlias === 'safebox' && control.isInSight;
      return isShown && safebox!.status === 'opened' ? 'in use' : 'left';
    },
    (use) => {
      clearTimeout(timer);
      endSleepCheck();
      if (use === 'closed') return;
      const action = use === 'transferring' ? 'keepSafeToken' : 'loadNewSafeToken';
      let renewedAt = 0;
      const renewToken = () => {
        renewedAt = Date.now();
        void store.dispatch(`safebox/${action}`);
      };
      // Also on leaving, or the token could end long before the time is over.
      renewToken();
      timer =
        use === 'left'
          ? setTimeout(() => void store.dispatch('safebox/close'), LOGIN_TIMEOUT)
          : setInterval(renewToken, TOKEN_REFRESH_INTERVAL);
      if (use === 'transferring') return;
      // The timers stand still while the machine sleeps, and the token ends.
      endSleepCheck = onWake(() => {
        if (Math.abs(Date.now() - renewedAt) > LOGIN_TIMEOUT) void store.dispatch('safebox/close');
      });
    },
  );
}
