/**
 * Leaves the browser only the keys that type, edit and move the cursor: it has too many others to
 * name them. The page still hears every key. Runs in the page and in its frames.
 */
export function silenceBrowserKeys(): void {
  const isMac = navigator.userAgent.includes('Macintosh');
  const editing = /^(Shift\+)?(v|z|Arrow\w+|Home|End)$|^([acxy]|Backspace|Delete|Insert|Enter)$/;
  const browsersOwn =
    /^(F\d+|Browser\w+|Shift\+Escape|Zoom\w+|Print|Find|Open|New|Close|Save|Help)$/;

  /** By the shell, while the browser couldn't take what would be pasted. */
  const isHeldPaste = ({ key, code, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean =>
    (globalThis as { isPasteHeld?: boolean }).isPasteHeld === true &&
    (key === 'Paste' ||
      (shiftKey && key === 'Insert') ||
      ((ctrlKey || metaKey) && (code === 'KeyV' || key.toLowerCase() === 'v')));

  const isBrowserKey = (event: KeyboardEvent): boolean => {
    const { key, code, ctrlKey, metaKey, altKey, shiftKey } = event;
    const shift = shiftKey ? 'Shift+' : '';
    if (event.getModifierState('AltGraph')) return false;
    if (ctrlKey || metaKey) {
      const isOtherScript = /^[^ -~]$/.test(key);
      const name = isOtherScript ? code.replace('Key', '') : key;
      return altKey || !editing.test(shift + (name.length === 1 ? name.toLowerCase() : name));
    }
    if (altKey) return !isMac;
    const opensMenu = shiftKey && key === 'F10';
    return !opensMenu && (browsersOwn.test(key) || browsersOwn.test(shift + key));
  };

  // Only while Control is held: a listener that may cancel the wheel slows all scrolling.
  const keepZoom = (event: WheelEvent): void => {
    if (event.ctrlKey) event.preventDefault();
    else removeEventListener('wheel', keepZoom);
  };

  addEventListener(
    'keydown',
    (event) => {
      if (event.ctrlKey) addEventListener('wheel', keepZoom, { passive: false });
      if (isBrowserKey(event) || isHeldPaste(event)) event.preventDefault();
    },
    true,
  );
  addEventListener(
    'mouseup',
    (event) => {
      const isBackOrForward = event.button > 2;
      if (isBackOrForward) event.preventDefault();
    },
    true,
  );
}
