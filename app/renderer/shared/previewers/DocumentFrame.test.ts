// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it, onTestFinished, vi } from 'vitest';
import DocumentFrame from './DocumentFrame.vue';

// The flags say whether the page sends its message, whether the request succeeds, and whether the
// frame is to be shown. The first row lets the request fail, to prove that the message alone is
// enough.
it.each([
  ['a page that has told of itself, whatever becomes of the service', true, false, true],
  ['the silent page of a service that answers', false, true, true],
  ['no page where none has come', false, false, false],
])('shows %s', async (_case, isThere, isAnswered, isShown) => {
  // An empty object will do as an answer; only a rejection stands for a service out of reach.
  vi.stubGlobal('fetch', () => (isAnswered ? Promise.resolve({}) : Promise.reject(new Error())));
  onTestFinished(() => void vi.unstubAllGlobals());
  const previewer = mount(DocumentFrame, {
    props: { url: 'http://drive.example/page', name: 'a.txt' },
    attachTo: document.body,
  });
  onTestFinished(() => previewer.unmount());
  const frame = previewer.get('iframe');
  const source = frame.element.contentWindow;
  const data = 'zyvo:previewer:there';
  // Sent before `load`, with the frame's own window as its source.
  if (isThere) window.dispatchEvent(new MessageEvent('message', { source, data }));
  await frame.trigger('load');
  // Lets the stubbed request settle before the outcome is read.
  await flushPromises();
  expect([!frame.classes('is-unknown'), previewer.text()]).toEqual([
    isShown,
    isShown ? '' : '加载失败，请稍后重试',
  ]);
  // The keys that close would be lost in any other.
  expect(document.activeElement === frame.element).toBe(isThere);
});
