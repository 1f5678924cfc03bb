// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils';
import { afterEach, expect, it, vi } from 'vitest';
import type { SdkReadbale } from '@bridge';
import type { DirItem } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { FileNode } from '@shared/model/fileNode';
import { teamAuth } from '@shared/model/teamAuth';
import { driveSpace } from '@shared/spaces';
import ZvFolderDialog from './ZvFolderDialog.vue';

// Takes attached dialogs off the page, so that a later test finds the focus in its own dialog.
enableAutoUnmount(afterEach);

it('names one new folder at a time, and another after a refusal that came to a closed folder', async () => {
  // The promise's reject is handed out, so the test decides when the refusal comes.
  let refuse = () => {};
  const answer = new Promise<never>((_resolve, reject) => {
    refuse = () => reject({ ret: 1, msg: '' });
  });
  const createDir = vi.fn(() => answer);
  const rootNode = new FileNode({ dir_key: 'root', dir_name: 'root' });
  // `expandDir` asks the space for no list of a folder that is marked as loaded.
  rootNode.setLoadDone(true);
  const dialog = mount(ZvFolderDialog, {
    props: { title: '', rootNode, space: { ...driveSpace, createDir } },
    attachTo: document.body,
  });
  const pressNew = () => dialog.get('.zv-dialog-link').trigger('click');
  await pressNew();
  await dialog.get('input').setValue('a/b');
  // A second press while a name is being typed must neither add a field nor empty the open one.
  await pressNew();
  expect(dialog.get('input').element.value).toBe('a/b');

  // The name holds a slash, so Enter sends nothing; `ab` is sent below.
  await dialog.get('input').trigger('keydown', { key: 'Enter' });
  expect(createDir).not.toHaveBeenCalled();
  await dialog.get('input').setValue('ab');
  await dialog.get('input').trigger('keydown', { key: 'Enter' });
  // Closes the top folder and with it hides the field, so the refusal reaches a field that nobody
  // sees.
  await dialog.get('.zv-tree-row').trigger('click');
  refuse();
  await flushPromises();
  expect(dialog.find('input').exists()).toBe(false);
  // What nobody sees keeps nobody from choosing.
  expect(dialog.get<HTMLButtonElement>('.is-primary').element.disabled).toBe(false);
  // Exactly one field: the refused one must not come back beside the new one.
  await pressNew();
  expect(dialog.findAll('input')).toHaveLength(1);
});

it('offers a field for another folder while the one before is being made', async () => {
  // Holds one function for each request, in order of sending; calling it lets the service answer
  // with that folder.
  const made: (() => void)[] = [];
  const createDir = (_place: unknown, dir_name: string) =>
    new Promise<DirItem>((resolve) => made.push(() => resolve({ dir_key: dir_name, dir_name })));
  const rootNode = new FileNode({ dir_key: 'root', dir_name: 'root' });
  rootNode.setLoadDone(true);
  const dialog = mount(ZvFolderDialog, {
    props: { title: '', rootNode, space: { ...driveSpace, createDir } },
    attachTo: document.body,
  });
  for (const name of ['a', 'b']) {
    await dialog.get('.zv-dialog-link').trigger('click');
    await dialog.get('input').setValue(name);
    // Only `a` is sent. `b` stays in its field, which is why one request is counted at the end.
    if (name === 'a') await dialog.get('input').trigger('keydown', { key: 'Enter' });
  }
  made[0]!();
  await flushPromises();
  const field = dialog.get('input').element;
  // The arrival of `a` must leave the other field its text and the focus, and must not send it.
  expect([field.value, document.activeElement, made.length]).toEqual(['b', field, 1]);
  expect(rootNode.getKidNodes().map((folder) => folder.getName())).toContain('a');
});

it('has the keyboard on its folders, and chooses the one to which that goes', async () => {
  const rootNode = new FileNode({ dir_key: 'root', dir_name: 'root' });
  rootNode.addNode(new FileNode({ dir_key: 'work', dir_name: 'work' }));
  rootNode.setLoadDone(true);
  const dialog = mount(ZvFolderDialog, {
    props: { title: '', rootNode, space: driveSpace },
    attachTo: document.body,
  });
  const tree = dialog.get('[role="tree"]');
  expect(document.activeElement).toBe(tree.element);
  await tree.trigger('keydown', { key: 'ArrowDown' });
  // The focus stays on the tree itself, and this attribute names the row on which the keyboard is.
  const current = tree.attributes('aria-activedescendant');
  expect(dialog.get(`[id="${current}"]`).text()).toBe('work');
  await dialog.get('.is-primary').trigger('click');
  // The arrow key alone has chosen the folder: no click on its row and no Enter came before.
  expect(dialog.emitted<[FileNode]>('submit')![0]![0].getId()).toBe('work');
});

it('offers a new folder only where the user may make one', async () => {
  const folder = (dir_key: string, auth_level: number) => {
    const node = new FileNode({ dir_key, dir_name: dir_key, zyvo_team_dir_info: { auth_level } });
    node.setLoadDone(true);
    return node;
  };
  const rootNode = folder('team', teamAuth.UPLOAD);
  // The level of `rules` lies one above `UPLOAD`, and the expected result is that no new folder is
  // offered there: a higher number doesn't include the lower right.
  rootNode.addNodes([folder('plans', teamAuth.UPLOAD), folder('rules', teamAuth.UPLOAD + 1)]);
  const dialog = mount(ZvFolderDialog, { props: { title: '', rootNode, space: driveSpace } });
  // Filled from the last row up, so the expected pairs run from `rules` to the top folder.
  const offered: [string, boolean][] = [];
  // A click on the top folder closes it.
  for (const item of dialog.findAll('.zv-tree-row').reverse()) {
    await item.trigger('click');
    offered.push([item.text(), dialog.get('.zv-dialog-link').attributes('disabled') === undefined]);
  }
  // The top folder has the same level as `plans`, yet no new folder is offered once it is clicked.
  expect(offered).toEqual([
    ['rules', false],
    ['plans', true],
    ['team', false],
  ]);
});

// The number picks who tells of the loss: 0 is a second answer for the top folder, 1 a refusal of
// the chosen folder's own list.
it.each([
  ['the list that holds it', 0],
  ['its own list', 1],
])(
  'takes no chosen folder that is gone, nor another in its place, as %s tells',
  async (_case, teller) => {
    // Each entry holds the two callbacks given to `then` for one list, success first. Unlike a
    // promise, which settles once, this lets a test answer the same request twice.
    const lists: Parameters<SdkReadbale<DirItem[]>['then']>[] = [];
    const listFolders = () => ({ then: (...told: (typeof lists)[0]) => void lists.push(told) });
    const folder = (name: string) => ({ dir_key: name, dir_name: name });
    const rootNode = new FileNode(folder('top'));
    const dialog = mount(ZvFolderDialog, {
      props: { title: '', rootNode, space: { ...driveSpace, listFolders } },
    });
    lists[0]![0]([folder('work'), folder('old')]);
    await flushPromises();
    // The rows are top, work and old, so this chooses `old`. Opening it asks for its list, which
    // becomes `lists[1]`.
    await dialog.findAll('.zv-tree-row')[2]!.trigger('click');

    // The first answer brought work and old, the second brings only work, so `expandDir` removes
    // `old`. In the other case `refuse` takes it out of its parent.
    if (teller === 0) lists[0]![0]([folder('work')]);
    else lists[1]![1]!({ ret: resultCodes.folderGone, msg: '' });
    await flushPromises();
    expect(dialog.findAll('.zv-tree-row').map((row) => row.text())).toEqual(['top', 'work']);
    const submit = dialog.get<HTMLButtonElement>('.is-primary');
    // The choice must not slip to `work`, which is now the last row; the user has to choose again.
    expect(submit.element.disabled).toBe(true);
    await dialog.findAll('.zv-tree-row')[1]!.trigger('click');
    expect(submit.element.disabled).toBe(false);
  },
);

it('tells of a new folder that is made only once the dialog is closed', async () => {
  let make = (_made: DirItem) => {};
  // The resolve function is kept, so the folder can be made after the dialog is gone.
  const made = new Promise<DirItem>((resolve) => (make = resolve));
  const rootNode = new FileNode({ dir_key: 'root', dir_name: 'root' });
  rootNode.setLoadDone(true);
  const onCreateDir = vi.fn();
  const dialog = mount(ZvFolderDialog, {
    props: { title: '', rootNode, space: { ...driveSpace, createDir: () => made }, onCreateDir },
    attachTo: document.body,
  });
  await dialog.get('.zv-dialog-link').trigger('click');
  // Nothing is typed: Enter sends the field as it opens.
  await dialog.get('input').trigger('keydown', { key: 'Enter' });
  dialog.unmount();
  make({ dir_key: 'new', dir_name: 'new' });
  await flushPromises();
  // Vue drops what an unmounted component emits, so this call has to reach the callback another
  // way. The second value is the key of the folder that holds the new one.
  expect(onCreateDir).toHaveBeenCalledWith({ dir_key: 'new', dir_name: 'new' }, 'root');
});

it.each(['the new one', 'its list'])(
  'takes a folder along in which a new one is being named, when %s is refused as it is gone',
  async (refused) => {
    const gone = { ret: resultCodes.folderGone, msg: '' };
    const lists: Parameters<SdkReadbale<DirItem[]>['then']>[] = [];
    const listFolders = () => ({ then: (...told: (typeof lists)[0]) => void lists.push(told) });
    // Refuses at once, so in the first case Enter alone brings the loss about.
    const createDir = () => Promise.reject(gone);
    const rootNode = new FileNode({ dir_key: 'top', dir_name: 'top' });
    const dialog = mount(ZvFolderDialog, {
      props: { title: '', rootNode, space: { ...driveSpace, listFolders, createDir } },
      attachTo: document.body,
    });
    lists[0]![0]([{ dir_key: 'old', dir_name: 'old' }]);
    await flushPromises();
    await dialog.findAll('.zv-tree-row')[1]!.trigger('click');
    await dialog.get('.zv-dialog-link').trigger('click');
    // `lists[1]` belongs to `old`, whose click asked for it; its second callback is the one for
    // failure.
    if (refused === 'its list') lists[1]![1]!(gone);
    else await dialog.get('input').trigger('keydown', { key: 'Enter' });
    await flushPromises();
    const rows = dialog.findAll('.zv-tree-row');
    // The field went with its folder, so no row is left for it.
    expect(rows.map((row) => row.text())).toEqual(['top']);
    await rows[0]!.trigger('click');
    // A field in a folder that is gone must not keep the button disabled for the next choice.
    expect(dialog.get<HTMLButtonElement>('.is-primary').element.disabled).toBe(false);
  },
);
