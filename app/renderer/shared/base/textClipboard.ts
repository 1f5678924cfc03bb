/** Counts what the user wanted to copy. */
let wishes = 0;
const count = () => void (wishes += 1);
for (const name of ['copy', 'cut']) {
  window.addEventListener(name, () => isTextSelected() && count(), { capture: true });
}

/** Else the browser copies nothing. What is selected in a field counts only while that has the keyboard. */
function isTextSelected(): boolean {
  const field = document.activeElement as Partial<HTMLInputElement> | null;
  return !getSelection()?.isCollapsed || field?.selectionStart !== field?.selectionEnd;
}

export const textClipboard = {
  /** Items take the system's clipboard without an event: no text that comes late may replace them. */
  giveWay: count,

  /** Answers whether the system's clipboard took the text. */
  copy(text: string): boolean {
    count();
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

  /**
   * Copies a text that comes later, unless it doesn't or something else was copied since; that answers nothing.
   * It has to be called in the click itself: some seconds after it, the browser lets nobody copy any more.
   */
  async copyOnceKnown(coming: Promise<string | undefined>): Promise<boolean | undefined> {
    const wish = (wishes += 1);
    const known = coming.then((text) => (wish === wishes ? text : undefined));
    const text = known.then((text) => text ?? Promise.reject(new Error('Nothing to copy')));
    try {
      await navigator.clipboard.write([new ClipboardItem({ 'text/plain': text })]);
      return true;
    } catch {
      return (await known) ? false : undefined;
    }
  },
};
