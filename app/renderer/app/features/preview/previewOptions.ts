import type { SdkError } from '@bridge';
import type { Place } from '@core/place';
import type { FileNode } from '@shared/model/fileNode';

export type PreviewAction = 'share' | 'download' | 'remove';

/** What a previewer's header offers. */
export interface PreviewRights {
  /** All of them when absent. */
  actions?: Partial<Record<PreviewAction, boolean>>;
  /** With it, only this user's own items can be deleted. */
  uin?: number;
  alwaysOwn?: boolean;
}

/** The list from which a picture was opened. The viewer goes on through it, however much of it is held. */
export interface PictureSource {
  held: () => readonly FileNode[];
  isWhole: () => boolean;
  /** Answers false when nothing comes for now. */
  loadMore: () => Promise<boolean>;
}

export interface PreviewOptions extends PreviewRights, Place {
  reportType?: string;
  /** A document's or an archive's address that the caller has already. */
  previewUrl?: string;
  /** An archive is listed by the client rather than by a page of the service. */
  v2?: boolean;
  teamId?: number;
  shareKey?: string;
  watermarkText?: string;
  /** The service gives no address; the user has been told. */
  refused?: (error: SdkError) => void;
}

/** What a previewer is opened with. */
export interface PreviewWish extends PreviewOptions {
  /** What a picture stands among. */
  pictures: PictureSource;
  /** Asked once its address has come, and for as long as it has to wait then. */
  mayLead: () => boolean;
}

export function offeredActions(node: FileNode, rights: PreviewRights): PreviewAction[] {
  const { actions = { share: true, download: true, remove: true }, uin, alwaysOwn } = rights;
  const owner = node.getOwnerUin();
  const isOwn = !uin || !owner || alwaysOwn || owner === uin;
  const all = ['share', 'download', 'remove'] as const;
  return all.filter((action) => actions[action] && (action !== 'remove' || isOwn));
}
