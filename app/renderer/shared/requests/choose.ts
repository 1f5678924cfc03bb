import { inOrder } from '../base/inOrder';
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
  /** What the service has. */
  held: unknown;
  latest?: object;
  inTurn: ReturnType<typeof inOrder>;
}

const lines = new Map<string, Line>();

/**
 * Shows at once what the user has chosen. The requests go out one after the other, and of those that wait only the
 * last. When that is refused, what the service has shows again. Who was replaced by a later choice gets a failure
 * without a text.
 */
export async function choose<Value>({ of, from, to, show, send }: Choice<Value>): Promise<void> {
  const line = lines.get(of) ?? { held: from, inTurn: inOrder() };
  const choice = (line.latest = {});
  lines.set(of, line);
  const isLatest = () => line.latest === choice;
  show(to);
  try {
    await line.inTurn(async () => {
      if (!isLatest() || line.held === to) return;
      await send(to, line.held as Value);
      line.held = to;
    });
  } catch (error) {
    if (isLatest()) throw error;
  } finally {
    if (isLatest()) {
      lines.delete(of);
      // A list that came meanwhile may have brought what was before.
      show(line.held as Value);
    }
  }
  if (!isLatest()) throw askedAgain;
}
