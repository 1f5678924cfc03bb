// @vitest-environment happy-dom
import { DOMWrapper, flushPromises, enableAutoUnmount, mount } from '@vue/test-utils';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { h, KeepAlive, nextTick, reactive, ref, shallowRef } from 'vue';
import { FileNode } from '@shared/model/fileNode';
import { zvToast } from '@shared/ui';
import { kitPlugin } from '../plugin';
import { awaitsAll, CATCH_UP } from '../selection/nodeSelection';
import { cells } from './cells';
import { selectForKey } from './listBox';
import ZvList from './ZvList.vue';

const listHeader = { items: [{ text: '修改时间', name: 'time', cell: cells.time }] };
let folder: FileNode;
let list: ReturnType<typeof mountList>;

/**
 * By default the list is complete: `loadAll` answers that it is whole and `catchUp` that there is
 * nothing new. A test that needs other answers unmounts the list and mounts its own.
 */
function mountList(hasLoadDone = true, loadAll = async () => true, catchUp = async () => false) {
  return mount(ZvList, {
    props: { nodeList: folder.getKidNodes(), listHeader, selectable: true, hasLoadDone, loadAll },
    global: { plugins: [kitPlugin], provide: { [CATCH_UP as symbol]: catchUp } },
    attachTo: document.body,
  });
}

/** Of a row, with the pixel below it. */
const ROW_HEIGHT = 53;

// Each id equals the place of its item, so the numbers from `selected` can be read as places as
// long as nothing is added or removed ahead of them. 180 items are far more than the list draws at
// once.
beforeEach(() => {
  document.body.replaceChildren();
  folder = new FileNode({ dir_key: 'folder', dir_name: '文件夹' });
  folder.addNodes(
    Array.from({ length: 180 }, (_, index) => {
      return new FileNode({ file_id: `${index}`, filename: `${index}.txt`, file_size: 1 });
    }),
  );
  list = mountList();
});

const selected = () => folder.getSelectedKids().map((node) => Number(node.getId()));
/**
 * These are the drawn rows, so an index counts from the first drawn one and not from the start of
 * the list.
 */
const rows = () => list.findAll('[role=option]');
const press = (key: string, modifiers = {}) =>
  list.get('[role=listbox]').trigger('keydown', { key, ...modifiers });

enableAutoUnmount(afterEach);

/**
 * Looked up in the whole document, so it is found wherever it is drawn.
 */
const nameField = () =>
  new DOMWrapper(document.querySelector<HTMLInputElement>('.item-name-field')!);

it('selects by click, Ctrl and Shift from one anchor', async () => {
  // The anchor is 2, and both Shift clicks count from it: 2 to 5, then 1 to 2, each replacing the
  // range before. The Ctrl click adds 7 and moves the anchor there, so Shift on 8 gives 7 to 8.
  await rows()[2]!.trigger('click');
  await rows()[5]!.trigger('click', { shiftKey: true });
  expect(selected()).toEqual([2, 3, 4, 5]);
  await rows()[1]!.trigger('click', { shiftKey: true });
  expect(selected()).toEqual([1, 2]);
  await rows()[7]!.trigger('click', { ctrlKey: true });
  expect(selected()).toEqual([1, 2, 7]);
  await rows()[8]!.trigger('click', { shiftKey: true });
  expect(selected()).toEqual([7, 8]);
});

it('selects from the anchor also when that was listed anew', async () => {
  await rows()[2]!.trigger('click');
  // The nodes are new objects with the same data, so the anchor can't be found by identity, but by
  // what it stands for.
  folder.setKidNodes(folder.getKidNodes().map((node) => new FileNode(node.getOriData())));
  await list.setProps({ nodeList: folder.getKidNodes() });
  await rows()[5]!.trigger('click', { shiftKey: true });
  expect(selected()).toEqual([2, 3, 4, 5]);
});

it('takes a click for the item that was pressed, though the list has come anew meanwhile', async () => {
  const [first, ...others] = folder.getKidNodes();
  // The first row drawn is item 1 when the button goes down and item 0 when the click arrives;
  // item 1 must be taken. In the second round the same happens to item 2, by its check box.
  for (const [place, part] of ['.time', '.item-check'].entries()) {
    await list.setProps({ nodeList: others });
    const row = rows()[place]!;
    await row.trigger('mousedown');
    await list.setProps({ nodeList: [first!, ...others] });
    // A `detail` above 0 marks a click of the mouse. With 0 it would count for the item that is
    // shown by now.
    await row.get(part).trigger('click', { detail: 1 });
    expect(selected()).toContain(place + 1);
  }
});

it('closes the menu of a column by Esc, and gives the keyboard back to that column', async () => {
  const column = { text: '类型', name: 'type', filterable: true, filterItems: [{ text: '图片' }] };
  await list.setProps({ listHeader: reactive({ items: [column] }) });
  const caption = list.get<HTMLElement>('.type > button');
  await caption.trigger('click');
  const entry = list.get<HTMLElement>('[role=menuitemradio]');
  entry.element.focus();
  await entry.trigger('keydown', { key: 'Escape' });
  expect(list.find('[role=menuitemradio]').exists()).toBe(false);
  expect(document.activeElement).toBe(caption.element);
});

it('asks for the next page when all that was listed has gone', async () => {
  await list.setProps({ hasLoadDone: false });
  expect(list.emitted('loadMore')).toBeUndefined();
  // An empty list can't be scrolled, so no scroll event would ever ask for the page that is still
  // to come.
  await list.setProps({ nodeList: [] });
  expect(list.emitted('loadMore')).toHaveLength(1);
});

it('shows the same items when its page comes back, though others above them have gone meanwhile', async () => {
  const nodeList = shallowRef<FileNode[]>([...folder.getKidNodes()]);
  const loadAll = async () => true;
  const page = {
    render: () => h(ZvList, { nodeList: nodeList.value, listHeader, hasLoadDone: true, loadAll }),
  };
  const otherPage = { render: () => h('p') };
  const isShown = ref(true);
  const pages = mount(
    { render: () => h(KeepAlive, () => h(isShown.value ? page : otherPage)) },
    { global: { plugins: [kitPlugin] }, attachTo: document.body },
  );
  const { element } = pages.get('[role=listbox]');
  let scrollTop = 0;
  // The test environment lays nothing out, so the sizes are given here: 530 pixels hold ten rows.
  // As in a browser, an element outside the document reports 0 and takes no scroll position, so
  // the list has to remember its own.
  Object.defineProperties(element, {
    clientHeight: { get: () => (element.isConnected ? 530 : 0) },
    scrollTop: {
      get: () => (element.isConnected ? scrollTop : 0),
      set: (top: number) => element.isConnected && (scrollTop = top),
    },
  });
  element.scrollTop = 100 * ROW_HEIGHT;
  element.dispatchEvent(new Event('scroll'));
  await nextTick();
  isShown.value = false;
  await nextTick();
  // Item 100 was on top at 100 × 53 = 5300. With 30 items gone ahead of it, it is at place 70, so
  // the list must return to 3710.
  nodeList.value = nodeList.value.slice(30);
  await nextTick();
  isShown.value = true;
  await nextTick();
  expect(nodeList.value[scrollTop / ROW_HEIGHT]?.getId()).toBe('100');
});

it('draws what stays in view at once, though many items above it have gone', async () => {
  const { element } = list.get('[role=listbox]');
  Object.defineProperties(element, {
    clientHeight: { value: 530 },
    scrollTop: { value: 100 * ROW_HEIGHT, writable: true },
  });
  element.dispatchEvent(new Event('scroll'));
  await nextTick();
  await list.setProps({ nodeList: folder.getKidNodes().slice(60) });
  expect(rows().map((row) => row.text())).toContainEqual(expect.stringContaining('105.txt'));
});

it('selects everything by Ctrl+A, drawn or not, but leaves text fields alone', async () => {
  // Few rows are drawn, so the 180 selected below show that the nodes are selected and not what is
  // on the screen.
  expect(rows().length).toBeLessThan(60);
  await press('a', { ctrlKey: true });
  expect(selected()).toHaveLength(180);

  folder.getKidNodes().forEach((node) => node.setSelected(false));
  folder.getKidNodes()[0]!.setSelected(true);
  folder.getKidNodes()[0]!.setRenaming(true);
  await nextTick();
  // The key comes from within the name field, where it means the text; the one selected item stays
  // as it was.
  await nameField().trigger('keydown', { key: 'a', ctrlKey: true });
  expect(selected()).toEqual([0]);
});

it('lists the rest before it selects all, with nothing to act on meanwhile, and gives that up for another choice', async () => {
  // Takes over the resolver of the latest `loadAll`, so the test decides when the rest is listed
  // and whether it is whole.
  let end = (_isWhole: boolean) => {};
  const loadAll = () => new Promise<boolean>((resolve) => (end = resolve));
  list.unmount();
  list = mountList(false, loadAll);
  await rows()[1]!.trigger('click');
  await press('a', { ctrlKey: true });
  // While the rest is awaited nothing is selected, so no key can act on a part in place of the
  // whole. A failed answer brings the former choice back.
  expect(selected()).toEqual([]);
  end(false);
  await flushPromises();
  expect(selected()).toEqual([1]);

  await press('a', { ctrlKey: true });
  folder.addNode(new FileNode({ file_id: '180', filename: 'last' }));
  end(true);
  // Not awaited, so that the answer and the longer list arrive together; the item added meanwhile
  // has to be among the 181.
  void list.setProps({ nodeList: folder.getKidNodes() });
  await flushPromises();
  expect(selected()).toHaveLength(181);

  await rows()[2]!.trigger('click');
  // Each choice is made while the rest is awaited and ends that wait. The check box gives 3 alone,
  // not 2 and 3, because the selection was emptied for the wait.
  const choices = [
    [() => rows()[2]!.trigger('contextmenu'), [2]],
    [() => rows()[3]!.get('.item-check').trigger('click'), [3]],
    // A second click on the same row would open it.
    [() => rows()[4]!.trigger('click'), [4]],
  ] as const;
  for (const [choose, chosen] of choices) {
    await press('a', { ctrlKey: true });
    expect(awaitsAll(folder.getKidNodes())).toBe(true);
    await choose();
    expect(awaitsAll(folder.getKidNodes())).toBe(false);
    // The answer comes too late now and must not replace what was chosen.
    end(true);
    await flushPromises();
    expect(selected()).toEqual(chosen);
  }
});

it('takes no part for all, whatever this computer remembers, and says so when the rest does not come', async () => {
  const told = vi.spyOn(zvToast, 'warn').mockReturnValue();
  let end = (_isWhole: boolean) => {};
  list.unmount();
  // The list counts as fully loaded here, and still `loadAll` is asked and awaited before anything
  // is selected.
  list = mountList(true, () => new Promise<boolean>((resolve) => (end = resolve)));
  await rows()[1]!.trigger('click');
  await press('a', { ctrlKey: true });
  await flushPromises();
  expect(selected()).toEqual([]);
  end(false);
  await flushPromises();
  expect([selected(), told.mock.calls]).toEqual([[1], [['未能列出全部项目，请重新全选']]]);
});

it('takes what others have added since the list came, says how many that are, and leaves what comes later or once the user goes on', async () => {
  const told = vi.spyOn(zvToast, 'info').mockReturnValue();
  const add = async (name: string) => {
    folder.addNode(new FileNode({ file_id: name, filename: name }));
    await list.setProps({ nodeList: folder.getKidNodes() });
    return true;
  };
  const catchUp = vi.fn(() => add('180'));
  list.unmount();
  list = mountList(true, async () => true, catchUp);
  await press('a', { ctrlKey: true });
  // What is listed gets selected at once, without waiting for `catchUp`; its news then raises the
  // 180 to 181.
  expect(selected()).toHaveLength(180);
  await flushPromises();
  expect(selected()).toHaveLength(181);
  expect(told.mock.calls).toEqual([['已选择 181 项，可能还有新项目陆续加入']]);
  // This one comes after the catching up has ended, so it is listed but not selected.
  await add('181');
  await flushPromises();
  expect(selected()).toHaveLength(181);

  let answer = (_hasNews: boolean) => {};
  catchUp.mockReturnValue(new Promise<boolean>((resolve) => (answer = resolve)));
  await press('a', { ctrlKey: true });
  await flushPromises();
  // Any key that goes on with the selection ends the catching up. The second Ctrl+A took 182
  // items, so the one added after this press stays out, though the answer says that there is news.
  await press('Delete');
  await add('182');
  answer(true);
  await flushPromises();
  expect(selected()).toHaveLength(182);
});

it('walks, extends, opens, renames and goes up by keyboard alone', async () => {
  // The first press lands on item 0, so three of them end at 2.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown']) await press(key);
  expect(selected()).toEqual([2]);
  await press('ArrowDown', { shiftKey: true });
  expect(selected()).toEqual([2, 3]);
  await press('End');
  expect(selected()).toEqual([179]);
  await press('Enter');
  await press('F2');
  await press('Backspace');
  const last = folder.getKidNodes()[179];
  expect(list.emitted('itemClick')).toEqual([[last]]);
  expect(list.emitted('itemRename')).toEqual([[last]]);
  expect(list.emitted('openParent')).toHaveLength(1);
});

it('takes the same items by every key: the selected ones, or else the one that shows the keyboard', async () => {
  const { element } = list.get('[role=listbox]');
  // Stands for keys that are carried out outside the list, which call `selectForKey` first. The
  // target is enough of an event for it here.
  const removeOrCopy = async () => selectForKey({ target: element } as unknown as KeyboardEvent);
  const opened = () => list.emitted<[FileNode]>('itemClick')?.map(([node]) => node.getId());
  const keys = {
    open: () => press('Enter'),
    rename: () => press('F2'),
    openMenu: () => press('F10', { shiftKey: true }),
    removeOrCopy,
  };
  await press('ArrowDown');
  for (const key of Object.values(keys)) {
    // Esc empties the selection but leaves the keyboard on item 0, so the key that follows has to
    // take that one.
    await press('Escape');
    await key();
    if (key !== keys.open) expect(selected()).toEqual([0]);
  }
  // With Ctrl the keyboard moves and selects nothing; the blank adds item 1. Afterwards the
  // keyboard is on 2, but the keys must take the selected 0 and 1. Enter opens the first of these,
  // hence the second '0'.
  await press('ArrowDown', { ctrlKey: true });
  await press(' ');
  await press('ArrowDown', { ctrlKey: true });
  for (const key of [keys.open, keys.openMenu, keys.removeOrCopy]) {
    await key();
    expect(selected()).toEqual([0, 1]);
  }
  expect(opened()).toEqual(['0', '0']);

  await press('Escape');
  // What can be dragged keeps its press to itself.
  rows()[1]!.element.addEventListener('mousedown', (event) => event.stopPropagation());
  // After a press of the mouse no item shows the keyboard. With nothing selected either, the keys
  // find no item and do nothing.
  await rows()[1]!.trigger('mousedown');
  for (const key of Object.values(keys)) await key();
  expect([selected(), opened()]).toEqual([[], ['0', '0']]);
});

it('begins at what the user sees after scrolling, and moves only for keys that walk', async () => {
  const { element } = list.get('[role=listbox]');
  Object.defineProperties(element, {
    clientHeight: { value: 530 },
    scrollTop: { value: 0, writable: true },
  });
  const scrollTo = (row: number) => {
    element.scrollTop = row * ROW_HEIGHT;
    element.dispatchEvent(new Event('scroll'));
    return nextTick();
  };
  await scrollTo(100);
  for (const modifiers of [{ key: 'a', ctrlKey: true }, { key: 'Backspace' }]) {
    await list.get('[role=listbox]').trigger('keydown', modifiers);
    expect(element.scrollTop).toBe(100 * ROW_HEIGHT);
  }
  await press('Escape');

  await scrollTo(50);
  // The keyboard's item is out of view and nothing is selected, so these have nothing to act on.
  // An arrow key begins at 50, the topmost row in view.
  for (const key of ['Enter', 'F2', 'ContextMenu']) await press(key);
  const { itemClick, itemRename, itemContextmenu } = list.emitted();
  expect([itemClick, itemRename, itemContextmenu]).toEqual([undefined, undefined, undefined]);
  await press('ArrowDown');
  expect(selected()).toEqual([50]);

  await scrollTo(0);
  await press('ArrowDown', { shiftKey: true });
  // The selection is still at 50, so Shift extends it to 51 and scrolls just far enough: row 51
  // ends at 52 × 53 = 2756, less the 530 in view makes 2226, which is row 42.
  expect([selected(), element.scrollTop]).toEqual([[50, 51], 42 * ROW_HEIGHT]);
});

it('begins a range where the keyboard is, also after Esc', async () => {
  await press('ArrowDown');
  await press('ArrowDown');
  await press('Escape');
  await press('ArrowDown', { shiftKey: true });
  expect(selected()).toEqual([1, 2]);
});

it('goes on by keyboard from where the rows that left have been', async () => {
  const leave = async (...places: number[]) => {
    folder.removeNodes(places.map((place) => folder.getKidNodes()[place]!));
    await list.setProps({ nodeList: folder.getKidNodes() });
  };
  await press('End');
  await press('ArrowUp', { shiftKey: true });
  // The keyboard was on 178, whose place is gone, so it falls back to the last item, 177, and the
  // arrow leads to 176. When that leaves, 177 moves into its place and the arrow leads to 175.
  await leave(178, 179);
  await press('ArrowUp');
  expect(selected()).toEqual([176]);
  await leave(176);
  await press('ArrowUp');
  expect(selected()).toEqual([175]);
});

it('goes on by keyboard from the same item of a list that was emptied and comes anew', async () => {
  await press('ArrowDown');
  await press('ArrowDown');
  const anew = [2, 1, 0].map((id) => new FileNode({ file_id: `${id}`, filename: `${id}.txt` }));
  // The list is empty for a moment, yet the keyboard must find item 1 again among new objects. The
  // next one below it is item 0, in the third place; a list that had forgotten would select the
  // first.
  await list.setProps({ nodeList: [] });
  await list.setProps({ nodeList: anew });
  await press('ArrowDown');
  expect(anew.map((node) => node.isSelected())).toEqual([false, false, true]);
});

it('ends the selection by Esc, which is nobody else’s then', async () => {
  const outside = vi.fn();
  // Listens above the list: the Esc that ends a selection must not get here, while the next one,
  // with nothing left to end, does.
  list.element.parentElement!.addEventListener('keydown', outside);
  await rows()[1]!.trigger('click');
  await press('Escape');
  expect([selected(), outside.mock.calls]).toEqual([[], []]);
  await press('Escape');
  expect(outside).toHaveBeenCalledOnce();
});

it('goes on by keyboard at the first item of another folder, which a held Enter doesn’t open', async () => {
  const active = () => list.get('[role=listbox]').attributes('aria-activedescendant');
  await press('End');
  await press('Enter');
  await list.setProps({
    nodeList: [new FileNode({ file_id: 'a' }), new FileNode({ file_id: 'b' })],
  });
  await nextTick();
  expect(active()).toBe(rows()[0]!.attributes('id'));
  // A held key repeats when the opened folder is already listed. Without the check for `repeat`
  // its first item would open as well.
  await press('Enter', { repeat: true });
  expect(list.emitted('itemClick')).toHaveLength(1);
});

/**
 * `timeStamp` can't be set through the constructor, so it is defined on the event, which makes the
 * double click independent of the test's speed. The press goes first, as the list asks which one
 * began the click.
 */
function clickAt(time: number, { element }: { element: Element }, detail = 0): void {
  const event = new MouseEvent('click', { bubbles: true, detail });
  Object.defineProperty(event, 'timeStamp', { value: time });
  element.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  element.dispatchEvent(event);
}

it('opens at once by the name, and elsewhere by the second click', () => {
  clickAt(1000, rows()[0]!.get('a'));
  // 200 ms after the first click on the same name, so it counts as the rest of a double click and
  // opens nothing more.
  clickAt(1200, rows()[0]!.get('a'));
  expect(list.emitted('itemClick')).toHaveLength(1);
  clickAt(2000, rows()[1]!);
  // 400 ms are beyond the limit of 300, so this click selects again and becomes the first of a new
  // pair; the one at 2600 completes it and opens.
  clickAt(2400, rows()[1]!);
  expect(selected()).toEqual([1]);
  expect(list.emitted('itemClick')).toHaveLength(1);
  clickAt(2600, rows()[1]!);
  expect(list.emitted('itemClick')).toHaveLength(2);
});

it('opens one folder for each double click, though the next one comes quickly at the same place', async () => {
  // The browser counts on, up to three.
  for (const [detail, time] of [
    [1, 0],
    [2, 150],
    [3, 600],
    [1, 750],
  ] as const) {
    // These are two double clicks, 150 ms within each and 450 between them. The second click of a
    // pair meets a new list at the same place and must not open its first item, and `detail` alone
    // can't tell the pairs, as it runs 1, 2, 3, 1.
    clickAt(time, rows()[0]!.get('a'), detail);
    const opened = new FileNode({ dir_key: `opened${time}`, dir_name: '打开的' });
    opened.addNodes([new FileNode({ dir_key: `inner${time}`, dir_name: '里面的' })]);
    await list.setProps({ nodeList: opened.getKidNodes() });
  }
  expect(list.emitted('itemClick')).toHaveLength(2);
});

it('keeps a selection that is right-clicked and replaces any other', async () => {
  await rows()[1]!.trigger('click');
  await rows()[2]!.trigger('click', { ctrlKey: true });
  await rows()[2]!.trigger('contextmenu', { clientX: 7, clientY: 9 });
  expect(selected()).toEqual([1, 2]);
  await rows()[4]!.trigger('contextmenu');
  expect(selected()).toEqual([4]);
  expect(list.emitted('itemContextmenu')?.[0]).toEqual([{ x: 7, y: 9 }]);
});

it('hands a new name over for the renamed node, and nothing after Esc', async () => {
  const node = folder.getKidNodes()[3]!;
  node.setSelected(true);
  node.setRenaming(true);
  await nextTick();
  const field = nameField();
  field.element.focus();
  await field.setValue('neu.txt');
  // A released Enter whose press began elsewhere must not confirm the name.
  await field.trigger('keyup', { key: 'Enter' });
  expect(list.emitted('confirmRename')).toBeUndefined();
  await field.trigger('keydown', { key: 'Enter' });
  await field.trigger('keyup', { key: 'Enter' });
  expect(list.emitted('confirmRename')).toEqual([[node]]);
  expect(node.getTempname()).toBe('neu.txt');

  // A refused name opens the field again with the focus in it, so the user can go on typing. Esc
  // then drops the name and reports nothing.
  node.refuseName('neu.txt');
  await nextTick();
  const again = nameField();
  expect(document.activeElement).toBe(again.element);
  await again.trigger('keydown', { key: 'Escape' });
  await again.trigger('keyup', { key: 'Escape' });
  expect(list.emitted('confirmRename')).toHaveLength(1);
  expect([node.isRenaming(), node.getTempname(), node.isSelected()]).toEqual([false, '', false]);
});

it('keeps what is typed for a new folder when others come ahead of it', async () => {
  const add = (dir_key: string, tempcreate?: boolean) => {
    folder.unshiftNode(
      new FileNode({ dir_key, dir_name: dir_key, tempcreate, renaming: tempcreate }),
    );
    return list.setProps({ nodeList: folder.getKidNodes() });
  };
  await add('__temp__', true);
  await nameField().setValue('照片');
  // The new folder moves from the first place to the second, and its field has to move with it,
  // not stay with the place.
  await add('arrived');
  expect(nameField().element.value).toBe('照片');
});

it.each([180, 0])('gives the keyboard to a new folder among %i others', async (others) => {
  // With 180 nothing is cut off; with 0 the folder is emptied and the placeholder stands alone.
  folder.removeNodes(folder.getKidNodes().slice(others));
  const placeholder = new FileNode({
    dir_key: '__temp__',
    dir_name: '新建文件夹',
    tempcreate: true,
    renaming: true,
  });
  folder.unshiftNode(placeholder);
  await list.setProps({ nodeList: folder.getKidNodes() });
  // The service doesn't have it yet.
  for (const key of ['Enter', 'F2', ' ', 'ContextMenu']) await press(key);
  const { itemClick, itemRename, itemContextmenu } = list.emitted();
  expect([itemClick, itemRename, itemContextmenu, selected()]).toEqual([
    undefined,
    undefined,
    undefined,
    [],
  ]);
  folder.removeNode(placeholder);
  folder.unshiftNode(new FileNode({ dir_key: 'created', dir_name: '照片' }));
  await list.setProps({ nodeList: folder.getKidNodes() });
  // The created folder took the placeholder's place, and the keyboard is on it without another
  // key.
  await press('F2');
  expect(list.emitted<[FileNode]>('itemRename')?.[0]?.[0].getId()).toBe('created');
});

it('only ends an edit in progress when another row is clicked', async () => {
  const options = { tempcreate: true, renaming: true };
  const temporary = new FileNode({ dir_key: '__temp__', dir_name: '新建文件夹', ...options });
  folder.unshiftNode(temporary);
  await list.setProps({ nodeList: folder.getKidNodes() });
  nameField().element.focus();
  // Nothing was typed, so the folder is confirmed under the name it came with. The click is used
  // up by that and selects nothing.
  await rows()[5]!.trigger('click');
  expect(list.emitted('confirmCreate')).toEqual([[temporary]]);
  expect(temporary.getTempname()).toBe('新建文件夹');
  expect(selected()).toEqual([]);
  // The placeholder holds the first place, so the seventh row is item 5.
  await rows()[6]!.trigger('click');
  expect(selected()).toEqual([5]);
});
