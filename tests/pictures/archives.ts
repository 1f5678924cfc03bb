/*
 * Fills a sample drive with three archives and a PDF and shows what the client and the service's
 * web page make of them. One `Faults` object is both the service's interceptor and an argument of
 * the client walks, which hold back an answer with it, take the waiting state and then let the
 * answer go. `takePreviewer` and `takeOperations` share one client page; `takeServicePage` opens
 * the same archive in a browser.
 */
import type { Page } from 'playwright-core';
import { Faults } from '@service/faults';
import { archivePageAddress } from '@shared/previewers/archivePageAddress';
import { closeQuestion, itemNamed, startWebBrowser, type TestDesktop } from '../e2e/harness';
import { forgedZip, packed } from '../samples/archives';
import { printedPdf, REPORT } from '../samples/pdfs';
import type { Camera } from './areas';
import { longNames, startSampleDesktop } from './sampleDesktops';

/**
 * Keys are paths inside the archive and values are contents. Repeated letters merely give an entry
 * a size, 480,000 bytes for the first. The path that ends in a slash is an empty folder, which
 * `takePreviewer` opens for `archive-empty`.
 */
const material = {
  '设计稿/首页.png': 'x'.repeat(480_000),
  '设计稿/图标/': '',
  [`合同/${longNames.folder}.pdf`]: 'x'.repeat(92_000),
  [longNames.document]: 'x'.repeat(31_000),
  '预算.xlsx': 'x'.repeat(12_000),
  '说明.txt': '你好',
};

/** The archive previewer, unpacking, and the conversion of a PDF. */
export async function takeArchives(take: Camera): Promise<void> {
  const faults = new Faults();
  const desktop = await startSampleDesktop({ intercept: faults.intercept });
  const add = (name: string, content: Buffer) =>
    desktop.service.addFile(desktop.user.mainFolder, name, content);
  try {
    // Packed with a password: the previewer still lists the entries, while unpacking stops to ask
    // for it.
    const { key } = add('素材.zip', packed('zip', material, '-P', 'secret'));
    // Seven bytes that are no archive, which brings up the alert in `archive-failed`.
    add('损坏.rar', Buffer.from('nothing'));
    // The path of this entry leads out of the target folder, so unpacking reports that a part was
    // left out.
    add('越界.zip', forgedZip([{ name: '../out', content: 'x' }]));
    add('报告.pdf', await printedPdf(REPORT));
    const page = await (await desktop.start()).window('app');
    await takePreviewer(page, take, faults);
    await takeOperations(page, take, faults);
    await takeServicePage(desktop, key, take);
  } finally {
    await desktop.remove();
  }
}

async function takePreviewer(page: Page, take: Camera, faults: Faults): Promise<void> {
  const dialog = page.getByRole('dialog');
  await page.getByText('损坏.rar').click();
  await dialog.getByRole('alert').waitFor();
  await take(page, 'archive-failed');
  await page.keyboard.press('Escape');

  // The hold has to be in place before the click that sends the request; `letList` then releases
  // the answer.
  const letList = faults.hold('FilePreviewCompressedFileListGet');
  await page.getByText('素材.zip').click();
  await page.getByText('正在解压预览中').waitFor();
  await take(page, 'archive-loading');
  letList();
  await dialog.getByText('预算.xlsx').click();
  await take(page, 'archive-selection');
  await dialog.getByText('设计稿').click();
  await dialog.getByText('图标').click();
  await take(page, 'archive-empty');
  await page.keyboard.press('Escape');
}

async function takeOperations(page: Page, take: Camera, faults: Faults): Promise<void> {
  // Clicks the entries in turn, so a submenu is reached by naming its parent first, as with `PDF转`
  // and then `Excel`.
  const choose = async (item: string, ...entries: string[]) => {
    await itemNamed(page, item).click({ button: 'right', position: { x: 400, y: 26 } });
    for (const name of entries) await page.getByRole('menuitem', { name }).click();
  };
  const takeAt = async (text: string, name: string) => {
    await page.getByText(text).waitFor();
    await take(page, name);
  };
  // Holds the question about progress, not the start, so the unpacking counts as running until
  // `letUnpack` is called.
  const letUnpack = faults.hold('FilePreviewCompressedFileProgressQuery');
  await choose('素材.zip', '解压到所在目录');
  await takeAt('正在解压', 'archive-unpacking');
  letUnpack();
  await takeAt('解压素材.zip', 'archive-password');
  await page.getByRole('button', { name: '取消' }).click();
  await choose('越界.zip', '解压到所在目录');
  await takeAt('部分内容未解压', 'archive-left-out');
  await closeQuestion(page);

  const letConvert = faults.hold('PdfConvertProgress');
  await choose('报告.pdf', 'PDF转', 'Excel');
  await takeAt('正在将PDF转化为Excel', 'pdf-converting');
  letConvert();
  await takeAt('文档已保存到原文档目录下', 'pdf-converted');
}

async function takeServicePage({ user, service }: TestDesktop, file_id: string, take: Camera) {
  const answer = await user.command('DiskFileDocDownloadAbs', { file_id });
  const browser = await startWebBrowser(process.env, service.address);
  const address = archivePageAddress(answer.https_download_url!);
  // Cookies can only be set on an open context, and the address needs its cookie with the very
  // first request. Hence the blank page, then the cookie for the address's origin, then the visit.
  const page = await browser.open('about:blank');
  const cookie = { name: answer.cookie_name!, value: answer.cookie!, url: new URL(address).origin };
  await page.context().addCookies([cookie]);
  await page.goto(address);
  await page.getByText('设计稿').click();
  await take(page, 'archive-page');
  await browser.close();
}
