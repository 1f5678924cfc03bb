import { compareNames } from '@base/compareNames';

const digits = /(\d+)/;

/**
 * A text whose plain comparison puts names into the order in which clients show them: by sound for
 * Chinese, letter case and accents ignored, and 2 before 10.
 */
export function nameOrder(name: string): string {
  return name
    .split(digits)
    .map((part, index) => (index % 2 ? numberOrder(part) : textOrder(part)))
    .join('');
}

/** Begins as every digit does; of two numbers the longer one is larger. */
function numberOrder(text: string): string {
  const number = text.replace(/^0+(?=\d)/, '');
  return textOrder('0') + String(number.length).padStart(3, '0') + number;
}

function textOrder(text: string): string {
  let order = '';
  for (let index = 0; index < text.length; index += 1) {
    const place = placesOfCharacters()[text.charCodeAt(index)];
    if (place > 0) order += String.fromCharCode(place < FIRST_HALF ? place : place + HALVES);
  }
  return order;
}

/** Characters beyond the first 65536 consist of two halves, which no text may hold alone. */
const FIRST_HALF = 0xd800;
const HALVES = 0x800;

let places: Uint16Array | undefined;

/** The place of every character in the clients' order; 0 for those that don't count there. */
function placesOfCharacters(): Uint16Array {
  if (places) return places;
  const characters = Array.from({ length: 0x10000 - HALVES }, (_, index) =>
    String.fromCharCode(index < FIRST_HALF ? index : index + HALVES),
  );
  const ordered = characters
    .filter((character) => compareNames(character, '') !== 0)
    .sort(compareNames);
  places = new Uint16Array(0x10000);
  let place = 0;
  ordered.forEach((character, index) => {
    if (index === 0 || compareNames(ordered[index - 1], character) !== 0) place += 1;
    places![character.charCodeAt(0)] = place;
  });
  return places.fill(place + 1, FIRST_HALF, FIRST_HALF + HALVES);
}
