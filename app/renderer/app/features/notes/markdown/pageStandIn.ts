import { svgDocument } from '@markdown/svgDocument';

const openCanvas = () => new OffscreenCanvas(1, 1).getContext('2d')!;

/** The page's language decides on the fonts of its texts, and drawings have no kerning. */
const measure = Object.assign(openCanvas(), { lang: 'zh-CN', fontKerning: 'none' as const });

/** Libraries that draw take the worker for a page, which shows nothing. */
Object.assign(globalThis, {
  window: globalThis,
  document: svgDocument(measure, openCanvas()),
  XMLSerializer: class {
    serializeToString = String;
  },
});
