/*
 * Runs the monitor against the real `gio` tool, with a folder of its own that holds both the
 * applications and the user's choice of defaults. The one test asks for the default application
 * first and then launches it. A small script stands in for the editor and writes down what it was
 * given.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EventMonitor } from './eventMonitor';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'applications-'));
  vi.stubEnv('XDG_DATA_HOME', folder);
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  vi.stubEnv('ZYVO_SERVICE', 'http://zyvo.localhost:1');
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

it('finds the application of a file, and opens the file with it', async () => {
  const opened = join(folder, 'opened');
  const program = join(folder, 'editor.sh');
  writeFileSync(program, `#!/bin/sh\necho "$1 $ZYVO_SERVICE" > "${opened}"\n`, { mode: 0o755 });
  mkdirSync(join(folder, 'applications'));
  writeFileSync(
    join(folder, 'applications/编辑器.desktop'),
    `[Desktop Entry]\nType=Application\nName=Editor\nExec=${program} %f\nMimeType=application/pdf;\n`,
  );
  writeFileSync(
    join(folder, 'mimeapps.list'),
    '[Default Applications]\napplication/pdf=编辑器.desktop\n',
  );
  const file = join(folder, 'a b.pdf');
  writeFileSync(file, '%PDF-1.4');
  const monitor = new EventMonitor();
  expect(monitor.fileDefaultApplication(file)).toBe('编辑器.desktop');
  // The tool can't tell the type of a file that doesn't exist, which leaves an empty answer.
  expect(monitor.fileDefaultApplication(join(folder, 'missing'))).toBe('');
  expect(await monitor.hasApplicationFor('pdf')).toBe(true);
  expect(await monitor.hasApplicationFor('nothing')).toBe(false);
  expect(monitor.openFileWithApplication(file, 'other')).toBe(false);
  // The ending ".desktop" is added where it is left out.
  expect(monitor.openFileWithApplication(file, '编辑器')).toBe(true);
  const read = () => (existsSync(opened) ? readFileSync(opened, 'utf8') : '');
  // The path arrives as one argument despite its space. Nothing follows the second space, so
  // ZYVO_SERVICE, though set here, didn't reach the program.
  await expect.poll(read, { timeout: 5_000 }).toBe(`${file} \n`);
});
