let latest: MouseEvent | undefined;

/** The latest button of the mouse that went down. */
export function latestPress(): MouseEvent | undefined {
  return latest;
}

export function followPress(press: MouseEvent): void {
  latest = press;
}

/** A key that is held down presses a button once. */
export function isHeldEnter({ key, repeat, target }: KeyboardEvent): boolean {
  return repeat && key === 'Enter' && target instanceof HTMLButtonElement;
}
