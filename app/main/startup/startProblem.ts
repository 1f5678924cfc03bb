import { join } from 'node:path';
import { readSettings } from '@base/settings';
import { createShell } from '@shell';
import { enviroment, execPath } from '../common';

/** Shows why the client can't be opened, in its place: `node out/startProblem.js <text>`. */
const [text = ''] = process.argv.slice(2);
console.error(text);
const { browser, debugPort } = readSettings();
const shell = createShell({
  name: enviroment.appName,
  title: 'Zyvo',
  version: enviroment.version_,
  dataFolder: join(enviroment.localPath, 'shell'),
  pagesFolder: join(execPath(), 'renderer'),
  // No service has a part in it.
  origin: 'http://app.zyvo.localhost',
  browser,
  debugPort: debugPort || undefined,
});
await shell.dialogs.showErrorBox('Zyvo 无法启动', text);
shell.application.exit();
