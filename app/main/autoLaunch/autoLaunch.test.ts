import { appendFile, mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import type { HttpProxy } from '@bridge';
import { AutoLauncherService, createLoginEntry } from './index';

const proxy: HttpProxy = {
  proxyUrl: 'proxy.example',
  proxyPort: '8080',
  proxyUser: 'u',
  proxyPassword: 'p',
  netType: 'http',
};
const none = { proxyUrl: '', proxyPort: '', proxyUser: '', proxyPassword: '', netType: 'none' };

it('starts the client at login, whatever its path is', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'autostart-'));
  const entry = createLoginEntry(['/opt/my "app"/100%/node', 'main.js'], folder, 'linux');
  const service = new AutoLauncherService(entry, vi.fn());
  expect(await service.getAutoLaunchASync()).toBe(false);
  await entry.enable();
  expect(await service.getAutoLaunchASync()).toBe(true);
  const path = join(folder, 'autostart', 'ZyvoApp.desktop');
  const written = await readFile(path, 'utf8');
  expect(written).toContain(String.raw`Exec="/opt/my \\"app\\"/100%%/node" main.js`);
  await appendFile(path, 'Hidden=true\n');
  expect(await service.getAutoLaunchASync()).toBe(false);
  await entry.enable();
  expect(await service.getAutoLaunchASync()).toBe(true);
  service.setAutoLaunch(false);
  expect(service.getIsEnable()).toBe(false);
  await vi.waitFor(async () => expect(await entry.isEnabled()).toBe(false));
});

it('keeps the proxy in force apart from the one that is being edited', async () => {
  const saveProxy = vi.fn(() => Promise.resolve());
  const service = new AutoLauncherService(createLoginEntry([], '/nowhere'), () => ({
    loadProxy: () => Promise.resolve(proxy),
    saveProxy,
    setProxy: () => {},
  }));
  expect(service.getLastHttpProxy()).toEqual(none);
  service.setHttpProxy(proxy);
  expect(JSON.stringify(service.getHttpProxy())).toBe(JSON.stringify(proxy));
  expect(service.getLastHttpProxy()).toEqual(none);
  await service.saveCurrentProxy();
  service.setHttpProxy({ ...proxy, netType: 'none' });
  expect(service.getHttpProxy()).toEqual(none);
  await service.saveCurrentProxy();
  expect(saveProxy.mock.calls).toEqual([[proxy], [undefined]]);
});
