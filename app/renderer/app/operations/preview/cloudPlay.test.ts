// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { placeIn, startTestWindow } from '@core/testWindow';
import { FileNode } from '@shared/model/fileNode';
import { driveSpace } from '@shared/spaces';
import { playInCloud } from './cloudPlay';

const film = (name: string) => new FileNode({ file_id: name, filename: `${name}.mp4` });
/**
 * The drive's space with the one mark by which the player tells the safebox.
 */
const safebox = { ...driveSpace, downloadContext: { safebox: true as const } };

it('plays no film that was given up or locked away meanwhile, and serves the one that plays on', async () => {
  const played: string[] = [];
  // Keeps the listeners by event, so that the test can speak for the player window.
  const hear: Record<string, (told: { type?: string; fileid: string }) => void> = {};
  startTestWindow({
    'ui.player': () => ({
      // The listener for 'close' is dropped, so the player is never given up and the same one
      // serves all three films.
      once() {},
      on: (event: string, listener: (typeof hear)[string]) => (hear[event] = listener),
      close: async () => {},
      play: async ({ fileid }: { fileid: string }) => void played.push(fileid),
    }),
    'sdk.disk.checkCloudPlayFile': async () => ({}),
  });
  await playInCloud(film('a'), driveSpace, placeIn());

  const awaited = playInCloud(film('b'), driveSpace, placeIn());
  // Comes while the film's data is still awaited, so the answer arrives for a wish that no longer
  // holds.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  await awaited;
  const locked = playInCloud(film('c'), safebox, placeIn('safebox'));
  emitter.emit('safebox:closed');
  await locked;
  expect(played).toEqual(['a']);

  // 'b' and 'c' never got as far as playing, so 'a' is still the current film and gets fresh
  // addresses.
  hear.refresh!({ fileid: 'a' });
  await expect.poll(() => played).toEqual(['a', 'a']);

  store.registerModule('nav', { state: { curModAlias: 'disk' } } as never);
  const asked = vi.spyOn(emitter, 'emit');
  for (const fileid of ['b', 'a']) hear.report!({ type: 'download', fileid });
  // Drops the event's name and the options, which leaves the operation and its items. The report
  // for 'b' must have led to nothing.
  const downloads = asked.mock.calls.map(([, ...wish]) => wish.slice(0, 2));
  expect(downloads).toEqual([['download', [expect.objectContaining({ _id: 'a' })]]]);
});
