/*
 * Exercises the window registry, the controllers behind the UI service and the store mirror
 * against a fake shell, so no real window opens. Every test starts with a fresh desktop and a
 * signed-in user. The tests act as the page or the user would, by raising events and sending
 * messages on the fake windows, then look at what the shell recorded. Player programs are plain
 * emitters collected in creation order.
 */
import { EventEmitter } from 'node:events';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { VideoPlayRequest } from '@bridge';
import type { VideoPlayer } from '../player';
import { FakeShell, FakeWindow } from '../testing/fakeShell';
import { RenderStore, UiService, WindowsService } from './index';

let desktop: FakeShell;
let windows: WindowsService;
let renderStore: RenderStore;
let ui: UiService;
let players: (VideoPlayer & { played: VideoPlayRequest[] })[];

// The store is filled before the service exists. Without the loaded user, preview, promly and play
// would throw or reject in the tests below.
beforeEach(() => {
  desktop = new FakeShell();
  players = [];
  windows = new WindowsService(desktop.shell, () => 'the bridge');
  renderStore = new RenderStore();
  renderStore.update({ userInfo: { loaded: true } });
  ui = new UiService({
    shell: desktop.shell,
    windows,
    renderStore,
    external: {
      open: (address) => desktop.shell.system.openExternal(address),
      buildExternalUrl: (address) => Promise.resolve(address),
      buildOwnUrl: (address) => Promise.resolve(address),
    },
    createPlayer: () => {
      const played: VideoPlayRequest[] = [];
      const player = Object.assign(new EventEmitter(), {
        played,
        play: async (request: VideoPlayRequest) => void played.push(request),
        // The end is announced during the call itself, so the controller has dropped its player by
        // the time the close promise resolves.
        close: async () => void player.emit('close'),
      });
      players.push(player);
      return player;
    },
  });
});

const lastWindow = (): FakeWindow => desktop.opened.at(-1)!;

describe('windows', () => {
  it('gives each page one window with the bridge, which never leaves its page', () => {
    const first = windows.open('settings');
    expect(windows.open('settings')).toBe(first);
    expect(lastWindow().options).toMatchObject({ preload: 'the bridge', remote: true });
    expect(lastWindow().loaded).toEqual(['settings/index.html']);
    expect(lastWindow().navigate('https://elsewhere.example/')).toBe(true);
    lastWindow().close();
    expect(windows.exists('settings')).toBe(false);
  });

  it('opens a window anew that did not open', async () => {
    // Only the first load fails; after that the spy falls through to the fake's own method, so the
    // second open succeeds.
    const load = vi
      .spyOn(FakeWindow.prototype, 'loadPage')
      .mockRejectedValueOnce(new Error('late'));
    windows.open('settings');
    // The failure arrives asynchronously: the rejected load destroys the window, whose "closed"
    // event then removes the name. Opening again before that would return the failed window.
    await vi.waitFor(() => expect(windows.exists('settings')).toBe(false));
    windows.open('settings');
    expect(load).toHaveBeenCalledTimes(2);
    load.mockRestore();
  });

  // The two ways back differ. Hiding clears the active flag, so show brings the window up;
  // minimising leaves the flag set, so show returns early and focus does the restoring. Neither
  // path loads the page, hence the single entry at the end.
  it('brings a hidden or minimised window back without loading it again', () => {
    const window = windows.open('app');
    window.hide();
    windows.showAndFocus('app');
    expect(lastWindow().visible).toBe(true);
    lastWindow().minimize();
    windows.showAndFocus('app');
    expect(lastWindow().minimized).toBe(false);
    expect(lastWindow().loaded).toHaveLength(1);
  });
});

describe('controllers', () => {
  // Two controllers are made for one window. The second finds it set up and adds no menu or resize
  // listener, so one right click gives one popup, yet each controller reports the end, which makes
  // two calls of the same mock.
  it('shares one settings window, with one menu and one resize', () => {
    const closed = vi.fn();
    ui.settings().on('close', closed);
    ui.settings().on('close', closed);
    expect(desktop.opened).toHaveLength(1);
    lastWindow().raise('context-menu', { x: 1, y: 1, isEditable: false, selectionText: 'a' });
    expect(desktop.shownMenus.popups).toHaveLength(1);
    desktop.send(lastWindow(), 'zv:settings:resize', 480, 336);
    expect(lastWindow().bounds.height).toBe(336);
    lastWindow().close();
    expect(closed).toHaveBeenCalledTimes(2);
  });

  // The answers were registered by the first controller but read the request stored by the second.
  // Index 0 also shows that a falsy field is passed on and not taken for a missing one.
  it('answers the preview window only, and with the latest request', () => {
    ui.preview({ fileItem: { file_id: 'a' }, currentIndex: 3 });
    const preview = lastWindow();
    ui.preview({ fileItem: { file_id: 'b' }, currentIndex: 0 });
    const other = desktop.createWindow({});
    expect(desktop.ask(preview, 'zv:preview:fileItem')).toEqual({ file_id: 'b' });
    expect(desktop.ask(preview, 'zv:preview:currentIndex')).toBe(0);
    expect(desktop.ask(other, 'zv:preview:fileItem')).toBeUndefined();
  });

  // Both addresses count as clicks, but only the web address reaches the external service.
  it('puts the promotion into the corner and opens only web addresses from it', () => {
    const clicked = vi.fn();
    ui.promly().on('click', clicked);
    expect(lastWindow().bounds).toEqual({ x: 1589, y: 638, width: 329, height: 400 });
    lastWindow().openHandler('https://zyvo.example/offer', '');
    lastWindow().openHandler('file:///etc/passwd', '');
    expect(clicked).toHaveBeenCalledTimes(2);
    expect(desktop.openedAddresses).toEqual(['https://zyvo.example/offer']);
  });

  // The first program gets two plays and the second one, hence [2, 1]. The listener survives the
  // first end, and closing the service still reaches the controller, because a player stays in the
  // list after its program has gone. That makes the second "close".
  it('starts the player again after its program has gone', async () => {
    const player = ui.player();
    const closed = vi.fn();
    player.on('close', closed);
    const request = { fileid: 'a' } as VideoPlayRequest;
    await player.play(request);
    await player.play(request);
    players[0]!.emit('close');
    await player.play(request);
    expect(players.map(({ played }) => played.length)).toEqual([2, 1]);
    expect(closed).toHaveBeenCalledTimes(1);
    await ui.close();
    expect(closed).toHaveBeenCalledTimes(2);
  });

  // Covers both steps of signing out: a user who is merely out keeps settings and update, while a
  // pending independent password closes settings too.
  it('keeps only settings and updates open when the user is out again', async () => {
    const play = () => ui.player().play({ fileid: 'a' } as VideoPlayRequest);
    const preview = () => ui.preview({ fileItem: {}, currentIndex: 0 });
    // The order here fixes the order of the booleans below: settings, update, preview, promly.
    const showWindows = [() => ui.settings(), () => ui.update(), preview, () => ui.promly()];
    for (const show of showWindows) show();
    await play();
    const ended = vi.fn();
    players[0]!.on('close', ended);
    renderStore.update({ userInfo: { loaded: false } });
    expect(desktop.opened.map((window) => window.isDestroyed)).toEqual([false, false, true, true]);
    expect(ended).toHaveBeenCalledOnce();
    // Playing rejects where the window openers throw, because the user check runs inside the async
    // play, when a new program is about to start.
    await expect(play()).rejects.toThrow();
    for (const show of [preview, () => ui.promly()]) expect(show).toThrow();
    renderStore.update({ userInfo: { loaded: false, isAsked: true } });
    expect(desktop.opened.map((window) => window.isDestroyed)).toEqual([true, false, true, true]);
    expect(() => ui.settings()).toThrow();
  });

  it('closes every window at once, also those closed meanwhile', async () => {
    const settings = ui.settings();
    ui.preview({ fileItem: {}, currentIndex: 0 });
    await ui.close();
    expect(desktop.opened.every((window) => window.isDestroyed)).toBe(true);
    // The window is already gone, so this must resolve at once and not wait for a second "closed"
    // event.
    await settings.close();
  });
});

it('mirrors the store field by field', () => {
  const mirror = new RenderStore();
  mirror.update({ userInfo: { loaded: true } });
  mirror.update({ manager: { ready: true } });
  expect(mirror.store).toEqual({ userInfo: { loaded: true }, manager: { ready: true } });
  // The merge is one level deep: an empty userInfo replaces the old one whole, so loaded is lost,
  // while manager would stay.
  mirror.update({ userInfo: {} });
  expect(mirror.store.userInfo.loaded).toBeUndefined();
});
