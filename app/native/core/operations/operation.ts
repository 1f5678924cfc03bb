import { asFailure } from '../coreCodes';

/** Gets the result code (0: done) and then the results, or the reason in words. */
export type Callback = (code: number, ...results: unknown[]) => void;

/** What the core SDK offers: arguments first, the callback last. */
export type Operation = (...args: unknown[]) => void;
export type Operations = Record<string, Operation>;

/** An operation that answers once, with the results that `run` resolves with. */
export function once<Args extends never[]>(run: (...args: Args) => Promise<unknown[]>): Operation {
  return (...args) => {
    const done = args.pop() as Callback;
    run(...(args as Args)).then((results) => done(0, ...results), failWith(done));
  };
}

/** An operation that answers as often as `run` calls `answer`, and a last time when it fails. */
export function several<Args extends never[]>(
  run: (answer: (...results: unknown[]) => void, ...args: Args) => Promise<void>,
): Operation {
  return (...args) => {
    const done = args.pop() as Callback;
    run((...results) => done(0, ...results), ...(args as Args)).catch(failWith(done));
  };
}

function failWith(done: Callback): (error: unknown) => void {
  return (error) => {
    const { code, message } = asFailure(error);
    done(code, message);
  };
}
