/*
 * Sets formulas with KaTeX and gives one drawing for each, in the order in which they came.
 */
import katex from 'katex';
import { drawing, type Drawing } from './drawing';

export interface Formula {
  text: string;
  isDisplayed: boolean;
}

export function typeset(formulas: Formula[]): Drawing[] {
  return formulas.map(({ text, isDisplayed: displayMode }) =>
    drawing(() => katex.renderToString(text, { displayMode, strict: false })),
  );
}
