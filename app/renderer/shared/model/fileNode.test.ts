// @vitest-environment happy-dom
import { describe, expect, it, vi } from 'vitest';
import { computed, watchSyncEffect } from 'vue';
import { FileNode } from './fileNode';

const folder = (key: string, more = {}) => new FileNode({ dir_key: key, dir_name: key, ...more });
const file = (id: string, more = {}) => new FileNode({ file_id: id, filename: id, ...more });
const ids = (nodes: readonly FileNode[]) => nodes.map((node) => node.getId()).join(' ');

describe('FileNode', () => {
  it.each([
    [{ dir_key: 'd', dir_name: 'photos.zip' }, ['file', '', 0, 0]],
    [
      { dir_key: 'd', file_id: 'f', dir_name: 'x', dir_detail_info: { total_file_size: 0 } },
      ['file', '', 0, '0 B'],
    ],
    [
      { dir_key: '', file_id: 'f', filename: 'a.RAM', file_size: 1536 },
      ['audio', 'ram', 1536, '1.5 KB'],
    ],
    [
      {
        file_id: 'f',
        filename: 'a',
        ext_info: { is_morvane_docs: true, morvane_docs_info: { doc_type: 1 } },
      },
      ['mxls', '', -1, '-'],
    ],
    [{ file_id: 'f', file_name: 'data.xyz', file_size: 0 }, ['nor', 'xyz', 0, '0 B']],
  ])('reads %j', (item, facts) => {
    const node = new FileNode(item);
    expect([node.getType(), node.getExt(), node.getSize(), node.getReadabilitySize()]).toEqual(
      facts,
    );
    expect(node.getOriData()).toBe(item);
  });

  it('is of another kind once it has another ending', () => {
    const node = file('letter.doc');
    node.setName('letter.jpg');
    expect([node.getType(), node.getExt(), node.isImage()]).toEqual(['pic', 'jpg', true]);
  });

  it.each([
    ['archive.tar.gz', 'archive.tar'],
    ['.profile', '.profile'],
    ['notes.', 'notes.'],
    ['a.b c', 'a.b c'],
    ['报告.docx', '报告'],
  ])('names %s without its extension %s', (name, short) => {
    expect(file(name).getNameNoExt()).toBe(short);
  });

  it.each([
    ['', '文件名不能为空'],
    ['字'.repeat(85), ''],
    ['字'.repeat(86), '文件名不能超过255个字符'],
    ['a:b', '文件名不能包含以下字符之一:*?/"<>|'],
    ['a\\b', ''],
    [' ', ''],
  ])('judges the new name %j', (name, message) => {
    const node = file('x');
    node.setTempname(name);
    expect(node.checkTempname()).toBe(message);
  });

  it.each([
    ['p.jpg', { https_url: 'https://t/p' }, 64, 'https://t/p?size=64'],
    ['p.jpg', { https_url: 'https://t/p?k=1' }, 64, 'https://t/p?k=1&size=64'],
    ['p.jpg', { https_url: 'https://t/p' }, undefined, 'https://t/p'],
    ['v.mp4', { https_url: 'https://t/v' }, undefined, 'https://t/v/64'],
    ['t.txt', { https_url: 'https://t/t' }, 64, ''],
    ['p.jpg', {}, 64, ''],
  ])('gives %s with %j at %s the thumbnail %s', (name, ext_info, size, address) => {
    expect(file(name, { ext_info }).getThumbUrl(size)).toBe(address);
  });

  it('keeps folders ahead of files at the front, and each id once', () => {
    const parent = folder('root');
    const [a, b] = [folder('a'), folder('b')];
    parent.addNodes([a, b]);
    parent.unshiftNode(file('f'));
    parent.unshiftNode(file('g'));
    parent.unshiftNodes([folder('x'), folder('y')]);
    const twin = folder('a');
    parent.addNode(twin);
    expect(ids(parent.getKidNodes())).toBe('x y a b g f');
    expect([twin.getParent(), parent.getKid('a')]).toEqual([undefined, a]);
  });

  it('leaves to its page what belongs behind the listed part, but keeps there what is renamed', () => {
    const parent = folder('root');
    parent.setSortInfo({ field: 'name', order: 'asc' });
    parent.addNodes([folder('b'), file('f2'), file('f10')]);
    const inserted = [folder('c'), file('f3'), file('f11')].map((node) => parent.insertNode(node));
    expect([inserted, ids(parent.getKidNodes())]).toEqual([[true, true, false], 'b c f2 f3 f10']);
    parent.getKid('f2')!.setName('z');
    expect(ids(parent.getKidNodes())).toBe('b c f3 f10 f2');
    parent.setLoadDone(true);
    parent.insertNode(file('zz'));
    expect(ids(parent.getKidNodes())).toBe('b c f3 f10 f2 zz');
  });

  it('takes children out by id, also renamed ones, and forgets the hidden count with the last', () => {
    const parent = folder('root');
    const placeholder = folder('__temp__');
    parent.addNodes([placeholder, file('f')]);
    parent.addHideKidCount(3);
    placeholder.setId('real');
    parent.removeNode(folder('real'));
    parent.addNode(folder('__temp__'));
    expect(ids(parent.getKidNodes())).toBe('f __temp__');
    expect(parent.getKidCount()).toBe(5);
    parent.removeNodes([...parent.getKidNodes(), file('stranger')]);
    expect([parent.getKidCount(), placeholder.getParent()]).toEqual([0, undefined]);
  });

  it('cuts back to the children that were there before a page', () => {
    const parent = folder('root');
    parent.addNodes([file('1'), file('2'), file('3')]);
    parent.addNodesWithFileCount([file('2'), file('4')], 1);
    expect(ids(parent.getKidFiles())).toBe('1 2 4');
  });

  it('finds loaded folders at any depth, and itself', () => {
    const [root, middle, leaf] = [folder('r'), folder('m'), folder('l')];
    root.addNode(middle);
    middle.addNode(leaf);
    expect([root.getKid('l'), root.getKid('l', true), root.getKid('r')]).toEqual([
      undefined,
      leaf,
      root,
    ]);
    expect([leaf.getPdirKey(), leaf.getPPdirKey()]).toEqual(['m', 'r']);
  });

  it('sorts folders and files apart, stably', () => {
    const parent = folder('root');
    const sized = (id: string, file_size: number) => file(id, { file_size });
    parent.addNodes([sized('f10', 2), sized('f9', 2), sized('f1', 1), folder('z'), folder('b')]);
    parent.sort();
    expect(ids(parent.getKidNodes())).toBe('b z f1 f9 f10');
    parent.sort({ field: 'size', order: 'desc' });
    expect(ids(parent.getKidNodes())).toBe('b z f9 f10 f1');
    parent.sort({ order: 'desc' });
    expect(ids(parent.getKidNodes())).toBe('z b f10 f9 f1');
    expect(() => parent.sort({ field: 'mtime' as 'time' })).toThrow('sort Field must be');
  });

  it('takes team rights from the nearest folder that has them', () => {
    const root = folder('r', { zyvo_team_dir_info: { auth_level: 40 } });
    const inner = folder('i', { zyvo_team_dir_info: { member_num: 2 } });
    root.addNode(inner);
    expect(
      ['TEAM_MANAGE', 'MODIFY', 'UPLOAD', 'OTHER'].map((right) => inner.hasTeamAuth(right)),
    ).toEqual([false, true, true, false]);
    expect(() => folder('x').hasTeamAuth('READ')).toThrow('this file is not belong Team');
  });

  it('shows every change to who watches, subclasses too', () => {
    class Marked extends FileNode {
      mark = '';
    }
    const parent = folder('root');
    const node = new Marked({ file_id: 'f', filename: 'f' });
    parent.addNodes([node, file('g')]);
    const selected = computed(() => ids(parent.getSelectedKids()));
    const seen = vi.fn();
    watchSyncEffect(() =>
      seen(`${node.mark}${node.isSelected()} ${selected.value} ${ids(parent.getKidNodes())}`),
    );
    node.mark = '!';
    parent.getKid('g')!.setSelected(true);
    node.setSelected(true);
    parent.removeNode(file('g'));
    expect(seen.mock.calls.flat()).toEqual(
      expect.arrayContaining([
        'false  f g',
        '!false  f g',
        '!false g f g',
        '!true f g f g',
        '!true f f',
      ]),
    );
    expect(seen.mock.lastCall).toEqual(['!true f f']);
  });
});
