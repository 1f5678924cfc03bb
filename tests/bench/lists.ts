import { openGallery } from '../pictures/openGallery';
import type { Figure } from './index';
import { measureList } from './lists/measureList';

const ENTRIES = 10_000;

export const cases = {
  list: () => measureScene('List', 'list'),
  thumbnails: () => measureScene('Thumbs', 'thumbnails'),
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
