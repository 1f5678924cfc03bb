/*
 * Imitates as much of a browser's document as drawing libraries ask for, without a browser.
 * svgDocument() makes a page whose factories hand out elements; these keep children, attributes
 * and text, and toString() writes the finished tree as markup. There are no fonts, so sizes of
 * texts are estimated from the number and kind of their signs.
 */
import { escapeMarkup } from '@base/escapeMarkup';

const colours: Record<string, string> = { white: 'rgb(255, 255, 255)' };

/** Of the width of an "em": signs of the East fill it, others about half of it. */
const widthOf = (text: string) =>
  [...text].reduce((sum, sign) => sum + (sign > '\u2e80' ? 1 : 0.56), 0);

/** As much of an element as the libraries need that draw diagrams. It is no part of any page. */
class SvgElement {
  readonly childNodes: SvgElement[] = [];
  readonly style: Record<string, string> = {};
  parentNode: SvgElement | null = null;
  private readonly attributes = new Map<string, string>();
  /**
   * The element's own text, which comes before that of its children in textContent and in the
   * markup.
   */
  private text = '';

  constructor(
    readonly tagName: string,
    readonly ownerDocument: object,
  ) {}

  get textContent(): string {
    return this.text + this.childNodes.map((child) => child.textContent).join('');
  }

  set textContent(text: string) {
    this.childNodes.length = 0;
    this.text = text;
  }

  get firstChild(): SvgElement | null {
    return this.childNodes[0] ?? null;
  }

  get lastChild(): SvgElement | null {
    return this.childNodes.at(-1) ?? null;
  }

  get nextSibling(): SvgElement | null {
    const siblings = this.parentNode?.childNodes ?? [];
    // Without a parent, indexOf() gives -1 and the lookup in the empty list ends in null, as it
    // does for a last child.
    return siblings[siblings.indexOf(this) + 1] ?? null;
  }

  setAttribute(name: string, value: unknown): void {
    this.attributes.set(name, String(value));
  }

  setAttributeNS(_space: string, name: string, value: unknown): void {
    this.setAttribute(name, value);
  }

  getAttribute(name: string): string | null {
    return this.attributes.get(name) ?? null;
  }

  removeAttribute(name: string): void {
    this.attributes.delete(name);
  }

  appendChild(child: SvgElement): SvgElement {
    return this.insertBefore(child, null);
  }

  insertBefore(child: SvgElement, next: SvgElement | null): SvgElement {
    // Has to come before the place is looked up, since a move within one parent shifts the others.
    // To put a before c in [a, b, c], c is found at 1 in [b, c], which gives [b, a, c]; the
    // earlier index 2 would give [b, c, a].
    child.parentNode?.removeChild(child);
    const place = next ? this.childNodes.indexOf(next) : this.childNodes.length;
    this.childNodes.splice(place, 0, child);
    child.parentNode = this;
    return child;
  }

  removeChild(child: SvgElement): SvgElement {
    this.childNodes.splice(this.childNodes.indexOf(child), 1);
    child.parentNode = null;
    return child;
  }

  getElementsByTagName(name: string): SvgElement[] {
    // Depth first, in the order of the markup, and without the element itself.
    return this.childNodes.flatMap((child) => [
      ...(child.tagName === name ? [child] : []),
      ...child.getElementsByTagName(name),
    ]);
  }

  /** Only texts are ever measured. */
  getBBox() {
    const size = parseFloat(this.getAttribute('font-size') ?? '') || 14;
    // Each child counts as a line; a text without children is one line.
    const lines = this.childNodes.length > 0 ? this.childNodes : [this];
    const width = Math.max(...lines.map((line) => widthOf(line.textContent))) * size;
    const isCentred = this.getAttribute('text-anchor') === 'middle';
    // y is the baseline of the first line. "abcd" in size 10, centred at x 50 with y 20, is 4 ×
    // 0.56 × 10 = 22.4 wide, so its box starts at x 38.8 and y 11 and is 12 high.
    const baseline = this.number('y') + lines[0]!.number('dy');
    return {
      x: this.number('x') - (isCentred ? width / 2 : 0),
      y: baseline - size * 0.9,
      width,
      height: lines.length * size * 1.2,
    };
  }

  private number(name: string): number {
    // A missing attribute and one that is no plain number both count as 0.
    return Number(this.getAttribute(name)) || 0;
  }

  /** Of a canvas. */
  getContext() {
    return new Measure();
  }

  getScreenCTM() {
    return { e: 0, f: 0 };
  }

  toString(): string {
    if (this.tagName === '#text') return escapeMarkup(this.text);
    const attributes = [...this.attributes].map(
      ([name, value]) => ` ${name}="${escapeMarkup(value)}"`,
    );
    // join() calls toString() of each child, and so writes the whole tree.
    const inner = escapeMarkup(this.text) + this.childNodes.join('');
    return `<${this.tagName}${attributes.join('')}>${inner}</${this.tagName}>`;
  }
}

export function svgDocument() {
  const page = {
    baseURI: 'http://nowhere.invalid/',
    // The factories name page before it is complete, which works because they run only later.
    createElement: (name: string) => new SvgElement(name, page),
    createElementNS: (_space: string, name: string) => new SvgElement(name, page),
    // Object.assign() goes through the setter of textContent, which fills the private text.
    createTextNode: (text: string) =>
      Object.assign(new SvgElement('#text', page), { textContent: text }),
    createProcessingInstruction: () => new SvgElement('desc', page),
    createComment: () => new SvgElement('desc', page),
    getElementById: () => null,
    implementation: { hasFeature: () => true },
    defaultView: {
      // Whatever property is asked for, the answer is the colour: white if the style says so,
      // otherwise black.
      getComputedStyle: ({ style }: SvgElement) => ({
        getPropertyValue: () => colours[style.color ?? ''] ?? 'rgb(0, 0, 0)',
      }),
    },
  };
  // Added afterwards, as the body needs the page as its owner.
  return Object.assign(page, { body: new SvgElement('body', page) });
}

class Measure {
  font = '';

  measureText(text: string) {
    // Takes the size from a CSS font, so "bold 20px serif" gives 20 and "ab" is 22.4 wide. Without
    // a size in px it is 14.
    const size = parseFloat(/([\d.]+)px/.exec(this.font)?.[1] ?? '') || 14;
    return {
      width: widthOf(text) * size,
      actualBoundingBoxAscent: size * 0.8,
      actualBoundingBoxDescent: size * 0.2,
    };
  }
}
