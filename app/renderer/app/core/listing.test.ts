import { describe, expect, it, vi } from 'vitest';
import type { SdkError, ServiceRecord } from '@bridge';
import { FileNode } from '@shared/model/fileNode';
import { Listing, type ListingSource } from './listing';

/** A service whose answers come when the test says so. */
function fixture() {
  const asked: {
    start: number;
    answer(names: string, finished?: boolean): void;
    fail(error: SdkError): void;
  }[] = [];
  const source: ListingSource = {
    request: (_folder, start) => ({
      then(received, failed) {
        asked.push({
          start,
          answer: (names, finished = false) =>
            received({
              str: JSON.stringify({ names: names.split(' '), finished }),
              needParse: true,
            }),
          fail: (error) => failed!(error),
        });
      },
    }),
    read: (answer: ServiceRecord) => ({
      nodes: answer.names.filter(Boolean).map(node),
      finished: answer.finished,
    }),
    failed: vi.fn(),
  };
  const listing = new Listing(source, 50);
  const folder = node('folder/');
  return { asked, listing, folder, failed: source.failed, shown: () => shown(folder) };
}

/** A name that ends in a slash is a folder. */
function node(name: string): FileNode {
  const isFolder = name.endsWith('/');
  return new FileNode(
    isFolder ? { dir_key: name, dir_name: name } : { file_id: name, filename: name },
  );
}

function shown(folder: FileNode): string {
  return folder
    .getKidNodes()
    .map((each) => each.getId())
    .join(' ');
}

describe('Listing', () => {
  it('lists page after page from where the service ended', async () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    await listing.loadMore();
    expect(asked).toHaveLength(1);
    asked[0]!.answer('a/ b/ c');
    folder.unshiftNode(node('uploaded'));
    folder.removeNode(node('b/'));
    void listing.loadMore();
    expect(asked[1]!.start).toBe(2);
    asked[1]!.answer('d e', true);
    expect(shown()).toBe('a/ uploaded c d e');
    await listing.loadMore();
    expect(asked).toHaveLength(2);
  });

  it('lets a second answer replace the first, also after the next page, and keeps known nodes', () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    asked[0]!.answer('a b c');
    const [, second] = folder.getKidNodes();
    second!.setSelected(true);
    void listing.loadMore();
    asked[1]!.answer('d e', true);
    asked[0]!.answer('new/ b c', false);
    expect(shown()).toBe('new/ b c d e');
    expect(folder.getSelectedKids()).toEqual([second]);
    expect(folder.isLoadDone()).toBe(true);
  });

  it('asks again when items ahead of a page went while it was on its way', () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    asked[0]!.answer('a b c');
    void listing.loadMore();
    folder.removeNode(node('a'));
    asked[1]!.answer('e f');
    expect(asked[2]!.start).toBe(2);
    asked[2]!.answer('d e f', true);
    asked[1]!.answer('e f');
    expect(shown()).toBe('b c d e f');
  });

  it('drops answers to a wish that has been replaced', async () => {
    const { asked, listing, folder, shown } = fixture();
    const other = node('other/');
    const first = listing.load(folder);
    const second = listing.load(other);
    await first;
    asked[0]!.answer('late');
    expect(shown()).toBe('');
    expect(listing.loading).toBe(true);
    asked[1]!.answer('x', true);
    await second;
    expect(listing.loading).toBe(false);
    void listing.reload(other);
    asked[1]!.answer('old order');
    expect(other.getKidCount()).toBe(0);
  });

  it('keeps what is shown until the first answer, and what was added or removed meanwhile', () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    asked[0]!.answer('a b c', true);
    void listing.load(folder);
    expect(shown()).toBe('a b c');
    folder.unshiftNode(new FileNode({ dir_key: 'naming/', dir_name: '', tempcreate: true }));
    folder.removeNode(node('b'));
    asked[1]!.answer('a b d', true);
    expect(shown()).toBe('naming/ a d');
  });

  it('ends the wait for a service that never answers, and can try again', async () => {
    const { asked, listing, folder, failed, shown } = fixture();
    await listing.load(folder);
    expect(failed).toHaveBeenCalledOnce();
    void listing.loadMore();
    asked[1]!.fail({ ret: 7, msg: 'no' });
    expect(failed).toHaveBeenLastCalledWith({ ret: 7, msg: 'no' });
    void listing.loadMore();
    asked[2]!.answer('a');
    void listing.loadMore();
    asked[3]!.answer('');
    expect([shown(), folder.isLoadDone()]).toEqual(['a', true]);
  });
});
