/*
 * Gives an account without notes three samples, and makes the note group they name if it is
 * absent. The words stored with each note are derived from its content, so the two agree.
 */
import { NoteType } from '../notes/noteItems';
import { wordsOf } from '../notes/wordsOf';
import type { Store } from '../store';
import { UNGROUPED } from '../store/noteGroups';

const samples = [
  {
    type: NoteType.richText,
    title: '周末采购',
    summary: '牛奶和面包给阳台的花换土',
    content:
      '<p>周末采购</p><p><input type="checkbox" checked="true">牛奶和面包</p>' +
      '<p><input type="checkbox">给阳台的花换土</p>',
  },
  {
    type: NoteType.markdown,
    group: '工作',
    title: '发布清单',
    summary: '',
    content: '# 发布清单\n\n1. 冻结功能\n2. 写好**更新说明**\n3. 通知客服\n',
  },
  {
    type: NoteType.richText,
    group: '工作',
    title: '评审记录',
    summary: '首页改版下周上线，搜索的入口保持不变。',
    content: '<p><strong>评审记录</strong></p><p>首页改版下周上线，搜索的入口保持不变。</p>',
  },
];

/** Only for an account that has no notes. */
export function addSampleNotes({ notes, noteGroups }: Store, uin: number): void {
  if (notes.count(uin, 0) > 0) return;
  // Lists the groups anew on each call, so the second note of 工作 finds the group that the first
  // one made.
  const idOf = (name: string) =>
    (noteGroups.list(uin).find((group) => group.name === name) ?? noteGroups.add(uin, name)).id;
  // Content and group are split off; type, title and summary pass on unchanged.
  for (const { content, group, ...head } of samples) {
    const fields = { ...head, group_id: group ? idOf(group) : UNGROUPED, subtype: 0, thumb: '' };
    notes.add(uin, fields, { content, words: wordsOf(head.type, content) });
  }
}
