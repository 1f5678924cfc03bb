/*
 * Gathers in one array, in the order of arrival, what reaches the clipboard by either road: the
 * synchronous copy and the write of an item whose text is still a promise.
 */
import { onTestFinished, vi } from 'vitest';
import { textClipboard } from './textClipboard';

/** For tests: each text that comes to the clipboard, be it late. */
export function watchClipboard(): string[] {
  const texts: string[] = [];
  const { copy } = textClipboard;
  vi.spyOn(textClipboard, 'copy').mockImplementation((text) => {
    copy(text);
    return texts.push(text) > 0;
  });
  // Called with `new`, Object hands back the very record it is given, so the mock of `write` can
  // read the promise under its type.
  vi.stubGlobal('ClipboardItem', Object);
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.spyOn(navigator.clipboard, 'write').mockImplementation(async ([item]) => {
    texts.push(await (item as unknown as Record<string, Promise<string>>)['text/plain']!);
  });
  return texts;
}
