import type { Page } from 'playwright-core';
import { NoteType } from '@service/notes/noteItems';
import { startDesktop } from '../e2e/harness';
import { addNote } from '../samples/notes';
import type { Figure } from './index';

const LINES = 2000;
const KEYS = 100;
/** Fifty characters. */
const words = (line: number) => `${line} 会议记录与下周计划 notes of the meeting`.padEnd(50, '。');

const richLine = (text: string, line: number) =>
  [`<p>${text}</p>`, `<p><strong>${text}</strong></p>`, `<ul><li>${text}</li></ul>`][line % 3];
const markdownLine = (text: string, line: number) =>
  [`${text}\n`, `**${text}**\n`, `- ${text}\n`][line % 3];

/** From a key until the frame that shows it is drawn, in the built client. */
export async function measure(): Promise<Figure[]> {
  const desktop = await startDesktop();
  try {
    const lines = Array.from({ length: LINES }, (_, line) => words(line));
    const markdown = `![](http://pictures.invalid/a.png)\n\n${lines.map(markdownLine).join('\n')}`;
    await addNote(desktop.user, 'Markdown', markdown, NoteType.markdown);
    await addNote(desktop.user, 'rich text', lines.map(richLine).join(''));
    const page = await (await desktop.start()).window('app');
    await page.getByText('笔记', { exact: true }).click();
    await page.locator('.ql-editor p').nth(4).click();
    const richText = await timeKeys(page, 'rich text');
    await page.getByRole('option', { name: 'Markdown' }).click();
    await page.frameLocator('#markdown').getByText(words(0)).first().waitFor();
    await page.locator('.CodeMirror-line').nth(4).click();
    return [richText, await timeKeys(page, 'Markdown with its preview')];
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
