/*
 * Keeps a tree of elements in memory that is built and changed by DOM-like calls, and becomes
 * markup through `toString`. The elements share one page object as their `ownerDocument`, and
 * through it the two text measures. Layout rests on attributes alone: a font size is looked up
 * through the parents, and `getBBox` sets the font on the shared measure before it measures the
 * lines.
 */
import { escapeMarkup } from '@base/escapeMarkup';

/** Measures texts as a canvas does. */
export interface TextMeasure {
  font: string;
  measureText(
    text: string,
  ): Pick<
    TextMetrics,
    | 'width'
    | 'actualBoundingBoxAscent'
    | 'actualBoundingBoxDescent'
    | 'fontBoundingBoxAscent'
    | 'fontBoundingBoxDescent'
  >;
}

/**
 * From one baseline to the next, in font sizes: 16.8 px for a font of 14 px.
 */
const LINE_HEIGHT = 1.2;
/**
 * Taken where neither an element nor its ancestors have a usable font size.
 */
const USUAL_SIZE = 14;
/**
 * A colour that is not listed here is answered as black, and so is a missing one.
 */
const colours: Record<string, string> = { white: 'rgb(255, 255, 255)' };

/**
 * As much of a page's document as the libraries need that draw diagrams, for a program that has no page.
 * What they draw can be read as text. Its texts are measured by `measure`, those of a canvas by `canvas`.
 */
export function svgDocument(measure: TextMeasure, canvas = measure) {
  const page = {
    baseURI: 'http://nowhere.invalid/',
    measure,
    canvas,
    // These functions read `page` only when they are called, so they may name it while it is still
    // being made.
    createElement: (name: string) => new SvgElement(name, page),
    createElementNS: (_space: string, name: string) => new SvgElement(name, page),
    // `Object.assign` sets `textContent` through its setter, so the text ends up in the private
    // field.
    createTextNode: (text: string) =>
      Object.assign(new SvgElement('#text', page), { textContent: text }),
    createProcessingInstruction: () => new SvgElement('desc', page),
    createComment: () => new SvgElement('desc', page),
    getElementById: () => null,
    implementation: { hasFeature: () => true },
    defaultView: {
      // Whatever property is asked for, other than `font-size`, the answer is a colour.
      getComputedStyle: (element: SvgElement) => ({
        getPropertyValue: (name: string) =>
          name === 'font-size'
            ? `${element.fontSize}px`
            : (colours[element.style.color ?? ''] ?? 'rgb(0, 0, 0)'),
      }),
    },
  };
  // The body comes last because it needs the finished page. It is added to that same object, so
  // elements see it through `ownerDocument` as well.
  return Object.assign(page, { body: new SvgElement('body', page) });
}

class SvgElement {
  readonly childNodes: SvgElement[] = [];
  readonly style: Record<string, string> = {};
  parentNode: SvgElement | null = null;
  private readonly attributes = new Map<string, string>();
  private text = '';

  constructor(
    readonly tagName: string,
    readonly ownerDocument: { measure: TextMeasure; canvas: TextMeasure },
  ) {}

  get textContent(): string {
    return this.text + this.childNodes.map((child) => child.textContent).join('');
  }

  set textContent(text: string) {
    this.childNodes.length = 0;
    this.text = text;
  }

  /**
   * Units are ignored: "12px" gives 12. A missing, unreadable or zero size falls through to the
   * parent, and at the top to 14.
   */
  get fontSize(): number {
    return (
      parseFloat(this.getAttribute('font-size') ?? '') || (this.parentNode?.fontSize ?? USUAL_SIZE)
    );
  }

  set className(names: string) {
    this.setAttribute('class', names);
  }

  get firstChild(): SvgElement | null {
    return this.childNodes[0] ?? null;
  }

  get lastChild(): SvgElement | null {
    return this.childNodes.at(-1) ?? null;
  }

  get nextSibling(): SvgElement | null {
    const siblings = this.parentNode?.childNodes ?? [];
    // Without a parent the list is empty and `indexOf` gives -1, so place 0 is read and the answer
    // is null.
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
    // The child leaves its old parent before the place is looked up. Moving a before c in [a, b,
    // c] finds c at 1 in [b, c] and gives [b, a, c]; a place of 2, found earlier, would put it
    // last.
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
    return this.childNodes.flatMap((child) => [
      ...(child.tagName === name ? [child] : []),
      ...child.getElementsByTagName(name),
    ]);
  }

  /** Only texts are ever measured. */
  getBBox() {
    const { measure } = this.ownerDocument;
    const size = this.fontSize;
    // The measure is shared, so its font has to be set anew before each box is measured.
    measure.font = `${size}px ${this.getAttribute('font-family') ?? 'sans-serif'}`;
    // Each child counts as one line; a text without children is a single line itself. So there is
    // at least one line below.
    const lines = (this.childNodes.length > 0 ? this.childNodes : [this]).map((line) =>
      measure.measureText(line.textContent),
    );
    // All lines are measured in the same font, so the font's ascent and descent are the same for
    // each.
    const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = lines[0]!;
    const width = Math.max(...lines.map((line) => line.width));
    const isCentred = this.getAttribute('text-anchor') === 'middle';
    // The box starts one ascent above the first baseline: with y 20, dy 0 and an ascent of 11 its
    // top is at 9. Each further line adds 1.2 font sizes to the height.
    const baseline = this.number('y') + (this.firstChild ?? this).number('dy');
    return {
      x: this.number('x') - (isCentred ? width / 2 : 0),
      y: baseline - ascent,
      width,
      height: (lines.length - 1) * size * LINE_HEIGHT + ascent + descent,
    };
  }

  private number(name: string): number {
    // A missing attribute or one with a unit, such as "1em", counts as 0.
    return Number(this.getAttribute(name)) || 0;
  }

  /** Of a canvas. */
  getContext(): TextMeasure {
    return this.ownerDocument.canvas;
  }

  getScreenCTM() {
    return { e: 0, f: 0 };
  }

  toString(): string {
    if (this.tagName === '#text') return escapeMarkup(this.text);
    const attributes = [...this.attributes].map(
      ([name, value]) => ` ${name}="${escapeMarkup(value)}"`,
    );
    // Joining the children calls `toString` on each of them, which writes the whole tree below.
    const inner = escapeMarkup(this.text) + this.childNodes.join('');
    return `<${this.tagName}${attributes.join('')}>${inner}</${this.tagName}>`;
  }
}
