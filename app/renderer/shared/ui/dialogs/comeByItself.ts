import { askAgain, letIn } from '../../base/gate';
import { isWriting } from '../../gestures';

type Undo = () => void;

/** A hand that is on its way when a question comes has arrived by then. */
const TIME_TO_SEE = 700;

/** What is on the screen and wants an answer: elements, and open menus. */
const questions = new Set<object>();

/** What comes by itself covers no question but `own` and `below`, and takes the keyboard from nobody who writes. */
export function isUserFree(own?: Element, below?: Element): boolean {
  const isBelow = (each: object) => below && each instanceof Element && each.contains(below);
  const isCovered = (each: object) => each !== own && !isBelow(each);
  return !isWriting() && ![...questions].some(isCovered);
}

/** Until it is taken back, nothing else comes by itself. */
export function holdQuestion(question: object): Undo {
  questions.add(question);
  return () => {
    questions.delete(question);
    // What the same click or key opens next goes before.
    setTimeout(askAgain);
  };
}

/**
 * Shows what nobody has just asked for once the user is free. At first it is only seen: what the user presses
 * meanwhile was meant for something else, and gets there. Whoever has begun to write by then goes on, and it waits again.
 */
export function comeByItself(
  place: HTMLElement,
  show: () => Undo,
  isWanted: () => boolean,
  below?: Element,
): Undo {
  let leave: Undo;
  const isWelcome = () => isWanted() && isUserFree(place, below);
  const wait = () => (leave = letIn(come, isWelcome));

  function come(): Undo {
    place.toggleAttribute('inert', true);
    const remove = show();
    const timer = setTimeout(() => {
      if (isWelcome()) return arrive(place);
      leave();
      wait();
    }, TIME_TO_SEE);
    return () => {
      clearTimeout(timer);
      remove();
    };
  }

  wait();
  return () => leave();
}

function arrive(place: HTMLElement): void {
  place.toggleAttribute('inert', false);
  place.dispatchEvent(new Event('arrive'));
}

/** Takes the keyboard for something in a dialog: later where that is only to be seen yet. */
export function onceArrived(element: Element | null, takeKeyboard: () => void): void {
  const place = element?.closest('[inert]');
  if (place) place.addEventListener('arrive', takeKeyboard, { once: true });
  else takeKeyboard();
}
