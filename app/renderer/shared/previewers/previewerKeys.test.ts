// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from 'vitest';
import { defineComponent, h, ref } from 'vue';
import { mountAtPageEnd } from '../ui';
import { usePreviewerKeys } from './previewerKeys';

/**
 * The `close` spy unmounts the previewer as a real owner would, so the one beneath becomes the top
 * layer. `onTestFinished` also removes what a test leaves open.
 */
function openPreviewer() {
  const box = ref<HTMLElement>();
  const close = vi.fn(() => remove());
  const previewer = defineComponent(() => {
    usePreviewerKeys(() => box.value, { close });
    return () => h('div', { ref: box, 'aria-modal': 'true' }, [h('input'), h('iframe')]);
  });
  const remove = mountAtPageEnd(previewer, {});
  onTestFinished(remove);
  return { close, box: box.value! };
}

/**
 * Bubbling carries the event on to the listeners on the body and on the document, after the
 * capturing ones on the window.
 */
function press(target: Element, key: string, phases = ['keydown', 'keyup']): void {
  for (const phase of phases)
    target.dispatchEvent(new KeyboardEvent(phase, { key, bubbles: true }));
}

// Keys from the text field don't count, and a keyup without its keydown closes nothing. Once the
// upper one is closed, a key pressed on the body goes to the lower one and is stopped before the
// document hears it.
it.each(['Escape', 'Backspace'])('%s closes the topmost previewer only', (key) => {
  const heardByPage = vi.fn();
  document.addEventListener('keydown', heardByPage);
  const [lower, upper] = [openPreviewer(), openPreviewer()];

  press(upper.box.querySelector('input')!, key);
  press(upper.box, key, ['keyup']);
  expect(upper.close).not.toHaveBeenCalled();
  press(upper.box, key);
  expect([lower.close.mock.calls.length, upper.close.mock.calls.length]).toEqual([0, 1]);
  press(document.body, key);
  expect(lower.close).toHaveBeenCalledOnce();
  expect(heardByPage).not.toHaveBeenCalled();
});

// The frame's keyup message counts only after a keydown was heard here, so the first message does
// nothing and the second closes.
it('closes also when a framed page gets the keyboard while the key is down', () => {
  const { box, close } = openPreviewer();
  const source = box.querySelector('iframe')!.contentWindow;
  const comeUpInFrame = () =>
    window.dispatchEvent(
      new MessageEvent('message', { source, data: 'zyvo:previewer:keyup:Escape' }),
    );
  comeUpInFrame();
  expect(close).not.toHaveBeenCalled();
  press(box, 'Escape', ['keydown']);
  comeUpInFrame();
  expect(close).toHaveBeenCalledOnce();
});

// The same data from the window itself is ignored: the source must be the previewer's own frame.
it.each(['zyvo:previewer:close', { action: 'close' }])('closes when its page says %j', (data) => {
  const { box, close } = openPreviewer();
  const source = box.querySelector('iframe')!.contentWindow;
  window.dispatchEvent(new MessageEvent('message', { source: window, data }));
  expect(close).not.toHaveBeenCalled();
  window.dispatchEvent(new MessageEvent('message', { source, data }));
  expect(close).toHaveBeenCalledOnce();
});
