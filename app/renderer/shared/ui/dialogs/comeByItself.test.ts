// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { defineComponent, h } from 'vue';
import { holdQuestion } from './comeByItself';
import ZvDialog from './ZvDialog.vue';
import { openDialog } from './index';

/** From what somebody sees to what their hand does for it. */
const LONGEST_MOVE = 600;

/**
 * A dialog with one main button. Its `name` becomes the title, which `onScreen` reads back from
 * `aria-label`, so the tests can tell the questions apart.
 */
const Question = defineComponent({
  props: { name: { type: String, required: true } },
  emits: ['ok'],
  setup: (props, { emit }) => {
    const button = () => h('button', { class: 'is-primary', onClick: () => emit('ok') });
    return () => h(ZvDialog, { title: props.name }, button);
  },
});

/** As in a browser, after all that a click has set off at once, and before any timer. */
async function postTask(task: () => void): Promise<void> {
  // Fifty turns of the microtask queue let chains of promises run out before the task, while the
  // fake clock stands still.
  for (let steps = 0; steps < 50; steps += 1) await Promise.resolve();
  task();
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('scheduler', { postTask });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
const onScreen = () =>
  [...document.querySelectorAll('.zv-dialog')].map((each) => each.getAttribute('aria-label')!);

/** The same numbers in every run. */
function chances(seed: number): (below: number) => number {
  // The seed fixes the whole run. With 7919 the first state is 7919 * 48271 = 382258049, so a
  // first `chance(1500)` gives 1049. Products stay far below 2^53 and are therefore exact.
  let state = seed;
  return (below) => {
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}

/** What lies in the middle of the window, and lets a press reach it. */
function middle(): Element {
  // A box that is still `inert` lets the press through to what lies under it: an older box that is
  // not, or else the page.
  const boxes = [...document.querySelectorAll('.zv-dialog')];
  return (
    boxes.findLast((box) => !box.closest('[inert]'))?.querySelector('.is-primary') ?? document.body
  );
}

function click(target: Element, detail = 1): void {
  target.dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }));
  target.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail }));
}

it.each(Array.from({ length: 12 }, (_, index) => index + 1))(
  'takes no key and no answer that was meant for something else (%i)',
  async (seed) => {
    // In each run a simulated person writes and presses while questions come and go. Faults are
    // collected and compared at the end, so one failure shows all that went wrong.
    const chance = chances(seed * 7919);
    const note = document.body.appendChild(document.createElement('textarea'));
    const open = new Map<string, () => void>();
    let asked = 0;
    let typed = '';
    // What the person saw at the last look, which may be out of date when the hand arrives.
    let seen: string[] = [];
    let isWriting = false;
    const faults: string[] = [];

    function ask(): void {
      const name = `${(asked += 1)}`;
      const { answer, close } = openDialog(Question, (finish: (given?: true) => void) => {
        if (onScreen().length > 0) faults.push(`${name} covers another`);
        if (isWriting) faults.push(`${name} disturbs`);
        // An answer to a question that was not on the screen at the last look was meant for
        // something else.
        const onOk = () => {
          if (!seen.includes(name)) faults.push(`${name} was not seen`);
          finish(true);
        };
        return { name, onOk };
      });
      // Questions that still wait to be shown count as open too, so they can be closed before
      // anybody sees them.
      open.set(name, close);
      void answer.then((isAnswered) => {
        open.delete(name);
        // Some answers lead to the next question, at once or after a while.
        if (isAnswered && chance(3) === 0) ask();
        else if (isAnswered && chance(3) === 0) setTimeout(ask, chance(1000));
      });
    }
    const pause = (time: number) => new Promise<void>((resolve) => setTimeout(resolve, time));
    let isQuiet = false;
    const happenings = async () => {
      for (let count = 0; count < 40; count += 1) {
        await pause(chance(1500));
        const causes = [...open.values()];
        // About one time in three a random open question is closed from outside; otherwise, or
        // with none open, a new one is asked.
        if (chance(3) === 0 && causes[0]) causes[chance(causes.length)]!();
        else ask();
      }
      isQuiet = true;
    };

    /** Looks, and acts on it a moment later. */
    async function act(): Promise<void> {
      // The look comes before the pause. A question that appears just after it stays inert for 700
      // ms, and the hand lands after 599 at most.
      seen = onScreen();
      await pause(chance(LONGEST_MOVE));
    }
    async function write(): Promise<void> {
      await act();
      if (seen.length > 0) return;
      isWriting = false;
      click(note);
      note.focus();
      for (let keys = chance(30); keys > 0; keys -= 1) {
        await act();
        if (seen.length > 0) return;
        // Set with the first key, not with the click into the field: from here on a new question
        // would disturb.
        isWriting = true;
        typed += 'x';
        const key = new KeyboardEvent('keydown', { key: 'x', bubbles: true });
        document.activeElement!.dispatchEvent(key);
        // The fake key types nothing by itself. A letter is lost when something else has the
        // keyboard, and then `note.value` falls behind `typed`.
        if (document.activeElement === note) note.value += 'x';
        if (chance(10) === 0) await pause(chance(20_000));
      }
    }
    async function press(): Promise<void> {
      await act();
      isWriting = false;
      click(middle());
      if (chance(3) > 0) return;
      // About one press in three is a double click, whose second half must not answer a question
      // that the first half brought up.
      await pause(100);
      click(middle(), 2);
    }
    async function person(): Promise<void> {
      for (let acts = 0; acts < 60; acts += 1) await (chance(3) === 0 ? write() : press());
      // Whoever has time answers everything.
      do {
        await press();
        // An answer may lead to another question up to a second later, so an empty screen is
        // watched for longer than that.
        if (open.size === 0) await pause(2000);
      } while (!isQuiet || open.size > 0);
    }

    const isOver = vi.fn();
    void Promise.all([happenings(), person()]).then(isOver);
    // An hour on the fake clock; a question that never came or never closed would keep `isOver`
    // from being called.
    await pass(3_600_000);
    expect(isOver).toHaveBeenCalled();
    expect([faults, note.value]).toEqual([[], typed]);
    expect(onScreen()).toEqual([]);
    note.remove();
  },
);

it('comes no more for who has gone on behind a menu, or while it was only to be seen', async () => {
  const mayCome = vi.fn(() => true);
  const ask = () => openDialog(Question, () => ({ name: 'late' }), { mayCome });

  // Any object can hold the place of a question; this one stands for an open menu.
  const closeMenu = holdQuestion({});
  const behindMenu = ask();
  // One refusal is enough. `mayCome` says true again afterwards, yet the question doesn't come and
  // its answer is `undefined`.
  mayCome.mockReturnValueOnce(false);
  closeMenu();
  await pass(1000);
  expect(onScreen()).toEqual([]);
  expect(await behindMenu.answer).toBeUndefined();

  const seen = ask();
  expect(onScreen()).toEqual(['late']);
  // This refusal falls in the time when the question is shown but still inert, so it goes away
  // again unanswered.
  mayCome.mockReturnValueOnce(false);
  await pass(1000);
  expect(onScreen()).toEqual([]);
  expect(await seen.answer).toBeUndefined();
});
