import { EMPTY_NOTE } from './previews';
import { PICTURE_BLOCK } from './readRichText';

const KEPT_ATTRIBUTES = /^(alt|class|height|href|rel|src|style|target|width)$/;
const EVERY_CHANGE = { subtree: true, childList: true, characterData: true, attributes: true };
const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/**
 * Gives the editor's content in the stored form, which other clients read and write too. It writes only
 * the blocks that changed since its last call.
 */
export function outputWriter(editorContent: Element): () => string {
  const written = new WeakMap<Node, string>();
  const forget = (changes: MutationRecord[]) => {
    for (const { target, addedNodes } of changes) {
      // A block that comes back may have changed while it was out of sight.
      for (const node of addedNodes) written.delete(node);
      for (let node: Node | null = target; node; node = node.parentNode) written.delete(node);
    }
  };
  const observer = new MutationObserver(forget);
  observer.observe(editorContent, EVERY_CHANGE);
  return () => {
    forget(observer.takeRecords());
    let html = '';
    for (let block = editorContent.firstElementChild; block; block = block.nextElementSibling) {
      if (!written.has(block)) written.set(block, writeBlock(block));
      html += written.get(block)!;
    }
    return html || EMPTY_NOTE;
  };
}

function writeBlock(block: Element): string {
  if (block.tagName === 'OL') return writeLists(block);
  if (block.classList.contains('ql-code-block-container')) return writeCode(block);
  if (block.classList.contains(PICTURE_BLOCK)) return writePictureBlock(block);
  return writeElement(block);
}

/** The editor holds lines of all kinds of lists in one element. */
function writeLists(list: Element): string {
  let html = '';
  let open = '';
  for (const item of list.children) {
    const kind = item.getAttribute('data-list');
    const tag = kind === 'ordered' ? 'ol' : kind === 'bullet' ? 'ul' : '';
    if (tag !== open) html += (open && `</${open}>`) + (tag && `<${tag}>`);
    open = tag;
    html += tag ? writeElement(item) : writeCheckLine(item, kind === 'checked');
  }
  return html + (open && `</${open}>`);
}

function writeCheckLine(item: Element, isChecked: boolean): string {
  const box = `<input type="checkbox"${isChecked ? ' checked="true"' : ''}>`;
  // Readers drop one blank behind the box.
  const text = writeChildren(item).replace(/^&nbsp;/, '$&$&');
  return `<p${writeAttributes(item)}>${box}${text}</p>`;
}

function writeCode(container: Element): string {
  // Programs can depend on their tabs.
  const write = (text: string) => text.split('\t').map(writeText).join('&#9;');
  const lines = [...container.children].map((line) => `${write(line.textContent)}<br>`);
  return `<pre class="ql-syntax" spellcheck="false">${lines.join('')}</pre>`;
}

function writePictureBlock(block: Element): string {
  const address = block.querySelector('img')?.getAttribute('src');
  if (!address) return '';
  const classes = [...block.classList].filter((name) => name !== PICTURE_BLOCK).join(' ');
  return (
    `<div${classes && writeAttribute('class', classes)}><div><div class="image-wrap">` +
    `<img${writeAttribute('src', address)} alt=""></div></div></div>`
  );
}

function writeElement(element: Element): string {
  const tag = element.localName;
  if (tag === 'br') return '<br>';
  if (tag === 'img') return `<img${writeAttributes(element)}>`;
  if (element.className === 'ql-ui') return '';
  if (element.className === 'ql-cursor') return writeChildren(element);
  const inner = writeChildren(element);
  // Formats that wait at the cursor hold no text yet.
  if (!inner && !/^(p|li|h\d|blockquote|td)$/.test(tag)) return '';
  return `<${tag}${writeAttributes(element)}>${inner || '<br>'}</${tag}>`;
}

function writeChildren(element: Element): string {
  let html = '';
  for (let child = element.firstChild; child; child = child.nextSibling) {
    html += child instanceof Text ? writeText(child.data) : writeElement(child as Element);
  }
  return html;
}

/** The editor's cursor is a U+FEFF, which would count as white space. */
function writeText(text: string): string {
  return text.replace(/[&<>\s]/g, (sign) =>
    sign === '\ufeff' ? '' : (entities[sign] ?? '&nbsp;'),
  );
}

/** In a fixed order: the editor's own depends on the order in which formats were given. */
function writeAttributes(element: Element): string {
  if (!element.hasAttributes()) return '';
  const names = element.getAttributeNames().filter((name) => KEPT_ATTRIBUTES.test(name));
  return names
    .sort()
    .map((name) => writeAttribute(name, inOrder(name, element.getAttribute(name)!)))
    .join('');
}

function inOrder(name: string, value: string): string {
  if (name === 'class') return value.split(' ').sort().join(' ');
  return name === 'style'
    ? value
        .split(/(?<=;) /)
        .sort()
        .join(' ')
    : value;
}

function writeAttribute(name: string, value: string): string {
  return ` ${name}="${value.replace(/[&<>"]/g, (sign) => entities[sign]!)}"`;
}
