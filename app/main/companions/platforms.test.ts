import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { channelPath, companionProgram } from '@protocol/frames/channels';
import { isStaleCopy } from './companionProcess';

describe('a channel on a system with socket files', () => {
  it('lies in the application-data folder', () => {
    expect(channelPath('player', 'darwin', '/home/lin')).toBe('/home/lin/Zyvo/player.sock');
  });

  it('moves where its path is short enough for a socket, each folder to its own place', () => {
    const [one, other] = ['a', 'b'].map((letter) => `/${letter.repeat(120)}`);
    const path = channelPath('login', 'linux', one);
    expect(path.length).toBeLessThan(104);
    expect(path).not.toBe(channelPath('login', 'linux', other));
  });
});

describe('a companion', () => {
  let folder: string;
  beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'copies-'))));
  afterEach(() => rmSync(folder, { recursive: true }));

  function bundle(identifier: string): string {
    const program = join(folder, identifier, 'Contents', 'MacOS', 'ZVLoginMac');
    mkdirSync(dirname(program), { recursive: true });
    writeFileSync(program, '');
    writeFileSync(
      join(program, '..', '..', 'Info.plist'),
      `<plist version="1.0"><dict><key>CFBundleIdentifier</key><string>${identifier}</string></dict></plist>`,
    );
    return program;
  }

  it.each([
    ['win32', 'ZVLoginWin/Bin/zvlogin.exe'],
    ['darwin', 'ZVLoginMac.app/Contents/MacOS/ZVLoginMac'],
  ] as const)('is the native one on %s only where that is there', (platform, path) => {
    const find = () => companionProgram('login', platform, join(folder, 'main'));
    expect(find()).toBe(join(folder, 'companions', 'login.js'));
    const native = join(folder, 'native', 'ipc', path);
    mkdirSync(dirname(native), { recursive: true });
    writeFileSync(native, '');
    expect(find()).toBe(native);
  });

  it('as a stale copy is known by its bundle on macOS and by its folder on Windows', () => {
    const copy = (bin: string, ppid = 1) => ({ pid: 2, ppid, bin });
    const login = bundle('com.morvane.zv.login');
    expect(isStaleCopy(copy(login), 'darwin')).toBe(true);
    expect(isStaleCopy(copy(login, process.pid), 'darwin')).toBe(false);
    expect(isStaleCopy(copy(bundle('com.other.login')), 'darwin')).toBe(false);
    expect(isStaleCopy(copy(join(folder, 'gone')), 'darwin')).toBe(false);
    expect(isStaleCopy(copy('C:/ZyvoApp/zvlogin.exe'), 'win32')).toBe(true);
    expect(isStaleCopy(copy('C:/Other/zvlogin.exe'), 'win32')).toBe(false);
  });
});
