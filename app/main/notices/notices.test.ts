import { beforeEach, expect, it } from 'vitest';
import { FakeShell, type FakeWindow } from '../testing/fakeShell';
import { WindowsService } from '../windows';
import { RenderNotice, ReportService } from './index';

let desktop: FakeShell;
let windows: WindowsService;
let notice: RenderNotice;

beforeEach(() => {
  desktop = new FakeShell();
  windows = new WindowsService(desktop.shell, () => '');
  notice = new RenderNotice(windows, desktop.messages, 'app');
});

function openMain(): FakeWindow {
  windows.open('app');
  return desktop.opened.at(-1)!;
}

it('gives each asker the answer to their own notice, whatever the order', async () => {
  const main = openMain();
  const answers = [notice.show('下载', '当前帐户不一致，是否切换账号？'), notice.show()];
  expect(main.sent[0]![1]).toMatchObject({ id: 0, title: '下载', confirm: '确定', cancel: '取消' });
  desktop.send(main, 'nativeNotice', 1, 'cancel');
  desktop.send(main, 'nativeNotice', 1, 'confirm');
  desktop.send(desktop.createWindow({}), 'nativeNotice', 0, 'confirm');
  main.close();
  expect(await Promise.all(answers)).toEqual(['close', 'cancel']);
});

it('takes a notice for closed whose page is loaded anew', async () => {
  const main = openMain();
  const answer = notice.show();
  main.raise('page-gone');
  expect(await answer).toBe('close');
});

it('fails a notice and drops a report when there is no main window', async () => {
  await expect(notice.show('下载')).rejects.toThrow();
  new ReportService(windows, 'app').report('id', {});
});
