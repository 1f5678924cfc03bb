import type { Page } from 'playwright-core';
import { NoteType } from '@service/notes/noteItems';
import { startDesktop } from '../e2e/harness';
import { addNote } from '../samples/notes';
import type { Figure } from './index';
import { createBareBrowser } from './startup/bareBrowser';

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
      'Markdown and preview',
      NoteType.markdown,
      [picture, ...write(markdown)],
      '.CodeMirror-line',
    ),
};

/**
 * From a key until the frame that shows it is drawn, in the built client, and in a bare browser that shows the same
 * text and can do nothing with it but take letters.
 */
async function measure(
  editor: string,
  type: number,
  lines: string[],
  line: string,
): Promise<Figure[]> {
  const ours = await timeInClient(type, lines, line);
  const theirs = await timeInBareBrowser();
  const middle = ours[KEYS / 2]!;
  return [
    {
      name: `slowest keys in 100,000 characters of ${editor} / bare browser`,
      figure: slowest(ours) / slowest(theirs),
      aim: 2,
      better: 'lower',
      note: `${[slowest(ours), slowest(theirs)].map(Math.round).join('/')} ms; ours: median ${Math.round(middle)}, longest ${Math.round(ours.at(-1)!)}`,
    },
  ];
}

async function timeInClient(type: number, lines: string[], line: string): Promise<number[]> {
  const desktop = await startDesktop();
  try {
    await addNote(desktop.user, 'long', lines.join(''), type);
    const page = await (await desktop.start()).window('app');
    await page.getByText('笔记', { exact: true }).click();
    const isPreviewed = type === NoteType.markdown;
    if (isPreviewed) await page.frameLocator('#markdown').getByText(words(0)).first().waitFor();
    await page.locator(line).nth(4).click();
    return await timeKeys(page);
  } finally {
    await desktop.remove();
  }
}

async function timeInBareBrowser(): Promise<number[]> {
  const browser = await createBareBrowser();
  const { page, close } = await browser.start();
  try {
    await page.setContent(`<div contenteditable>${write(richText).join('')}</div>`);
    await page.locator('p').nth(4).click();
    return await timeKeys(page);
  } finally {
    await close();
    await browser.remove();
  }
}

/** One key alone may have met anything. */
function slowest(times: number[]): number {
  const last = times.slice(-KEYS / 20);
  return last.reduce((sum, time) => sum + time) / last.length;
}

/** Milliseconds, from the quickest to the slowest. */
async function timeKeys(page: Page): Promise<number[]> {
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
  return (await timing.jsonValue()).sort((one, other) => one - other);
}
