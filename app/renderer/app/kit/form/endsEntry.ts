const SEMICOLON_KEYS = [186, 59];
const ENTER_KEY = 13;

/**
 * Enter and the semicolon key end an address. Their codes, unlike the names of keys, don't come
 * while an input method is at work.
 */
export function endsEntry({ keyCode }: KeyboardEvent): boolean {
  return keyCode === ENTER_KEY || SEMICOLON_KEYS.includes(keyCode);
}
