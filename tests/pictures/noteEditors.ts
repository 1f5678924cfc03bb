/*
 * Walks one page through three notes, a rich text, a Markdown note and an article, and photographs
 * their editors on the way. The notes are added before the client starts. The rich text comes
 * last, and no step picks it from the list, so the walk counts on the page showing it first.
 * Holding and then refusing the command before an upload gives the two states of a picture that is
 * not yet stored.
 */
import sharp from 'sharp';
import { resultCodes } from '@protocol';
import { Faults } from '@service/faults';
import { NoteType } from '@service/notes/noteItems';
import { addNote, EVERY_MARKDOWN, everyFormat } from '../samples/notes';
import type { Camera } from './areas';
import { startSampleDesktop } from './sampleDesktops';

/** Both editors with every format, a picture on its way, and a note that is only read. */
export async function takeNoteEditors(take: Camera): Promise<void> {
  const faults = new Faults();
  const desktop = await startSampleDesktop({ intercept: faults.intercept });
  try {
    const { user } = desktop;
    const size = { width: 240, height: 90, channels: 3, background: '#8fb4ff' } as const;
    // One image serves twice: as the answer for the address inside the note and as the file that
    // is uploaded.
    const buffer = await sharp({ create: size }).png().toBuffer();
    await addNote(user, '收藏的文章', '<p>值得再读一遍。</p>', NoteType.article);
    await addNote(user, '发布清单', EVERY_MARKDOWN, NoteType.markdown);
    await addNote(user, '季度计划', everyFormat('https://pictures.test/a.png'));
    const page = await (await desktop.start()).window('app');
    // Names under .test are reserved and lead to no real host, so the page's requests are answered
    // here. This must be in place before the note is opened.
    await page.route('https://pictures.test/*', (route) => route.fulfill({ body: buffer }));
    await page.getByText('笔记', { exact: true }).click();
    // The double click selects the word, so that the colour menu opens for a selection.
    await page.getByText('大红').dblclick();
    await page.getByRole('button', { name: '文本颜色' }).click();
    await take(page, 'note-rich-text');

    await page.getByText('居中', { exact: true }).click();
    // Puts the cursor at the end of the line, clear of the text, before the picture goes in.
    await page.keyboard.press('End');
    const letUpload = faults.hold('NotePreUpload');
    const picture = { name: 'a.png', mimeType: 'image/png', buffer };
    await page.locator('#toolbar input').setInputFiles(picture);
    await take(page, 'note-picture-loading');
    letUpload();
    // While it uploads, the picture is shown from a blob address. Once that is gone the first
    // upload is over, and the refusal planned next can only meet the second.
    await page.locator('#editor img[src^="blob:"]').waitFor({ state: 'detached' });
    faults.plan('NotePreUpload', { kind: 'refuse', code: resultCodes.noSpaceLeft });
    await page.locator('#toolbar input').setInputFiles(picture);
    await page.getByTitle('空间不足').waitFor();
    await take(page, 'note-picture-waiting');

    await page.getByRole('option', { name: '发布清单' }).click();
    // The rendered note lives in a frame of its own, and its diagram is waited for before the
    // picture is taken.
    await page.frameLocator('#markdown').getByAltText('类图').waitFor();
    await take(page, 'note-markdown');
    // Gives the editor the focus, without which Control+f would not reach its search.
    await page.locator('.CodeMirror-line').first().click();
    await page.keyboard.press('Control+f');
    await page.keyboard.type('客服');
    await page.keyboard.press('Enter');
    await take(page, 'note-markdown-search');
    await page.getByRole('button', { name: '预览模式' }).click();
    await page.frameLocator('#markdown').locator('.footnote-ref a').click();
    await take(page, 'note-markdown-preview');
    await page.getByRole('option', { name: '收藏的文章' }).click();
    await take(page, 'note-article');
  } finally {
    await desktop.remove();
  }
}
