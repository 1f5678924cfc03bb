/** Counts what the user wanted to copy. */
let wishes = 0;
const count = () => void (wishes += 1);
for (const name of ['copy', 'cut']) window.addEventListener(name, count, { capture: true });

export const textClipboard = {
  /** Items take the system's clipboard without an event: no text that comes late may replace them. */
  giveWay: count,
  /** Answers whether the system's clipboard took the text. */
  copy(text: string): boolean {
    const give = (event: ClipboardEvent) => {
      event.clipboardData?.setData('text/plain', text);
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    window.addEventListener('copy', give, { capture: true });
    try {
      return document.execCommand('copy');
    } catch {
      return false;
    } finally {
      window.removeEventListener('copy', give, { capture: true });
    }
  },
  /** Copies a text that comes later, unless it doesn't or something else was copied since; that answers nothing. */
  async copyOnceKnown(text: Promise<string | undefined>): Promise<boolean | undefined> {
    const wish = (wishes += 1);
    const known = await text;
    return known && wish === wishes ? textClipboard.copy(known) : undefined;
  },
};
