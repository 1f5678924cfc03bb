// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { inRefChild, traverseVC } from './componentTree';
import { vLazyLoad } from './lazyLoad';
import { vScrollBottom } from './scrollBottom';

const Row = { props: ['name'], emits: ['lazyload'], template: '<li :id="name"></li>' };
const List = {
  components: { Row },
  props: ['names'],
  template: `<ul>
    <p id="beside"></p>
    <Row v-for="name in names" :key="name" ref="rows" :name="name" @lazyload="$emit('seen', name)" />
  </ul>`,
};

it('visits each component ahead of those in it, also of those that came later', async () => {
  const page = mount({
    components: { List, Row },
    props: ['names'],
    template: `<div>
    <List :names="names" /><Row name="last" /></div>`,
  });
  await page.setProps({ names: ['a', 'b'] });
  const visited: string[] = [];
  traverseVC(page.vm, ({ $el }) => visited.push($el.id || $el.tagName));
  expect(visited).toEqual(['DIV', 'UL', 'a', 'b', 'last']);
});

it.each([
  ['a', true],
  ['b', true],
  ['beside', false],
])('tells for %s whether it lies in a component of that name: %s', (id, isInside) => {
  const list = mount(List, { props: { names: ['a', 'b'] } });
  expect(inRefChild(list.find(`#${id}`).element, ['other', 'rows'], list.vm)).toBe(isInside);
});

it('follows the scrolling of the area around until the element goes', async () => {
  const [scrolled, nearEnd] = [vi.fn(), vi.fn()];
  const page = mount(
    {
      components: { Row },
      directives: { lazyLoad: vLazyLoad, scrollBottom: vScrollBottom },
      props: ['shown'],
      setup: () => ({ scrolled, nearEnd }),
      template: `<div style="overflow-y: auto">
        <p v-if="shown" v-lazy-load="scrolled" v-scroll-bottom="nearEnd"><Row name="a" @lazyload="scrolled('a')" /></p>
      </div>`,
    },
    { props: { shown: true }, attachTo: document.body },
  );
  const area = Object.defineProperties(page.element, {
    clientHeight: { value: 100 },
    scrollHeight: { value: 1000 },
  });
  const scrollTo = async (top: number) => {
    area.scrollTop = top;
    area.dispatchEvent(new Event('scroll'));
    await new Promise(requestAnimationFrame);
  };
  await scrollTo(600);
  expect([scrolled.mock.calls, nearEnd.mock.calls.length]).toEqual([[[], ['a']], 0]);
  await scrollTo(601);
  await page.setProps({ shown: false });
  await scrollTo(900);
  expect([scrolled.mock.calls.length, nearEnd.mock.calls.length]).toEqual([4, 1]);
});
