const userEvents = [
  'click',
  'dblclick',
  'contextmenu',
  'keydown',
  'pointerdown',
  'pointerup',
  'drop',
];

let underWay = 0;
let count = 0;

/** Whether a click or key is being handled. After a wait, the user may be typing elsewhere. */
export function isInUserEvent(): boolean {
  return underWay > 0;
}

/**
 * For what a dialog has to wait for, be it only its code: after this wait it still belongs to the click
 * or key that opens it, unless the user has done something else meanwhile.
 */
export async function inSameEvent<Result>(wait: Promise<Result>): Promise<Result> {
  const event = isInUserEvent() ? count : undefined;
  const result = await wait;
  if (event === count) begin();
  return result;
}

/** For what comes late: answers whether the user has pressed anything since now. */
export function followUser(): () => boolean {
  const event = count;
  return () => event !== count;
}

function begin(): void {
  underWay += 1;
  setTimeout(() => (underWay -= 1));
}

function follow(): void {
  count += 1;
  begin();
}

for (const type of userEvents) globalThis.addEventListener?.(type, follow, true);
