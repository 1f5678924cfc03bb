// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { defineComponent, nextTick } from 'vue';
import {
  inSameEvent,
  openDialog,
  showNativeNotice,
  zvConfirm,
  ZvDialog,
  zvInputBox,
  zvLimit,
  zvModalMask,
  zvToast,
  type OpenDialog,
} from './index';

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
/**
 * Finds a control by its trimmed text or its title, as the cross has no text of its own. Without a
 * match the next access throws and the test fails there.
 */
const button = (text: string) =>
  all('button, a').find((each) => each.textContent?.trim() === text || each.title === text)!;

describe('toasts', () => {
  beforeEach(() => {
    vi.useFakeTimers();
  });
  afterEach(() => {
    // Lets toasts that are still open run out on the fake clock; their timers would be lost with
    // it.
    vi.runAllTimers();
    vi.useRealTimers();
  });
  const shown = () => all('.zv-toast.is-visible').map((each) => each.textContent?.trim());

  it('show the text as text, for three seconds or as long as asked', async () => {
    // Without a text, or with an empty one, no toast appears: the list below has two entries, not
    // four.
    zvToast.ok();
    zvToast.error('');
    zvToast.error('<b>失败</b>');
    zvToast.ok({ message: '慢', duration: 10_000 });
    await vi.advanceTimersByTimeAsync(2900);
    expect(shown()).toEqual(['<b>失败</b>', '慢']);
    // Now at 3100 ms, past the usual three seconds; the 7000 after that pass the 10000 asked for.
    await vi.advanceTimersByTimeAsync(200);
    expect(shown()).toEqual(['慢']);
    await vi.advanceTimersByTimeAsync(7000);
    expect(shown()).toEqual([]);
  });

  // At 1000 ms both toasts are open, but the older is covered. At 4000 the short one has run out
  // and the long one, with 6000 to go, is seen again.
  it('are seen one at a time: the newest, and after it what is still to be read', async () => {
    const seen = () => all('.zv-toast.is-visible:not(.is-covered)').map((each) => each.textContent);
    zvToast.error({ message: '一条很长的消息', duration: 10_000 });
    zvToast.ok('短');
    await vi.advanceTimersByTimeAsync(1000);
    expect(seen()).toEqual(['短']);
    await vi.advanceTimersByTimeAsync(3000);
    expect(seen()).toEqual(['一条很长的消息']);
  });

  it('stay for an action, which runs once even when the box is used again', async () => {
    const actions = [vi.fn(), vi.fn()];
    // The second round would run the first action again if a used box kept its old listener.
    for (const actionClick of actions) {
      zvToast.info({ message: '完成', actionText: '查看', actionClick });
      await vi.advanceTimersByTimeAsync(60_000);
      expect(shown()).toHaveLength(1);
      button('查看').click();
      await vi.advanceTimersByTimeAsync(3000);
      expect(shown()).toEqual([]);
    }
    expect(actions.map((each) => each.mock.calls.length)).toEqual([1, 1]);
  });

  it('close when what they speak of is over', async () => {
    // `end` settles the promise from outside, as the end of the trouble would.
    let end = () => {};
    const until = new Promise<void>((resolve) => (end = resolve));
    zvToast.error({ message: '网络连接失败', actionText: '重试', actionClick: vi.fn(), until });
    await vi.advanceTimersByTimeAsync(60_000);
    expect(shown()).toHaveLength(1);
    end();
    // No time passes; this lets the callbacks of the settled promise run.
    await vi.advanceTimersByTimeAsync(0);
    expect(shown()).toEqual([]);
  });
});

it('shortens only what is longer than the limit', () => {
  // One character over the limit of 30. The dots come on top, so the shortened name is 33 long.
  const name = 'x'.repeat(31);
  expect(zvLimit(name.slice(1))).toBe(name.slice(1));
  expect(zvLimit(name)).toBe(`${'x'.repeat(30)}...`);
});

describe('questions', () => {
  // A dialog left open would take the keyboard or a click in the next test, so each one must close
  // its own.
  afterEach(() => {
    expect(all('.zv-dialog')).toEqual([]);
  });

  it('stay open only while the answer is refused by exactly false', () => {
    // The first click gets `false` and the dialog stays. The second gets 0, which is falsy too but
    // closes it; `afterEach` checks that.
    const ok = vi.fn().mockReturnValueOnce(false).mockReturnValueOnce(0);
    zvConfirm.alert({ title: '删除', msg: '<i>文件</i>', ok });
    expect(document.body.textContent).toContain('<i>文件</i>');
    button('确定').click();
    expect(all('.zv-dialog')).toHaveLength(1);
    button('确定').click();
  });

  it('take no second answer while the first is carried out, and show after a second that it is', async () => {
    vi.useFakeTimers();
    // Keeps the `resolve` of each call of `ok`, so the test decides when the work ends and how.
    const settle: ((result: boolean) => void)[] = [];
    const ok = vi.fn(() => new Promise((resolve) => settle.push(resolve)));
    const cancel = vi.fn();
    const signs = () => all('.zv-progress.is-visible').map((sign) => sign.textContent?.trim());
    zvConfirm.alert({ title: '永久删除', ok, cancel });
    button('确定').click();
    await vi.advanceTimersByTimeAsync(900);
    expect(signs()).toEqual([]);
    await vi.advanceTimersByTimeAsync(200);
    expect(signs()).toEqual(['正在处理']);
    // Both buttons are dead while the work runs: `ok` stays at one call, and the dialog is not
    // cancelled.
    button('确定').click();
    button('取消').click();
    expect(ok).toHaveBeenCalledOnce();
    // A refusal that comes late counts like one given at once: the sign goes and the dialog stays
    // for another try.
    settle[0]!(false);
    await vi.advanceTimersByTimeAsync(0);
    expect([signs(), all('.zv-dialog')]).toMatchObject([[], { length: 1 }]);

    // The cross leads away, and the work goes on.
    button('确定').click();
    await vi.advanceTimersByTimeAsync(1100);
    // The dialog closes at once but the sign stays until the work is done. `cancel` is not told,
    // since the action was not called off.
    button('关闭').click();
    expect([signs(), all('.zv-dialog')]).toEqual([['正在处理'], []]);
    settle[1]!(true);
    await vi.advanceTimersByTimeAsync(0);
    expect([signs(), cancel.mock.calls]).toEqual([[], []]);
    vi.useRealTimers();
  });

  it('answer a cross and Esc as a cancel, and without the cancel button as the only one', () => {
    const cancel = vi.fn();
    // Sent to the main button and left to bubble, as a key press would from where the keyboard is.
    const pressEsc = () =>
      button('确定').dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    zvConfirm.info({ title: '切换', cancel });
    button('关闭').click();
    zvConfirm.info({ title: '切换', cancel });
    pressEsc();
    expect(cancel).toHaveBeenCalledTimes(2);
    // Without the cancel button the cross is gone as well. Esc still closes the dialog, or
    // `afterEach` would find it.
    zvConfirm.info({ title: '注册成功', hideCancelBtn: true });
    expect(all('.zv-dialog button')).toHaveLength(1);
    pressEsc();
  });

  // Code that waits for `ok` or `cancel` would hang if closing from outside told it nothing.
  it('answer a cancel to who waits when something else closes them', async () => {
    const answer = new Promise((resolve) => {
      const shown = ({ close }: OpenDialog<unknown>) => close();
      zvConfirm.info({ title: '切换', cancel: () => resolve('no'), shown });
    });
    expect(await answer).toBe('no');
  });

  // The holder tells where a stray Enter or space would land: on the main button it answers, on
  // the box (`SECTION`) it does nothing.
  it.each<[string, 'info' | 'alert', boolean, string]>([
    ['have the keyboard at the main button', 'info', false, 'BUTTON'],
    ['take it to their box when they come after a wait', 'info', true, 'SECTION'],
    ['take it to their box when they ask before something is destroyed', 'alert', false, 'SECTION'],
  ])('%s, and give it back', async (_, type, waits, holder) => {
    const place = document.body.appendChild(document.createElement('button'));
    const ask = () => zvConfirm[type]({ title: '删除' });
    // The timer opens the dialog in a later task, when the click is over and the user may be busy
    // with something else.
    place.addEventListener('click', () => void (waits ? setTimeout(ask, 10) : ask()));
    place.focus();
    place.click();
    // Gives `false` while the button still has the keyboard, so polling goes on until it has
    // moved.
    const keyboard = () => document.activeElement !== place && document.activeElement?.tagName;
    await expect.poll(keyboard).toBe(holder);
    button('确定').click();
    expect(document.activeElement).toBe(place);
    place.remove();
  });

  it('give the keyboard to the dialog below when what had it there is gone', async () => {
    zvConfirm.info({ title: '权限', cancelBtnText: '移除' });
    const [below] = all('.zv-dialog');
    button('移除').focus();
    zvConfirm.alert({ title: '移除成员', okBtnText: '移除成员' });
    // This button had the keyboard when the second dialog opened. With it gone there is nothing to
    // return to, so the box of the dialog below gets it and not the page.
    button('移除').remove();
    button('移除成员').click();
    await vi.waitFor(() => expect(document.activeElement).toBe(below));
    button('确定').click();
  });

  it.each([
    ['the main button', false, 'BUTTON'],
    ['their box, when the user has gone on to something else', true, 'SECTION'],
  ])('have the keyboard at %s after the wait of a click', async (_, goesOn, holder) => {
    const ask = () => zvConfirm.info({ title: '下载' });
    const place = document.body.appendChild(document.createElement('button'));
    const wait = () => new Promise((resolve) => setTimeout(resolve, 10));
    // `inSameEvent` makes the question count as asked by the click, although it comes 10 ms later.
    place.addEventListener('click', () => void inSameEvent(wait()).then(ask));
    place.click();
    // A key pressed during the wait shows that the user has moved on, so the main button must not
    // get the next one.
    if (goesOn) place.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true }));
    const keyboard = () => document.activeElement !== place && document.activeElement?.tagName;
    await expect.poll(keyboard).toBe(holder);
    button('确定').click();
    place.remove();
  });

  it('are read out with what they are about; a form is not', () => {
    // Follows `aria-describedby` to the text a screen reader would speak; `null` means that the
    // dialog names no such text.
    const spoken = () => {
      const id = document.querySelector('.zv-dialog')!.getAttribute('aria-describedby');
      return id && document.getElementById(id)!.textContent;
    };
    zvConfirm.alert({ title: '删除', msg: '确定要删除吗？', item: '账单.pdf', desc: '不能恢复' });
    // The `s` flag lets the dots match line breaks between the parts, whose order counts.
    expect(spoken()).toMatch(/确定要删除吗？.*账单.pdf.*不能恢复/s);
    button('取消').click();
    zvInputBox.show({ title: '昵称' });
    expect(spoken()).toBeNull();
    button('取消').click();
  });

  it('keep the Tab key among what it can reach', async () => {
    openDialog(
      defineComponent({
        components: { ZvDialog },
        template: `<ZvDialog title="问题">
          <input name="first">
          <input type="radio" name="one" checked><input type="radio" name="one">
          <div style="display: none"><input></div><input disabled><button tabindex="-1" />
        </ZvDialog>`,
      }),
      () => ({}),
    );
    // The cross, the text field and the checked radio button are all that Tab reaches. The other
    // radio of the group, the hidden field, the disabled one and the button with `tabindex` -1 are
    // passed over.
    const [close, first, chosen] = all('.zv-dialog :is(button, input)');
    const tab = (from: HTMLElement, shiftKey: boolean) => {
      from.focus();
      from.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', shiftKey, bubbles: true }));
      return document.activeElement;
    };
    // From the last control Tab wraps to the first, and with Shift the other way round. In between
    // the dialog leaves the key to the browser, and a made-up key moves nothing here.
    expect(tab(chosen!, false)).toBe(close);
    expect(tab(close!, true)).toBe(chosen);
    expect(tab(first!, false)).toBe(first);
    // What is behind the dialog takes it from nobody, and past a framed page the browser goes on there.
    const behind = document.createElement('button');
    // It has to stand before the dialog in the document, as the keyboard is fetched back only from
    // what precedes the box.
    document.body.prepend(behind);
    behind.focus();
    // The field had the keyboard just before, so it gets it back. After the `blur` below nothing
    // had it, and the box takes it instead.
    expect(document.activeElement).toBe(first);
    first!.blur();
    behind.focus();
    expect(document.activeElement).toBe(close!.closest('[role=dialog]'));
    behind.remove();
    // Taken out by hand, or the check after each test would find the dialog.
    document.querySelector('.zv-dialog')!.parentElement!.parentElement!.remove();
  });

  it('take only a text that is not empty and passes', async () => {
    const submit = vi.fn();
    zvInputBox.show({ verify: (text) => text.includes('@'), submit });
    const field = document.querySelector('input')!;
    for (const text of ['', 'name', ' a@b ']) {
      field.value = text;
      field.dispatchEvent(new Event('input'));
      // Lets the component take in the text before Enter asks for it.
      await nextTick();
      field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    }
    // The empty text and `name` are refused; ` a@b ` passes and arrives without its spaces.
    expect(submit.mock.calls).toEqual([['a@b']]);
  });

  it('keep a refused text beside the reason until it is taken', async () => {
    // The first try is refused with a reason, the second accepted.
    const answers: Promise<unknown>[] = [
      Promise.reject({ msg: '名称已被使用' }),
      Promise.resolve(),
    ];
    const submit = vi.fn(() => answers.shift());
    const box = () => document.querySelector('.zv-dialog');
    // Also checks the order: the dialog must be gone by the time `done` runs.
    const done = vi.fn(() => expect(box()).toBeNull());
    zvInputBox.show({ present: '读书会', submit, done });
    button('确定').click();
    // This click falls into the first try and is ignored. Two calls of `submit` for three clicks
    // prove it.
    button('确定').click();
    await expect.poll(() => box()!.textContent).toContain('名称已被使用');
    expect(box()!.querySelector('input')!.value).toBe('读书会');
    button('确定').click();
    await expect.poll(() => done.mock.calls.length).toBe(1);
    expect(submit).toHaveBeenCalledTimes(2);
  });

  it('resolve with what the clicked control does, after the notice is gone', async () => {
    // Returns how many dialogs are open when it runs, so a result of 0 shows that the notice went
    // first.
    const open = vi.fn(() => all('.zv-dialog').length);
    const first = showNativeNotice('标题', '问题', undefined, {}, { text: '跳过', action: open });
    button('关闭').click();
    await expect(first).resolves.toBe(0);
    // No action belongs to the clicked control here, so there is nothing to resolve with.
    const second = showNativeNotice('云播', '不支持');
    button('确定').click();
    await expect(second).resolves.toBeUndefined();
    const skip = { text: '跳过', action: open };
    // Closing from code runs `skip` too, given here as the sixth argument, so whoever waits still
    // gets its result.
    const third = showNativeNotice('标题', '问题', '', {}, {}, skip, ({ close }) => close());
    await expect(third).resolves.toBe(0);
  });
});

it('lays one mask at most', () => {
  // Calls are not counted: after two of `show` the first `close` takes the mask away, and the
  // second finds nothing and does no harm.
  zvModalMask.show();
  zvModalMask.show();
  expect(all('.zv-modal-mask')).toHaveLength(1);
  zvModalMask.close();
  zvModalMask.close();
  expect(all('.zv-modal-mask')).toEqual([]);
});
