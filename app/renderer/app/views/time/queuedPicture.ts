import type { Directive } from 'vue';

/**
 * Puts the picture of an address into the element once it has come; until then, and when it can't be
 * had, the element stays empty, in the latter case with `data-failed`. Pictures take turns: however
 * fast the user scrolls, no frame starts many, and none is asked for that has flown by meanwhile.
 */
export const vQueuedPicture: Directive<HTMLElement, string> = {
  mounted: (place, { value }) => wish(place, value),
  updated(place, { value, oldValue }) {
    if (value !== oldValue) wish(place, value);
  },
  beforeUnmount: (place) => void waiting.delete(place),
};

const MOST_IN_A_FRAME = 3;
const MOST_UNDER_WAY = 8;
/** A picture that takes longer may still come, but no longer holds up the others. */
const PATIENCE = 15_000;

const waiting = new Set<HTMLElement>();
const addresses = new WeakMap<HTMLElement, string>();
const underWay = new Set<HTMLImageElement>();
let frame: number | undefined;

function wish(place: HTMLElement, address: string): void {
  addresses.set(place, address);
  place.replaceChildren();
  place.toggleAttribute('data-failed', !address);
  waiting.delete(place);
  if (address) waiting.add(place);
  planTurn();
}

function planTurn(): void {
  if (waiting.size > 0) frame ??= requestAnimationFrame(takeTurn);
}

function takeTurn(): void {
  frame = undefined;
  const count = Math.min(MOST_IN_A_FRAME, MOST_UNDER_WAY - underWay.size);
  for (const place of [...waiting].slice(0, count)) fetchFor(place);
  if (underWay.size < MOST_UNDER_WAY) planTurn();
}

function fetchFor(place: HTMLElement): void {
  const address = addresses.get(place)!;
  const image = Object.assign(new Image(), { alt: '', decoding: 'async', draggable: false });
  const limit = setTimeout(makeRoom, PATIENCE);

  function makeRoom(): void {
    clearTimeout(limit);
    underWay.delete(image);
    planTurn();
  }

  image.onload = image.onerror = () => {
    makeRoom();
    if (addresses.get(place) !== address) return;
    if (image.naturalWidth > 0) place.replaceChildren(image);
    else place.toggleAttribute('data-failed', true);
  };
  waiting.delete(place);
  underWay.add(image);
  image.src = address;
}
