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

/** Whether a click or key is being handled. After a wait, the user may be typing elsewhere. */
export function isInUserEvent(): boolean {
  return underWay > 0;
}

function follow(): void {
  underWay += 1;
  setTimeout(() => (underWay -= 1));
}

for (const type of userEvents) globalThis.addEventListener?.(type, follow, true);
