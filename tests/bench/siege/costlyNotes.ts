import type { Page } from 'playwright-core';
import { NoteType } from '@service/notes/noteItems';
import { startDesktop } from '../../e2e/harness';
import { addNote } from '../../samples/notes';
import type { Figure } from '../index';

const LONGEST_HALT = 100;
const LONGEST_OPENING = 1000;
/** Long enough for the beginning of each to be there, and for the rest to be under way. */
const STAY = 3000;
const ORDINARY = '平常的一篇';

const lines = (count: number, line: string) => line.repeat(count);

/** What somebody else may share. The service takes little more than the longest. */
const costly: Record<string, [type: number, text: string]> = {
  'empty pictures': [
    NoteType.richText,
    lines(200_000, '<div><div><div class="image-wrap"></div></div></div>'),
  ],
  'plain text': [NoteType.richText, lines(1_500_000, '文字 text ')],
  formats: [NoteType.richText, `<p>${lines(700_000, '<b>x</b>y')}</p>`],
  'open elements': [NoteType.richText, lines(400_000, '<b><i><p>x')],
  'long Markdown': [NoteType.markdown, lines(1_000_000, '- 文字 *text*\n')],
  'a long line of Markdown': [NoteType.markdown, lines(1_500_000, '文字 text ')],
};

/** While each of them opens, and when the user goes on to an ordinary one. */
export async function measureCostlyNotes(): Promise<Figure[]> {
  const desktop = await startDesktop();
  try {
    await addNote(desktop.user, ORDINARY, `<p>${ORDINARY}</p>`);
    for (const [name, [type, text]] of Object.entries(costly)) {
      await addNote(desktop.user, name, text, type);
    }
    const page = await (await desktop.start()).window('app');
    await page.getByText('笔记', { exact: true }).click();
    const openOrdinary = async () => {
      await page.getByRole('option', { name: ORDINARY }).click();
      await page.locator('.ql-editor').getByText(ORDINARY).waitFor();
    };
    // The first note of all takes longer.
    await openOrdinary();
    await watchHalts(page);
    const halts: Record<string, number> = {};
    const openings: Record<string, number> = {};
    for (const name of Object.keys(costly).reverse()) {
      await page.getByRole('option', { name }).click();
      // Its text has arrived.
      await page.getByText('笔记过大').waitFor();
      await page.waitForTimeout(STAY);
      halts[name] = await longestHalt(page);
      const start = performance.now();
      await openOrdinary();
      openings[name] = performance.now() - start;
      await longestHalt(page);
    }
    return [
      figure('while a costly note opens, the window halts for, ms', halts, LONGEST_HALT),
      figure('and the next note opens within, ms', openings, LONGEST_OPENING),
    ];
  } finally {
    await desktop.remove();
  }
}

function figure(name: string, times: Record<string, number>, aim: number): Figure {
  const note = Object.entries(times).map(([what, time]) => `${what} ${time.toFixed(0)}`);
  const longest = Math.max(...Object.values(times));
  return { name: `notes: ${name}`, figure: longest, aim, better: 'lower', note: note.join(', ') };
}

declare global {
  interface Window {
    longestHalt?: number;
  }
}

async function watchHalts(page: Page): Promise<void> {
  await page.evaluate(() => {
    let last = performance.now();
    window.longestHalt = 0;
    setInterval(() => {
      const now = performance.now();
      window.longestHalt = Math.max(window.longestHalt!, now - last);
      last = now;
    }, 5);
  });
}

/** Since it was asked for last. */
function longestHalt(page: Page): Promise<number> {
  return page.evaluate(() => {
    const { longestHalt = 0 } = window;
    window.longestHalt = 0;
    return longestHalt;
  });
}
