import { Refusal } from '../refusal';
import { resultCodes } from '@protocol';
import type { Share } from '../store/shares';

export type LinkUse = 'upload' | 'view' | 'download';

export const USUAL_LEVEL = 40;

/** `auth_level` of a link. A smaller one allows more. */
const usesOfLevel: Record<number, LinkUse[]> = {
  10: ['upload', 'view', 'download'],
  20: ['upload', 'view'],
  30: ['upload'],
  [USUAL_LEVEL]: ['view', 'download'],
  50: ['view'],
};

const refusals = {
  upload: '该链接不允许上传',
  view: '该链接仅可上传文件',
  download: '该链接不允许下载',
};

export function isLinkLevel(level: number): boolean {
  return level in usesOfLevel;
}

/** Whether a link of that level lets nobody do more than this one does. */
export function isWithin(level: number, share: Share): boolean {
  return isLinkLevel(level) && usesOfLevel[level].every((use) => linkAllows(share, use));
}

export function linkAllows({ auth_level }: Share, use: LinkUse): boolean {
  return usesOfLevel[auth_level].includes(use);
}

export function requireUse(share: Share, use: LinkUse): void {
  if (!linkAllows(share, use)) throw new Refusal(resultCodes.notAllowed, refusals[use]);
}
