/*
 * Turns a flowchart's text into SVG markup, or into the message of the error it raised.
 */
import './pageStandIn';
import flowchart from 'flowchart.js';
import { drawing, type Drawing } from './drawing';

export function drawFlowchart(text: string): Drawing {
  return drawing(() => {
    const easel = document.createElement('div');
    flowchart.parse(text).drawSVG(easel);
    return String(easel.firstChild);
  });
}
