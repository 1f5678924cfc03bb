/*
 * Draws the nickname's first code point, never half a surrogate pair, on a colour derived from it.
 */
import { personColour } from '@base/personColour';
import { html, type Markup } from './html';

/** Stands beside a person's name. */
export function avatar(nickname: string): Markup {
  const ground = `background: ${personColour(nickname)}`;
  return html`<span class="avatar" style="${ground}" aria-hidden="true"
    >${[...nickname][0] ?? ''}</span
  >`;
}
