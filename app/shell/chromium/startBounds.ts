import type { Rectangle, WindowOptions } from '../api';

/** So much of a window's top is kept on the screen that its title can be seen. */
const TITLE_HEIGHT = 32;

/** Where a window opens: over the middle of its parent or of the free screen, and never beyond that. */
export function startBounds(options: WindowOptions, workArea: Rectangle): Rectangle {
  const { width = 800, height = 600, frame = true, parent } = options;
  const middle = parent?.isVisible() ? parent.getBounds() : workArea;
  const top = workArea.y + (frame ? TITLE_HEIGHT : 0);
  const centre = (start: number, space: number, size: number): number =>
    Math.round(start + (space - size) / 2);
  const within = (place: number, start: number, end: number): number =>
    Math.max(start, Math.min(place, end));
  return {
    x:
      options.x ??
      within(
        centre(middle.x, middle.width, width),
        workArea.x,
        workArea.x + workArea.width - width,
      ),
    y:
      options.y ??
      within(centre(middle.y, middle.height, height), top, workArea.y + workArea.height - height),
    width,
    height,
  };
}
