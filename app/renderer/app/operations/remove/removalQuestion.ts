import { store } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import type { OperatorOptions } from '../operatorOptions';

/** What a question is about: the name of a single item, or how many there are. */
export function subjectOf(nodes: FileNode[]): string {
  return nodes.length === 1 ? nodes[0]!.getName() : countText(nodes.length);
}

export const countText = (count: number): string => `共${count}项`;

interface Question {
  type: 'info' | 'alert';
  title: string;
  msg: string;
  desc: string;
}

const NOTES_ARE_KEPT = '已删除的笔记可以在笔记“最近删除”中找回';

/** Views of one kind of file call them by it. */
const kinds: Record<string, string> = { photo: '图片', time: '照片', doc: '文件' };

/** What the user is asked before a deletion, in the words of the calling view. */
export function removalQuestion(nodes: FileNode[], options: OperatorOptions): Question {
  const { mod = '', searchSafebox } = options;
  const isSingle = nodes.length === 1;
  const items = isSingle ? `这个文件${nodes[0]!.isDir() ? '夹' : ''}` : '这些文件(夹)';
  if (mod === 'safebox' || searchSafebox) {
    const desc = '文件将彻底删除，无法恢复';
    return { type: 'alert', title: '永久删除', msg: `确定要删除${items}？`, desc };
  }
  if (mod === 'sharedir') {
    const desc = '文件将彻底移除，无法恢复';
    return { type: 'alert', title: '移除文件', msg: `确定要移除${items}？`, desc };
  }
  if (nodes.some((node) => node.isNote())) return noteQuestion(nodes, mod);
  if (nodes[0]!.isBelongTeam()) {
    // It comes back to where it lay, and to the top of the team only managers may add.
    const isAtTop = nodes.some((node) => node.getPdirKey() === options.team?.getId());
    const isManager = nodes[0]!.hasTeamAuth('TEAM_MANAGE');
    const who = isAtTop && !isManager ? '只有管理员' : '';
    const desc = `已删除的文件${who}可以在回收站找回`;
    return { type: 'info', title: '删除文件', msg: `确定要删除${items}？`, desc };
  }
  const kind = kinds[mod];
  const named = kind ? `${isSingle ? '这个' : '这些'}${kind}` : items;
  const title = `删除${kind ?? '文件'}`;
  return { type: 'info', title, msg: `确定要删除${named}？`, desc: retentionText() };
}

function noteQuestion(nodes: FileNode[], mod: string): Question {
  if (mod === 'search' && nodes.some((node) => !node.isNote())) {
    return {
      type: 'info',
      title: '删除文件和笔记',
      msg: '确定要删除这些文件和笔记吗？',
      desc: `${NOTES_ARE_KEPT}，文件可以在回收站找回`,
    };
  }
  const single = mod === 'search' ? '确定要删除这条笔记吗？' : '确定要删除这个笔记吗';
  const msg = nodes.length === 1 ? single : '确定要删除这些笔记吗？';
  return { type: 'info', title: '删除笔记', msg, desc: NOTES_ARE_KEPT };
}

function retentionText(): string {
  if (store.getters['userInfo/superVip']) return '超级会员尊享删除文件回收站保留90天';
  if (store.getters['userInfo/vip']) return '删除后可在回收站保留30天';
  // The bin counts its days by the service's word.
  const days = store.state.userInfo.terminal_info?.recycle_valid_period;
  return days ? `删除后可在回收站保留${days}天` : '删除后可在回站站保留7天';
}
