import type { Rectangle } from '@shell/api';

/** The main window's size, which is also its smallest: less on a small screen that can still hold it. */
export function mainWindowSize(workArea: Rectangle): { width: number; height: number } {
  const { width, height } = workArea;
  return {
    width: width < 1200 && width > 900 ? width : 1200,
    height: height < 798 && height >= 700 ? height : 798,
  };
}
