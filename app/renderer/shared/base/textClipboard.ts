export const textClipboard = {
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
};
