import { cleanMarkup } from '@kit/pops/noteHtml';

/** Marks a picture that stands on a line of its own. */
export const PICTURE_BLOCK = 'ql-image-block';

const CHECK_BOXES = 'input[type=checkbox i], img.checkbox_check, img.checkbox_uncheck';

/** Stored HTML as the editor reads it, without active content. `isPreview` knows the pictures on their way. */
export function preprocessInputHtml(
  stored: string,
  isPreview: (address: string) => boolean,
): string {
  const body = parse(stored);
  body.querySelectorAll(CHECK_BOXES).forEach(readCheckBox);
  body.querySelectorAll('div.image-wrap').forEach(readPictureBlock);
  body.querySelectorAll('pre').forEach(readCode);
  for (const picture of body.querySelectorAll('img')) {
    const address = picture.getAttribute('src') ?? '';
    const isKept = /^(https?:)?\/\//i.test(address) || isPreview(address);
    if (!isKept) (picture.closest(`.${PICTURE_BLOCK}`) ?? picture).remove();
  }
  return cleanMarkup(body.innerHTML);
}

/** Into a document that shows nothing, loads nothing and runs nothing. */
function parse(html: string): HTMLElement {
  return new DOMParser().parseFromString(`<body>${html}`, 'text/html').body;
}

/** A box at the start of a paragraph makes it a line of a checklist; elsewhere it becomes a sign. */
function readCheckBox(box: Element): void {
  const isChecked = box.matches('[checked], .checkbox_check');
  const line = box.parentElement!;
  if (!line.matches('p, div') || line.firstChild !== box) {
    return box.replaceWith(isChecked ? '☑' : '☐');
  }
  box.remove();
  if (line.firstChild instanceof Text) line.firstChild.data = withoutGap(line.firstChild.data);
  const list = line.ownerDocument.createElement('ul');
  list.dataset.checked = String(isChecked);
  const item = list.appendChild(line.ownerDocument.createElement('li'));
  for (const name of ['class', 'style']) item.setAttribute(name, line.getAttribute(name) ?? '');
  item.append(...line.childNodes);
  line.replaceWith(list);
}

function withoutGap(text: string): string {
  return text.replace(/^\u00a0/, '');
}

function readPictureBlock(wrap: Element): void {
  const picture = wrap.querySelector('img');
  const block = wrap.parentElement?.parentElement;
  const holdsNothingElse =
    block?.matches('div') &&
    !block.textContent.trim() &&
    block.querySelectorAll('img').length === 1;
  if (!picture || !block || !holdsNothingElse) return;
  block.classList.add(PICTURE_BLOCK);
  block.replaceChildren(picture);
}

/** One element a line, so that empty lines count too. */
function readCode(code: HTMLPreElement): void {
  for (const lineBreak of code.querySelectorAll('br')) lineBreak.replaceWith('\n');
  const lines = code.textContent.replaceAll('\u00a0', ' ').replace(/\n$/, '').split('\n');
  for (const text of lines) {
    const line = code.ownerDocument.createElement('pre');
    line.append(text || code.ownerDocument.createElement('br'));
    code.before(line);
  }
  code.remove();
}
