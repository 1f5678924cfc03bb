import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { readSettings } from '@base/settings';
import { createShell } from '@shell';
import { enviroment, execPath } from '../common';

/** Shows why the client can't be opened, in its place: `node out/startProblem.js <text>`. */
const [text = ''] = process.argv.slice(2);
console.error(text);
const { browser, debugPort } = readSettings();
// With the client's own, later starts would be handed over to this box.
const dataFolder = mkdtempSync(join(tmpdir(), 'Zyvo-'));
process.once('exit', () => rmSync(dataFolder, { recursive: true, force: true, maxRetries: 5 }));
const shell = createShell({
  name: enviroment.appName,
  title: 'Zyvo',
  version: enviroment.version_,
  dataFolder,
  pagesFolder: join(execPath(), 'renderer'),
  // No service has a part in it.
  origin: 'http://app.zyvo.localhost',
  browser,
  debugPort: debugPort || undefined,
});
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => shell.application.exit());
}
await shell.dialogs.showErrorBox('Zyvo 无法启动', text);
shell.application.exit();
