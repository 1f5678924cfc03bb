import { isUserIn } from '../base/gate';
import { topLayer } from './dialogs/topLayer';

/** A screen reader hears only of what changes in a place that it knows already. */
const TIME_TO_NOTICE = 150;
const KEPT = 1000;

let voice: HTMLElement | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Tells people who don't see the window what has changed in it, where nothing that has the keyboard says
 * so. Of what comes close together they hear the last. Nothing is kept: it may name what is hidden soon.
 * Behind a sign-in nothing is told.
 */
export function say(text: string): void {
  if (!isUserIn()) return;
  voice ??= Object.assign(document.createElement('div'), {
    className: 'zv-visually-hidden',
    role: 'status',
  });
  // To many a reader nothing else exists while a dialog is open.
  const place = topLayer() ?? document.body;
  if (voice.parentElement !== place) place.append(voice);
  clearTimeout(timer);
  voice.textContent = '';
  timer = setTimeout(() => speak(text), TIME_TO_NOTICE);
}

function speak(text: string): void {
  voice!.textContent = text;
  timer = setTimeout(() => (voice!.textContent = ''), KEPT);
}
