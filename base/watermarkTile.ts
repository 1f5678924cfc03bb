/**
 * The address of a picture that, repeated, writes the text all over what lies below it. It may
 * stand between quotes of either kind.
 */
export function watermarkTile(text: string, color: string): string {
  const written = text
    .replace(/\p{Cc}/gu, ' ')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;');
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="260" height="180">
    <text x="130" y="90" transform="rotate(-24 130 90)" text-anchor="middle"
      font-family="system-ui, sans-serif" font-size="15" fill="${color}">${written}</text>
  </svg>`;
  return `data:image/svg+xml,${encodeURIComponent(picture).replaceAll("'", '%27')}`;
}
