// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { DirItem, ShareDirAllListMsgReq } from '@protocol';
import { resultCodes, resultText, type RefusalCode } from '@protocol/resultCodes';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { kitPlugin } from '@kit/plugin';
import { FileNode } from '@shared/model/fileNode';
import type { ShareDirNode } from '@shared/model/shareDirNode';
import { spaceOf } from '@shared/spaces';
import { asWish } from '@shared/requests/asked';
import { dialogsPlugin, zvConfirm, zvToast } from '@shared/ui';
import { sharedirModule } from './sharedirModule';
import ZvSharedir from './ZvSharedir.vue';

/**
 * A group as the service lists it, with the uin of its creator. Its key serves as its name too.
 */
const group = (key: string, uin: number) => ({
  dir_item: { dir_key: key, dir_name: key },
  create_user: { uin },
});
/**
 * The owner that requests into a group have to carry: the group's key and its creator's uin.
 */
const ownerOf = (key: string, uin: number) => ({
  share_root_dir_key: key,
  share_root_dir_uin: uin,
});

/**
 * What the stubbed service holds at the moment. Tests change it to play what others do meanwhile.
 */
let groups: ReturnType<typeof group>[];
/**
 * The folder listings that were answered, in their order, so the last one shows what was asked for
 * most recently.
 */
let pages: ShareDirAllListMsgReq[];
let created: number;
let path: DirItem[];
let parted: Promise<object>;
let refusal: RefusalCode | undefined;

/** Every folder holds one folder, whose key is its own with "/sub" behind it. */
function answer(name: string, data: ShareDirAllListMsgReq) {
  if (name === 'ShareDirDirList') return { dir_list: groups };
  if (name === 'ShareDirDirCreate') return { dir: group(`new ${(created += 1)}`, 7) };
  if (name === 'LibDirPathGet') return { items: path };
  if (name === 'ShareDirDirLeave') return parted;
  // Names that get this far count as listings of a folder. A refusal comes before the push, so
  // refused requests leave no trace in pages.
  if (refusal) return Promise.reject({ ret: refusal, msg: resultText(refusal) });
  pages.push(data);
  const dir_key = `${data.disk_dir_batch_list_msg_req!.dir_list![0]!.dir_key}/sub`;
  return {
    disk_dir_batch_list_msg_rsp: { dir_list: [{ dir_list: [{ dir_key }], finish_flag: true }] },
  };
}

// Registered once for all tests here, so the state lives on between them and beforeEach has to
// clear it.
store.registerModule('sharedir', sharedirModule);
const nav = { state: { curModAlias: 'sharedir' }, mutations: { 'nav/modVisited'() {} } };
store.registerModule('nav', nav as never);
store.registerModule('control', { state: { searching: false } } as never);
beforeEach(async () => {
  [pages, created, path, refusal] = [[], 0, [], undefined];
  groups = [group('trip', 7), group('work', 8)];
  startTestWindow({
    'relq.invoke': ({ name, data }: { name: string; data: object }) =>
      Promise.resolve(answer(name, data)),
    'sdk.disk.fetchDirPath': () => Promise.resolve({ items: path }),
    'sdk.user.fetchUserConfig': () => Promise.resolve({}),
  });
  // Going back comes first, while the group of the previous test is still there to be left.
  // Emptying the root then makes the load below build new nodes for trip and work.
  await store.dispatch('sharedir/returnRoot');
  state().rootNode.removeAll();
  await store.dispatch('sharedir/loadShareDirList');
});

const state = () => store.state.sharedir!;
const open = (key: string) => store.dispatch('sharedir/openDirByKey', key);

it('opens a folder of another group with that group and its owner', async () => {
  await open('work');
  await open('trip');
  // Taken while trip is open but asked about after work/sub has been opened. Its owner must still
  // be that of trip, uin 7, though the group opened last has uin 8.
  const item = state().curNode.getKidNodes()[0];
  // Found without a request for its path, because the node of work kept its folder from the first
  // visit.
  await open('work/sub');
  expect(state().curShareDirNode!.getId()).toBe('work');
  expect(pages.at(-1)!.owner).toEqual(ownerOf('work', 8));
  expect(spaceOf('sharedir', item).downloadContext.owner).toEqual(ownerOf('trip', 7));

  // No node has this key, so the root node is opened instead. It belongs to no group, which leads
  // to the list.
  await open('unknown');
  expect(store.getters['sharedir/inRootNode']).toBe(true);
});

it('leads to a folder of a group that it has not listed, as after a restart', async () => {
  // Only the groups are listed at this point. The two folders below trip are known from this path
  // alone.
  path = ['trip', 'trip/far', 'trip/far/deep'].map((dir_key) => ({ dir_key, dir_name: dir_key }));
  await store.dispatch('sharedir/location', new FileNode({ dir_key: 'trip/far/deep' }));
  expect(state().curNode.getId()).toBe('trip/far/deep');
  expect(pages.at(-1)!.owner).toEqual(ownerOf('trip', 7));
});

it('leaves a group that has been disbanded meanwhile, and no other', async () => {
  const told = vi.spyOn(zvToast, 'warn').mockImplementation(() => {});
  await open('work');
  await open('work/sub');
  // Takes away trip, which isn't open, so the user stays in work/sub.
  groups.shift();
  await store.dispatch('sharedir/loadShareDirList');
  expect(store.getters['sharedir/inRootNode']).toBe(false);
  groups.shift();
  // Now work is missing as well. catchUp doesn't wait for the list of groups, hence the waitFor.
  await store.dispatch('sharedir/catchUp');
  await vi.waitFor(() => expect(store.getters['sharedir/inRootNode']).toBe(true));
  // Going back loads the list once more, and that must not bring a second warning.
  expect(told.mock.calls).toEqual([[expect.objectContaining({ actionText: '知道了' })]]);
});

it('leaves a disbanded group only when the name is typed that is being changed in it', async () => {
  vi.spyOn(zvToast, 'warn').mockImplementation(() => {});
  await open('work');
  const [item] = state().curNode.getKidNodes();
  item!.setRenaming(true);
  // Removes work, the open group. The field for the name holds back the leaving until
  // setRenaming(false).
  groups.pop();
  await store.dispatch('sharedir/loadShareDirList');
  expect(state().curNode.getId()).toBe('work');
  item!.setRenaming(false);
  await vi.waitFor(() => expect(store.getters['sharedir/inRootNode']).toBe(true));
});

it('says nothing of others to who leaves a group and comes back before the answer', async () => {
  const told = vi.spyOn(zvToast, 'warn').mockReset();
  const done = vi.spyOn(zvToast, 'ok').mockImplementation(() => {});
  // Confirms at once, so the request to leave goes out without a dialog.
  vi.spyOn(zvConfirm, 'alert').mockImplementation(({ ok }) => void ok?.());
  let hear = (_answer: object) => {};
  // Keeps the answer to the request open until hear is called, while the list below lacks the
  // group already.
  parted = new Promise((resolve) => (hear = resolve));
  await open('trip');
  await store.dispatch('sharedir/quit', state().curShareDirNode!);
  groups.shift();
  await store.dispatch('sharedir/catchUp');
  await vi.waitFor(() => expect(store.getters['sharedir/inRootNode']).toBe(true));
  hear({});
  await vi.waitFor(() => expect(done).toHaveBeenCalled());
  // The group was missing from the list, yet through the user's own wish, so the warning about
  // being put out would be wrong.
  expect(told).not.toHaveBeenCalled();
});

// notInGroup counts as having left, so trip goes from the list. After another failure it stays.
// The user is told of the refusal in both cases.
it.each([
  [resultCodes.notInGroup, ['work']],
  [resultCodes.serviceFault, ['trip', 'work']],
])('lists after the refusal %i to leave one of two groups %j', async (ret, left) => {
  const told = vi.spyOn(zvToast, 'error').mockReset();
  vi.spyOn(zvConfirm, 'alert').mockImplementation(({ ok }) => void ok?.());
  parted = Promise.reject({ ret, msg: resultText(ret) });
  const [trip] = state().rootNode.getKidNodes() as ShareDirNode[];
  await store.dispatch('sharedir/quit', trip!);
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith(resultText(ret)));
  expect(
    state()
      .rootNode.getKidNodes()
      .map((node) => node.getId()),
  ).toEqual(left);
});

it('knows who is in a group by now when it is opened, and when it is listed anew', async () => {
  const becomes = async (user_count: number, act: () => Promise<unknown>) => {
    // Only the service's data change here. The open node has to learn the count from the list of
    // groups, which both actions load on the side without waiting for it.
    groups = groups.map((each) => ({ ...each, user_count }));
    await act();
    await vi.waitFor(() => expect(state().curShareDirNode!.getUserCount()).toBe(user_count));
  };
  await becomes(2, () => open('trip'));
  await becomes(3, () => store.dispatch('sharedir/refresh'));
});

it('shows in the list of groups what an upload has just brought into one', async () => {
  groups = groups.map((each) => ({ ...each, user_count: 9 }));
  // The arrival names no member and no count, so the 9 can only come from a new list of groups.
  const arrival = { fileInfo: { file_id: 'a' }, destDirKey: 'trip' };
  void store.dispatch('sharedir/insertFileNode', arrival);
  const [trip] = state().rootNode.getKidNodes() as ShareDirNode[];
  await vi.waitFor(() => expect(trip!.getUserCount()).toBe(9));
});

it('calls the folders on the way to the open one as others have named them meanwhile', async () => {
  await open('trip');
  await open('trip/sub');
  await open('trip/sub/sub');
  const keys = ['trip', 'trip/sub', 'trip/sub/sub'];
  // From the group down the names become 'name 0', 'name 1' and 'name 2', while the keys stay.
  path = keys.map((dir_key, depth) => ({ dir_key, dir_name: `name ${depth}` }));
  await store.dispatch('sharedir/refresh');
  const folder = state().curNode;
  const shown = [folder.getParent()!.getParent()!, folder.getParent()!, folder];
  expect(shown.map((each) => [each.getId(), each.getName()])).toEqual(
    keys.map((key, depth) => [key, `name ${depth}`]),
  );
  // The open group must still be the very node at the top of the path, not a copy with the new
  // name.
  expect(state().curShareDirNode).toBe(shown[0]);
});

it('offers a field for another group while the one before is being made', async () => {
  await store.dispatch('sharedir/createShareDir');
  const [unnamed] = state().rootNode.getKidNodes();
  unnamed!.setTempname('family');
  // Not awaited, so that the next field is asked for while this group is being made. Its node has
  // a name by now and no longer counts as an empty field.
  const made = store.dispatch('sharedir/submitCreateShareDir', unnamed!);
  await store.dispatch('sharedir/createShareDir');
  const [next] = state().rootNode.getKidNodes();
  await made;
  const shown = state().rootNode.getKidNodes();
  // 'new 1' stands below the newer field because it took the place of the node it was typed in.
  expect(shown.map((node) => node.getId())).toEqual([next!.getId(), 'new 1', 'trip', 'work']);
});

it('makes one group of a name that is handed over twice', async () => {
  await store.dispatch('sharedir/createShareDir');
  // Adds nothing, since a field without a name is there already.
  await store.dispatch('sharedir/createShareDir');
  const unnamed = state().rootNode.getKidNodes()[0]!;
  unnamed.setTempname('new');
  const submit = () => asWish(() => store.dispatch('sharedir/submitCreateShareDir', unnamed));
  // Both start with the same node before either has an answer, and one group must come of it.
  await Promise.all([submit(), submit()]);
  const shown = state().rootNode.getKidNodes();
  expect(shown.map((node) => node.getId())).toEqual(['new 1', 'trip', 'work']);
});

// The flag is turned round for field 1 and passed on as it is for field 2: ascending gives false
// for 1 and true for 2.
it.each([
  [1, true, false],
  [1, false, true],
  [2, false, false],
  [2, true, true],
])('asks for field %i, ascending %s, with the flag %s', async (sortField, reverse, flag) => {
  await open('trip');
  await store.dispatch('sharedir/switchSort', { sortField, reverse });
  expect(pages.at(-1)!.disk_dir_batch_list_msg_req!.dir_list).toMatchObject([
    { sort_field: sortField, reverse_order: flag, start: 0 },
  ]);
});

it('says for as long as the items of a group are missing that only its owner can mend that', async () => {
  vi.spyOn(zvToast, 'error').mockReturnValue();
  // Refuses the folder listings from here on. The list of groups is still answered, as its branch
  // comes earlier in answer.
  refusal = resultCodes.ownerRestricted;
  await open('work');
  const page = mount(ZvSharedir, {
    global: { plugins: [store, kitPlugin, dialogsPlugin], stubs: { Teleport: true } },
  });
  onTestFinished(() => page.unmount());
  // The toast is muted above, so the text found here is the page's own and stays after a toast
  // would have gone.
  expect(page.text()).toContain(resultText(refusal));
});
