/** Works at several places at once. When one fails the others end, and its failure is thrown. */
export async function overChannels(
  count: number,
  work: (failed: AbortSignal, channel: number) => Promise<void>,
): Promise<void> {
  const failed = new AbortController();
  const run = async (channel: number) => {
    try {
      await work(failed.signal, channel);
    } catch (error) {
      failed.abort();
      throw error;
    }
  };
  const ends = await Promise.allSettled(
    Array.from({ length: count }, (_, channel) => run(channel)),
  );
  const failure = ends.find((end) => end.status === 'rejected');
  if (failure) throw failure.reason;
}
