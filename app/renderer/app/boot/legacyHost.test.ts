// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { cookie } from '@shared/base/cookie';
import { serveLegacyHost } from './legacyHost';

it('serves the older client only, and takes its login without a word in the log', () => {
  const host = { LoadNotePageComplete: vi.fn(), QueryLoginData: vi.fn() };
  const hooks = window as unknown as { ZVPC_OnLoginData?: (...args: string[]) => void };
  // Without the client's cookie the call returns before it touches the host or the window.
  serveLegacyHost(host);
  expect([hooks.ZVPC_OnLoginData, host.LoadNotePageComplete.mock.calls.length]).toEqual([
    undefined,
    0,
  ]);

  // The mark is looked up at each call, so setting the cookie now is enough for the second one.
  cookie.set('zv_client_ver', '4');
  const log = vi.spyOn(console, 'log');
  serveLegacyHost(host);
  expect(host.LoadNotePageComplete).toHaveBeenCalledOnce();
  // Any type but Kesh needs openid, token and app id; the empty uin does not matter.
  hooks.ZVPC_OnLoginData!('Tolli', '1', '', 'secret', 'open', 'ticket', 'app');
  expect([cookie.get('openid'), cookie.get('access_token')]).toEqual(['open', 'secret']);
  expect(log.mock.calls.flat().join()).not.toContain('secret');
});
