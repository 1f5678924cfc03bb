import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { othersEnvironment } from '@base/client/othersEnvironment';
import { escapeMarkup } from '@base/escapeMarkup';
import type { Display, System } from './api';
import { handOver } from './handOver';

const START_TAKES_AT_MOST = 5000;
const QUESTION_IS_READ_WITHIN = 5 * 60 * 1000;

export class DesktopSystem implements System {
  /** A guess, until the window system has said what it is. */
  display: Display = {
    bounds: { x: 0, y: 0, width: 1920, height: 1080 },
    workArea: { x: 0, y: 0, width: 1920, height: 1080 },
    scaleFactor: 1,
  };

  primaryDisplay(): Display {
    return this.display;
  }

  async openExternal(address: string, isPrivate = false): Promise<void> {
    const { protocol, href } = new URL(address);
    if (protocol !== 'http:' && protocol !== 'https:') {
      throw new Error(`Only web addresses can be opened, not "${protocol}"`);
    }
    const problem = await browse(isPrivate ? await handOver(href) : href);
    if (problem) throw new Error(problem);
  }

  openPath(path: string): Promise<string> {
    return open(pathToFileURL(path).href);
  }

  async notify(program: string, title: string, text: string, duration = 0): Promise<void> {
    const notice = [program, 0, '', title, escapeMarkup(text), [], {}, duration];
    await run('gdbus', [
      'call',
      '--session',
      '--dest=org.freedesktop.Notifications',
      '--object-path=/org/freedesktop/Notifications',
      '--method=org.freedesktop.Notifications.Notify',
      ...notice.map((part) => JSON.stringify(part)),
    ]);
  }

  showItemInFolder(path: string): void {
    if (process.platform === 'darwin') return void run('open', ['-R', path]);
    if (process.platform === 'win32') return void run('explorer.exe', ['/select,', path]);
    // Its commas would part the array.
    const items = `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`;
    void run('dbus-send', [
      '--session',
      '--print-reply',
      '--dest=org.freedesktop.FileManager1',
      '/org/freedesktop/FileManager1',
      'org.freedesktop.FileManager1.ShowItems',
      items,
      'string:',
    ]).then((problem) => (problem ? this.openPath(dirname(path)) : ''));
  }
}

/**
 * XFCE's opener always says that it worked. The program behind it knows better, once its user has closed what
 * it shows: an error, or the question which browser to take.
 */
async function browse(address: string): Promise<string> {
  if (process.env.XDG_CURRENT_DESKTOP !== 'XFCE') return open(address);
  const ask = (...args: string[]) => run('xfce4-mime-helper', args, QUESTION_IS_READ_WITHIN);
  const problem = await ask('--launch', 'WebBrowser', address);
  if (problem.endsWith('ENOENT')) return open(address);
  return problem || ask('--query', 'WebBrowser');
}

/** Hands an address to the system's own opener; no command interpreter reads it on the way. */
function open(address: string): Promise<string> {
  if (process.platform === 'win32')
    return run('rundll32.exe', ['url.dll,FileProtocolHandler', address]);
  return run(process.platform === 'darwin' ? 'open' : 'xdg-open', [address]);
}

/** Answers an error text; empty when the program worked or is still running well. */
function run(
  program: string,
  args: string[],
  answersWithin = START_TAKES_AT_MOST,
): Promise<string> {
  return new Promise((resolve) => {
    const child = spawn(program, args, {
      stdio: 'ignore',
      detached: true,
      env: othersEnvironment(),
    });
    child.unref();
    const timer = setTimeout(() => resolve(''), answersWithin);
    timer.unref();
    child.on('error', (error) => resolve(error.message));
    child.on('exit', (code) => resolve(code ? `${program} ended with code ${code}` : ''));
  });
}
