// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { FakeBridge } from '@bridge/fake';
import type { FileItem } from '@protocol';
import { showsItems } from '@core/changes';
import { placeIn, startTestWindow } from '@core/testWindow';
import { FileNode } from '@shared/model/fileNode';
import { store } from '@core/store';
import { nameMistake } from '@shared/model/nameMistake';
import { zvLimit, zvToast } from '@shared/ui';
import { operator } from './index';

let main: FakeBridge;
/**
 * The fake's answers read this at the moment of a call, so a test can have one request refused and
 * the next one granted.
 */
let refusal: { ret: number; msg?: string } | undefined;

// Each test starts with a service that grants everything and with toasts that only record what
// they were given.
beforeEach(() => {
  refusal = undefined;
  const answer = async () =>
    refusal ? Promise.reject(refusal) : { dir_key: 'k', dir_name: 'new' };
  main = startTestWindow({
    'sdk.disk.modifyFile': answer,
    'sdk.disk.modifyDir': answer,
    'sdk.disk.createDirReqRsp': answer,
    'relq.invoke': async () => ({ doc_item: { file_id: 'd', name: 'new.docx' } }),
  });
  vi.spyOn(zvToast, 'ok').mockReturnValue();
  vi.spyOn(zvToast, 'error').mockReturnValue();
});

const sent = (member: string) => main.calls.filter(([name]) => name === member).length;
/**
 * Successes come first, then errors, whatever the order in which they were shown. Each entry is
 * the argument list of one toast, hence `[[toast]]` in the expectation.
 */
const said = () => [...vi.mocked(zvToast.ok).mock.calls, ...vi.mocked(zvToast.error).mock.calls];

// The columns are the case, the typed name, the service's refusal, the name that the item has
// afterwards, the number of requests and the toast. A name turned down before the service is asked
// counts 0 requests, a refused one counts 1. The long name has 86 characters, which is below 255,
// but they take 258 bytes in UTF-8.
describe('submitRename', () => {
  it.each([
    ['a free name', 'b.txt', undefined, 'b.txt', 1, '重命名成功'],
    ['the same name, though it could not be given', 'a?.txt', undefined, 'a?.txt', 0, undefined],
    [
      'a changed letter beside a sign that it came with',
      'b?.txt',
      undefined,
      'b?.txt',
      1,
      '重命名成功',
    ],
    ['a newly typed sign', 'a??.txt', undefined, 'a?.txt', 0, zvLimit(nameMistake('?'))],
    ['no name', '', undefined, 'a?.txt', 0, '文件名不能为空'],
    ['a name too long', '文'.repeat(86), undefined, 'a?.txt', 0, '文件名不能超过255个字符'],
    ['a name that the service refuses', 'b.txt', { ret: 5, msg: '重名' }, 'a?.txt', 1, '重名'],
    ['a failure without a text', 'b.txt', { ret: 5 }, 'a?.txt', 1, '重命名失败'],
  ])('%s', async (_case, typed, answer, shown, requests, toast) => {
    // `said()` reads all recorded calls, so a case has to begin with an empty record.
    vi.mocked(zvToast.ok).mockClear();
    vi.mocked(zvToast.error).mockClear();
    refusal = answer;
    const node = new FileNode({ file_id: '1', filename: 'a?.txt' });
    operator.rename!([node], placeIn());
    // Selecting the item must not end the renaming, which the next line checks.
    node.setSelected(true);
    expect(node.isRenaming()).toBe(true);
    node.setTempname(typed);
    await operator.submitRename!([node], placeIn());
    // What the user typed stays in the field only if it didn't become the name. Typing 'a??.txt'
    // leaves 'a?.txt' as the name, so the field stays open with 'a??.txt'. An empty input leaves
    // nothing to keep, so the renaming is over although an error was told.
    const kept = typed === shown ? '' : typed;
    expect([node.getName(), node.isRenaming(), node.getTempname()]).toEqual([shown, !!kept, kept]);
    expect(sent('sdk.disk.modifyFile')).toBe(requests);
    expect(said()).toEqual(toast ? [[toast]] : []);
    // Only a rename that went through marks the recent items as outdated; typing the same name
    // again does not.
    expect(store.state.control.recentNeedUpdate).toBe(toast === '重命名成功');
  });
});

it('lets the last of two names hold, also when the first takes its time or is refused', async () => {
  const node = new FileNode({ file_id: '1', filename: 'a.txt' });
  // Returns the promise without awaiting it, so that a second name can be submitted while the
  // first is still under way.
  const submit = (name: string) => {
    node.setTempname(name);
    return operator.submitRename!([node], placeIn());
  };
  refusal = { ret: 5, msg: '重名' };
  const first = submit('b.txt');
  // The first request has to reach the fake while `refusal` is still set. Clearing it earlier
  // would grant 'b.txt', too.
  await Promise.resolve();
  await Promise.resolve();
  refusal = undefined;
  await Promise.all([first, submit('c.txt')]);
  expect(node.getName()).toBe('c.txt');
  // Every call carries the file before and after the change. Both begin with 'a.txt', as the
  // refused 'b.txt' never became the file's name.
  const names = main.calls
    .filter(([name]) => name === 'sdk.disk.modifyFile')
    .map(([, ...versions]) => versions.map((version) => (version as FileItem).filename));
  expect(names).toEqual([
    ['a.txt', 'b.txt'],
    ['a.txt', 'c.txt'],
  ]);
});

it('takes a file out of its library though another name follows at once', async () => {
  // Stands in for the library's own action; that it gets called is the sign that the library was
  // told of the file's leaving.
  const catchUp = vi.fn();
  const parts = { getters: { activated: () => true }, actions: { catchUp } };
  store.registerModule('doc', { namespaced: true, ...parts } as never);
  showsItems('doc');
  const node = new FileNode({ file_id: '1', filename: 'a.txt' });
  // Both names are submitted before either is awaited, so the second follows while the first is in
  // progress.
  const renamed = ['a.jpg', 'b.jpg'].map((name) => {
    node.setTempname(name);
    return operator.submitRename!([node], placeIn());
  });
  await Promise.all(renamed);
  // The library may be told only after the renames have resolved, so the check is repeated until
  // it holds.
  await vi.waitFor(() => expect(catchUp).toHaveBeenCalled());
});

describe('create', () => {
  it.each([
    ['puts the created folder in the place of the named one', undefined, ['next', 'new', 'old']],
    ['keeps the named one when the service refuses', { ret: 5, msg: 'full' }, ['next', 'x', 'old']],
  ])('%s', async (_case, answer, remaining) => {
    refusal = answer;
    const parent = new FileNode({ dir_key: 'p', dir_name: 'p' });
    // Items count as not yet created unless told otherwise; 'old' passes false, as it stands for a
    // folder that exists already.
    const named = (dir_key: string, dir_name: string, tempcreate = true) =>
      new FileNode({ dir_key, dir_name, tempcreate });
    const folder = named('__temp__1', 'x');
    // The named folder lies between two others, so the expected lists also show that its place is
    // kept: 'new' or 'x' comes second, not first or last.
    parent.addNodes([named('__temp__2', 'next'), folder, named('o', 'old', false)]);
    folder.setTempname('new');
    await operator.create([folder], placeIn());
    expect(parent.getKidNodes().map((node) => node.getName())).toEqual(remaining);
  });

  it('puts a document into the folder in which it was named, not into the one open by then', async () => {
    const parent = new FileNode({ dir_key: 'p', dir_name: 'p' });
    const document = new FileNode({ file_id: '__temp__', filename: 'x.docx', tempcreate: true });
    // The document knows its folder only through this tie. No view is given an open folder here,
    // so the result has to come from the tie.
    parent.addNodes([document]);
    document.setTempname('new.docx');
    await operator.create([document], placeIn());
    expect(parent.getKidNodes().map((node) => node.getName())).toEqual(['new.docx']);
  });
});
