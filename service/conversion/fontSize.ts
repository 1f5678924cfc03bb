import type { Piece } from '../contents/textLines';

/** In half points, within what office programs take. */
export function fontSize({ size }: Piece): number {
  return Math.min(400, Math.max(1, Math.round(size * 2) / 2));
}
