/*
 * Runs the handler installed for an event with one error and compares the steps it takes, in
 * order. process.on is mocked, so the handlers never reach the test process itself; they are
 * picked out of the recorded calls instead.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { FakeShell } from '../testing/fakeShell';
import { installCrashHandlers } from './crashHandlers';

it.each([
  ['uncaughtException', 'net::ERR_TIMED_OUT', ['report']],
  ['uncaughtException', 'broken', ['crash', 'quit']],
  ['unhandledRejection', 'broken', ['crash', 'quit']],
])('an %s "%s" leads to %j', (event, text, expected) => {
  const on = vi.spyOn(process, 'on').mockReturnThis();
  onTestFinished(() => on.mockRestore());
  const steps: string[] = [];
  installCrashHandlers({
    dialogs: new FakeShell().shell.dialogs,
    report: () => void steps.push('report'),
    reportCrash: () => void steps.push('crash'),
    quit: () => void steps.push('quit'),
  });
  const [, handle] = on.mock.calls.find(([name]) => name === event)!;
  handle(new Error(text));
  expect(steps).toEqual(expected);
});
