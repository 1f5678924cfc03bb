/**
 * Draws a text on a canvas and lays it as a repeating background over an element. `init` keeps the
 * options and paints; `repaint` paints again from those kept options, so it throws when no `init`
 * came before. The overlay has one id for the whole document: each painting removes the last
 * overlay, even one in another container.
 */
const OVERLAY_ID = '_zv_watermark_canvas_ct';

const defaults = {
  width: '600px',
  height: '400px',
  textAlign: 'left' as CanvasTextAlign,
  textBaseline: 'bottom' as CanvasTextBaseline,
  font: 'microsoft yahei',
  fontSize: '48px',
  fillStyle: 'rgba(153, 153, 153, 0.12)',
  text: 'MorvaneZyvo',
  rotate: '-30',
  shadowColor: 'white',
  shadowBlur: 2,
  zIndex: 1000,
};

export type WatermarkOptions = Partial<typeof defaults> & { container?: HTMLElement | null };

let remembered: WatermarkOptions | undefined;

/** A faint, slanted, repeated text over one element of the page. Clicks pass through it. */
export const watermark = {
  init(options: WatermarkOptions): void {
    remembered = options;
    watermark.repaint();
  },

  repaint(): void {
    if (!remembered) throw new Error('must init watermark before');
    const look = { ...defaults, ...remembered };
    const container = remembered.container ?? document.body;
    document.getElementById(OVERLAY_ID)?.remove();
    const overlay = document.createElement('div');
    overlay.id = OVERLAY_ID;
    overlay.style.cssText = `position: absolute; inset: 0; z-index: ${look.zIndex};
      pointer-events: none; background: url(${drawTile(look)}) repeat`;
    // The overlay's `inset: 0` is measured from the nearest positioned ancestor. A static
    // container has to become one, or the overlay would cover another area.
    const isPlaced = ['absolute', 'fixed'].includes(getComputedStyle(container).position);
    if (!isPlaced) container.style.position = 'relative';
    container.prepend(overlay);
  },
};

function drawTile(look: typeof defaults): string {
  const { textAlign, textBaseline, fillStyle, shadowColor, shadowBlur } = look;
  const tile = document.createElement('canvas');
  const width = (tile.width = parseInt(look.width));
  const height = (tile.height = parseInt(look.height));
  const degrees = Number(look.rotate);
  const pen = tile.getContext('2d')!;
  const font = `${look.fontSize} ${look.font}`;
  const lineHeight = parseInt(look.fontSize) * 1.2;
  Object.assign(pen, { textAlign, textBaseline, fillStyle, shadowColor, shadowBlur, font });
  pen.rotate((degrees * Math.PI) / 180);
  // With the defaults the turn is -30, so the text rises to the right and starts low: y is 400 -
  // 66 = 334 and x is -100.
  const top = degrees > 0 ? 0 : height - Math.trunc(height / 6);
  for (const [index, line] of look.text.split('\n').entries()) {
    pen.fillText(line, -Math.trunc(width / 6), top + index * lineHeight);
  }
  return tile.toDataURL('image/png');
}
