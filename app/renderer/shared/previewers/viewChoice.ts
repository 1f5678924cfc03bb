/** An entry of a previewer's view menu. */
export interface ViewChoice {
  name: string;
  isCurrent: boolean;
  choose(): void;
}

/**
 * The marks are fixed from `isShown` when the list is built, so a change needs a new list.
 */
export function thumbnailChoices(isShown: boolean, show: (shown: boolean) => void): ViewChoice[] {
  return [
    { name: '显示缩略图', isCurrent: isShown, choose: () => show(true) },
    { name: '隐藏缩略图', isCurrent: !isShown, choose: () => show(false) },
  ];
}
