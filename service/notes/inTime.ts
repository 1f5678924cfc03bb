import { createContext, Script } from 'node:vm';

const LONGEST = 2 ** 31 - 1;
const script = new Script('work()');
const context = createContext({});

/** What the work answers. It is ended, and fails, when it goes on for longer without a pause. */
export function inTime<Result>(work: () => Result, milliseconds: number): Result {
  context.work = work;
  const timeout = Math.min(Math.max(1, Math.round(milliseconds)), LONGEST);
  return script.runInContext(context, { timeout }) as Result;
}
