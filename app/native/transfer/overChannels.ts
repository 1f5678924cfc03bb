/** Works at several places at once. When one fails the others end, and its failure is thrown. */
export async function overChannels(
  count: number,
  work: (failed: AbortSignal, channel: number) => Promise<void>,
): Promise<void> {
  const failed = new AbortController();
  const run = (_: unknown, channel: number) =>
    work(failed.signal, channel).catch((error: unknown) => failed.abort(error));
  await Promise.all(Array.from({ length: count }, run));
  failed.signal.throwIfAborted();
}
