import { emitter } from '@core/emitter';
import type { Space } from '@shared/spaces';

/** Whatever names items of the safebox, or asks about them, closes when that locks. */
export function closeWithSafebox(
  { downloadContext }: Pick<Space, 'downloadContext'>,
  close: () => void,
): void {
  if (downloadContext.safebox) emitter.once('safebox:closed', close);
}
