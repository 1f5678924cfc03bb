import { dirname, join } from 'node:path';
import { enviroment } from '@base/client/enviroment';
import { KEPT_SERVICE } from '@base/http';
import { readSettings } from '@base/settings';
import { createShell } from '@shell';
import { formerProgramEnded } from '@companions/formerProgramEnded';
import { AccountService } from '../accountService';
import { Memory } from '../memory';
import type { FromScreen, ScreenFacts, ToScreen } from './messages';
import { createSignInDesk } from './signInDesk';

/**
 * The sign-in window. It is a process of its own, started only when the user has to sign in, so
 * that nothing of its browser stays behind.
 */
const settings = readSettings();
/** So much of a small screen is left to the window's frame. */
const TITLE_HEIGHT = 40;

process.on('message', (message: ToScreen) => {
  if (message.kind === 'open') {
    open(message.facts).catch((error: Error) => tell({ kind: 'failed', text: error.message }));
  } else {
    for (const window of shell.windows()) window.focus();
  }
});

const shell = createShell({
  name: 'ZyvoLogin',
  title: 'Zyvo',
  version: enviroment.version_,
  dataFolder: join(enviroment.localPath, 'login'),
  pagesFolder: join(dirname(process.argv[1]!), '..', 'renderer'),
  origin: settings.pagesOrigin,
  browser: settings.browser,
  debugPort: settings.loginDebugPort || undefined,
});
process.on('disconnect', () => shell.application.exit());

async function open(facts: ScreenFacts): Promise<void> {
  if (shell.headless && !settings.loginDebugPort) {
    throw new Error('没有可用的显示器，请用 ZYVO_ACCOUNT 和 ZYVO_PASSWORD 指定登录账号');
  }
  await formerProgramEnded(shell);
  await shell.application.whenReady();
  let { proxy } = facts;
  let isSignedIn = false;
  const { serviceAddress } = settings;
  const desk = createSignInDesk({
    facts: { ...facts, service: process.env[KEPT_SERVICE] ? undefined : serviceAddress },
    accounts: new AccountService(serviceAddress, () => proxy, new Memory().machine),
    onSignedIn: (session, staySignedIn) => {
      isSignedIn = true;
      tell({ kind: 'signed-in', session, staySignedIn });
    },
    onProxy: (changed) => {
      proxy = changed;
      tell({ kind: 'proxy', proxy: changed });
    },
  });
  shell.remote.publish('signIn', () => desk);
  const window = shell.createWindow({
    name: 'login',
    width: 400,
    height: Math.min(600, shell.system.primaryDisplay().workArea.height - TITLE_HEIGHT),
    resizable: false,
    maximizable: false,
    backgroundColor: '#ffffff',
    preload: '',
    remote: true,
  });
  window.on('closed', () => {
    if (!isSignedIn) tell({ kind: 'cancelled' });
  });
  window.on('will-navigate', (event) => event.preventDefault());
  await window.loadPage('login/index.html');
  tell({ kind: 'shown' });
}

function tell(message: FromScreen): void {
  process.send?.(message);
}
