import { openGallery } from '../pictures/openGallery';
import type { Figure } from './index';
import { measureList } from './lists/measureList';

const ENTRIES = 10_000;

/**
 * Scrolling and selecting in a folder of 10,000 entries, as rows and as tiles. Scrolling is
 * measured in processor time, so that other work on the machine doesn't count.
 */
export async function measure(): Promise<Figure[]> {
  const gallery = await openGallery('production');
  const figures: Figure[] = [];
  try {
    for (const [scene, name] of [
      ['List', 'list'],
      ['Thumbs', 'thumbnails'],
    ] as const) {
      const page = await gallery.browser.newPage({ viewport: { width: 1200, height: 798 } });
      await page.goto(gallery.addressOf(`${scene}&count=${ENTRIES}`));
      await page.getByRole('option').first().waitFor();
      figures.push(...(await measureList(page, `10,000 entries, ${name}`, ENTRIES)));
      await page.close();
    }
  } finally {
    await gallery.close();
  }
  return figures;
}
