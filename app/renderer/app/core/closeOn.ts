import type { OpenDialog } from '@shared/ui';
import { emitter } from './emitter';

/** Closes a dialog when that happens. */
export function closeOn(
  event: 'safebox:closed' | 'team:lost',
  { answer, close }: OpenDialog<unknown>,
): void {
  emitter.on(event, close);
  void answer.then(() => emitter.off(event, close));
}
