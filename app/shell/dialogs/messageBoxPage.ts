import type { MessageBoxOptions } from '../api';
import { dialogPage } from './dialogPage';

export function messageBoxPage(options: MessageBoxOptions): string {
  return dialogPage(options.title ?? '', styles, buildMessageBox, options);
}

const styles = `
main { flex: 1; display: flex; align-items: flex-start; gap: 16px; padding: 24px 20px 0; overflow: auto; }
main > div { min-height: 32px; align-content: center; }
.sign { flex: none; width: 32px; height: 32px; border-radius: 50%; display: grid; place-items: center;
  font-size: 18px; font-weight: 600; background: #e4ecff; color: var(--accent); }
.sign.warning { background: #fff3e0; color: #b36200; }
.sign.error { background: #fdebec; color: #c62f36; }
h1 { margin: 0; font-size: 15px; line-height: 22px; font-weight: 600; white-space: pre-wrap; overflow-wrap: anywhere; }
p { margin: 6px 0 0; color: #4e5969; white-space: pre-wrap; overflow-wrap: anywhere; user-select: text; }
label { display: flex; align-items: center; gap: 8px; margin-top: 14px; color: #4e5969; }
input { width: 16px; height: 16px; margin: 0; accent-color: var(--accent); }
`;

/** Runs in the page. */
function buildMessageBox(options: MessageBoxOptions): void {
  const buttons = options.buttons?.length ? options.buttons : ['确定'];
  const cancel = options.cancelId ?? (buttons.length > 1 ? buttons.length - 1 : 0);
  const element = (name: string, properties: object, ...children: Node[]): HTMLElement => {
    const made = Object.assign(document.createElement(name), properties);
    made.append(...children);
    return made;
  };
  const tick = element('input', { type: 'checkbox', checked: options.checkboxChecked });
  const answer = (response: number): void =>
    desktop.send('shell:answer', {
      response,
      checkboxChecked: (tick as HTMLInputElement).checked,
    });

  const texts = element('div', {}, element('h1', { id: 'message', textContent: options.message }));
  if (options.detail) texts.append(element('p', { id: 'detail', textContent: options.detail }));
  if (options.checkboxLabel) {
    texts.append(element('label', {}, tick, document.createTextNode(options.checkboxLabel)));
  }
  const type = options.type ?? 'info';
  const sign = type === 'question' ? '?' : type === 'info' ? 'i' : '!';
  const main = element(
    'main',
    {},
    element('span', { className: `sign ${type}`, textContent: sign, ariaHidden: 'true' }),
    texts,
  );

  const primary = options.defaultId ?? (buttons.length > 1 && cancel === 0 ? 1 : 0);
  const made = buttons.map((textContent, index) => {
    const className = index === primary ? 'primary' : '';
    return element('button', { textContent, className, onclick: () => answer(index) });
  });
  // At the end, in whichever order a caller names them.
  const row = element('footer', {}, ...made.filter((button) => button !== made[primary]));
  if (made[primary]) row.append(made[primary]);
  document.body.append(main, row);
  document.body.role = 'alertdialog';
  document.body.setAttribute('aria-labelledby', 'message');
  document.body.setAttribute('aria-describedby', 'detail');
  made[primary]?.focus();
  addEventListener('keydown', (event) => {
    if (event.key === 'Escape') answer(cancel);
  });
  desktop.send('shell:fit', Math.ceil(texts.offsetHeight + 24 + row.offsetHeight + 8));
}
