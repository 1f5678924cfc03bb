// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import { watchClipboard } from '@shared/base/testClipboard';
import { FileNode } from '@shared/model/fileNode';
import { ShareDirNode } from '@shared/model/shareDirNode';
import { zvToast } from '@shared/ui';
import { useLinkPassword } from './linkPassword';
import { receiversOf, withoutReceiver, withPicked } from './receivers';
import { randomPassword } from './sharePassword';
import { shareTexts } from './shareTexts';
import ZvShareDialog from './ZvShareDialog.vue';

/**
 * What was carried out, in order: 'add', 'remove', the new password itself for a change, or the
 * content of a mail. A refused request leaves no entry.
 */
let sent: string[];
/**
 * The texts of ok and error toasts, mixed in one list in the order they came.
 */
let said: unknown[];
let isRemovalRefused: boolean;
/**
 * Only the adding of a first password waits for this. A rejected promise refuses it before
 * anything is held.
 */
let slowness: Promise<void> | undefined;
/** What the service has; the answers to changes of it can be lost. */
let held: string;
let isAnswerLost: boolean;

beforeEach(() => {
  [sent, said, isRemovalRefused, slowness] = [[], [], false, undefined];
  [held, isAnswerLost] = ['', false];
  // The change is stored and listed before the throw, so a lost answer leaves the service with the
  // new password while the caller sees a failure.
  const hold = (password: string, request: string) => {
    held = password;
    sent.push(request);
    if (isAnswerLost) throw { ret: -1, msg: 'lost' };
  };
  const disk = {
    addSharePassword: async ({ share_pwd }: { share_pwd: string }) => {
      await slowness;
      hold(share_pwd, 'add');
    },
    modifySharePassword: async (data: { share_new_pwd: string }) =>
      hold(data.share_new_pwd, data.share_new_pwd),
    deleteSharePassword: async () => {
      if (isRemovalRefused) throw { ret: 1, msg: 'refused' };
      hold('', 'remove');
    },
  };
  startTestWindow({
    'sdk.inSpace': () => ({ disk }),
    'relq.invoke': async ({ data }: { data: { content?: string } }) => {
      // Only a mail has content. Any request is answered with the held password and without
      // need_pwd, so opening the link again tells what the service really has and asks the user
      // nothing.
      if (data.content) sent.push(data.content);
      return { pwd: held };
    },
  });
  for (const kind of ['ok', 'error'] as const) {
    vi.spyOn(zvToast, kind).mockImplementation((text) => void said.push(text));
  }
});
afterEach(() => vi.restoreAllMocks());

/**
 * Starts from a link that already has a random password, so that the typed text is a change or a
 * removal. `drawn` is that first password.
 */
async function typeAndLeave(text: string) {
  const password = useLinkPassword('key', () => {});
  password.add();
  await flushPromises();
  const drawn = password.pwd.value;
  password.pwd.value = text;
  // Enter, and then leaving the field before the answer.
  password.commit();
  // The second commit finds 'abc123' already expected and sends nothing. 'abc' is committed once
  // only, as each refusal brings another toast.
  if (text.length === 6) password.commit();
  await flushPromises();
  return { drawn, shown: password.pwd.value };
}

// Each row has the typed text, the requests and the toasts. The leading 'add' comes from the
// random password, and only a change from one password to another is confirmed with a toast.
it.each([
  ['abc123', ['add', 'abc123'], ['修改成功']],
  ['abc', ['add'], ['请输入6位数字或字母']],
  ['', ['add', 'remove'], []],
])('commits the password "%s" once', async (text, requests, toasts) => {
  expect((await typeAndLeave(text)).shown).toBe(text);
  expect([sent, said]).toEqual([requests, toasts]);
});

it('lets nobody copy the link while the field shows a password that does not hold', async () => {
  const password = useLinkPassword('key', () => {});
  password.add();
  // No flush is needed before this: settle itself waits for the password that add has sent off.
  expect(await password.settle()).toBe(true);
  password.pwd.value = 'abc';
  expect([await password.settle(), said]).toEqual([false, ['请输入6位数字或字母']]);
  password.pwd.value = 'abc123';
  password.commit();
  expect([await password.settle(), sent]).toEqual([true, ['add', 'abc123']]);
});

it('refuses a short password before the dialog closes, and closes with the one that holds', async () => {
  const fileNodes = [new FileNode({ file_id: 'a', filename: 'a.txt' })];
  const dialog = mount(ZvShareDialog, { props: { fileNodes, shareInfo: { share_key: 'key' } } });
  await dialog.get('.share-lock button').trigger('click');
  await flushPromises();
  const field = dialog.get<HTMLInputElement>('[aria-label="访问密码"]');
  const drawn = field.element.value;
  await field.setValue('abc');
  // The first Escape meets 'abc': it brings the toast, keeps the dialog open and puts the drawn
  // password back into the field. The second one therefore finds a valid field and closes.
  await field.trigger('keydown', { key: 'Escape' });
  expect([said, dialog.emitted('close')]).toEqual([['请输入6位数字或字母'], undefined]);
  await field.trigger('keydown', { key: 'Escape' });
  expect([field.element.value, dialog.emitted('close')]).toEqual([drawn, [[]]]);
});

it('shows again the password that is on its way, or what holds once that was refused', async () => {
  const password = useLinkPassword('key', () => {});
  password.add();
  await flushPromises();
  // 'x' can't be a password, so mayClose refuses and fills the field with the password expected to
  // hold. The returned value thus shows what is expected at that moment.
  const shownAfterMistake = () => {
    password.pwd.value = 'x';
    expect(password.mayClose()).toBe(false);
    return password.pwd.value;
  };
  password.pwd.value = 'abc123';
  password.commit();
  expect(shownAfterMistake()).toBe('abc123');
  await flushPromises();
  isRemovalRefused = true;
  password.remove();
  // The removal is still on its way here, so none is expected. Once it is refused, the expectation
  // falls back to 'abc123', the last password that was taken.
  expect(shownAfterMistake()).toBe('');
  await flushPromises();
  expect(shownAfterMistake()).toBe('abc123');
});

it('passes no link on without the password that it could not be given', async () => {
  const password = useLinkPassword('key', () => {});
  slowness = Promise.reject({ ret: 1, msg: 'refused' });
  password.add();
  expect([await password.settle(), said]).toEqual([false, ['refused']]);
  // The refused password has left the field by now. Nothing is shown and nothing is held, so the
  // link may go out without a password.
  expect(await password.settle()).toBe(true);
});

it.each<[string, (password: ReturnType<typeof useLinkPassword>) => void]>([
  ['its first password', ({ add }) => add()],
  [
    'another password',
    ({ pwd, commit }) => {
      pwd.value = 'abc123';
      commit();
    },
  ],
  ['none any more', ({ remove }) => remove()],
])('shows what the link has after the answer was lost that gave it %s', async (name, change) => {
  const password = useLinkPassword('key', () => {});
  // The first row needs a link without a password, as its own add is the one whose answer is lost.
  // The other rows need a password to change or remove.
  if (name !== 'its first password') password.add();
  await flushPromises();
  isAnswerLost = true;
  change(password);
  expect([await password.settle(), said]).toEqual([false, ['lost']]);
  isAnswerLost = false;
  // After a failure the link is read again before any other work. That brings oriPwd, and with it
  // the field, in line with what the service holds.
  expect(await password.settle()).toBe(true);
  expect([password.pwd.value, password.oriPwd.value]).toEqual([held, held]);
});

// The first two addresses lead back to the user's own machine, so friends can't open them. In this
// test `said` is the expected hint and hides the list of toasts.
it.each([
  ['http://zyvo.localhost:21080/s/a', '运行 npm run manage network on'],
  ['http://127.0.0.1:21080/s/a', '运行 npm run manage network on'],
  ['http://192.168.1.20:21080/s/a', '复制链接发送给好友即可邀请'],
])('says what it takes that friends can open %s', (raw_url, said) => {
  const group = new ShareDirNode({ dir_item: { dir_name: 'a' } });
  const dialog = mount(ZvShareDialog, { props: { fileNodes: [group], shareInfo: { raw_url } } });
  const hints = ['复制链接发送给好友即可邀请', '运行 npm run manage network on'];
  // White space is folded because the hint may be broken over lines in the markup. Filtering both
  // hints also proves that the other one is absent.
  expect(hints.filter((hint) => dialog.text().replace(/\s+/g, ' ').includes(hint))).toEqual([said]);
});

it('shows the last choice at once, gives the link that and copies it so, whatever is still on its way', async () => {
  const copied = watchClipboard();
  const fileNodes = [new FileNode({ file_id: 'a', filename: 'a.txt' })];
  const shareInfo = { share_key: 'key', raw_url: 'http://link' };
  const dialog = mount(ZvShareDialog, { props: { fileNodes, shareInfo } });
  // Looked up anew each time, since the field goes away with the password and comes back as
  // another element.
  const field = () => dialog.find<HTMLInputElement>('[aria-label="访问密码"]');
  const press = (name: string) =>
    dialog
      .findAll('button')
      .find((each) => each.text() === name)!
      .trigger('click');
  async function type(text: string) {
    await field().setValue(text);
    await field().trigger('keydown', { key: 'Enter' });
  }

  await press('添加访问密码');
  const first = field().element.value;
  // The removal is wished before the add has been answered. The field is gone at once, yet both
  // requests still reach the service, in that order.
  await press('取消加密');
  expect(field().exists()).toBe(false);
  await flushPromises();
  expect([sent, held]).toEqual([['add', 'remove'], '']);

  await press('添加访问密码');
  await type('abc123');
  // Five more wishes follow this press before anything is flushed. The copy waits for them all, so
  // the clipboard gets one text, with the last password.
  await press('复制');
  await press('取消加密');
  await press('添加访问密码');
  await type(first);
  await type('abc123');
  await type(first);
  await flushPromises();
  expect([held, field().element.value]).toEqual([first, first]);
  expect(copied).toEqual([`链接：http://link 密码：${first}`]);
});

it('keeps the field that the user has emptied when its first password is refused', async () => {
  const password = useLinkPassword('key', () => {});
  slowness = Promise.reject({ ret: 1, msg: 'refused' });
  password.add();
  // Emptied while the first password is on its way. The refusal finds something other than the
  // refused password in the field and leaves it alone, until commit sees that no password is
  // wanted and hides the field.
  password.pwd.value = '';
  await flushPromises();
  expect(password.hasField.value).toBe(true);
  password.commit();
  expect(password.hasField.value).toBe(false);
});

it('copies the last choice although the one before it was refused', async () => {
  const password = useLinkPassword('key', () => {});
  password.add();
  await flushPromises();
  isRemovalRefused = true;
  password.remove();
  // settle is already waiting when 'abc123' is committed below. The removal fails first, but the
  // later success clears that failure, so the answer is true.
  const isSettled = password.settle();
  password.pwd.value = 'abc123';
  password.commit();
  expect([await isSettled, held]).toEqual([true, 'abc123']);
});

it('takes an emptied password away only when the user leaves the field, not when the window is left', async () => {
  const fileNodes = [new FileNode({ file_id: 'a', filename: 'a.txt' })];
  const shareInfo = { share_key: 'key' };
  // Focus works only for elements in the document, hence attachTo.
  const dialog = mount(ZvShareDialog, { props: { fileNodes, shareInfo }, attachTo: document.body });
  const add = dialog.get<HTMLElement>('.share-lock button');
  add.element.focus();
  await add.trigger('click');
  await flushPromises();
  const field = dialog.get<HTMLInputElement>('[aria-label="访问密码"]');
  await field.setValue('');
  const leave = async () => {
    await field.trigger('blur');
    // Lets a timer turn pass, so that work put off until after the blur event has run before the
    // requests are checked.
    await new Promise((resolve) => setTimeout(resolve));
    await flushPromises();
  };
  expect(document.activeElement === field.element).toBe(true);
  // Blur without a new active element is what happens when the whole window loses focus: the field
  // stays the active element and the password stays, too.
  await leave();
  expect(sent).toEqual(['add']);
  dialog.get<HTMLElement>('[aria-label="收件人"]').element.focus();
  await leave();
  expect([sent, document.activeElement?.getAttribute('aria-label')]).toEqual([
    ['add', 'remove'],
    '收件人',
  ]);
  // Takes the dialog out of document.body again, where the tests after this one would find it.
  dialog.unmount();
});

it('gives the link the password that is typed after the answer to its removal was lost', async () => {
  const password = useLinkPassword('key', () => {});
  password.add();
  await flushPromises();
  isAnswerLost = true;
  // The service has removed the password, but the caller still believes in the old one.
  password.remove();
  await flushPromises();
  isAnswerLost = false;
  password.pwd.value = 'abc';
  expect([await password.settle(), password.pwd.value]).toEqual([false, 'abc']);
  // This wish first reads the link again and learns that there is no password, so it adds one
  // instead of changing one that is gone.
  password.pwd.value = 'abc123';
  password.commit();
  expect([await password.settle(), held]).toEqual([true, 'abc123']);
});

it('copies the link with its password, also when the dialog is closed before the answer', async () => {
  const copied = watchClipboard();
  const fileNodes = [new FileNode({ file_id: 'a', filename: 'a.txt' })];
  const shareInfo = { share_key: 'key', raw_url: 'http://link' };
  const dialog = mount(ZvShareDialog, { props: { fileNodes, shareInfo } });
  // Both clicks come in the same turn, without waiting for a render or an answer, and the dialog
  // is unmounted right after.
  for (const name of ['添加访问密码', '复制']) {
    dialog
      .findAll('button')
      .find((each) => each.text() === name)!
      .element.click();
  }
  dialog.unmount();
  await flushPromises();
  expect(copied).toEqual([expect.stringMatching(/http:\/\/link.*密码：\w{6}$/)]);
});

it('mails the link with the password that is on its way, in the words of the user', async () => {
  const fileNodes = [new FileNode({ file_id: 'a', filename: 'a.txt' })];
  const shareInfo = { share_key: 'key', raw_url: 'http://link' };
  const dialog = mount(ZvShareDialog, { props: { fileNodes, shareInfo } });
  async function press(...names: string[]) {
    for (const name of names) {
      dialog
        .findAll('button')
        .find((each) => each.text() === name)!
        .element.click();
    }
    await flushPromises();
  }
  await dialog.get('[aria-label="收件人"]').setValue('a@b.org');
  // The second press on send comes while the same mail is still under way and joins it, so one
  // mail is listed.
  await press('添加访问密码', '发送', '发送');
  expect(sent).toEqual(['add', expect.stringMatching(/http:\/\/link.*密码：\w{6}$/)]);

  await press('取消加密');
  void press('添加访问密码');
  // Typed while the new password is on its way. When it is taken, the bare address within the
  // user's text becomes the full link text, and the words around it stay.
  await dialog.get('textarea').setValue('Look: http://link');
  await flushPromises();
  expect(dialog.get('textarea').element.value).toMatch(/^Look: 链接：http:\/\/link 密码：\w{6}$/);
  // The two blanks stand in place of the earlier entries, and slice(2) drops them below.
  sent = ['', ''];

  await dialog.get('textarea').setValue(`For you: ${dialog.get('a').text()}`);
  // The password isn't committed by hand: sending does that first, and the mail carries the new
  // one.
  await dialog.get('[aria-label="访问密码"]').setValue('abc123');
  await press('发送');
  // Mails are compared without their link and remembered for 1000 ms after sending, so this press
  // sends nothing although the password in the text has changed.
  await press('发送');
  expect(sent.slice(2)).toEqual(['abc123', 'For you: 链接：http://link 密码：abc123']);
});

it('shows the password again when it could not be removed', async () => {
  isRemovalRefused = true;
  // Leaving the emptied field asks for a removal; its refusal brings the drawn password back.
  const { drawn, shown } = await typeAndLeave('');
  expect([shown, said]).toEqual([drawn, ['refused']]);
});

it('draws again when a password is made of digits only', () => {
  // The signs are 32 and start with 2 to 9. The first draw gives '234567', as 37 % 32 is 5, and is
  // thrown away; in the second, 255 % 32 is 31, the last sign, z.
  const draws = [Uint8Array.of(0, 1, 2, 3, 4, 37), Uint8Array.of(0, 8, 19, 21, 31, 255)];
  vi.spyOn(crypto, 'getRandomValues').mockImplementation(() => draws.shift()!);
  expect(randomPassword()).toBe('2ampzz');
});

// One part that is no address spoils the whole field, and duplicates count once. A quoted address
// before one in angle brackets is only a name, but an unquoted one there counts as a receiver.
it.each([
  ['a.b@c-d.org;;E@f.CN;', ['a.b@c-d.org', 'E@f.CN']],
  ['', undefined],
  [';', undefined],
  ['a@b.org, wang@example.edu.cn；c@d.org', ['a@b.org', 'wang@example.edu.cn', 'c@d.org']],
  ['a@b.org;a@mail', undefined],
  ['a..b@c.org', undefined],
  ['Anna <a@b.org>, "Berg, Ben" <b@c.org> Cem <c@d.org>', ['a@b.org', 'b@c.org', 'c@d.org']],
  ['"a@b.org","b@c.org"', ['a@b.org', 'b@c.org']],
  ['"old@b.org" <a@b.org>, "old@c.org"<b@c.org>', ['a@b.org', 'b@c.org']],
  ['a@b.org;b@c.org;a@b.org', ['a@b.org', 'b@c.org']],
  ['a@b.org  <b@c.org>, c@d.org <c@d.org>', ['a@b.org', 'b@c.org', 'c@d.org']],
])('reads the receivers "%s"', (field, receivers) => {
  expect(receiversOf(field)).toEqual(receivers);
});

it('puts a picked address in the place of what was typed, once', () => {
  expect(withPicked('a@b.org;wa', 'wang@b.org')).toBe('a@b.org;wang@b.org;');
  // The typed 'a' is dropped first; the picked address is already there and isn't added again.
  expect(withPicked('a@b.org;a', 'a@b.org')).toBe('a@b.org;');
  expect(withPicked('a@b.org;b@c.org;a@b.org', 'c@d.org')).toBe('a@b.org;b@c.org;c@d.org;');
  // Every occurrence is taken out, so nothing is left of a name that repeats its address.
  expect(withoutReceiver('a@b.org <a@b.org>', 'a@b.org')).toBe('');
});

it('names several items in the mail and on the pages that pass a link on', () => {
  const nodes = ['a&b', 'c', 'd'].map((filename) => new FileNode({ file_id: filename, filename }));
  const texts = shareTexts(nodes);
  expect(texts.subject).toBe('【Zyvo分享】“a&b”等3个文件');
  expect(texts.mailText('link')).toBe('我通过Zyvo分享了“a&b”等3个文件，link');
  // Parsing the query proves the encoding: a bare & in the name would end the description after
  // 'a'.
  const query = new URLSearchParams(texts.keshShareText('link'));
  expect(query.get('desc')).toBe('我通过Zyvo给您分享：a&b等3个文件');
});
