import { access, chmod, mkdir, readFile, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { desktopCommand } from '@shell';
import { logger, shellQuoted } from '../common';

interface MenuEntry {
  /** Only who has this program gets the entry. */
  program: string;
  /** Below the user's folder for programs' data. */
  path: string;
  content(command: string[]): string;
}

const LABEL = '上传到 Zyvo';

const script = (command: string[]): string =>
  `#!/bin/sh\nexec ${command.map(shellQuoted).join(' ')} "$@"\n`;

/** Every file manager has its own way of taking entries; none of them is the user's own file. */
const entries: MenuEntry[] = [
  { program: 'nautilus', path: `nautilus/scripts/${LABEL}`, content: script },
  {
    program: 'nemo',
    path: 'nemo/actions/zyvo-upload.nemo_action',
    content: (command) => `[Nemo Action]
Name=${LABEL}
Exec=${desktopCommand(command)} %U
Quote=double
Selection=notnone
Extensions=any;
`,
  },
  {
    program: 'dolphin',
    path: 'kio/servicemenus/zyvo-upload.desktop',
    content: (command) => `[Desktop Entry]
Type=Service
MimeType=all/all;
Actions=upload

[Desktop Action upload]
Name=${LABEL}
Exec=${desktopCommand(command)} %F
`,
  },
  {
    program: 'thunar',
    path: 'Thunar/sendto/zyvo-upload.desktop',
    content: (command) => `[Desktop Entry]
Type=Application
Name=Zyvo
Exec=${desktopCommand(command)} %F
`,
  },
  {
    program: 'pcmanfm',
    path: 'file-manager/actions/zyvo-upload.desktop',
    content: (command) => `[Desktop Entry]
Type=Action
Name=${LABEL}
Profiles=upload;

[X-Action-Profile upload]
Exec=${desktopCommand(command)} %F
`,
  },
];

/**
 * Offers the upload in the menus of the file managers that are there. `command` takes the chosen
 * paths. Failures are logged: the client works without the entries. A client with a data folder of
 * its own leaves them alone, since the command would reach another one.
 */
export async function installShellUploadMenu(
  command: string[],
  variables: NodeJS.ProcessEnv = process.env,
): Promise<void> {
  if (variables.ZYVO_DATA) return;
  const data = variables.XDG_DATA_HOME || join(homedir(), '.local', 'share');
  for (const { program, path, content } of entries) {
    if (!(await isOnPath(program, variables.PATH))) continue;
    try {
      await writeWhenChanged(join(data, path), content(command));
    } catch (error) {
      logger.error(`[shell service] no entry in the menu of ${program}: ${String(error)}`);
    }
  }
}

async function writeWhenChanged(path: string, content: string): Promise<void> {
  if ((await readFile(path, 'utf8').catch(() => '')) === content) return;
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, content);
  await chmod(path, 0o755);
}

async function isOnPath(program: string, path = ''): Promise<boolean> {
  for (const folder of path.split(delimiter)) {
    const isThere = await access(join(folder, program)).then(
      () => true,
      () => false,
    );
    if (isThere) return true;
  }
  return false;
}
