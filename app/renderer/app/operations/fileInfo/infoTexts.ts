import { format } from '@shared/base/format';
import type { FileNode } from '@shared/model/fileNode';

const FOLDER = '文件目录';
const typeWords: Record<string, string> = {
  doc: '文档',
  xls: '表格',
  ppt: '演示文稿',
  pic: '图片文件',
  video: '视频文件',
  audio: '音频文件',
  flv: '视频文件',
  zip: '压缩文件',
  keynote: '演示文稿',
};

/** Folders with files, or files of several extensions. */
export function isMixed(nodes: readonly FileNode[]): boolean {
  return new Set(nodes.map((node) => (node.isDir() ? FOLDER : node.getExt()))).size > 1;
}

/** They lie in several folders. */
export function isScattered(nodes: readonly FileNode[]): boolean {
  return new Set(nodes.map((node) => node.getPdirKey().toLowerCase())).size > 1;
}

export function typeText(nodes: readonly FileNode[]): string {
  const first = nodes[0]!;
  if (isMixed(nodes)) return '多种类型';
  if (first.isDir()) return FOLDER;
  return `${first.getExt().toUpperCase()} ${typeWords[first.getType()] ?? '文件'}`;
}

/** What the service has told of the folders among the items. */
export type FolderSizes = 'loading' | 'known' | 'failed';

export function sizeText(nodes: readonly FileNode[], folderSizes: FolderSizes): string {
  const first = nodes[0]!;
  const loading = folderSizes === 'loading' && '正在计算中...';
  const failed = folderSizes === 'failed' && '-';
  if (nodes.length === 1) {
    if (first.isMorvaneDoc()) return '-';
    const known = first.getReadabilitySize();
    return String(known || loading || failed || known);
  }
  const sum = nodes.reduce((bytes, node) => bytes + (node.isMorvaneDoc() ? 0 : node.getSize()), 0);
  return failed || (sum === 0 && loading) || format.size(sum, 2);
}

/** A path that is too wide for its row loses its middle. */
export function shortPath(path: string): string {
  const signs = [...path];
  if (within(signs, 34).length === signs.length) return path;
  return `${within(signs, 23).join('')}...${within(signs.toReversed(), 10).reverse().join('')}`;
}

/** The longest beginning of at most this width, at which a Chinese character counts 1, others half. */
function within(signs: string[], width: number): string[] {
  let used = 0;
  return signs.filter((sign) => (used += /[\u4e00-\u9fa5]/.test(sign) ? 1 : 0.5) <= width);
}
