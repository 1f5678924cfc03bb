import { html, type Markup } from '../pages/html';

/** The text all over the page, above everything and out of the pointer's way. */
export function watermarkLayer(text: string): Markup {
  const tile = html`<svg xmlns="http://www.w3.org/2000/svg" width="260" height="180">
    <text
      x="130"
      y="90"
      transform="rotate(-24 130 90)"
      text-anchor="middle"
      font-size="15"
      font-family="system-ui, sans-serif"
      fill="#1d2129"
      fill-opacity="0.18"
    >
      ${text}
    </text>
  </svg>`;
  const picture = Buffer.from(tile.text).toString('base64');
  return html`<div
    class="watermark"
    aria-hidden="true"
    style="background-image: url(data:image/svg+xml;base64,${picture})"
  ></div>`;
}
