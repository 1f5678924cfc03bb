/*
 * Measures uploads through the window of the built client. Three loads go through `drop`, which
 * yields how much the page was blocked and then how the time compares with that of the peers; the
 * other two cases run sequences of their own.
 */
import type { Figure } from './index';
import { againstPeers } from './transfer/againstPeers';
import { deepTree, largeFile, smallFiles, type Load } from './transfer/loads';
import { makeLoad, sendItem, withClient } from './transfer/ownClient';
import { takeBlocks, watchBlocking } from './upload/blocks';
import { longQueue } from './upload/longQueue';
import { looseFiles } from './upload/looseFiles';

const ROWS_TO_SCROLL = 90;

/** What is dropped on the window of the built client, beside `rclone` on the same disk. */
export const cases = {
  small: () => drop(smallFiles, 0.8),
  tree: () => drop(deepTree, 0.8),
  large: () => drop(largeFile, 1),
  queue: () => withClient(longQueue, ROWS_TO_SCROLL),
  loose: () => withClient(looseFiles),
};

function drop(load: Load, aim: number): AsyncGenerator<Figure> {
  return withClient(async function* (desktop, page) {
    const { folder, item, files } = makeLoad(desktop, load);
    // Has to come before the drop, or its first blocks go unseen.
    await watchBlocking(page);
    const ours = await sendItem(desktop, page, item, files);
    // Blocks of 500 ms in a drop of 10,000 ms give 500 * 1000 / 10,000 = 50, which just meets the
    // aim.
    const blocked = (await takeBlocks(page)).reduce((sum, time) => sum + time, 0);
    yield {
      name: `the page is blocked during the drop of ${load.name}`,
      figure: (blocked * 1000) / ours,
      aim: 50,
      better: 'lower',
      note: 'ms a second',
    };
    const result = await againstPeers(ours, aim, folder, 'up');
    yield { name: `drop ${load.name}, times SFTP`, ...result };
  });
}
