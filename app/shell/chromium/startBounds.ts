import type { Rectangle, WindowOptions } from '../api';

/** So much of a window's top is kept on the screen that its title can be seen. */
const TITLE_HEIGHT = 32;
/** Titles keep the user's scale where windows have to do with a smaller one. */
const LARGEST_TITLE = 48;

/** What the free screen has room for of a window that would stand there. */
export function fitBounds(wanted: Rectangle, hasFrame: boolean, workArea: Rectangle): Rectangle {
  const top = workArea.y + (hasFrame ? TITLE_HEIGHT : 0);
  const right = workArea.x + workArea.width;
  const bottom = workArea.y + workArea.height;
  const width = Math.min(wanted.width, workArea.width);
  const height = Math.min(wanted.height, workArea.height - (hasFrame ? LARGEST_TITLE : 0));
  return {
    x: Math.max(workArea.x, Math.min(wanted.x, right - width)),
    y: Math.max(top, Math.min(wanted.y, bottom - height)),
    width,
    height,
  };
}

/** Where a window opens: over the middle of its parent or of the free screen, and never beyond that. */
export function startBounds(options: WindowOptions, workArea: Rectangle): Rectangle {
  const { width = 800, height = 600, frame = true, parent } = options;
  const middle = parent?.isVisible() ? parent.getBounds() : workArea;
  const centre = (start: number, space: number, size: number): number =>
    Math.round(start + (space - size) / 2);
  const wanted = {
    x: centre(middle.x, middle.width, width),
    y: centre(middle.y, middle.height, height),
    width,
    height,
  };
  const fitting = fitBounds(wanted, frame, workArea);
  return { ...fitting, x: options.x ?? fitting.x, y: options.y ?? fitting.y };
}
