import type { FileNode } from '@shared/model/fileNode';

/** A group of a view's entries, such as the files of one upload. */
export interface GroupNode {
  getKidNodes(): FileNode[];
  getPicNum(): number;
  getVideoNum(): number;
}

export function groupTitle(pictures: number, videos: number): string {
  if (!videos) return `${pictures}张图片`;
  return pictures ? `${pictures}张图片、${videos}个视频` : `${videos}个视频`;
}
