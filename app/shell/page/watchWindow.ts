/*
 * Turns what happens in a page into notes for the shell, and replaces the browser's own answer
 * where the shell has one. Accelerators and context menus are caught in the capture phase, before
 * handlers further down; links are looked at in the bubble phase, so that the page's handlers can
 * cancel them first. Dragging is done here without a note, by moving the window itself. The
 * accelerator list can be exchanged at run time, and a note's index refers to the list then in
 * force.
 */
import type { PageNote } from './desktop';

/** What the shell must know of a window's page: focus, size, keys, menus, links. Runs in the page. */
export function watchWindow(
  note: (note: PageNote) => void,
  accelerators: string[],
): {
  setAccelerators: (keys: string[]) => void;
} {
  for (const event of ['focus', 'blur', 'resize'] as const) {
    addEventListener(event, (raised) => {
      if (raised.target === window) note({ kind: 'window', event });
    });
  }

  addEventListener(
    'keydown',
    (event) => {
      // The order is fixed, so accelerators must be spelled the same way: Ctrl+Shift+P gives
      // `ctrl+shift+p`, and `shift+ctrl+p` would not match.
      const modifiers = [
        event.ctrlKey && 'ctrl',
        event.metaKey && 'meta',
        event.altKey && 'alt',
        event.shiftKey && 'shift',
      ];
      const pressed = [...modifiers.filter(Boolean), event.key.toLowerCase()].join('+');
      const index = accelerators.indexOf(pressed);
      if (index < 0) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      note({ kind: 'accelerator', index });
    },
    true,
  );

  // Held from the start: a handler that stops the event would leave it to the browser's own menu.
  addEventListener(
    'contextmenu',
    (event) => {
      let isTaken = false;
      event.preventDefault();
      // The event is already cancelled, so these own properties record whether a handler of the
      // page cancels it too, and show handlers the state they expect.
      Object.defineProperties(event, {
        preventDefault: { value: () => void (isTaken = true) },
        defaultPrevented: { get: () => isTaken },
      });
      const { clientX: x, clientY: y } = event;
      // The timer waits until all handlers have run; only then is `isTaken` final.
      setTimeout(() => {
        // Code editors bring their hidden field below the pointer.
        const element = document.elementFromPoint(x, y) as HTMLElement | null;
        if (isTaken || !element) return;
        const field = element.closest('input, textarea');
        const isEditable = field ? !field.matches(':disabled') : element.isContentEditable;
        const selectionText = String(getSelection() ?? '');
        note({ kind: 'context-menu', x, y, isEditable, selectionText });
      });
    },
    true,
  );

  const openElsewhere = (address: string, frameName: string): void =>
    note({ kind: 'open', address: new URL(address, location.href).href, frameName });
  window.open = (address = '', frameName = ''): null => {
    openElsewhere(String(address), frameName);
    return null;
  };
  window.close = () => note({ kind: 'close' });
  // Whoever closes the window asks the shell first. A page that only goes elsewhere says so before.
  let isLeaving = false;
  (window as unknown as { navigation: EventTarget }).navigation.addEventListener('navigate', () => {
    isLeaving = true;
    // Taken back after the current task, so that a navigation within the page doesn't let a later
    // close pass unasked.
    setTimeout(() => (isLeaving = false));
  });
  addEventListener('beforeunload', (event) => {
    if (!isLeaving) event.preventDefault();
  });
  addEventListener('click', (event) => {
    const link = (event.target as Element).closest?.('a[href]') as HTMLAnchorElement | null;
    const staysHere = !link?.target || link.target === '_self';
    if (!link || event.defaultPrevented || (staysHere && !event.ctrlKey && !event.shiftKey)) return;
    event.preventDefault();
    openElsewhere(link.href, link.target);
  });

  // A dialog's veil lies over the title bar, but must not pin the window down.
  const isOnGrip = ({ target, clientY }: PointerEvent): boolean => {
    // Controls are checked first, since they may lie inside the drag bar and must stay clickable.
    const element = target as Element;
    if (element.closest('button, a, input, select, textarea, [data-no-drag]')) return false;
    if (element.closest('[data-window-drag]')) return true;
    const { top, width } = element.getBoundingClientRect();
    // A press on a modal dialog's backdrop has the dialog as its target, but lies outside its box.
    // With the dialog's top at 200 and the bar's bottom at 40, a press at 20 drags the window.
    const isVeil = element.matches(':modal') ? clientY < top : top <= 0 && width >= innerWidth;
    const bar = document.querySelector('[data-window-drag]')?.getBoundingClientRect();
    return isVeil && bar !== undefined && clientY < bar.bottom;
  };
  let grip: { x: number; y: number } | undefined;
  addEventListener('pointerdown', (event) => {
    if (event.button !== 0 || !isOnGrip(event)) return;
    // The distance from the window's corner stays constant while dragging: gripped at 500 with the
    // window at 300, it is 200, so a pointer at 650 puts the window at 450.
    grip = { x: event.screenX - screenX, y: event.screenY - screenY };
    // Keeps the moves coming when the pointer runs ahead of the window.
    (event.target as Element).setPointerCapture(event.pointerId);
  });
  addEventListener('pointermove', (event) => {
    if (grip) moveTo(event.screenX - grip.x, event.screenY - grip.y);
  });
  for (const end of ['pointerup', 'pointercancel']) addEventListener(end, () => (grip = undefined));

  return { setAccelerators: (keys) => (accelerators = keys) };
}
