import type { Channel } from './channel';
import type { Preference } from './preference';
import { WorkerMessageParser, type WorkerMessage } from './workerMessageParser';

/** Answers every request as soon as it is done, whatever came before it. */
export function answerRequests(
  channel: Pick<Channel, 'listen' | 'send'>,
  preference: Preference,
): void {
  channel.listen((message) => {
    const { id } = (message ?? {}) as { id?: unknown };
    const answer = run(WorkerMessageParser.parse(message), preference);
    answer?.then(
      (value) => channel.send({ value, id }),
      (error: unknown) => channel.send({ error: textOf(error), id }),
    );
  });
}

/** Nothing for a request that this page doesn't know; it gets no reply. */
function run(
  { category, cmd, key, value }: WorkerMessage,
  preference: Preference,
): Promise<unknown> | undefined {
  if (category !== 'preference') return undefined;
  if (cmd === 'get') return preference.get(key);
  if (cmd === 'set') return preference.set(key, value);
  if (cmd === 'del') return preference.delete(key);
  return undefined;
}

function textOf(error: unknown): string {
  return (error instanceof Error && error.message) || String(error);
}
