// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { ZvTabs } from './index';

it('tells of each choice by click or arrow, also of the current tab, which leads back to its beginning', async () => {
  const tabs = mount(ZvTabs, {
    props: { modelValue: 'groups', tabs: { all: '全部图片', groups: '图片分组' } },
  });
  const [all, groups] = tabs.findAll('button');
  await groups!.trigger('click');
  await groups!.trigger('keydown', { key: 'ArrowRight' });
  await all!.trigger('keydown', { key: 'ArrowLeft' });
  // With two tabs both arrows wrap round: right from `groups`, the last, gives `all`, and left
  // from `all` gives `groups`. The first entry comes from the click on the current tab.
  expect(tabs.emitted('update:modelValue')).toEqual([['groups'], ['all'], ['groups']]);
});
