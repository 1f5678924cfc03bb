// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { h, nextTick, reactive, ref } from 'vue';
import type { EmailTag } from './emailTag';
import { zvEditSpan, zvForm, zvFormItem, zvInput } from '.';
import { isMailAddress } from './mailAddress';
import ZvEmail from './ZvEmail.vue';

// The labels of the domain take \w, so an underscore passes, but each must end in \w, so `ends-`
// fails. Without the m flag `$` matches at the very end alone, which is why a trailing newline is
// refused.
it.each([
  ['lin@example.org', true],
  ["o'neil.x+1@mail.ex-ample.org", true],
  ['a.b@under_score.local', true],
  ['abc', false],
  ['a..b@c.org', false],
  ['a@localhost', false],
  ['a@ends-.org', false],
  ['a@b.org\n', false],
  ['<a@b.org>', false],
])('%j is a mail address: %s', (text, isAddress) => {
  expect(isMailAddress(text)).toBe(isAddress);
});

/**
 * Mounts the field on a reactive array that the test keeps, so `shown` reads what the component
 * did to it. An address that is no mail address starts with the status `err`.
 */
function openField(...addresses: string[]) {
  const lists = reactive(
    addresses.map((email, idx): EmailTag => ({
      idx,
      email,
      status: isMailAddress(email) ? '' : 'err',
    })),
  );
  const view = mount(ZvEmail, { props: { lists }, attachTo: document.body });
  const field = view.get('textarea');
  return {
    view,
    field,
    shown: () => lists.map(({ email, status }) => (status ? `${email} ${status}` : email)),
    // Before the first event `emitted` gives undefined, which counts as no report.
    reports: () => view.emitted('deliverData')?.length ?? 0,
    async type(text: string, keyCode: number) {
      await field.setValue(text);
      // Built by hand because the caller needs `defaultPrevented` afterwards. Without
      // `cancelable`, preventDefault would do nothing and the answer would stay false. The cast is
      // there because the init type has no `keyCode`.
      const event = new KeyboardEvent('keydown', {
        keyCode,
        cancelable: true,
      } as KeyboardEventInit);
      field.element.dispatchEvent(event);
      await nextTick();
      return event.defaultPrevented;
    },
    click: (place: number) => view.findAll('[role=textbox]')[place]!.trigger('click'),
    async edit(place: number, text: string) {
      const span = view.findAll('[role=textbox]')[place]!;
      span.element.textContent = text;
      // Enter and the blur can both end an edit, so sending the two shows whether it is taken
      // twice.
      await span.trigger('keydown', { keyCode: 13 });
      await span.trigger('blur');
    },
  };
}

it('makes tags of what is typed, and none of an address that it has', async () => {
  const { type, field, shown, reports } = openField('a@b.org', 'a@b.org x');
  for (const keyCode of [186, 59, 13]) expect(await type(`${keyCode}@b.org`, keyCode)).toBe(true);
  // Trimmed, this equals the first tag: the key is still swallowed and the field emptied, but no
  // tag and no report follow. The same goes for an empty field, so the reports stay at three.
  expect(await type(' a@b.org ', 186)).toBe(true);
  expect(field.element.value).toBe('');
  expect(await type('', 186)).toBe(true);
  expect(reports()).toBe(3);
  // Two equal texts that are no address both stay, marked `err`, for the user to correct; the
  // empty one leaves nothing.
  for (const text of ['abc', 'abc', '']) {
    await field.setValue(text);
    await field.trigger('blur');
  }
  expect(shown().slice(2)).toEqual(['186@b.org', '59@b.org', '13@b.org', 'abc err', 'abc err']);
});

it('selects a tag, edits it at the next click, and lets go of it at a click elsewhere', async () => {
  const { click, shown, view } = openField('a@b.org', 'x');
  await click(0);
  await click(1);
  expect(shown()).toEqual(['a@b.org', 'x act']);
  await click(1);
  expect(shown()).toEqual(['a@b.org', 'x edit']);
  expect(document.activeElement).toBe(view.findAll('[role=textbox]')[1]!.element);
});

it.each([
  [' b@b.org ', ['b@b.org', 'x err']],
  ['abc', ['abc err', 'b@b.org', 'x err']],
  ['', ['b@b.org', 'x err']],
  ['<b>', ['<b> err', 'b@b.org', 'x err']],
])('takes the edit %j once', async (text, left) => {
  const { click, edit, shown, reports } = openField('a@b.org', 'b@b.org', 'x');
  await click(0);
  await click(0);
  await edit(0, text);
  expect(shown()).toEqual(left);
  expect(reports()).toBe(1);
});

it('gives a new tag a number of its own, also after others were removed', async () => {
  // One tag is left and its number is 2, so a number made from the length plus one would be 2
  // again, and the set would hold one entry.
  const lists: EmailTag[] = [{ idx: 2, email: 'c@b.org', status: '' }];
  const view = mount(ZvEmail, { props: { lists } });
  await view.get('textarea').setValue('d@b.org');
  await view.get('textarea').trigger('blur');
  expect(new Set(lists.map(({ idx }) => idx)).size).toBe(2);
});

it('turns pasted lines into tags at once, and keeps none of them in its field', async () => {
  const lists: EmailTag[] = [];
  const view = mount(ZvEmail, { props: { lists } });
  // No key or blur follows here: the line breaks in the value are enough. The second paste brings
  // a known address, adds nothing and still has to leave the field empty.
  for (const pasted of ['a@b.org, c@b.org\nd@b.org\n', 'a@b.org\n']) {
    await view.get('textarea').setValue(pasted);
    expect(lists.map(({ email }) => email)).toEqual(['a@b.org', 'c@b.org', 'd@b.org']);
    expect(view.get('textarea').element.value).toBe('');
  }
});

it('keeps what is being written in a span when its value changes outside', async () => {
  const span = mount(zvEditSpan, { props: { value: '<i>', canEdit: true } });
  expect(span.element.textContent).toBe('<i>');
  await span.trigger('focus');
  // The span has the focus, so `two` must not overwrite it. The blur then reports the text that
  // stood there, and from then on outside values show again.
  await span.setProps({ value: 'two' });
  expect(span.element.textContent).toBe('<i>');
  await span.trigger('blur');
  await span.setProps({ value: 'three' });
  expect([span.element.textContent, span.emitted('editInput')]).toEqual(['three', [['<i>']]]);
});

it('checks its fields and says what is wrong beside them', async () => {
  const model = reactive({ name: '', team: 'x' });
  const isShown = ref(true);
  const required = [{ message: '不能为空', accepts: Boolean }];
  const page = mount(() =>
    h(zvForm, { ref: 'form', model, rules: { name: required, team: required } }, () => [
      isShown.value &&
        h(zvFormItem, { prop: 'name', isInput: true, label: '名称' }, () =>
          h(zvInput, {
            modelValue: model.name,
            'onUpdate:modelValue': (text) => (model.name = text),
          }),
        ),
      h(zvFormItem, { prop: 'team' }),
    ]),
  );
  const form = page.getComponent(zvForm).vm;
  const answered = vi.fn();
  form.validate(answered);
  // The callback has its answer before anything is awaited; without a callback the same failure is
  // a promise rejected with false.
  expect(answered.mock.calls).toEqual([[false, { name: '', team: 'x' }]]);
  await expect(form.validate()).rejects.toBe(false);
  await flushPromises();
  expect(page.get('[role=alert]').text()).toBe('不能为空');

  await page.get('input').setValue('林');
  await page.get('input').trigger('blur');
  expect(page.find('[role=alert]').exists()).toBe(false);

  model.name = '';
  // The name is empty again, but its item leaves the page and takes its field out of the form, so
  // the rule for it no longer counts.
  isShown.value = false;
  await nextTick();
  await expect(form.validate()).resolves.toBe(true);
  const callback = vi.fn();
  mount(zvForm, { props: { model: {} } }).vm.validate(callback);
  mount(zvForm).vm.validate(callback);
  expect(callback.mock.calls).toEqual([[true]]);
});
