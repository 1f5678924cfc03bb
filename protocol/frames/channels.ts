/*
 * Finds the meeting point of a local channel and the program to start for it. Windows uses fixed
 * named pipes, other systems a socket path derived from the application data folder. Platform and
 * folders default to those of the running program but can be passed in.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { readSettings } from '@base/settings';
import { execPath } from '@base/client/runtimeModules';
import { socketPath } from '@base/socketFile';

/**
 * `upload` has a path only; companion programs exist for the other two.
 */
export type ChannelName = 'login' | 'player' | 'upload';

const pipes: Record<ChannelName, string> = {
  login: String.raw`\\.\pipe\7502BE4A-ADB1-4858-A002-521EA0058954.ZyvoConnectPipname`,
  player: String.raw`\\.\pipe\DF158B56-075D-45DF-A4C8-772B3E009BC9.ZyvoConnectPipname`,
  upload: String.raw`\\.\pipe\65C146A1-5314-41A4-8473-E548CB94134A.zyvoupload`,
};

/** Where both ends of a channel meet. */
export function channelPath(
  name: ChannelName,
  platform: NodeJS.Platform = process.platform,
  applicationData = readSettings().applicationData,
): string {
  // The pipes do not depend on the data folder, though its default is still read from the settings
  // when it is left out.
  if (platform === 'win32') return pipes[name];
  return socketPath(join(applicationData, 'Zyvo'), `${name}.sock`);
}

/** The program that is started to connect to a channel: the system's native one, else ours. */
export function companionProgram(
  name: 'login' | 'player',
  platform: NodeJS.Platform = process.platform,
  mainFolder = execPath(),
): string {
  // Starts from the main folder's parent: /app/main leads to /app/native/ipc.
  const native = nativeProgram(name, platform, join(mainFolder, '..', 'native', 'ipc'));
  return native && existsSync(native) ? native : join(mainFolder, '..', 'companions', `${name}.js`);
}

function nativeProgram(
  name: 'login' | 'player',
  platform: NodeJS.Platform,
  native: string,
): string | undefined {
  if (platform === 'win32') {
    return join(
      native,
      'ZVLoginWin',
      'Bin',
      name === 'login' ? 'zvlogin.exe' : 'ZyvoVideoPlay.exe',
    );
  }
  if (platform === 'darwin') {
    // The bundle and the program inside it share this name.
    const bundle = name === 'login' ? 'ZVLoginMac' : 'ZVPlayer4Mac';
    return join(native, `${bundle}.app`, 'Contents', 'MacOS', bundle);
  }
  // Other systems have no native program, so the caller takes the script.
  return undefined;
}
