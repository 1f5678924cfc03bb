import type { TextMeasure } from '@markdown/svgDocument';

/** Of the width of an "em": signs of the East fill it, others about half of it. */
const widthOf = (text: string) =>
  [...text].reduce((sum, sign) => sum + (sign > '\u2e80' ? 1 : 0.56), 0);

/** For a service, which has no fonts. */
export const estimatedMeasure: TextMeasure = {
  font: '',
  measureText(text) {
    const size = parseFloat(/([\d.]+)px/.exec(this.font)?.[1] ?? '') || 14;
    return {
      width: widthOf(text) * size,
      actualBoundingBoxAscent: size * 0.8,
      actualBoundingBoxDescent: size * 0.2,
      fontBoundingBoxAscent: size * 0.9,
      fontBoundingBoxDescent: size * 0.3,
    };
  },
};
