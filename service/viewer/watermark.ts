import { watermarkTile } from '@base/watermarkTile';
import { html, type Markup } from '../site/html';

/** The text all over the page, above everything and out of the pointer's way. */
export function watermarkLayer(text: string): Markup {
  return html`<div
    class="watermark"
    aria-hidden="true"
    style="background-image: url('${watermarkTile(text, '#1d21292e')}')"
  ></div>`;
}
