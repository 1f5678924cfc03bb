// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import type { HttpProxy } from '@bridge';
import { fakeBridge } from '@bridge/fake';
import { saveSettings } from './saveSettings';

const texts = { proxyUrl: '', proxyPort: '', proxyUser: '', proxyPassword: '' };
const none: HttpProxy = { ...texts, netType: 'none' };
const gate: HttpProxy = { ...texts, proxyUrl: 'gate.test', proxyPort: '80', netType: 'http' };

afterEach(() => void vi.useRealTimers());

it.each([
  ['an unchanged proxy', none, 'saved'],
  ['a changed proxy', gate, '代理已生效，但未能保存，请重试'],
])(
  'ends with %s while the login program is silent, and writes no unread value',
  async (_, proxy, end) => {
    vi.useFakeTimers();
    const silence = () => new Promise(() => {});
    const { globals, calls, refused } = fakeBridge({
      'autoLauncherService.getIsEnable': () => false,
      'autoLauncherService.getLastHttpProxy': () => proxy,
      'autoLauncherService.getHttpProxy': () => proxy,
      'autoLauncherService.setHttpProxy': () => {},
      'autoLauncherService.setProxyToProcess': () => {},
      'autoLauncherService.loadProxy': silence,
      'autoLauncherService.saveCurrentProxy': silence,
    });
    Object.assign(window, globals);
    const ended = saveSettings({ autoStart: false }, none).then(
      () => 'saved',
      ({ message }: Error) => message,
    );
    await vi.runAllTimersAsync();
    expect(await ended).toBe(end);
    expect(calls).toContainEqual(['autoLauncherService.setProxyToProcess', proxy]);
    expect(refused).toEqual([]);
  },
);
