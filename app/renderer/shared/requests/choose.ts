import { shallowReactive } from 'vue';
import { askedAgain } from './asked';

interface Choice<Value> {
  /** Names what it is chosen for. */
  of: string;
  from: Value;
  to: Value;
  show: (value: Value) => void;
  send: (value: Value, before: Value) => Promise<unknown>;
}

interface Line {
  /** What the service has of what was chosen. */
  held?: unknown;
  /** A request has failed since, and may have been carried out. */
  isUnsure?: boolean;
  latest?: object;
  /** Answers whether the last request was taken. */
  turn: Promise<boolean>;
}

const lines = shallowReactive(new Map<string, Line>());
/** What the last request was for that has failed, and may have been carried out. */
const unsure = new Set<string>();

/** Who quits now would lose what shows already. */
export const choicesUnderWay = {
  isThere: () => lines.size > 0,
  save: async () => (await Promise.all([...lines.values()].map(({ turn }) => turn))).every(Boolean),
};

/**
 * Sends one request after the other for what `of` names, each of them. Who quits waits for all, and is asked when the
 * last one has failed. `send` is told whether the one before it has succeeded.
 */
export function inLine<Answer>(
  of: string,
  send: (isHeld: boolean) => Promise<Answer>,
): Promise<Answer> {
  const line = lines.get(of) ?? { turn: Promise.resolve(!unsure.has(of)) };
  lines.set(of, line);
  const request = line.turn.then(send);
  const turn = (line.turn = request.then(
    () => {
      unsure.delete(of);
      return true;
    },
    () => {
      unsure.add(of);
      return false;
    },
  ));
  return request.finally(() => line.turn === turn && lines.delete(of));
}

/** Whether something that was asked for `of` has not ended yet. */
export const isInLine = (of: string) => lines.has(of);

/** Resolves once all that was asked for `of` until now has ended. */
export async function lineEnd(of: string): Promise<void> {
  const passOn = async (isHeld: boolean) => {
    if (!isHeld) throw new Error('The request before has failed');
  };
  await inLine(of, passOn).catch(() => {});
}

/**
 * Shows at once what the user has chosen. The requests go out one after the other, and of those that wait only the
 * last. When that is refused, what the service has shows again. Who was replaced by a later choice gets a failure
 * without a text.
 */
export async function choose<Value>({ of, from, to, show, send }: Choice<Value>): Promise<void> {
  const line: Line = lines.get(of) ?? { held: from, turn: Promise.resolve(true) };
  const choice = (line.latest = {});
  lines.set(of, line);
  const isLatest = () => line.latest === choice;
  show(to);
  try {
    await inLine(of, async () => {
      // Some choices are records or dates, and anew each time.
      const isHeld = JSON.stringify(line.held) === JSON.stringify(to);
      if (!isLatest() || (isHeld && !line.isUnsure)) return;
      line.isUnsure = true;
      await send(to, line.held as Value);
      line.held = to;
      line.isUnsure = false;
    });
  } catch (error) {
    if (isLatest()) throw error;
  } finally {
    // A list that came meanwhile may have brought what was before.
    if (isLatest()) show(line.held as Value);
  }
  if (!isLatest()) throw askedAgain;
}
