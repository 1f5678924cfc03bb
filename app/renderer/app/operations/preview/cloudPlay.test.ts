// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { emitter } from '@core/emitter';
import { placeIn, startTestWindow } from '@core/testWindow';
import { FileNode } from '@shared/model/fileNode';
import { driveSpace } from '@shared/spaces';
import { playInCloud } from './cloudPlay';

const film = (name: string) => new FileNode({ file_id: name, filename: `${name}.mp4` });
const safebox = { ...driveSpace, downloadContext: { safebox: true as const } };

it('plays no film that was given up or locked away meanwhile, and serves the one that plays on', async () => {
  const played: string[] = [];
  let refresh = (_wish: { fileid: string }) => {};
  startTestWindow({
    'ui.player': () => ({
      once() {},
      on: (_event: string, listener: typeof refresh) => (refresh = listener),
      play: async ({ fileid }: { fileid: string }) => void played.push(fileid),
    }),
    'sdk.disk.checkCloudPlayFile': async () => ({}),
  });
  await playInCloud(film('a'), driveSpace, placeIn());

  const awaited = playInCloud(film('b'), driveSpace, placeIn());
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  await awaited;
  const locked = playInCloud(film('c'), safebox, placeIn('safebox'));
  emitter.emit('safebox:closed');
  await locked;
  expect(played).toEqual(['a']);

  refresh({ fileid: 'a' });
  await expect.poll(() => played).toEqual(['a', 'a']);
});
