import { openGallery } from '../pictures/openGallery';
import type { Figure } from './index';
import { measureList } from './lists/measureList';

const ENTRIES = 10_000;
const FOLDERS = 3000;
const CLICK_TIME = 100;

export const cases = {
  list: () => measureScene('List', 'list'),
  thumbnails: () => measureScene('Thumbs', 'thumbnails'),
  folders: measureFolderDialog,
};

/**
 * Scrolling and selecting in a folder of 10,000 entries. Scrolling is measured in processor time, so
 * that other work on the machine doesn't count.
 */
async function* measureScene(scene: string, name: string): AsyncGenerator<Figure> {
  const gallery = await openGallery('production');
  try {
    const page = await gallery.browser.newPage({ viewport: { width: 1200, height: 798 } });
    await page.goto(gallery.addressOf(`${scene}&count=${ENTRIES}`));
    await page.getByRole('option').first().waitFor();
    yield* measureList(page, `10,000 entries, ${name}`, ENTRIES);
  } finally {
    await gallery.close();
  }
}

/** Clicks in a folder dialog, also on the top folder, which takes all others away and brings them back. */
async function* measureFolderDialog(): AsyncGenerator<Figure> {
  const gallery = await openGallery('production');
  try {
    const page = await gallery.browser.newPage({ viewport: { width: 1200, height: 798 } });
    await page.goto(gallery.addressOf(`Folders&count=${FOLDERS}`));
    await page.getByRole('treeitem').nth(2).waitFor();
    const times = await page.evaluate(async () => {
      const times: number[] = [];
      for (const place of [1, 2, 3, 0, 0, 4]) {
        const start = performance.now();
        document.querySelectorAll<HTMLElement>('[role=treeitem]')[place]!.click();
        await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
        times.push(performance.now() - start);
      }
      return times;
    });
    yield {
      name: `folder dialog with ${FOLDERS} sub-folders: a click`,
      figure: Math.max(...times),
      aim: CLICK_TIME,
      better: 'lower',
      note: 'most ms until it is drawn',
    };
  } finally {
    await gallery.close();
  }
}
