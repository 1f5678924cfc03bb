import codeTheme from 'codemirror/theme/dracula.css?inline';
import scrollBars from '@static/styles/scrollBars.css?inline';
import tokens from '@static/styles/tokens.css?inline';
import { pageSetting } from '@shared/base/pageSetting';
import { pause } from '@shared/base/pause';
import { EndableWorker } from './endableWorker';
import { finishBlock } from './finishBlock';
import styles from './preview.css?inline';

const LINE_MARKS = / data-line="(\d+)"/g;
const LONGEST_WRITING = 15_000;
/** In characters, of a text that can't be rendered. */
const MOST_TYPED = 100_000;

/** In characters of markup: laying out more would take seconds. */
const MOST_DRAWN = 10_000_000;

/** In milliseconds: new text waits so long for its drawings, while the text that it replaces stays. */
const PATIENCE = 2000;
const PATIENCE_AT_FIRST = 200;

const writer = new EndableWorker();

interface ShownBlock {
  html: string;
  nodes: ChildNode[];
  /** In characters of the markup that has taken the place of text. */
  drawn: number;
  /** Drawn, or not worth waiting for any longer. */
  ready: Promise<void>;
}

/** The document of a preview's frame. */
export class PreviewPage {
  readonly content: HTMLElement;
  private shown: ShownBlock[] = [];
  /** What is shown, and what is about to be. */
  private wanted = new Set<ShownBlock>();
  private drawn = 0;
  private latest: object | undefined;

  constructor(private readonly page: Document) {
    page.documentElement.lang = 'zh-CN';
    page.head.appendChild(page.createElement('style')).textContent =
      tokens + scrollBars + codeTheme + styles;
    this.content = page.body.appendChild(page.createElement('div'));
    this.content.id = '_markdown_body';
    this.content.className = 'markdown-body';
    page.addEventListener('click', (event) => this.followClick(event));
    page.addEventListener('auxclick', (event) => this.followClick(event));
  }

  /** Only the latest text counts. What is new in it comes with its drawings, so that nothing flickers. */
  async show(text: string): Promise<void> {
    this.stop();
    const latest = (this.latest = {});
    const isLatest = () => latest === this.latest && this.isOpen();
    const blocks = await writer
      .run('blocks', [text, pageSetting('diagramServer')], LONGEST_WRITING, isLatest)
      .catch(() => [asTyped(text)]);
    if (!blocks || !isLatest()) return;
    const next = this.build(blocks);
    this.want([...this.shown, ...next]);
    await Promise.all(next.map(({ ready }) => ready));
    if (isLatest()) this.place(next);
  }

  /** Gives up a text that is under way; what is shown stays. */
  stop(): void {
    this.latest = undefined;
  }

  /** A frame that was taken away keeps its document. */
  private isOpen(): boolean {
    return this.page.defaultView !== null;
  }

  private want(blocks: ShownBlock[]): void {
    this.wanted = new Set(blocks);
    this.drawn = [...this.wanted].reduce((sum, { drawn }) => sum + drawn, 0);
  }

  /** Blocks that read as before stay, with their pictures and drawings, also those that are being drawn. */
  private build(blocks: string[]): ShownBlock[] {
    const unused = new Map<string, ShownBlock[]>();
    for (const block of this.wanted) {
      const key = keyOf(block.html);
      if (!unused.get(key)?.push(block)) unused.set(key, [block]);
    }
    return blocks.map((html) => {
      const kept = unused.get(keyOf(html))?.shift();
      return kept ? renumber(kept, html) : this.buildBlock(html);
    });
  }

  private buildBlock(html: string): ShownBlock {
    const template = document.createElement('template');
    template.innerHTML = html.trim();
    const content = this.page.adoptNode(template.content);
    const block = { html, nodes: [...content.childNodes], drawn: 0, ready: Promise.resolve() };
    const drawings = finishBlock(content, (length) => this.takeRoom(block, length));
    const patience = this.shown.length > 0 ? PATIENCE : PATIENCE_AT_FIRST;
    block.ready = Promise.race([drawings, pause(patience)]);
    return block;
  }

  private takeRoom(block: ShownBlock, length = 0): boolean {
    if (!this.isOpen() || !this.wanted.has(block) || this.drawn + length > MOST_DRAWN) return false;
    this.drawn += length;
    block.drawn += length;
    return true;
  }

  private place(blocks: ShownBlock[]): void {
    const before = this.shown;
    this.shown = blocks;
    this.want(blocks);
    for (const block of before) {
      if (!this.wanted.has(block)) block.nodes.forEach((node) => node.remove());
    }
    let next = this.content.firstChild;
    for (const node of blocks.flatMap(({ nodes }) => nodes)) {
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

/** For a note that would take too long, or become too much. */
function asTyped(text: string): string {
  const block = document.createElement('pre');
  block.textContent = text.slice(0, MOST_TYPED);
  return block.outerHTML;
}

function keyOf(html: string): string {
  return html.replace(LINE_MARKS, '');
}

function renumber(block: ShownBlock, html: string): ShownBlock {
  const { html: before, nodes } = block;
  block.html = html;
  if (before === html) return block;
  const lines = [...html.matchAll(LINE_MARKS)];
  nodes
    .filter((node): node is Element => node.nodeType === Node.ELEMENT_NODE)
    .flatMap((element) => [element, ...element.querySelectorAll('[data-line]')])
    .filter((element) => element.hasAttribute('data-line'))
    .forEach((element, index) => element.setAttribute('data-line', lines[index]?.[1] ?? ''));
  return block;
}
