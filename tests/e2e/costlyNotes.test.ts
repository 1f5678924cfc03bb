/*
 * Stores Markdown notes that are costly to draw beside one plain note, then opens each costly one
 * and leaves it again for the plain one. The plain note's formula has to appear every time, so a
 * preview that is still busy must not hold up the next. Afterwards two of the costly notes are
 * opened once more to see what they settle on.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { NoteType } from '@service/notes/noteItems';
import { addNote } from '../samples/notes';
import { openDrive } from './harness';

const count = <Part>(length: number, part: (index: number) => Part) =>
  Array.from({ length }, (_, index) => part(index));

/**
 * The macro holds 20,000 letters and is called 900 times, so about 22,000 characters of source
 * would expand to 18,000,000.
 */
const formula = `$\\def\\a{${'x'.repeat(20_000)}}${'\\a'.repeat(900)}$ 与 $a^2$`;
/**
 * Each condition leads to the next two, so the number of ways through the chart grows like the
 * Fibonacci numbers. Step 997 is the last with arrows, since it already points to c998 and c999.
 */
const chart = [
  ...count(1000, (step) => `c${step}=>condition: c`),
  ...count(998, (step) => `c${step}(yes, right)->c${step + 1}\nc${step}(no)->c${step + 2}`),
];
const footnotes = [
  count(40_000, (note) => `[^${note}]`).join(''),
  '',
  ...count(40_000, (note) => `[^${note}]: a`),
];
const line = '![a]('.repeat(1900);

const preview = (page: Page) => page.frameLocator('#markdown');
const open = (page: Page, name: string) => page.getByRole('option', { name }).click();

it('lets nobody out of the notes for one that would take for ever to draw', async () => {
  const { page, user } = await openDrive();
  const add = (name: string, text: string) => addNote(user, name, text, NoteType.markdown);
  await add('平常', '平常 $b^2$');
  await add('公式', formula);
  await add('许多算式', count(50, () => formula).join('\n\n'));
  await add('流程图', `\`\`\`flow\n${chart.join('\n')}\n\`\`\`\n\n后文`);
  await add('脚注', footnotes.join('\n'));
  await add('长行', count(60, () => line).join('\n\n'));
  await page.getByText('笔记', { exact: true }).click();
  for (const name of ['长行', '脚注', '许多算式', '流程图', '公式']) {
    await open(page, name);
    await page.getByRole('option', { name, selected: true }).waitFor();
    await page.locator('.CodeMirror-line').first().waitFor();
    // Until it is being drawn.
    await page.waitForTimeout(1500);
    await open(page, '平常');
    await preview(page).locator('.katex').waitFor();
  }

  // Exactly one formula is drawn, the small one; the costly one stays on the page as its source.
  await open(page, '公式');
  await expect.poll(() => preview(page).locator('.katex').count()).toBe(1);
  await preview(page).getByText('\\def').waitFor();
  await open(page, '流程图');
  await preview(page).getByText('后文').waitFor();
  await preview(page).getByText('c0=>condition').waitFor();
});
