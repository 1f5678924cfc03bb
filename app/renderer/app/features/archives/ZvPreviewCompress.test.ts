// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { afterEach, expect, it, vi } from 'vitest';
import { resultCodes } from '@protocol/resultCodes';
import { startTestWindow } from '@core/testWindow';
import { FileNode } from '@shared/model/fileNode';
import { archiveRoot, fillArchiveTree } from './archiveTree';
import ZvPreviewCompress from './ZvPreviewCompress.vue';

/**
 * Two dots in the name show that the root loses only the last ending: 'a.b.zip' becomes 'a.b'.
 */
const fileNode = new FileNode({ file_id: 'id', filename: 'a.b.zip', file_size: 1, pdir_key: 'p' });
/**
 * Only '/docs' is listed as a folder; '/x', '/x/y' and '/x/z' have to be made up from the files'
 * paths. 'z' comes before 'y' so that the sorting shows.
 */
const list_rsp = {
  dir_list: [{ dir_path: '/', dir_name: '/docs' }],
  file_list: [
    { file_path: '/', file_name: 'top.txt' },
    { file_path: '/docs', file_name: 'a.txt' },
    { file_path: '/x/z', file_name: 'a.txt' },
    { file_path: '/x/y', file_name: 'a.txt' },
  ],
};

afterEach(() => vi.useRealTimers());

/**
 * Each request takes the next answer, in order. The clock is faked because polling pauses for two
 * seconds between questions.
 */
function open(answers: object[], shareKey?: string) {
  vi.useFakeTimers();
  const invoke = vi.fn(async (_command: object) => answers.shift());
  startTestWindow({ 'relq.invoke': invoke });
  return { invoke, previewer: mount(ZvPreviewCompress, { props: { fileNode, shareKey } }) };
}

it('keys entries by their paths, with the folders that only paths name', () => {
  const keys = (node: FileNode): string[] =>
    node.getKidNodes().flatMap((kid) => [kid.getId(), ...keys(kid)]);
  // Keys directly below the root start with two slashes, as `keyOf` joins an empty path between
  // them: '//docs', but '/docs/a.txt'.
  const root = archiveRoot(fileNode);
  fillArchiveTree(root, list_rsp);
  expect(root.getName()).toBe('a.b');
  expect(keys(root).join(' ')).toBe(
    '//docs /docs/a.txt //x /x/y /x/y/a.txt /x/z /x/z/a.txt //top.txt',
  );
});

it('lists folders in the order that they have in the drive', () => {
  const root = archiveRoot(fileNode);
  // Given in the reverse of the expected order: 9 sorts before 10 as a number, and the case of
  // 'Work' doesn't count.
  const names = ['Work 10', 'work 9', '工作'];
  fillArchiveTree(root, { file_list: names.map((name) => ({ file_path: name, file_name: 'a' })) });
  expect(root.getKidNodes().map((kid) => kid.getName())).toEqual(['工作', 'work 9', 'Work 10']);
});

it('waits for a listing that is being prepared, until it is closed', async () => {
  const { invoke, previewer } = open([
    { task_id: 'task' },
    { decompress_status: 1, decompress_progress: 30 },
    { decompress_status: 0, decompress_progress: 80 },
  ]);
  // The progress is asked for at 0 and at 2000 ms. The second answer has status 0 but no entries,
  // so polling would go on at 4000 ms.
  await vi.advanceTimersByTimeAsync(3000);
  expect(previewer.get('[role="progressbar"]').attributes('aria-valuenow')).toBe('80');
  previewer.unmount();
  // Time for many more rounds, yet the count stays at three: one listing and two progress
  // requests.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(invoke).toHaveBeenCalledTimes(3);
});

it('offers to unpack an archive whose names show only then', async () => {
  startTestWindow({
    'relq.invoke': () => Promise.reject({ ret: resultCodes.archiveNamesLocked, msg: '已加密' }),
  });
  const previewer = mount(ZvPreviewCompress, { props: { fileNode } });
  await flushPromises();
  expect(previewer.get('[role=alert]').text()).toBe('已加密');
  await previewer.get('.is-primary').trigger('click');
  // One event with one argument, an empty list: no entry has been picked.
  expect(previewer.emitted('decompress')).toEqual([[[]]]);
});

it("shows a share link's archive as tiles, and offers no unpacking", async () => {
  const { previewer } = open(
    [
      { file_preview_compressed_file_list_get_msgrsp: { task_id: 'task' } },
      { file_preview_compressed_file_progress_query_msgrsp: { decompress_status: 0, list_rsp } },
    ],
    'share',
  );
  // No time needs to pass, because the first progress answer already brings the entries.
  await vi.advanceTimersByTimeAsync(0);
  const tiles = () => previewer.findAll('.tile').map((tile) => tile.text());
  expect(tiles()).toEqual(['docs', 'x', 'top.txt']);
  // The first tile is 'docs', so its single file replaces the root's entries.
  await previewer.get('button.tile').trigger('click');
  expect(tiles()).toEqual(['a.txt']);
  expect(previewer.text()).not.toContain('解压');
  previewer.unmount();
});
