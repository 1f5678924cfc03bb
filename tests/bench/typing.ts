import type { Page } from 'playwright-core';
import { NoteType } from '@service/notes/noteItems';
import { startDesktop } from '../e2e/harness';
import { addNote } from '../samples/notes';
import type { Figure } from './index';

const LINES = 2000;
const KEYS = 100;
/** Fifty characters. */
const words = (line: number) => `${line} 会议记录与下周计划 notes of the meeting`.padEnd(50, '。');

/** The lines take turns in these forms. */
const write = (forms: string[]) =>
  Array.from({ length: LINES }, (_, line) => forms[line % forms.length]!.replace('%', words(line)));
const richText = ['<p>%</p>', '<p><strong>%</strong></p>', '<ul><li>%</li></ul>'];
const markdown = ['%\n\n', '**%**\n\n', '- %\n\n'];
const picture = '![](http://pictures.invalid/a.png)\n\n';

export const cases = {
  richText: () => measure('rich text', NoteType.richText, write(richText), '.ql-editor p'),
  markdown: () =>
    measure(
      'Markdown with its preview',
      NoteType.markdown,
      [picture, ...write(markdown)],
      '.CodeMirror-line',
    ),
};

/** From a key until the frame that shows it is drawn, in the built client. */
async function measure(
  editor: string,
  type: number,
  lines: string[],
  line: string,
): Promise<Figure[]> {
  const desktop = await startDesktop();
  try {
    await addNote(desktop.user, 'long', lines.join(''), type);
    const page = await (await desktop.start()).window('app');
    await page.getByText('笔记', { exact: true }).click();
    const isPreviewed = type === NoteType.markdown;
    if (isPreviewed) await page.frameLocator('#markdown').getByText(words(0)).first().waitFor();
    await page.locator(line).nth(4).click();
    return [await timeKeys(page, editor)];
  } finally {
    await desktop.remove();
  }
}

async function timeKeys(page: Page, editor: string): Promise<Figure> {
  const timing = await page.evaluateHandle(() => {
    const times: number[] = [];
    document.addEventListener(
      'keydown',
      ({ timeStamp }) =>
        requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp))),
      true,
    );
    return times;
  });
  await page.waitForTimeout(1000);
  for (let key = 1; key <= KEYS; key += 1) {
    await page.keyboard.press(key % 20 === 0 ? 'Enter' : 'a');
    // People pause now and then, and go on just when the preview is rendered.
    await page.waitForTimeout(key % 10 === 0 ? 300 : 80);
  }
  const times = (await timing.jsonValue()).sort((a, b) => a - b);
  return {
    name: `slowest key in 100,000 characters of ${editor} (ms)`,
    figure: times.at(-1)!,
    aim: 50,
    better: 'lower',
    note: `${times.length} keys, median ${Math.round(times[KEYS / 2]!)}, 95% ${Math.round(times[KEYS * 0.95]!)}`,
  };
}
