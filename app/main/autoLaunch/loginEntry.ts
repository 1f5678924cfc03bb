import { execFile } from 'node:child_process';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { escapeMarkup } from '@base/escapeMarkup';
import { desktopCommand } from '@shell';

const run = promisify(execFile);

/** What the system starts when the user logs in. */
export interface LoginEntry {
  enable(): Promise<void>;
  disable(): Promise<void>;
  isEnabled(): Promise<boolean>;
}

const NAME = 'ZyvoApp';
/** Desktops whose own settings switch it off leave it there. */
const switchedOff = /^(Hidden=true|X-GNOME-Autostart-enabled=false)\s*$/m;
const windowsRunKey = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Run`;

/** `command` starts the client: the executable and its arguments. */
export function createLoginEntry(
  command: string[],
  applicationData: string,
  platform: NodeJS.Platform = process.platform,
): LoginEntry {
  if (platform === 'win32') return registryEntry(command);
  if (platform === 'darwin') {
    const path = join(homedir(), 'Library', 'LaunchAgents', `${NAME}.plist`);
    return fileEntry(path, launchAgent(command));
  }
  return fileEntry(join(applicationData, 'autostart', `${NAME}.desktop`), desktopEntry(command));
}

function fileEntry(path: string, content: string): LoginEntry {
  return {
    async enable() {
      await mkdir(dirname(path), { recursive: true });
      await writeFile(path, content);
    },
    disable: () => rm(path, { force: true }),
    isEnabled: () =>
      readFile(path, 'utf8').then(
        (entry) => !switchedOff.test(entry),
        () => false,
      ),
  };
}

function registryEntry(command: string[]): LoginEntry {
  const value = command.map((part) => `"${part}"`).join(' ');
  return {
    async enable() {
      await run('reg', ['add', windowsRunKey, '/v', NAME, '/t', 'REG_SZ', '/d', value, '/f']);
    },
    async disable() {
      if (await this.isEnabled()) await run('reg', ['delete', windowsRunKey, '/v', NAME, '/f']);
    },
    isEnabled: () =>
      run('reg', ['query', windowsRunKey, '/v', NAME]).then(
        () => true,
        () => false,
      ),
  };
}

function desktopEntry(command: string[]): string {
  return `[Desktop Entry]\nType=Application\nName=${NAME}\nExec=${desktopCommand(command)}\n`;
}

function launchAgent(command: string[]): string {
  const parts = command.map((part) => `    <string>${escapeMarkup(part)}</string>`);
  return `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0">
<dict>
  <key>Label</key><string>${NAME}</string>
  <key>RunAtLoad</key><true/>
  <key>ProgramArguments</key>
  <array>
${parts.join('\n')}
  </array>
</dict>
</plist>
`;
}
