import codeTheme from 'codemirror/theme/dracula.css?inline';
import { finishBlock } from './finishBlock';
import { renderBlocks } from './markdownRenderer';
import styles from './preview.css?inline';

const LINE_MARKS = / data-line="(\d+)"/g;
/** In milliseconds. */
const TURN = 6;

interface ShownBlock {
  html: string;
  nodes: ChildNode[];
}

/** The document of a preview's frame. */
export class PreviewPage {
  readonly content: HTMLElement;
  private shown: ShownBlock[] = [];
  private nextTurn: number | undefined;

  constructor(private readonly page: Document) {
    page.documentElement.lang = 'zh-CN';
    page.head.appendChild(page.createElement('style')).textContent = codeTheme + styles;
    this.content = page.body.appendChild(page.createElement('div'));
    this.content.id = '_markdown_body';
    this.content.className = 'markdown-body';
    page.addEventListener('click', (event) => this.followClick(event));
    page.addEventListener('auxclick', (event) => this.followClick(event));
  }

  /** A long text is rendered in turns, between which keys get through. */
  show(text: string): void {
    this.stop();
    this.takeTurn(this.render(text));
  }

  /** Gives up a rendering that is under way; what is shown stays. */
  stop(): void {
    clearTimeout(this.nextTurn);
  }

  private takeTurn(steps: Iterator<void>): void {
    const end = performance.now() + TURN;
    while (performance.now() < end) if (steps.next().done) return;
    this.nextTurn = window.setTimeout(() => this.takeTurn(steps));
  }

  /** Blocks that read as before stay, with their pictures and drawings. */
  private *render(text: string): Generator<void> {
    const blocks = yield* renderBlocks(text);
    const unused = new Map<string, ShownBlock[]>();
    for (const block of this.shown) {
      const key = keyOf(block.html);
      if (!unused.get(key)?.push(block)) unused.set(key, [block]);
    }
    yield;
    this.shown = blocks.map((html) => {
      const kept = unused.get(keyOf(html))?.shift();
      return kept ? renumber(kept, html) : build(html);
    });
    for (const { nodes } of [...unused.values()].flat()) nodes.forEach((node) => node.remove());
    let next = this.content.firstChild;
    for (const node of this.shown.flatMap(({ nodes }) => nodes)) {
      if (node === next) next = next.nextSibling;
      else this.content.insertBefore(node, next);
    }
  }

  /** Links within the note scroll to their place, and only those to the web open anything. */
  private followClick(event: MouseEvent): void {
    if (event.button > 1) return;
    const target = event.target as Element;
    const link = target.closest('a');
    const address = link?.getAttribute('href') ?? link?.getAttribute('xlink:href') ?? '';
    if (link || target.closest('.taskListItem')) event.preventDefault();
    if (address.startsWith('#')) this.page.getElementById(address.slice(1))?.scrollIntoView();
    else if (/^(https?:|mailto:|\/\/)/i.test(address)) window.open(address);
  }
}

function keyOf(html: string): string {
  return html.replace(LINE_MARKS, '');
}

function build(html: string): ShownBlock {
  const template = document.createElement('template');
  template.innerHTML = html.trim();
  finishBlock(template.content);
  return { html, nodes: [...template.content.childNodes] };
}

function renumber({ html: before, nodes }: ShownBlock, html: string): ShownBlock {
  if (before === html) return { html, nodes };
  const lines = [...html.matchAll(LINE_MARKS)];
  nodes
    .filter((node): node is Element => node.nodeType === Node.ELEMENT_NODE)
    .flatMap((element) => [element, ...element.querySelectorAll('[data-line]')])
    .filter((element) => element.hasAttribute('data-line'))
    .forEach((element, index) => element.setAttribute('data-line', lines[index]?.[1] ?? ''));
  return { html, nodes };
}
