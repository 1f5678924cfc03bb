// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { zvConfirm } from '../dialogs';
import { zvContextmenu } from './index';
import { placeMenu } from './menuPlace';

/**
 * The name doubles as the method, so a chosen entry has something to hand back.
 */
const entry = (name: string, more = {}) => ({ name, method: name, ...more });
/**
 * Searches the whole document, so a menu left standing beside the new one would show up, and an
 * empty list means that none is open.
 */
const texts = () => [...document.querySelectorAll('.zv-menu-item')].map((each) => each.textContent);
const click = (text: string) =>
  [...document.querySelectorAll<HTMLElement>('.zv-menu-item')]
    .find((each) => each.textContent === text)!
    .click();

// The open menu is kept in module state that outlasts a test, so each test has to give it up here.
afterEach(async () => {
  zvContextmenu.hide();
  // What the last press has asked for is over.
  await new Promise((resolve) => setTimeout(resolve));
});

it('keeps one menu and tells each caller once that its menu is gone', () => {
  const hides = [vi.fn(), vi.fn()];
  const position = { x: 0, y: 0 };
  zvContextmenu.show({ items: [entry('刷新')], position, hide: hides[0] });
  zvContextmenu.show({ items: [entry('分享')], position, hide: hides[1] });
  expect(texts()).toEqual(['分享']);
  // This press lies inside the menu, so `holds` accepts it and the menu stays; the one on the body
  // below closes it.
  document.querySelector('.zv-menu-item')!.dispatchEvent(new Event('mousedown', { bubbles: true }));
  expect(texts()).toEqual(['分享']);
  document.body.dispatchEvent(new Event('mousedown', { bubbles: true }));
  // The menu is already gone, so this must not call its `hide` a second time.
  zvContextmenu.hide();
  expect(texts()).toEqual([]);
  // The first call came from the second `show`, which closes its predecessor, the second from the
  // press on the body.
  expect(hides.map((each) => each.mock.calls.length)).toEqual([1, 1]);
});

it('lets nothing come over it that nobody has just asked for', async () => {
  const questions = () => document.querySelectorAll('[role=dialog]').length;
  zvContextmenu.show({ items: [entry('删除')], position: { x: 0, y: 0 } });
  // The open menu holds questions back through `holdQuestion`; closing it releases them.
  zvConfirm.info({ msg: 'late' });
  expect(questions()).toBe(0);
  zvContextmenu.hide();
  await vi.waitFor(() => expect(questions()).toBe(1));
});

it('closes when the window changes size, as its item moves away', () => {
  zvContextmenu.show({ items: [entry('删除')], position: { x: 0, y: 0 } });
  dispatchEvent(new Event('resize'));
  expect(texts()).toEqual([]);
});

it('hands back an entry of a sub-menu, and ignores one without a method', () => {
  const itemClick = vi.fn();
  const word = { name: 'Word', method: 'pdfTransfer', payload: 'word' };
  const items = [{ name: 'PDF转Office文档', secItems: [word] }];
  zvContextmenu.show({ items, position: { x: 0, y: 0 }, itemClick });
  click('PDF转Office文档');
  // The parent has only `secItems` and no method, so its click reports nothing and leaves the menu
  // open.
  expect(itemClick).not.toHaveBeenCalled();
  click('Word');
  // The caller gets the whole entry, so its `payload` arrives along with the method.
  expect(itemClick).toHaveBeenCalledWith('pdfTransfer', word);
  expect(texts()).toEqual([]);
});

it.each(['Enter', 'ArrowRight'])('leads into a sub-menu by %s, and back', (key) => {
  const items = [{ name: '视图', secItems: [entry('列表'), entry('缩略图')] }, entry('刷新')];
  // Looks up the focused element anew at each press, so the keys follow the focus from entry to
  // entry.
  const press = (pressed: string) =>
    document.activeElement!.dispatchEvent(
      new KeyboardEvent('keydown', { key: pressed, bubbles: true }),
    );
  // Makes a key the last input before the menu opens, which is why it starts on its first entry.
  press('ContextMenu');
  zvContextmenu.show({ items, position: { x: 0, y: 0 } });
  expect(document.activeElement!.textContent).toBe('视图');
  // The browser makes a click of it.
  if (key === 'Enter') click('视图');
  else press(key);
  expect(document.activeElement!.textContent).toBe('列表');
  press('ArrowLeft');
  expect(document.activeElement!.textContent).toBe('视图');
});

it('stands on no entry for the mouse, also after Esc', () => {
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  // The mouse has to come after Esc here, since the last input decides where the menu starts.
  document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  zvContextmenu.show({ items: [entry('刷新')], position: { x: 0, y: 0 } });
  expect(document.activeElement!.className).toContain('zv-contextmenu');
});

it('lets the keys go on from the entry under the pointer', () => {
  const items = ['刷新', '粘贴', '分享'].map((name) => entry(name));
  zvContextmenu.show({ items, position: { x: 0, y: 0 } });
  const [, below] = document.querySelectorAll('.zv-menu-item');
  // Focuses the second entry through `followPointer`; ArrowDown then leads from index 1 to (1 + 1)
  // % 3 = 2, the third.
  below!.dispatchEvent(new MouseEvent('mousemove', { bubbles: true }));
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }),
  );
  expect(document.activeElement!.textContent).toBe('分享');
});

it('stays inside the window', () => {
  const size = { width: 1000, height: 800 };
  const items = Array.from({ length: 10 }, (_, index) => entry(String(index)));
  // Ten entries are 10 × 30 + 12 = 312 high. 900 + 180 passes 1000, so left is 1000 - 180 - 8 =
  // 812; 700 + 312 passes 800, so top is 800 - 312 - 20 = 468.
  expect(placeMenu(items, { x: 900, y: 700 }, size)).toMatchObject({ left: 812, top: 468 });
  expect(placeMenu(items, { x: 800, y: 100 }, size)).toMatchObject({ left: 800, top: 100 });
  const nested = [{ name: '视图', secItems: items }];
  // Two levels need 2 × 180 = 360: from 700 they reach 1060 and pass the edge, from 600 only 960.
  expect(placeMenu(nested, { x: 700, y: 0 }, size).reversed).toBe(true);
  expect(placeMenu(nested, { x: 600, y: 0 }, size).reversed).toBe(false);
});
