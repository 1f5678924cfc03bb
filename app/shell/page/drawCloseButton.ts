/** Lays a close button over a page of the web; Escape does the same. Runs beside `watchWebPage`, which hears it. */
export function drawCloseButton(label: string): void {
  if (window !== top) return;
  const close = () => dispatchEvent(new Event('shell:close'));
  // Before the page can keep it to itself.
  addEventListener(
    'keydown',
    ({ key, isComposing }) => {
      if (key === 'Escape' && !isComposing) close();
    },
    true,
  );
  addEventListener('DOMContentLoaded', () => {
    const host = document.createElement('div');
    host.style.cssText =
      'all: initial; position: fixed; top: 13px; right: 13px; z-index: 2147483647';
    const button = document.createElement('button');
    button.type = 'button';
    button.title = button.ariaLabel = label;
    button.style.cssText = `width: 32px; height: 32px; padding: 0; border: 0; border-radius: 8px;
      cursor: pointer; font: 22px/30px sans-serif; color: #4e5969; background: #ffffffd9`;
    button.textContent = '×';
    button.addEventListener('click', close);
    host.attachShadow({ mode: 'closed' }).append(button);
    document.documentElement.append(host);
  });
}
