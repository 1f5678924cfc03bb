/*
 * Builds the page of a message box and reports what its user answers. The styles, the options and
 * a function to run go to dialogPage; in the page that function creates the elements and sends
 * `shell:answer` with the index of a button and the state of the tick. Once all is laid out it
 * also sends `shell:fit` with the height that the contents need.
 */
import type { MessageBoxOptions } from '../api';
import { dialogPage } from './dialogPage';

export function messageBoxPage(options: MessageBoxOptions): string {
  return dialogPage(options.title ?? '', styles, buildMessageBox, options);
}

/**
 * The message is bold only where a detail follows it (`p:has(+ p)`). A backslash at the end of a
 * line keeps the line break out of the image's address.
 */
const styles = `
main { flex: 1; display: flex; align-items: flex-start; gap: 16px; padding: 24px 22px 0; overflow: auto; }
main > div { min-height: 26px; }
.sign { flex: none; width: 24px; margin-top: 2px; border-radius: 50%; background: #e4ecff; color: var(--accent);
  font-weight: 700; font-size: 16px; line-height: 24px; text-align: center; }
.sign.warning { background: #fff3dc; color: #f08c00; }
.sign.error { background: #fdecec; color: #e5484d; }
p { margin: 0; white-space: pre-wrap; overflow-wrap: anywhere; user-select: text; }
p:has(+ p) { margin-bottom: 4px; font-weight: 600; }
label { display: flex; align-items: center; gap: 8px; margin-top: 12px; }
input { width: 16px; height: 16px; margin: 0; border: 1px solid #c9cdd8; border-radius: 4px; appearance: none; }
input:checked { border-color: var(--accent); background: var(--accent) url("data:image/svg+xml,\
<svg xmlns='http://www.w3.org/2000/svg' viewBox='-2 -2 28 28' fill='none' stroke='white' stroke-width='4'\
 stroke-linecap='round' stroke-linejoin='round'><path d='M20 6 9 17l-5-5'/></svg>"); }
`;

/** Runs in the page. */
function buildMessageBox(options: MessageBoxOptions): void {
  // An empty list gets the single button, too.
  const buttons = options.buttons?.length ? options.buttons : ['确定'];
  // What Escape answers: the last of several buttons, so 2 of three, or else the only one.
  const cancel = options.cancelId ?? (buttons.length > 1 ? buttons.length - 1 : 0);
  // Sets properties, not attributes, hence `className`; through `textContent` a caller's text is
  // never read as markup.
  const element = (name: string, properties: object, ...children: Node[]): HTMLElement => {
    const made = Object.assign(document.createElement(name), properties);
    made.append(...children);
    return made;
  };
  // Made even without a label, because each answer reads its state.
  const tick = element('input', { type: 'checkbox', checked: options.checkboxChecked });
  const answer = (response: number): void =>
    desktop.send('shell:answer', {
      response,
      checkboxChecked: (tick as HTMLInputElement).checked,
    });

  const texts = element('div', {}, element('p', { id: 'message', textContent: options.message }));
  if (options.detail) texts.append(element('p', { id: 'detail', textContent: options.detail }));
  if (options.checkboxLabel) {
    texts.append(element('label', {}, tick, document.createTextNode(options.checkboxLabel)));
  }
  const type = options.type ?? 'info';
  const sign = type === 'warning' || type === 'error' ? '!' : 'i';
  const main = element(
    'main',
    {},
    element('span', { className: `sign ${type}`, textContent: sign, ariaHidden: 'true' }),
    texts,
  );

  // Where the first of several buttons cancels, the second is the primary one: with `cancelId` 0
  // of three buttons that is 1.
  const primary = options.defaultId ?? (buttons.length > 1 && cancel === 0 ? 1 : 0);
  const made = buttons.map((textContent, index) => {
    const className = index === primary ? 'primary' : '';
    // The index is the caller's, so the new order in the row doesn't change the answer.
    return element('button', { textContent, className, onclick: () => answer(index) });
  });
  // At the end, in whichever order a caller names them.
  const row = element('footer', {}, ...made.filter((button) => button !== made[primary]));
  // With a `defaultId` out of range no button is primary, and the row above already holds them
  // all.
  if (made[primary]) row.append(made[primary]);
  document.body.append(main, row);
  document.body.role = 'alertdialog';
  document.body.setAttribute('aria-labelledby', 'message');
  document.body.setAttribute('aria-describedby', 'detail');
  made[primary]?.focus();
  addEventListener('keydown', (event) => {
    if (event.key === 'Escape') answer(cancel);
  });
  // Measured only now, as elements outside the document have no height. The 24 is the padding
  // above the texts in `main`.
  desktop.send('shell:fit', Math.ceil(texts.offsetHeight + 24 + row.offsetHeight));
}
