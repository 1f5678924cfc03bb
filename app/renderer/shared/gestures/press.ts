let latest: MouseEvent | undefined;

/** The latest button of the mouse that went down. */
export function latestPress(): MouseEvent | undefined {
  return latest;
}

export function followPress(press: MouseEvent): void {
  latest = press;
}
