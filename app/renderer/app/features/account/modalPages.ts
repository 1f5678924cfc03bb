import type { JsApiCall } from '@bridge';
import { store } from '@core/store';
import { AccountStatus } from '@protocol/accountStatus';
import { namespace } from '@shared/base/console';
import { tellServiceBack } from '@shared/base/returns';
import { serviceAddress } from '@shared/base/serviceAddress';
import { bridge } from '@shared/bridge';
import { zvModalMask } from '@shared/ui';

/** Pages of the service in a small window over the main one. */

const logger = namespace('modalPages');
const TIME_TO_GET_READY = 60_000;

let isNotionOpen = false;

const isFrozen = () => store.state.userInfo.space_clean_info?.user_status === AccountStatus.frozen;

export const zvFrozenDialog = {
  show: (): void => {
    // It may have waited for the user, and the account be free by now.
    if (!isFrozen()) return;
    const { app } = bridge();
    // Another machine may free it, too.
    const stopFollowing = store.watch(isFrozen, () => app.closeModal(), { once: true });
    app.showModal(
      serviceAddress('/vip_frozen'),
      { width: 402, height: 440, backgroundColor: '#f55', modal: true, showImmediately: true },
      answerCalls({
        'freeze/ready': () => {
          logger.log('Freeze Ready');
          // The window has no frame, and would not stand out from the white page behind it.
          zvModalMask.show();
        },
        'freeze/refresh': () => void checkAccountAgain(),
        'freeze/logout': () => {
          app.closeModal();
          void store.dispatch('userInfo/logout');
        },
        'web/close': () => {
          app.closeModal();
          bridge().quit();
        },
      }),
      (event) => {
        if (event !== 'closed') return;
        stopFollowing();
        zvModalMask.close();
      },
    );
  },
};

/** The page stays hidden until it says that it is ready; one that never does gives way to others. */
export function showNotion(url: string): void {
  if (isNotionOpen) return;
  isNotionOpen = true;
  const { app } = bridge();
  const patience = setTimeout(() => app.closeModal(), TIME_TO_GET_READY);
  app.showModal(
    url,
    { width: 402, height: 350, backgroundColor: '#ffffff', closable: true, showImmediately: false },
    answerCalls({
      'web/close': () => app.closeModal(),
      'web/ready': () => {
        clearTimeout(patience);
        if (app.showModalIfExist()) zvModalMask.show(() => app.closeModal());
      },
    }),
    (event) => {
      if (event !== 'closed') return;
      isNotionOpen = false;
      clearTimeout(patience);
      zvModalMask.close();
    },
  );
}

/** `answers`: by "namespace/method". Every page may have an address opened. */
function answerCalls(answers: Record<string, () => void>): (call: JsApiCall) => void {
  return (call) => {
    logger.log(JSON.stringify(call));
    const name = `${call.namespace}/${call.method}`;
    if (name === 'web/open') store.commit('control/goLink', String(call.params?.url));
    else answers[name]?.();
  };
}

async function checkAccountAgain(): Promise<void> {
  await store.dispatch('userInfo/loadUserInfo', { silent: true });
  if (!isFrozen()) tellServiceBack();
}
