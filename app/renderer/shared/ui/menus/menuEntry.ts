/** One entry of a context menu or a toolbar, as views declare it. */
export interface MenuEntry<Method extends string = string> {
  name: string;
  /** Handed back when the entry is chosen; without one a click does nothing. */
  method?: Method;
  /** On a toolbar's button. Menus draw none. */
  icon?: string;
  /** Has the tick of the current choice. */
  selected?: boolean;
  secItems?: MenuEntry<Method>[];
  /** A separator below the entry. */
  split?: boolean;
  /** A badge behind the text: its picture and its words. */
  subIcon?: string;
  subName?: string;
  /** Toolbar: the entry stands in the overflow menu. */
  more?: boolean;
  /** Toolbar: the text stays visible in the compact look. */
  txtShowed?: boolean;
  payload?: unknown;
}

export interface Position {
  x: number;
  y: number;
}
