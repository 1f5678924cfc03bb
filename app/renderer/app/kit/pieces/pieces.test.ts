// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { startTestWindow } from '@core/testWindow';
import { FileNode } from '@shared/model/fileNode';
import '@shared/gestures';
import { keywordHighlighter } from './keywordHighlighter';
import { pagerRow } from './pagerRow';
import ZvBreadcrumb from './ZvBreadcrumb.vue';
import ZvSearchBar from './ZvSearchBar.vue';

describe('keyword marks', () => {
  // Square brackets serve as the marks because escaping leaves them alone. For 'aa' in 'xaaay' the
  // matches are 1 to 3 and 2 to 4; the second overlaps, so it only lengthens the open mark by one
  // letter. In 'a & camp' the search runs before the escaping, so the 'amp' of the entity stays
  // unmarked.
  it.each([
    ['Banana', 'a', 'B[a]n[a]n[a]'],
    ['xABab', 'ab', 'x[ABab]'],
    ['a.b a+b', 'a.b', '[a.b] a+b'],
    ['<b>&amp;</b>', 'b', '&lt;[b]&gt;&amp;amp;&lt;/[b]&gt;'],
    ['<i>', '', '&lt;i&gt;'],
    ['xaaay', 'aa', 'x[aaa]y'],
    ['a & camp', 'amp', 'a &amp; c[amp]'],
    ['photo\u202egpj.exe', 'photo', '[photo]\ufffdgpj.exe'],
  ])('%s, %s', (content, keyword, marked) => {
    expect(keywordHighlighter({ content, keyword, wrapBegin: '[', wrapEnd: ']' })).toBe(marked);
  });
});

// At page 3 of 6 the start is near enough for 2 to 4 without a gap before them. Page 4 of 6 has
// its gap in front instead, as 4 + 2 is not below 6. Page 4 of 7 meets both conditions and gets
// its neighbours, 3 to 5.
it.each([
  [2, 1, '2'],
  [5, 3, '2 3 4'],
  [6, 3, '2 3 4 ...'],
  [6, 4, '... 3 4 5'],
  [7, 4, '... 3 4 5 ...'],
  [10, 10, '... 7 8 9'],
])('page buttons between the first and the last of %i pages at %i', (count, current, row) => {
  const { pagers, showPrevMore, showNextMore } = pagerRow(count, current);
  // `filter(Boolean)` drops the `false` of a gap that isn't shown. No page number is lost by it,
  // since these begin at 2.
  const middle = [showPrevMore && '...', ...pagers, showNextMore && '...'].filter(Boolean);
  expect(middle.join(' ')).toBe(count === 2 ? '' : row);
});

// Four levels still fit whole. From the fifth on, '...' replaces all but the last four, and the
// root is shown by `rootName` instead of the folder's own name.
it.each([
  [0, ['全部']],
  [4, ['全部', 'L1', 'L2', 'L3', 'L4']],
  [5, ['全部', '...', 'L2', 'L3', 'L4', 'L5']],
  [8, ['全部', '...', 'L5', 'L6', 'L7', 'L8']],
])('path of a folder %i levels down', (levels, entries) => {
  let curNode = new FileNode({ dir_key: 'root', dir_name: 'root' });
  for (let level = 1; level <= levels; level += 1) {
    const child = new FileNode({ dir_key: `L${level}`, dir_name: `L${level}` });
    curNode.addNode(child);
    curNode = child;
  }
  // The component gets only the deepest folder, so the levels above it come from the parents that
  // `addNode` has linked.
  const path = mount(ZvBreadcrumb, { props: { rootName: '全部', curNode } });
  expect(path.findAll('button, span.zv-breadcrumb-collapsed').map((each) => each.text())).toEqual(
    entries,
  );
});

it('keeps the path in its place while something is dragged', async () => {
  const curNode = new FileNode({ dir_key: 'a', dir_name: 'a' });
  new FileNode({ dir_key: 'root', dir_name: 'root' }).addNode(curNode);
  const path = mount(ZvBreadcrumb, { props: { rootName: '全部', curNode } });
  window.dispatchEvent(new Event('dragenter'));
  curNode.setName('longer');
  await nextTick();
  // A tick is enough for an ordinary change to be drawn, so the old name here shows that the drag
  // holds it back.
  expect(path.text()).toBe('全部a');
  window.dispatchEvent(new Event('drop'));
  await vi.waitFor(() => expect(path.text()).toBe('全部longer'));
});

describe('search history', () => {
  const signIn = (uin: string) => startTestWindow({ loginInfo: { uin } });

  beforeEach(() => {
    localStorage.clear();
    signIn('1');
  });

  async function openBar(name = 'team') {
    // An element takes the focus only while it is in the document, hence `attachTo`.
    const bar = mount(ZvSearchBar, { props: { name }, attachTo: document.body });
    const field = bar.get('input');
    const search = async (keyword: string) => {
      field.element.focus();
      await field.setValue(keyword);
      await field.trigger('keydown', { key: 'Enter' });
    };
    const entries = async () => {
      field.element.focus();
      // `focus()` raises no event on a field that already has the focus, so one is sent by hand to
      // open the list.
      await field.trigger('focus');
      return bar.findAll('.zv-search-bar-history .zv-menu-item').map((each) => each.text());
    };
    return { bar, search, entries };
  }

  it('keeps a keyword whole, the last one first, by the name of the bar', async () => {
    const { bar, search, entries } = await openBar();
    // The first keyword contains both the separator and the escape character of the stored text.
    // The repeated 'c' is listed once, and the empty search is emitted but not remembered.
    for (const keyword of ['a|b\\', 'c', 'c', '']) await search(keyword);
    expect(document.activeElement).toBe(bar.get('input').element);
    expect(await entries()).toEqual(['c', 'a|b\\']);
    expect(bar.emitted('search')).toContainEqual(['']);
    expect(await (await openBar()).entries()).toEqual(['c', 'a|b\\']);
    expect(await (await openBar('other')).entries()).toEqual([]);
    signIn('2');
    expect(await (await openBar()).entries()).toEqual([]);
  });

  it('forgets one keyword for a double click on its cross', async () => {
    const { bar, search, entries } = await openBar();
    for (const keyword of ['a', 'b', 'c']) await search(keyword);
    await entries();
    for (const detail of [1, 2]) {
      // The button is looked up again for the second click: after the redraw the first cross
      // belongs to 'b', which must survive the click with `detail` 2.
      const { element } = bar.get('.zv-search-bar-history .zv-menu-item button');
      for (const type of ['mousedown', 'click']) {
        element.dispatchEvent(new MouseEvent(type, { detail, bubbles: true, cancelable: true }));
      }
      await nextTick();
    }
    expect(await entries()).toEqual(['b', 'a']);
  });

  it('stays cleared when the box still holds a keyword', async () => {
    const { bar, search, entries } = await openBar();
    await search('a');
    await entries();
    await bar.get('.zv-menu-heading button').trigger('click');
    bar.get('input').element.blur();
    expect(await entries()).toEqual([]);
    // A new bar reads the storage, so this also shows that leaving the field didn't save 'a'
    // again.
    expect(await (await openBar()).entries()).toEqual([]);
  });
});
