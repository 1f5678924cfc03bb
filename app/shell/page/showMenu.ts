/**
 * Builds a menu in a shadow tree and runs it until one entry is chosen or the menu is dismissed.
 * While it is open, capturing listeners on the window take the listed events before the page's own
 * handlers, and everything else follows from them: arrow keys move the focus, a click or Escape
 * ends the menu. The map from enabled buttons to entry indexes is shared by drawing, walking and
 * choosing. Closing calls back only when there is a choice.
 */
export interface MenuEntry {
  label: string;
  isSeparator: boolean;
  enabled: boolean;
  checked: boolean;
  keys: string;
}

/**
 * A context menu laid over the page, in a tree of its own. Runs in the page. Only the user's own
 * choice counts, not a script's.
 */
export function showMenu(
  entries: MenuEntry[],
  position: { x: number; y: number },
  font: string,
  chosen: (choice: number) => void,
): void {
  document.getElementById('shell-menu')?.remove();
  const host = Object.assign(document.createElement('div'), { id: 'shell-menu' });
  const root = host.attachShadow({ mode: 'open' });
  root.innerHTML = `<style>
    :host { all: initial; position: fixed; inset: 0; z-index: 2147483647; }
    menu { position: absolute; margin: 0; padding: 6px; min-width: 168px; box-sizing: border-box; border-radius: 10px;
      background: #fff; box-shadow: 0 6px 24px #1d212929, 0 0 0 1px #1d21290f; outline: none; color: #4e5969;
      font: 14px/20px ${font}; cursor: default; }
    button { all: unset; display: flex; justify-content: space-between; gap: 24px; width: 100%; height: 32px;
      box-sizing: border-box; padding: 6px 10px; border-radius: 6px; }
    button:focus { background: #eaf1ff; color: #1d2129; }
    button:disabled { color: #a0a7b4; }
    small { font-size: 12px; color: #626b79; }
    hr { margin: 6px 4px; border: 0; border-top: 1px solid #e5e8ef; }
  </style><menu role="menu"></menu>`;
  const menu = root.querySelector('menu')!;
  const focused = document.activeElement as HTMLElement | null;
  // Holds enabled buttons only, so the arrow keys pass over the others. The number is the place in
  // `entries`, separators counted.
  const choices = new Map<EventTarget, number>();

  const close = (choice?: number): void => {
    // The focus goes back while the listeners still hide events, so the page sees no focus change.
    // `chosen` comes last, when the menu is gone and the old field has the keyboard again.
    focused?.focus();
    host.remove();
    for (const event of hidden) removeEventListener(event, hide, true);
    if (choice !== undefined) chosen(choice);
  };

  const walk = (event: KeyboardEvent): void => {
    const buttons = [...choices.keys()] as HTMLElement[];
    const at = buttons.indexOf(root.activeElement as HTMLElement);
    if (event.key === 'Escape') return close();
    if (event.key === 'Tab') return event.preventDefault();
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    event.preventDefault();
    // With nothing focused, Down starts at 0 and Up at -1, which `at` reads as the last button.
    // The remainder wraps the end: after index 2 of 3 comes 3 % 3 = 0. Without buttons it is NaN
    // and nothing is focused.
    const next =
      at < 0 ? (event.key === 'ArrowDown' ? 0 : -1) : at + (event.key === 'ArrowDown' ? 1 : -1);
    buttons.at(next % buttons.length)?.focus();
  };

  // The page would take it for leaving the field, or for a click beside what it has open.
  const hidden =
    'focus blur focusin focusout keydown pointerdown mousedown click contextmenu'.split(' ');
  const hide = (event: Event): void => {
    const { type, target, isTrusted } = event;
    if (target === window) return type === 'blur' ? close() : undefined;
    event.stopImmediatePropagation();
    // A press moves the keyboard nowhere.
    if (type === 'mousedown' || type === 'contextmenu') event.preventDefault();
    if (type === 'keydown') walk(event as KeyboardEvent);
    const path = event.composedPath();
    const button = path.find((element) => choices.has(element));
    // A right press outside closes at once, so the `contextmenu` event that follows it reaches the
    // page again.
    const opensNext = type === 'mousedown' && (event as MouseEvent).button === 2;
    if (type === 'click' && button) close(isTrusted ? choices.get(button) : undefined);
    else if ((type === 'click' || opensNext) && !path.includes(menu)) close();
  };

  entries.forEach(({ label, isSeparator, enabled, checked, keys }, index) => {
    if (isSeparator) return menu.append(document.createElement('hr'));
    const button = document.createElement('button');
    button.role = 'menuitem';
    button.disabled = !enabled;
    button.textContent = (checked ? '✓ ' : '') + label;
    button.append(Object.assign(document.createElement('small'), { textContent: keys }));
    button.onpointerenter = () => button.focus();
    if (enabled) choices.set(button, index);
    menu.append(button);
  });
  for (const event of hidden) addEventListener(event, hide, true);
  document.documentElement.append(host);
  // The size can be measured only after the host is in the document. In a window 1000 wide, a menu
  // of 168 asked for at 900 moves to 828; if the window is too small, the margin of 4 at the left
  // and top wins.
  const { offsetWidth, offsetHeight } = menu;
  menu.style.left = `${Math.max(4, Math.min(position.x, innerWidth - offsetWidth - 4))}px`;
  menu.style.top = `${Math.max(4, Math.min(position.y, innerHeight - offsetHeight - 4))}px`;
  // Without a tab index the `menu` element couldn't take the focus, and keys would still go to the
  // page's field.
  menu.tabIndex = -1;
  menu.focus();
}
