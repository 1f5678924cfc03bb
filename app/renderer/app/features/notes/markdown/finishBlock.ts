import styleSheet from 'katex/dist/katex.min.css?url';
import { pause } from '@shared/base/pause';
import { translateNotepicUrl } from '@shared/base/urlTranslator';
import { EndableWorker } from './endableWorker';

const LONGEST_DRAWING = 5000;
/** The first of a start takes its time. */
const LONGEST_DIAGRAM = 20_000;
/** Whenever some are shown, the page is laid out anew. */
const FORMULAS_AT_ONCE = 200;
const MOST_FORMULAS = 1000;
/** One that is in the cache shows at once, and no other holds up the text around it. */
const LONGEST_PICTURE = 300;

/** Whether the block is still wanted, and its page has room for so many more characters of markup. */
type TakeRoom = (length?: number) => boolean;

const drawer = new EndableWorker();
/** Nothing else waits for diagrams. */
const diagramDrawer = new EndableWorker();

/**
 * Completes the renderer's output, also when that is in the page already. What fails, takes too long or needs
 * too much room stays as it was written.
 */
export async function finishBlock(block: DocumentFragment, takeRoom: TakeRoom): Promise<void> {
  const pictures = [...block.querySelectorAll('img')];
  for (const picture of pictures) {
    picture.setAttribute('src', translateNotepicUrl(picture.getAttribute('src')));
  }
  for (const link of block.querySelectorAll('a')) link.target = '_blank';
  const find = (selector: string) => [...block.querySelectorAll<HTMLElement>(selector)];
  const work = [
    ...find('pre.code').map((code) => highlight(code, takeRoom)),
    ...find('pre.flowchart').map((chart) => drawFlowchart(chart, takeRoom)),
    ...find('pre.uml').map((diagram) => drawDiagram(diagram, takeRoom)),
  ];
  for (const element of find('.math:not(code)').slice(0, MOST_FORMULAS)) {
    work.push(new Promise((done) => gather({ element, takeRoom, done })));
  }
  await Promise.all([
    ...work.map((each) => each.catch((error) => console.error(error))),
    ...pictures.map((picture) => Promise.race([arrivalOf(picture), pause(LONGEST_PICTURE)])),
  ]);
}

function arrivalOf(picture: HTMLImageElement): Promise<unknown> {
  return new Promise((resolve) => (picture.onload = picture.onerror = resolve));
}

async function highlight(block: HTMLElement, takeRoom: TakeRoom): Promise<void> {
  const code = block.querySelector('code')!;
  const values = [code.textContent, block.dataset.language ?? ''] as const;
  const markup = await drawer.run('code', values, LONGEST_DRAWING, takeRoom);
  if (!markup || !takeRoom(markup.length)) return;
  code.innerHTML = markup;
  block.classList.add('CodeMirror', 'cm-s-dracula');
}

interface Formula {
  element: HTMLElement;
  takeRoom: TakeRoom;
  done: () => void;
}

let gathered: Formula[] = [];

/** A long note has thousands, each in a block of its own. */
function gather(formula: Formula): void {
  if (gathered.push(formula) > 1) return;
  queueMicrotask(() => {
    const all = gathered;
    gathered = [];
    for (let start = 0; start < all.length; start += FORMULAS_AT_ONCE) {
      void typeset(all.slice(start, start + FORMULAS_AT_ONCE));
    }
  });
}

/** Halves of what takes too long are tried again, so that one formula costs no other its place. */
async function typeset(formulas: Formula[]): Promise<void> {
  const typed = formulas.map(({ element: { textContent: text, tagName } }) => ({
    text,
    isDisplayed: tagName === 'DIV',
  }));
  const isWanted = () => formulas.some(({ takeRoom }) => takeRoom());
  try {
    const results = await drawer.run('formulas', [typed], LONGEST_DRAWING, isWanted);
    for (const [place, { element, takeRoom }] of formulas.entries()) {
      const { markup = '', error } = results?.[place] ?? {};
      if (error) complain(element, 'katex-error', error);
      if (!markup || !takeRoom(markup.length)) continue;
      addStyleSheet(element.ownerDocument);
      element.innerHTML = markup;
    }
  } catch (error) {
    const middle = Math.ceil(formulas.length / 2);
    if (middle === formulas.length) console.error(error);
    else await Promise.all([formulas.slice(0, middle), formulas.slice(middle)].map(typeset));
  }
  for (const { done } of formulas) done();
}

async function drawFlowchart(block: HTMLElement, takeRoom: TakeRoom): Promise<void> {
  const drawn = await drawer.run('flowchart', [block.textContent], LONGEST_DRAWING, takeRoom);
  if (drawn?.error) complain(block, 'flowchart-error', `Flowchart parse error: ${drawn.error}`);
  if (!drawn?.markup || !takeRoom(drawn.markup.length)) return;
  block.innerHTML = drawn.markup;
  block.querySelectorAll('a').forEach(secureLink);
}

/** The diagram becomes a picture, in which nothing runs. */
async function drawDiagram(block: HTMLElement, takeRoom: TakeRoom): Promise<void> {
  const svg = await diagramDrawer.run('diagram', [block.textContent], LONGEST_DIAGRAM, takeRoom);
  if (!svg || !takeRoom(svg.length)) return;
  const src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
  const picture = Object.assign(new Image(), { src, alt: block.title });
  await picture.decode();
  block.replaceChildren(picture);
}

/** The message quotes what was typed. */
function complain(element: HTMLElement, className: string, message: string): void {
  element.className = className;
  element.textContent = message;
}

/** The library takes any address, also one that runs a script. */
function secureLink(link: Element): void {
  const address = link.getAttribute('xlink:href') ?? link.getAttribute('href') ?? '';
  if (/^https?:\/\//i.test(address)) link.setAttribute('target', '_blank');
  else link.replaceWith(...link.childNodes);
}

function addStyleSheet(page: Document): void {
  if (page.querySelector('link.formulas')) return;
  const link = { rel: 'stylesheet', href: styleSheet, className: 'formulas' };
  page.head.append(Object.assign(page.createElement('link'), link));
}
