import { namespace } from '@shared/base/console';
import { constants } from '@shared/base/constants';
import { cookie } from '@shared/base/cookie';
import { serviceAddress } from '@shared/base/serviceAddress';
import { store } from '@core/store';

/** What the service's older native client offers to a page that it hosts. */
interface LegacyHost {
  LoadNotePageComplete?(): void;
  QueryLoginData?(): void;
}

const HALF_AN_HOUR = 30 * 60 * 1000;
const logger = namespace('zvnote');

/** Lets the older client, which marks itself with a cookie, sign the page in and save its notes. */
export function serveLegacyHost(host = window.external as LegacyHost): void {
  if (!constants.IS_ZV_CLIENT) return;
  ask(() => host.LoadNotePageComplete?.());
  if (host.QueryLoginData) {
    setInterval(() => {
      logger.log('QueryLoginData');
      ask(() => host.QueryLoginData!());
    }, HALF_AN_HOUR);
    Object.assign(window, { ZVPC_OnLoginData: takeLogin });
  }
  const saveNote = () => void store.dispatch('zvnote/autoSave');
  Object.assign(window, {
    on_client_change_tab: saveNote,
    on_client_exit: saveNote,
    on_client_create_note: () => void store.dispatch('zvnote/createNote'),
  });
}

function ask(call: () => void): void {
  try {
    call();
  } catch {
    // The host may be closing; it asks again by itself.
  }
}

/** The host hands over its login. None of it is logged. */
function takeLogin(
  type: string,
  _version: string,
  uin: string,
  token: string,
  openid: string,
  _ticket: string,
  appId: string,
): void {
  if (type === 'Kesh') {
    if (uin && token) signInHidden(uin, token);
  } else if (openid && token && appId) {
    const domain = constants.DOMAIN;
    cookie.set('openid', openid, { domain });
    cookie.set('access_token', token, { domain });
    cookie.set('zv_appid', appId, { domain });
  }
}

/** Loads the login-jump page out of sight, which signs the service's web pages in. */
function signInHidden(uin: string, token: string): void {
  const address = new URL(serviceAddress('/zvclient_jump'));
  address.search = String(
    new URLSearchParams({ clientuin: uin, clientkey: token, u1: serviceAddress('/download.html') }),
  );
  const frame = document.createElement('iframe');
  frame.hidden = true;
  frame.src = address.href;
  document.body.append(frame);
  setTimeout(() => frame.remove(), 10_000);
}
