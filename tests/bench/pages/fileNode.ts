/*
 * Times the synchronous work of FileNode on a folder with very many children. One run builds a
 * folder page by page, puts its nodes into a second one, then selects and removes them there. Each
 * step needs the state the step before has left, so their order matters. The least time of eight
 * runs counts for each name.
 */
import { FileNode } from '@shared/model/fileNode';

const RUNS = 8;

/**
 * Runs in a page: the milliseconds for which each piece of work on a very large folder blocks it.
 * Of several runs the one counts that other programs disturbed least.
 */
export async function measureLargeFolder(count: number): Promise<Record<string, number>> {
  // The count should be a multiple of 1000: pages are always added whole, and half of it serves as
  // an index.
  const best = await measureOnce(count);
  for (let run = 1; run < RUNS; run += 1) {
    for (const [name, blocked] of Object.entries(await measureOnce(count))) {
      best[name] = Math.min(best[name]!, blocked);
    }
  }
  return best;
}

async function measureOnce(count: number): Promise<Record<string, number>> {
  const folder = new FileNode({ dir_key: 'root', dir_name: 'root' });
  const blocked: Record<string, number> = {};
  const time = (name: string, work: () => void) => {
    const start = performance.now();
    work();
    // Work timed repeatedly under one name keeps its longest time: pages of 12, 30 and 18 ms give
    // 30.
    blocked[name] = Math.max(blocked[name] ?? 0, performance.now() - start);
  };

  for (let start = 0; start < count; start += 1000) {
    const items = Array.from({ length: 1000 }, (_, index) => makeItem(start + index, count));
    time('add pages of 1000', () => folder.addNodes(items.map((item) => new FileNode(item))));
    // A pause after every tenth page or so lets the page do other work; it lies outside the timed
    // parts.
    if (start % 10_000 === 0) await nextTurn();
  }
  const nodes = folder.getKidNodes();
  const again = new FileNode({ dir_key: 'again', dir_name: 'again' });
  clearHeap();
  time('add all', () => again.addNodes(nodes));
  time('select all', () => nodes.forEach((node) => node.setSelected(true)));
  time('read the selection', () => again.getSelectedKids());
  time('select one', () => {
    nodes[5]!.setSelected(false);
    again.getSelectedKids();
  });
  time('remove one', () => {
    again.removeNode(again.getKidNodes()[count / 2]!);
    again.getKidNodes();
  });
  // Of 10,000 nodes 9999 are left here. This removes 4999 and leaves 5000 for the last step.
  time('remove half', () => again.removeNodes(again.getKidNodes().slice(count / 2)));
  time('remove all', () => again.removeNodes(again.getKidNodes()));
  return blocked;
}

const words = ['报告', 'photo', 'IMG_', '会议纪要', 'notes', '扫描件'];

function makeItem(index: number, count: number) {
  const name = `${words[index % words.length]} ${(index * 7919) % count}`;
  // Every tenth item is a folder: 10,000 items make 1000 folders and 9000 files.
  return index % 10
    ? { file_id: `file-${index}`, filename: `${name}.jpg`, file_size: index, file_mtime: index }
    : { dir_key: `folder-${index}`, dir_name: name, dir_mtime: index };
}

/** What earlier work left behind is not to be cleared away during the next. */
function clearHeap(): void {
  // The function exists only where the browser was started with its garbage collector exposed;
  // elsewhere this does nothing.
  (globalThis as { gc?: () => void }).gc?.();
}

function nextTurn(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}
