/*
 * Tests Preferences and WorkerService together over a fake shell, so that a test decides when the
 * hidden page loads and what it replies. The first test runs the page's own request handling on an
 * in-memory IndexedDB; the others leave it out and raise load events or send replies by hand.
 * Questions asked before the first load wait in the service, which lets the tests ask first and
 * load later.
 */
import 'fake-indexeddb/auto';
import { beforeEach, describe, expect, it } from 'vitest';
import { answerRequests } from '../../renderer/common/worker/answerRequests';
import { DataStore } from '../../renderer/common/worker/dataStore';
import { Preference } from '../../renderer/common/worker/preference';
import { FakeShell, type FakeWindow } from '../testing/fakeShell';
import { Preferences, WorkerService } from './index';
import type { WorkerRequest } from './workerMessages';

let desktop: FakeShell;
let page: FakeWindow;
let preferences: Preferences;

beforeEach(() => {
  desktop = new FakeShell();
  const worker = new WorkerService(desktop.shell);
  // Not awaited, since it resolves on a 'did-finish-load' that the tests raise themselves. The
  // window is there as soon as the call returns.
  void worker.initialize();
  page = desktop.opened[0]!;
  preferences = new Preferences(worker, '/downloads');
});

/** Runs the hidden page's own code over the fake window. */
function loadPage(): void {
  let receive: (message: unknown) => void = () => {};
  answerRequests(
    {
      listen: (listener) => (receive = listener),
      send: (reply) => desktop.send(page, 'worker-channel', reply),
    },
    new Preference(new DataStore(`preferences ${Math.random()}`)),
  );
  page.send = (_channel, message) => receive(message);
  page.raise('did-finish-load');
}

describe('preferences', () => {
  it('keep what was set before the page had loaded, and default otherwise', async () => {
    const stored = preferences.setDefaultDownloadPath('/elsewhere');
    const skips = preferences.getSkipDownloadPathSelection();
    loadPage();
    await stored;
    expect(await skips).toBe(false);
    // getCommonField goes past the memory of Preferences, so this shows that the value has reached
    // the store.
    expect(await preferences.getCommonField('defaultDownloadPath')).toBe('/elsewhere');
    expect(await preferences.getDefaultDownloadPath()).toBe('/elsewhere');
    expect(await preferences.getCommonField('absent', 2)).toBeUndefined();
  });

  it('match replies that come in another order, and reject those with an error', async () => {
    const first = preferences.getCommonField('a', 'fallback');
    const second = preferences.setCommonField('b', 1);
    page.raise('did-finish-load');
    // Requests leave in a promise callback after the load, so page.sent is filled one microtask
    // later.
    await Promise.resolve();
    const [one, two] = page.sent.map(([, request]) => request as WorkerRequest);
    // The second question is answered first, and its error counts although a value comes along.
    // The next two replies, one with an unknown id and one null, must be ignored.
    desktop.send(page, 'worker-channel', { id: two!.id, error: 'full', value: 1 });
    desktop.send(page, 'worker-channel', { id: 99, value: 'nobody asked' });
    desktop.send(page, 'worker-channel', null);
    desktop.send(page, 'worker-channel', { id: one!.id, value: 'A' });
    expect(await first).toBe('A');
    await expect(second).rejects.toThrow('full');
  });

  it('answer their defaults when the page had to start anew before it replied', async () => {
    const waiting = preferences.getSkipCheckOutdatedVersion();
    page.raise('did-finish-load');
    // The first load lets questions through; a second one rejects those still pending, and the
    // getter turns that into false.
    page.raise('did-finish-load');
    expect(await waiting).toBe(false);
    const later = preferences.getCommonField('a');
    await Promise.resolve();
    // Ids count from 0 and the rejected question took that one, so this one has 1.
    desktop.send(page, 'worker-channel', { id: 1, value: 'A' });
    expect(await later).toBe('A');
  });

  it('answer their defaults once they are closed', async () => {
    const waiting = preferences.getSkipCheckOutdatedVersion();
    await preferences.close();
    expect(await waiting).toBe(false);
    expect(await preferences.getDefaultDownloadPath()).toBe('/downloads');
    await expect(preferences.setCommonField('a', 1)).rejects.toThrow();
  });
});
