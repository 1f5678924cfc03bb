import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, it, vi } from 'vitest';
import { Enviroment, isNetDomainError, path2unix, RelaunchOptions, withoutSecrets } from './index';
import { RollingFile } from '@base/log/rollingFile';

describe('Enviroment', () => {
  const manifest = { productName: 'ZyvoApp', version: '5.2.1611', enviroment: 'dev' };

  it.each([
    ['darwin', '/data/ZyvoApp', '/data/ZyvoApp/localEdit/backup', 'MAC5.2.1'],
    ['linux', '/data/Morvane/ZyvoApp', '/data/Morvane/ZyvoApp/localEdit/backup', 'WPC5.2.1'],
  ] as const)('names folders and versions on %s', (platform, localPath, backup, version) => {
    const places = new Enviroment(manifest, '/data', platform, {});
    expect(places.localPath).toBe(localPath);
    expect(places.localEditBackupPath).toBe(backup);
    expect(places.relqAppVersion).toBe(version);
    const print = vi.spyOn(console, 'log').mockImplementation(() => {});
    const kua = `V1_${version.slice(0, 3)}_EZV_5.2.1611_1_WEB_B`;
    expect([places.relqKua, places.relqKua]).toEqual([kua, kua]);
    expect(print.mock.calls).toEqual([[kua]]);
    print.mockRestore();
  });

  it('falls back to its own download folder when the system names none', () => {
    const places = new Enviroment(manifest, '/data', 'linux', {});
    places.connect({
      downloadsFolder: () => {
        throw new Error('no such folder');
      },
      primaryDisplaySize: () => ({ width: 1, height: 1 }),
    });
    expect(places.downloadPath).toBe('/data/Morvane/ZyvoApp/download');
  });

  it.each([
    ['', 'dev', true],
    ['', undefined, false],
    ['1', undefined, true],
  ])('DEV_MODE "%s" with the manifest\'s %s gives %s', (variable, mode, expected) => {
    const places = new Enviroment({ enviroment: mode }, '/', 'linux', { DEV_MODE: variable });
    expect(places.devMode).toBe(expected);
  });
});

it('starts again without handled links, and replaces an option by its key', () => {
  const options = new RelaunchOptions(['client.js', '--quiet', 'zyvo://download?share_key=a']);
  options.add('--external-link=one', '--external-link=');
  options.add('--external-link=two', '--external-link=');
  options.add(['--more']);
  expect(options.get()).toEqual(['--quiet', '--external-link=two', '--more']);
});

it('keeps the password of a link out of logged command lines', () => {
  const link = 'zyvo://playVideo?uin=1&sharePwd=s3cret&fileId=2';
  expect(
    withoutSecrets(['client', link, `--external-link=${encodeURIComponent(link)}`]).join(' '),
  ).not.toContain('s3cret');
});

it('tells failures of the network from faults of the client', async () => {
  const refused = await new Promise((resolve) => connect(1, '127.0.0.1').once('error', resolve));
  const errors = [refused, new Error('net::ERR_TIMED_OUT'), new TypeError('x'), undefined];
  expect(errors.map(isNetDomainError)).toEqual([true, true, false, false]);
});

it('writes paths of Windows with slashes', () => {
  expect(path2unix('C:\\a\\..\\b', 'win32')).toBe('C:/b');
});

it('starts a new log file when one has grown too large, and loses no line', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'log-'));
  const log = new RollingFile(join(folder, 'common'), 100);
  for (const line of ['a', 'b', 'c']) {
    log.write(`${line.repeat(59)}\n`);
    await log.close();
  }
  expect((await readdir(folder)).sort()).toEqual(['common.1.log', 'common.2.log', 'common.log']);
  expect(await readFile(join(folder, 'common.2.log'), 'utf8')).toBe(`${'a'.repeat(59)}\n`);
  expect(await readFile(join(folder, 'common.log'), 'utf8')).toBe(`${'c'.repeat(59)}\n`);
});

it('says once that a log has no place, and writes again when there is one', async () => {
  const folder = join(await mkdtemp(join(tmpdir(), 'log-')), 'log');
  await writeFile(folder, 'in the way');
  const complain = vi.spyOn(console, 'error').mockImplementation(() => {});
  const log = new RollingFile(join(folder, 'common'), 100);
  for (const line of ['lost', 'lost too']) {
    log.write(line);
    await log.close();
  }
  expect(complain).toHaveBeenCalledTimes(1);
  complain.mockRestore();
  await rm(folder);
  log.write('kept');
  await log.close();
  expect(await readFile(join(folder, 'common.log'), 'utf8')).toBe('kept');
});
