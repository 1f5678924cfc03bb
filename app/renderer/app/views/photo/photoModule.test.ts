// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { PicGroup } from '@protocol';
import { announce } from '@core/changes';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { driveSpace } from '@shared/spaces';
import './index';
import { photoModule } from './photoModule';
import { coverAddress } from './photoState';
import ZvPhotoGroup from './ZvPhotoGroup.vue';

/** The commands that the service has not answered yet, oldest first. */
let asked: { name: string; answer: (body: object) => void; refuse: (error: object) => void }[];

beforeEach(() => {
  // Answered commands stay in the list, so an index counts from the start of the test and
  // `findLast` finds the newest command of a name.
  asked = [];
  startTestWindow({
    'relq.invoke': ({ name }: { name: string }) =>
      new Promise((answer, refuse) => asked.push({ name, answer, refuse })),
    'sdk.disk.fetchLibFileList': () => new Promise(() => {}),
  });
  // Importing the index has registered the module already. Registering it again builds its state
  // anew, so no groups or category carry over from the test before.
  if (store.hasModule('photo')) store.unregisterModule('photo');
  if (!store.hasModule('nav'))
    store.registerModule('nav', { state: { curModAlias: 'disk' } } as never);
  store.registerModule('photo', photoModule);
});

const names = () => store.state.photo!.groupList.map(({ group_name }) => group_name);
/**
 * Ids follow the place: listOf('Rest', 'Sea') gives Rest id 1, that of the fixed group, and Sea id
 * 2.
 */
const listOf = (...groupNames: string[]): { groups: PicGroup[] } => ({
  groups: groupNames.map((group_name, place) => ({ group_id: place + 1, group_name })),
});

it('loses no new group to a listing that left before it was made', async () => {
  // The listing is asked[0] and the creation asked[1]. The creation is answered first, so the
  // listing's answer, which lacks Sea, is out of date by the time it comes.
  const early = store.dispatch('photo/switchTab', 'groupList');
  const made = store.dispatch('photo/submitGroup', 'Sea');
  asked[1]!.answer({ group_id: 2, group_name: 'Sea' });
  await made;
  asked[0]!.answer(listOf('Rest'));
  await early;
  // Rest is missing here because the late answer is dropped whole, not merged. A further listing,
  // asked[2], then brings both names.
  expect(names()).toEqual(['Sea']);
  asked[2]!.answer(listOf('Rest', 'Sea'));
  await vi.waitFor(() => expect(names()).toEqual(['Rest', 'Sea']));
});

it('leaves a group as it is when the service refuses its change, and shows what others have done', async () => {
  const listed = store.dispatch('photo/switchTab', 'groupList');
  asked[0]!.answer(listOf('Rest', 'Sea'));
  await listed;
  const group = store.state.photo!.groupList[1]!;
  const changes = [
    store.dispatch('photo/renameGroup', { group, dst_group_name: 'Rest' }),
    store.dispatch('photo/removeGroup', group),
  ];
  for (const change of ['LibModPicGroup', 'LibDeletePicGroup']) {
    // The changes need not go out at once or in this order, so each is awaited by its command name
    // before it is refused.
    const sent = await vi.waitUntil(() => asked.find(({ name }) => name === change));
    sent.refuse({ ret: 1, msg: '失败' });
  }
  // A refusal makes the action resolve to false instead of rejecting.
  expect(await Promise.all(changes)).toEqual([false, false]);
  expect(names()).toEqual(['Rest', 'Sea']);
  // The first listing has the same name but is already answered; only the newest one can still
  // bring Hill.
  asked.findLast(({ name }) => name === 'LibGetPicGroup')!.answer(listOf('Rest', 'Sea', 'Hill'));
  await vi.waitFor(() => expect(names()).toEqual(['Rest', 'Sea', 'Hill']));
});

it('follows the open group to its new name, and leaves it when another machine has deleted it', async () => {
  const listed = store.dispatch('photo/switchTab', 'groupList');
  asked[0]!.answer(listOf('Rest', 'Sea'));
  await listed;
  // The stub for the picture list never settles, so opening the group is started but not awaited.
  void store.dispatch('photo/openGroup', store.state.photo!.groupList[1]!);
  const comeBack = async (...groupNames: string[]) => {
    void store.dispatch('photo/catchUp');
    // This counts on `catchUp` asking for the groups before dispatch returns. Otherwise the newest
    // listing would be an older one, and answering that again does nothing.
    asked.findLast(({ name }) => name === 'LibGetPicGroup')!.answer(listOf(...groupNames));
    await vi.waitFor(() => expect(names()).toEqual(groupNames));
    const { cate, curGroup } = store.state.photo!;
    return [cate, curGroup?.group_name];
  };
  // Ocean has id 2, as Sea had, so the open group is recognised by its id and takes the new name.
  expect(await comeBack('Rest', 'Ocean')).toEqual(['group', 'Ocean']);
  // With id 2 gone the view falls back to the tiles, while `curGroup` still holds the name last
  // known.
  expect(await comeBack('Rest')).toEqual(['groupList', 'Ocean']);
});

it('keeps the groups that are there when they could not be listed anew', async () => {
  const listed = store.dispatch('photo/switchTab', 'groupList');
  asked[0]!.answer(listOf('Rest', 'Sea'));
  await listed;
  const refuseNext = (action: 'catchUp' | 'refresh') => {
    const listing = store.dispatch(`photo/${action}`);
    asked.at(-1)!.refuse({ ret: 1, msg: '失败' });
    return listing;
  };
  // `catchUp` runs without the user asking, so its failure leaves the tiles and is not shown.
  // `refresh` empties the list before it asks, so no tiles are left to keep and the failure stands
  // in their place.
  await refuseNext('catchUp');
  expect([names(), store.getters['photo/failure']]).toEqual([['Rest', 'Sea'], undefined]);
  await refuseNext('refresh');
  expect(store.getters['photo/failure']).toEqual({ ret: 1, msg: '失败' });
});

it('shows no cover any more that has gone into the safebox', async () => {
  const listed = store.dispatch('photo/switchTab', 'groupList');
  const address = 'http://service/thumb?x';
  const ext_info = { https_url: address, thumb_url: address };
  asked[0]!.answer({ groups: [{ group_id: 1, file_item: { filename: 'a.png', ext_info } }] });
  await listed;
  const [group] = store.state.photo!.groupList;
  expect(coverAddress(group!, 64)).toContain(address);
  // The announcement has to reach `forgetCovers`, which clears `file_item` on the groups in the
  // state. `group` is one of those, so its address turns empty without a new listing.
  announce({ space: driveSpace, sealed: true });
  expect(coverAddress(group!, 64)).toBe('');
});

function showTiles() {
  store.registerModule('layout', { state: { itemWidth: 144 } } as never);
  // Only elements in the document can take the focus, so the tiles are mounted on the body.
  const tiles = mount(ZvPhotoGroup, { global: { plugins: [store] }, attachTo: document.body });
  // `beforeEach` renews only the photo module; what is set up here has to be taken down by the
  // test that used it.
  onTestFinished(() => {
    tiles.unmount();
    store.unregisterModule('layout');
  });
  return tiles;
}

it('gives the keyboard to a new group, unless its maker has gone on to write elsewhere', async () => {
  const tiles = showTiles();
  const search = document.body.appendChild(document.createElement('input'));
  onTestFinished(() => search.remove());
  const make = async (group_name: string, goOn = () => {}) => {
    await tiles.get('button').trigger('click');
    await tiles.get('input').setValue(group_name);
    await tiles.get('input').trigger('keydown', { key: 'Enter' });
    // Runs between Enter and the answer, which is the time in which the user may move to another
    // field.
    goOn();
    // One command sent gives id 2, so the id is never the fixed group's 1, and it grows with the
    // list of commands.
    asked.at(-1)!.answer({ group_id: asked.length + 1, group_name });
    await flushPromises();
    return document.activeElement;
  };
  expect((await make('Sea'))?.textContent).toContain('Sea');
  expect(await make('Hill', () => search.focus())).toBe(search);
});

it('leaves a name in its field when the group before it has been made or refused', async () => {
  const tiles = showTiles();
  const field = () => tiles.get<HTMLInputElement>('input');
  // The first round ends with the group made, the second with it refused.
  for (const group_name of ['Sea', 'Hill']) {
    await tiles.get('button').trigger('click');
    await field().setValue(group_name);
    await field().trigger('keydown', { key: 'Enter' });
    // Enter has sent the name already, so leaving the field must not send it again.
    field().element.blur();
    await tiles.get('button').trigger('click');
    await field().setValue('seco');
    const { answer, refuse } = asked.findLast(({ name }) => name === 'LibCreatePicGroup')!;
    if (group_name === 'Sea') answer({ group_id: 9, group_name });
    else refuse({ ret: 1, msg: '失败' });
    await flushPromises();
    expect([field().element.value, document.activeElement]).toEqual(['seco', field().element]);
  }
  // One creation for each round: neither the blur after Enter nor the half-typed name has sent
  // another.
  expect(asked.filter(({ name }) => name === 'LibCreatePicGroup')).toHaveLength(2);
});

it('keeps a group that another machine deletes while its name is typed, but no longer', async () => {
  const listed = store.dispatch('photo/switchTab', 'groupList');
  asked[0]!.answer(listOf('Rest', 'Sea', 'Hill'));
  await listed;
  const tiles = showTiles();
  await tiles.findAll('button')[2]!.trigger('keydown', { key: 'F2' });
  // The element is kept to compare it later: a field that was built anew would have lost the
  // keyboard and the typed text.
  const field = tiles.get('input').element;
  void store.dispatch('photo/catchUp');
  asked
    .findLast(({ name }) => name === 'LibGetPicGroup')!
    .answer({ groups: [{ group_id: 1, group_name: 'Rest' }] });
  await flushPromises();
  const shown = () => tiles.findAll('[data-group]').map((tile) => tile.attributes('title'));
  // The tile under its field carries no `data-group`, so only Rest is found, although the field of
  // the deleted group is still there.
  expect([shown(), document.activeElement === field]).toEqual([['Rest'], true]);
  // Ending the edit takes away the last reason to keep the group, so the field goes and no tile
  // comes back for it.
  await tiles.get('input').trigger('keydown', { key: 'Escape' });
  expect([shown(), tiles.find('input').exists()]).toEqual([['Rest'], false]);
});
