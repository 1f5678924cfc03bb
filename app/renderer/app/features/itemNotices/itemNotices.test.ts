// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import { FileNode } from '@shared/model/fileNode';
import { fileNoticeDialog, zvAppealDialog } from './index';

/**
 * Unencoded, `&` and `#` would cut the name short in the form's address.
 */
const file = new FileNode({ file_id: 'f', pdir_key: 'p', filename: 'a&b#.txt', file_size: 1024 });
/**
 * The dialog is loaded on first use, hence the long wait.
 */
const shownDialog = () => vi.waitUntil(() => document.querySelector('[role=dialog]'), 30_000);
const click = (selector: string) => document.querySelector<HTMLElement>(selector)!.click();

// The same file is passed twice, so 2 × 1024 bytes show as 2 KB.
it.each([
  ['preview', 190049, 'a&b#.txt等2个文件（夹）2 KB', { filename: 'a&b#.txt', file_id: 'f' }],
  ['share', 27660, '分享功能禁用', { filename: '分享功能禁用', appeal_type: '3' }],
] as const)('leads from a refused %s to the appeal form', async (operation, ret, text, query) => {
  startTestWindow({});
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  // Not awaited here: it settles only when the dialog is closed, further down.
  const closed = zvAppealDialog.show({
    fileNodes: [file, file],
    error: { ret, msg: '' },
    operation,
  });
  expect((await shownDialog()).textContent).toContain(text);
  click('.is-primary');
  // `searchParams` decodes the values, so the name must come back whole.
  expect(Object.fromEntries(new URL(open.mock.lastCall![0]!).searchParams)).toMatchObject(query);
  click('[aria-label=关闭弹窗]');
  await closed;
});

it.each([
  ['.is-primary', 1],
  ['[aria-label=关闭弹窗]', 0],
])('submits a notice only by its button', async (control, calls) => {
  const submit = vi.fn();
  const closed = fileNoticeDialog.show({ fileNode: file, desc: '无法预览', submit });
  await shownDialog();
  click(control);
  // Closing by the cross finishes without a callback, so `submit` is called 0 times.
  await closed;
  expect(submit).toHaveBeenCalledTimes(calls);
});
