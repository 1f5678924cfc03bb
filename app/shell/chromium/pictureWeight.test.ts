/*
 * Holds pictureWeight to two bounds: pictures that multiply or can't be judged must exceed a
 * billion, which Infinity does too, and ordinary ones must stay below 1000.
 */
import { expect, it } from 'vitest';
import { pictureWeight } from './pictureWeight';

const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;
/**
 * Each of the 40 groups refers twice to the one before it, and the replacement puts the plain a0
 * in front of the first. With uses, a0 weighs 1, a1 weighs 1 + 2 * (1 + 1) = 5 and a2 weighs 13,
 * so the last is far beyond the bound.
 */
const level = (write: (below: string) => string) =>
  svg(
    Array.from({ length: 40 }, (_, at) => `<g id="a${at + 1}">${write(`a${at}`).repeat(2)}</g>`)
      .join('')
      .replace('<g', '<g id="a0"/><g'),
  );

it.each([
  ['uses', level((below) => `<use href="#${below}"/>`)],
  ['uses under another name', level((below) => `<x:use y:href = '&#35;${below}'/>`)],
  ['patterns', level((below) => `<rect fill="u\\72l(%23${below})"/>`)],
  ['changing uses', level((below) => `<use><set attributeName="href" to="#${below}"/></use>`)],
  ['marks in quotes', level((below) => `<use title="/>" href="#${below}"/>`)],
  ['styles', svg('<mask id="m"><g/></mask><style>g { mask: url(#m) }</style>')],
  ['an inner picture', svg('<image href="data:image/svg+xml;base64,PHN2Zz4="/>')],
  ['entities', `<!DOCTYPE svg [<!ENTITY a "<g/><g/>">]>${svg('&a;')}`],
  ['other letters', Buffer.from(svg('<g/>'), 'utf16le').toString()],
  ['much text', svg('<!--'.repeat(300_000))],
  [
    'a long chain',
    svg(
      Array.from({ length: 50_000 }, (_, at) => `<use id="a${at}" href="#a${at + 1}"/>`).join(''),
    ),
  ],
])('finds %s too much', (_, text) => {
  expect(pictureWeight(text)).toBeGreaterThan(1e9);
});

it.each([
  [
    'a badge',
    `<linearGradient id="s" x2="0"><stop offset="0"/></linearGradient><clipPath id="r"><rect/></clipPath>
    <g clip-path="url(#r)"><rect fill="#555"/><rect fill="url(#s)"/></g><text>build: 100%</text>`,
  ],
  [
    'a formula',
    `<title>\\frac{a}{b}</title><defs><path id="x" d="M0 0"/></defs>${'<g><use xlink:href="#x"/></g>'.repeat(300)}`,
  ],
  [
    'a drawing',
    `<!-- <g> --><style><![CDATA[.a{fill:url(#b)}]]></style><linearGradient id="b"/><path class="a"/>
    <image href="data:image/png;base64,AA"/>`,
  ],
])('counts what is in %s', (_, content) => {
  // The formula comes closest: 300 times a group, a use and the path it means make 900, and the
  // elements around them bring it to 905.
  expect(pictureWeight(`<?xml version="1.0"?>\n${svg(content)}`)).toBeLessThan(1000);
});
