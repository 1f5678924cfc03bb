/*
 * Checks how the start goes on and how it ends: the launch gate, a failed sign-in, Ctrl+C, and a
 * start that names another service. The desktop is a `FakeShell`, whose application writes each
 * way out into `steps`, so most expectations compare that list in order. Tests of quitting put a
 * small object into the shared `mainGlobals.zyvoApp` and delete it afterwards. Signals and timers
 * are faked, so no test has to end the process or wait a minute.
 */
import { describe, expect, it, vi } from 'vitest';
import { FakeShell } from '../testing/fakeShell';
import { LaunchFlag, LaunchGate } from './launchGate';
import { onLoginError, type LoginProblem } from './loginError';
import { mainGlobals } from './mainGlobals';
import { quitForOtherService, quitOnSignals } from './quitOnSignals';

// A row is spread into arguments, so each list is wrapped in a second array to arrive whole as
// `flags`.
it.each([
  [[LaunchFlag.ready, LaunchFlag.lock]],
  [[LaunchFlag.lock, LaunchFlag.ready]],
  [[LaunchFlag.lock, LaunchFlag.lock, LaunchFlag.ready, LaunchFlag.ready]],
])('launches once after %j', (flags) => {
  const launch = vi.fn();
  const gate = new LaunchGate(launch);
  // One flag alone must not launch. The third row adds each flag twice, and the count must still
  // be 1.
  gate.add(flags[0]!);
  expect(launch).not.toHaveBeenCalled();
  for (const flag of flags.slice(1)) gate.add(flag);
  expect(launch).toHaveBeenCalledTimes(1);
});

describe('a failed sign-in', () => {
  // Runs `onLoginError` on a fake desktop. The callbacks write into the same `steps` as the fake
  // application, which is what lets a test compare their order with that of the relaunch and the
  // exit.
  async function fail(
    problem: LoginProblem,
    { isAnswered = true, headless = false } = {},
    desktop = new FakeShell(),
  ) {
    desktop.headless = headless;
    await onLoginError(problem, {
      shell: desktop.shell,
      switchAccount: async () => {
        // Throws before the step is noted, so "forget account" is missing from the list when the
        // login program doesn't answer.
        if (!isAnswered) throw new Error('gone');
        desktop.application.steps.push('forget account');
      },
      beforeRelaunch: () => void desktop.application.steps.push('hand over'),
      closes: [async () => void desktop.application.steps.push('close')],
      forceQuit: () => {},
      platform: 'linux',
    });
    return { text: desktop.errorBoxes[0]?.text, steps: desktop.application.steps };
  }

  it('ends silently when the user closed the login window', async () => {
    expect(await fail({ from: 'ipc' })).toMatchObject({ text: undefined, steps: ['quit'] });
  });

  it.each([
    [{ from: 'relq', error: '票据无效[7]' }, '登录遇到问题，请检查网络(relq: 票据无效[7])', true],
    [{ from: 'login', error: '登录程序没有响应' }, '登录程序没有响应', false],
    [{}, '登录遇到问题，请检查网络()', false],
  ])('%j tells the user and starts again', async (problem, expected, isForgotten) => {
    const { text, steps } = await fail(problem);
    expect(text).toBe(expected);
    // The arguments of the relaunch are left open; its place between the handover and the exit is
    // not.
    const restart = ['close', 'hand over', expect.stringMatching(/^relaunch/), 'exit 0'];
    expect(steps).toEqual(isForgotten ? ['forget account', ...restart] : restart);
  });

  it('ends at once, and for good, when it is told to quit while the box is open', async () => {
    const desktop = new FakeShell();
    desktop.leavesErrors = true;
    // Not awaited yet, because the box stays open until the promise passed with it settles. The
    // next line runs in the same tick, so the `before-quit` listener must already be set by then.
    const outcome = fail({ from: 'relq' }, {}, desktop);
    expect(desktop.application.raise('before-quit')).toBe(true);
    expect(await outcome).toMatchObject({ steps: ['close', 'exit 0'] });
  });

  it('does not start again when the login program could not forget the account', async () => {
    const { steps } = await fail({ from: 'relq', error: 'x' }, { isAnswered: false });
    expect(steps).toEqual(['close', 'exit 0']);
  });

  it('tells the terminal and ends where there is no display', async () => {
    const print = vi.spyOn(console, 'error').mockImplementation(() => {});
    const { steps } = await fail({ from: 'login', error: '密码错误' }, { headless: true });
    expect(print.mock.calls).toEqual([['密码错误']]);
    print.mockRestore();
    expect(steps).toEqual(['close', 'exit 0']);
  });
});

/**
 * A promise that never settles plays the user who ignores the question.
 */
const unanswered = () => new Promise<boolean>(() => {});

it.each([
  ['stays when the user has chosen to', async () => false, false, false, []],
  ['ends in time when nobody answers', unanswered, false, false, ['exit 1']],
  ['waits for the answer of a user who starts it again', unanswered, false, true, []],
  ['ends in time though it quits already', async () => false, true, true, ['exit 1']],
])('%s after Ctrl+C', async (_what, quit, isQuitting, isStartedAgain, steps) => {
  // Comes before `quitOnSignals`, so that a timer set there is a fake one, too.
  vi.useFakeTimers();
  const { application, shell } = new FakeShell();
  // Keeps the handler away from the real process. It is taken from the recorded call and run by
  // hand below.
  const listen = vi.spyOn(process, 'on').mockReturnValue(process);
  mainGlobals.zyvoApp = { quit, isQuitting } as never;
  quitOnSignals(shell.application);
  listen.mock.calls[0]![1]();
  if (isStartedAgain) application.raise('second-instance');
  // Passes a minute at once and lets pending promises go on. A row that expects `exit 1` therefore
  // also demands that the time limit lies within 60 seconds.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(application.steps).toEqual(steps);
  delete mainGlobals.zyvoApp;
  listen.mockRestore();
  vi.useRealTimers();
});

it.each([
  ['ends for', true, false, 0],
  ['ends already, which is enough for', false, true, 0],
  ['stays, as its user wants, and tells', false, false, 1],
])('%s a start that names another service', async (_what, quits, isQuitting, answers) => {
  const { application, shell } = new FakeShell();
  const listen = vi.spyOn(application, 'on');
  mainGlobals.zyvoApp = { quit: async () => quits, isQuitting } as never;
  quitForOtherService(shell.application);
  const stay = vi.fn();
  (listen.mock.calls[0]![1] as (stay: () => void) => void)(stay);
  // The handler hands back nothing to wait for, so one turn of the event loop lets the answer of
  // `quit` reach it.
  await new Promise(setImmediate);
  expect(stay).toHaveBeenCalledTimes(answers);
  delete mainGlobals.zyvoApp;
});
