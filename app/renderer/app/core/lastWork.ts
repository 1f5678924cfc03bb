const works: (() => Promise<unknown>)[] = [];

/** What the window still has to do when the client quits, ahead of storing its transfers. */
export const lastWork = {
  add(work: () => Promise<unknown>): void {
    works.push(work);
  },
  async finish(): Promise<void> {
    await Promise.allSettled(works.map((work) => work()));
  },
};
