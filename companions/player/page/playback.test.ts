// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { nextTick, shallowRef } from 'vue';
import type { Quality, Video } from '../messages';
import { usePlayback } from './playback';

it.each<[string, Quality[], number, [Quality, boolean]]>([
  ['shows a film that has one', ['original', 'high'], 640, ['original', true]],
  ['takes the form that may have one', ['original', 'high'], 0, ['high', true]],
  ['says that there is none', ['original'], 0, ['original', false]],
])('looks for the picture, and %s', async (_case, qualities, videoWidth, outcome) => {
  const element = Object.assign(document.createElement('video'), { play: async () => {} });
  Object.defineProperty(element, 'videoWidth', { value: videoWidth });
  const streams = qualities.map((quality) => ({ quality, address: `http://film/${quality}` }));
  const video = shallowRef<Video>();
  const desk = { readVideo: () => undefined, openHelp() {}, report() {} };
  const playback = usePlayback(shallowRef(element), video, desk);
  video.value = { number: 1, fileid: 'f', title: '', streams };
  await nextTick();
  playback.listeners.loadeddata!();
  expect([playback.quality, playback.hasPicture]).toEqual(outcome);
});
