import type { BrowserPage } from './browser';

/**
 * A page's fields for files ask by the shell's own dialog. The browser's speaks another language, and may be higher
 * than the screen.
 */
export function answerFileFields(
  { session }: BrowserPage,
  choose: (multiple: boolean) => Promise<string[]>,
): void {
  const answer = async ({ mode, backendNodeId }: { mode: string; backendNodeId?: number }) => {
    const files = await choose(mode === 'selectMultiple');
    if (files.length > 0) await session.send('DOM.setFileInputFiles', { files, backendNodeId });
  };
  session.on<Parameters<typeof answer>[0]>('Page.fileChooserOpened', (asked) => {
    // The page may have gone, and its field with it.
    answer(asked).catch(() => {});
  });
  session.post('Page.setInterceptFileChooserDialog', { enabled: true });
}
