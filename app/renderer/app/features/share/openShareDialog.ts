import type { ShareItem } from '@protocol';
import { inSameEvent, openDialog } from '@shared/ui';
import type { SharedNode } from './shareTexts';

export interface ShareDialogProperties {
  /** At least one; the first names them all. */
  fileNodes: readonly SharedNode[];
  /** The link as the service has made it. */
  shareInfo: ShareItem;
  /** It invites to edit a document at `editUrl`. */
  shareEdit?: boolean;
  editUrl?: string;
}

/** Settles when the dialog is closed. `onPasswordSaved` hears of each that the service has taken. */
export async function openShareDialog(
  properties: ShareDialogProperties & { onPasswordSaved?: (password: string) => void },
  mayCome: () => boolean,
): Promise<void> {
  const { default: dialog } = await inSameEvent(import('./ZvShareDialog.vue'));
  const given = (close: () => void) => ({ ...properties, onClose: close });
  await openDialog(dialog, given, { mayCome }).answer;
}
