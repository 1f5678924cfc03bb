/*
 * Builds the appeal form's path from the first refused file, or from a fixed title for sharing.
 */
import type { Appeal } from './index';

export const SHARING_DISABLED_TITLE = '分享功能禁用';

/** The service's appeal form, filled in with what was refused. */
export function appealPath({ fileNodes: [file], operation }: Appeal): string {
  const fields =
    operation === 'share' || !file
      ? { appeal_type: 3, filename: SHARING_DISABLED_TITLE }
      : {
          pdirkey: file.getPdirKey(),
          file_id: file.getId(),
          filename: file.getName(),
          file_sha: file.getFileSha(),
          file_size: file.getSize(),
        };
  // Encoding keeps `a&b#.txt` one value, as `a%26b%23.txt`; a missing value becomes empty text.
  const query = Object.entries(fields).map(
    ([name, value]) => `${name}=${encodeURIComponent(String(value ?? ''))}`,
  );
  return `/appeal?${query.join('&')}`;
}
