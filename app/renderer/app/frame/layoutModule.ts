import { defineModule } from '@core/defineModule';

declare module '@core/store' {
  interface StoreModules {
    layout: typeof layoutModule;
  }
}

const limits = {
  itemMinWidth: 128,
  itemMaxWidth: 160,
  folderMinWidth: 100,
  folderMaxWidth: 120,
  /** Taken by each file tile besides its width. */
  itemMargin: 1,
};

/** All in CSS pixels, not rounded. */
export interface LayoutState extends Readonly<typeof limits> {
  windowWidth: number;
  layoutAsideWidth: number;
  /** Free for tiles in the main column, and in the photo timeline. */
  layoutMainWidth: number;
  layoutTimePhotoWidth: number;
  itemWidth: number;
  folderWidth: number;
  timePhotoItemWidth: number;
}

/** Turns the window's width into tile widths with which a row always fills the main column. */
export const layoutModule = defineModule({
  state: (): LayoutState => ({
    ...limits,
    windowWidth: 0,
    layoutAsideWidth: 0,
    layoutMainWidth: 0,
    layoutTimePhotoWidth: 0,
    itemWidth: 0,
    folderWidth: 0,
    timePhotoItemWidth: 0,
  }),
  mutations: {
    layoutResize(state) {
      const aside = document.querySelector('.layout-aside');
      Object.assign(
        state,
        measureLayout(window.innerWidth, aside?.getBoundingClientRect().width ?? 0),
      );
    },
  },
});

const COLUMN_PADDING = 88;
const TIMELINE_PADDING = 70;

export function measureLayout(windowWidth: number, layoutAsideWidth: number) {
  const { itemMinWidth, itemMaxWidth, folderMinWidth, folderMaxWidth, itemMargin } = limits;
  const layoutMainWidth = windowWidth - layoutAsideWidth - COLUMN_PADDING;
  const layoutTimePhotoWidth = layoutMainWidth - TIMELINE_PADDING;
  return {
    windowWidth,
    layoutAsideWidth,
    layoutMainWidth,
    layoutTimePhotoWidth,
    itemWidth: tileWidth(layoutMainWidth, itemMinWidth, itemMaxWidth, itemMargin),
    timePhotoItemWidth: tileWidth(layoutTimePhotoWidth, itemMinWidth, itemMaxWidth, itemMargin),
    folderWidth: tileWidth(layoutMainWidth, folderMinWidth, folderMaxWidth, 0),
  };
}

function tileWidth(width: number, smallest: number, largest: number, margin: number): number {
  const most = width / (smallest + margin);
  const fewest = width / (largest + margin);
  const middle = Math.floor((most + fewest) / 2);
  const count = Math.max(1, middle < fewest ? middle + 1 : middle);
  return Math.max(0, (width - count * margin) / count);
}
