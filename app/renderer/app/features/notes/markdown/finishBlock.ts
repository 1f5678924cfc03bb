import { nextTurn } from '@shared/base/inSteps';
import { translateNotepicUrl } from '@shared/base/urlTranslator';

type Finish = (element: HTMLElement) => unknown;

/** Each library loads when a note first needs it. */
const finishers: [selector: string, load: () => Promise<Finish>][] = [
  ['pre.code', async () => (await import('./modes')).highlight],
  ['.math', async () => (await import('./typeset')).typeset],
  ['pre.flowchart', async () => (await import('./drawFlowchart')).drawFlowchart],
  ['pre.uml', async () => (await import('./drawDiagram')).drawDiagram],
];

/** Completes the renderer's output before it enters the page. What fails stays as it was written. */
export function finishBlock(block: DocumentFragment): void {
  for (const picture of block.querySelectorAll('img')) {
    picture.setAttribute('src', translateNotepicUrl(picture.getAttribute('src')));
  }
  for (const link of block.querySelectorAll('a')) link.target = '_blank';
  for (const [selector, load] of finishers) {
    for (const element of block.querySelectorAll<HTMLElement>(`${selector}:not(code)`)) {
      load()
        .then(async (finish) => {
          // Keys get through between two elements, however many a note has.
          await nextTurn();
          if (element.isConnected) await finish(element);
        })
        .catch((error) => console.error(error));
    }
  }
}
