import type { SharedNode } from '@features/share';
import type { FileNode } from '@shared/model/fileNode';
import { inSameEvent, tellFailure } from '@shared/ui';
import type { OperatorOptions } from '../operatorOptions';

type Shared = SharedNode | readonly SharedNode[];

export interface ShareOptions extends OperatorOptions {
  /** Others may edit the document. */
  shareEdit?: boolean;
}

export interface SaveSharedOptions {
  payload: { shareKey: string; sharePwd?: string };
  finish?: (saved: SavedShare) => void;
}

export interface SavedShare {
  isMyShare: boolean;
  fileList: FileNode[];
  shareKey: string;
}

export interface PlaySharedOptions {
  payload: { shareKey: string; sharePwd?: string; fileId: string; pDirKey: string };
}

/** Makes a link over files, folders, notes or a shared group, and shows it. */
export async function share(nodes: Shared, options: ShareOptions): Promise<void> {
  const list = [nodes].flat();
  if (list.length > 0) await (await inSameEvent(import('./makeLink'))).shareItems(list, options);
}

/** Shows the address at which others edit the first item. */
export async function shareEdit(nodes: Shared, place: OperatorOptions): Promise<void> {
  const list = [nodes].flat();
  if (list.length > 0) await (await inSameEvent(import('./makeLink'))).inviteToEdit(list, place);
}

/** Saves all that a link holds into a folder that the user chooses. */
export async function saveShared(options: SaveSharedOptions): Promise<void> {
  const { saveLink } = await inSameEvent(import('./saveLink'));
  await saveLink(options).catch(tellUnlessGivenUp);
}

/** Plays a video of a link without saving it. */
export async function playShared(options: PlaySharedOptions): Promise<void> {
  const { playFromLink } = await inSameEvent(import('./playFromLink'));
  await playFromLink(options).catch(tellUnlessGivenUp);
}

export function tellUnlessGivenUp(error: unknown): void {
  if (error !== undefined) tellFailure(error);
}
