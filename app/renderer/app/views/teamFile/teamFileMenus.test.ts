// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { FileNode } from '@shared/model/fileNode';
import { menuItems, toolbarItems } from './teamFileMenus';

/**
 * The level is part of the key, so two folders in one selection differ.
 */
const folder = (auth_level: number) =>
  new FileNode({ dir_key: `folder ${auth_level}`, zyvo_team_dir_info: { auth_level } });
/**
 * The file has no level of its own; what is allowed on it has to come from the parent.
 */
const fileIn = (parent: FileNode, filename = 'a.jpg') => {
  const file = new FileNode({ file_id: 'file', filename });
  parent.addNode(file);
  return file;
};

// A higher number allows less, and the weakest level in the selection decides: 30 with 60 leaves
// what 60 allows. Renaming also drops out with two items.
it.each([
  ['its owner', [folder(30)], '权限管理 下载 分享 移动到 重命名 删除'],
  ['an editor', [folder(40)], '下载 分享 移动到 重命名 删除'],
  ['an uploader', [folder(50)], '下载 分享'],
  ['a reader', [folder(60)], '下载 分享'],
  ['an editor of the folder above', [fileIn(folder(40))], '下载 分享 移动到 重命名 删除'],
  ['who owns one and edits the other', [folder(30), folder(40)], '下载 分享 移动到 删除'],
  ['who owns one and reads the other', [folder(30), folder(60)], '下载 分享'],
])('offers %s what holds for all selected items', (_who, selected, expected) => {
  const names = expected.split(' ');
  expect(menuItems(selected, () => {}).map(({ name }) => name)).toEqual(names);
  const buttons = toolbarItems(selected, () => {});
  // Both sides are sorted because the toolbar has another order than the menu.
  expect(buttons.map(({ name }) => name).sort()).toEqual(names.sort());
  expect(buttons.filter(({ more }) => !more)).toHaveLength(Math.min(names.length, 3));
});

it('offers to edit a document to those who may replace it', () => {
  const mayEdit = (level: number, name: string) =>
    menuItems([fileIn(folder(level), name)], () => {}).some(({ method }) => method === 'edit');
  // Both the level and the file type count: 50 is too weak, and a picture isn't a document.
  expect([mayEdit(40, 'a.docx'), mayEdit(40, 'a.txt')]).toEqual([true, true]);
  expect([mayEdit(50, 'a.docx'), mayEdit(40, 'a.jpg')]).toEqual([false, false]);
});
