import { signFace, textFont } from './textFont';

const LINE_HEIGHT = 20;

/**
 * The address of a picture that, repeated, writes the text all over what lies below it, each line in
 * its own row. It may stand between quotes of either kind.
 */
export function watermarkTile(text: string, color: string): string {
  const lines = text.split('\n').map((line, index) => {
    const written = line
      .replace(/\p{Cc}/gu, ' ')
      .replaceAll('&', '&amp;')
      .replaceAll('<', '&lt;');
    return `<text x="130" y="${90 + index * LINE_HEIGHT}">${written}</text>`;
  });
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="260" height="180">
    <style>${signFace}</style>
    <g transform="rotate(-24 130 90)" text-anchor="middle"
      font-family="${textFont}" font-size="15" fill="${color}">${lines.join('')}</g>
  </svg>`;
  return `data:image/svg+xml,${encodeURIComponent(picture).replaceAll("'", '%27')}`;
}
