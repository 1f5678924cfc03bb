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
 * For what a click or key opens after a wait: answers a function in which it still belongs to that
 * event, unless the user has done something else meanwhile.
 */
export function continueUserEvent(): <Result>(open: () => Result) => Result {
  const event = isInUserEvent() ? count : undefined;
  return (open) => {
    if (event === count) begin();
    return open();
  };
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
