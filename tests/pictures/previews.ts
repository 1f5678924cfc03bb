/*
 * Photographs the previewers inside the client and then the service's document pages in a separate
 * web browser. Sound and broken files are put on the drive before the client starts, and each
 * previewer is opened, awaited by a sign of its content and closed again. The office documents are
 * added only in the second part, after the client's pictures are done.
 */
import type { Page } from 'playwright-core';
import { jumpAddress } from '@service/testing';
import { namedService, startWebBrowser, type TestDesktop } from '../e2e/harness';
import { presentation, wordDocument, workbook } from '../samples/officeDocuments';
import { pdfWithoutFont, printedPdf, REPORT } from '../samples/pdfs';
import { photo } from '../samples/photos';
import type { Camera } from './areas';
import { longNames, startSampleDesktop } from './sampleDesktops';

const manual = `${longNames.folder}.pdf`;

/** The previewers, the preview window and the service's pages of documents. */
export async function takePreviews(take: Camera): Promise<void> {
  const desktop = await startSampleDesktop(await namedService());
  try {
    const { service, user } = desktop;
    const add = (name: string, content: Buffer) => service.addFile(user.mainFolder, name, content);
    // Odd photos are made with 1 and even ones with 6, so "照片 3.jpg", opened below, has 1. Twenty
    // of them give the row of thumbnails something to show.
    for (let number = 1; number <= 20; number++) {
      add(`照片 ${number}.jpg`, await photo(number % 2 ? 1 : 6, 1800, 1200));
    }
    // Plain text under the names of a picture and a document, so that opening them fails.
    add('损坏.jpg', Buffer.from('no picture'));
    add('损坏.pdf', Buffer.from('no document'));
    add(manual, await printedPdf(REPORT));
    add('旧式.pdf', pdfWithoutFont('没有内嵌字体的中文'));
    // Two lines repeated forty times make eighty, the second of each pair beginning with a tab.
    add('说明.text', Buffer.from('第一行\n\t第二行 second line\n'.repeat(40)));
    const page = await (await desktop.start()).window('app');
    await takeViewers(page, take);
    await takeOfficePages(desktop, take);
  } finally {
    await desktop.remove();
  }
}

async function takeViewers(page: Page, take: Camera): Promise<void> {
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const inFrame = (text: string) => page.frameLocator('iframe').getByText(text).first();
  await page.getByRole('button', { name: '缩略图' }).click();
  // Waits only for the previewer's own controls. Whether the content has come is for the caller to
  // check, since broken files never show any.
  const open = async (name: string) => {
    await page.getByText(name, { exact: true }).click();
    await button('视图').waitFor();
  };
  const close = () => page.getByRole('dialog').getByRole('button', { name: '关闭' }).click();

  await open('照片 3.jpg');
  await page.getByRole('dialog').getByRole('img', { name: '照片 3.jpg' }).waitFor();
  await take(page, 'preview-picture');
  await button('显示缩略图').click();
  await button('查看原图').click();
  // The message tells that the original has replaced the preview; before it the picture could show
  // either.
  await page.getByText('加载原图成功').waitFor();
  await button('视图').click();
  await take(page, 'preview-picture-full-size');
  await close();

  // Each entry holds the file, the end of the picture's name and the sign to wait for. The signs
  // can be made ahead because a locator looks for its element only when it is used, so the frame
  // need not exist yet.
  const others = [
    ['损坏.jpg', 'picture-failed', page.getByText('加载图片失败')],
    [manual, 'pdf', inFrame('Quarterly')],
    ['旧式.pdf', 'pdf-without-font', inFrame('中文')],
    ['损坏.pdf', 'pdf-failed', inFrame('无法预览')],
    ['说明.text', 'text', inFrame('第一行')],
  ] as const;
  for (const [name, picture, sign] of others) {
    await open(name);
    await sign.waitFor();
    await take(page, `preview-${picture}`);
    // The next file is opened from the list, which the dialog would cover.
    await close();
  }
}

async function takeOfficePages(desktop: TestDesktop, take: Camera): Promise<void> {
  const { service, user, serviceAddress } = desktop;
  const browser = await startWebBrowser(process.env, serviceAddress);
  try {
    // Opened before signing in, as the jump address below signs this same browser in.
    const page = await browser.open(`${serviceAddress}/trans`);
    await take(page, 'document-signed-out');
    await page.goto(await jumpAddress({ address: serviceAddress }, user));
    const documents = { docx: wordDocument, xlsx: workbook, pptx: presentation };
    for (const [extension, make] of Object.entries(documents)) {
      const file = service.addFile(
        user.mainFolder,
        `${longNames.folder}.${extension}`,
        await make('华东区秋季新品发布会的场地与物料'),
      );
      // The page finds the document by the key the service gave it, not by its name, which is the
      // same for the three apart from the extension.
      await page.goto(`${serviceAddress}/trans?fileId=${file.key}`);
      await take(page, `document-${extension}`);
    }
  } finally {
    await browser.close();
  }
}
